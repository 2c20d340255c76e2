#include "rivycmd/exchange/files/TDbfUbe.h"

#include "rivycmd/exchange/files/Records.h"

#include <QDate>

namespace {

QByteArray head(const std::vector<DbfWriter::Field>& fields, int language) {
    QStringList definitions;
    for (const DbfWriter::Field& field : fields)
        definitions += QStringLiteral("%1,%2,%3,%4")
                           .arg(field.name.left(10), QChar::fromLatin1(field.type))
                           .arg(field.length)
                           .arg(field.decimals);
    QString error;
    const QByteArray bytes = RDb3File::emptyTable(
        definitions, {.date = QDate::currentDate(), .language = quint8(language), .namesAsGiven = true}, &error);
    if (bytes.isEmpty())
        throw ExchangeError(error);
    return bytes;
}

} // namespace

DbfWriter::DbfWriter(const QString& path, const std::vector<Field>& fields, int language)
    : file_(path), fields_(fields) {
    file_.put(head(fields, language));
}

void DbfWriter::writeRecord(const QStringList& values) {
    record_ = " ";
    for (std::size_t i = 0; i < fields_.size(); ++i) {
        const Field& field = fields_[i];
        const QByteArray value = Text::encode(oneLine(values.value(qsizetype(i))));
        record_ += field.type == 'C' ? value.leftJustified(field.length, ' ', true)
                                     : value.rightJustified(field.length, ' ', true);
    }
    file_.put(record_);
    ++count_;
}

ExchangeFile& DbfWriter::finish() {
    file_.put("\x1a");
    file_.patch(4, QByteArrayView(reinterpret_cast<const char*>(&count_), sizeof count_));
    return file_;
}

DbfReader::DbfReader(const QString& path) {
    if (!file_.open(path, true))
        throw ExchangeError(QStringLiteral("Inte en dBase fil"));
}

bool DbfReader::allDiffer(int field) {
    int record = 0;
    return Records::allDiffer([&]() -> std::optional<QString> {
        return file_.goTo(record++) ? std::optional(QString::fromLatin1(file_.raw(field))) : std::nullopt;
    });
}

bool DbfReader::next(QStringList& values) {
    if (!file_.goTo(record_++))
        return false;
    values.clear();
    for (std::size_t i = 0; i < fields().size(); ++i) {
        const QByteArrayView field = file_.raw(int(i));
        const qsizetype end = field.indexOf('\0');
        values += letters(end < 0 ? field : field.first(end));
    }
    return true;
}
