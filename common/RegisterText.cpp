#include "common/RegisterText.h"
#include "platform/registers/Definition.h"
#include "platform/registers/RegisterWalk.h"
#include <QIODevice>

namespace {

QString escaped(QString text) {
    return text.replace(u'\\', QStringLiteral("\\\\"))
        .replace(u'\n', QStringLiteral("\\n"))
        .replace(u'\r', QStringLiteral("\\r"));
}

QString unescaped(QStringView text) {
    QString plain;
    for (qsizetype i = 0; i < text.size(); ++i) {
        if (text[i] != u'\\' || i + 1 == text.size()) {
            plain += text[i];
            continue;
        }
        const QChar c = text[++i];
        plain += c == u'n' ? QChar(u'\n') : c == u'r' ? QChar(u'\r') : c;
    }
    return plain;
}

QString quoted(const QString& text) {
    if (!text.contains(u',') && !text.contains(u'"') && !text.contains(u'\n') && !text.contains(u'\r'))
        return text;
    return u'"' + QString(text).replace(u'"', QStringLiteral("\"\"")) + u'"';
}

// The next row of a table, which goes on over line ends inside quotes. `at` moves behind it.
QStringList takeRow(const QString& text, qsizetype& at) {
    QStringList cells{QString()};
    bool inside = false;
    for (; at < text.size(); ++at) {
        const QChar c = text[at];
        if (inside && c == u'"' && at + 1 < text.size() && text[at + 1] == u'"')
            cells.last() += text[++at];
        else if (c == u'"')
            inside = !inside;
        else if (!inside && c == u',')
            cells << QString();
        else if (!inside && c == u'\n')
            break;
        else if (inside || c != u'\r')
            cells.last() += c;
    }
    ++at;
    return cells;
}

QString shownText(const FieldDefinition& field, QByteArrayView record) {
    const QString text = field.text(record);
    const QString shown = field.rightAdjusted ? text.trimmed() : text;
    return field.isNumber() && shown == u"0" ? QString() : shown;
}

class Loader {
public:
    Loader(Register& reg, QString* error) : register_(reg), error_(error), record_(reg.definition().emptyRecord()) {}

    bool set(const QString& name, const QString& value, qint64 line) {
        const FieldDefinition* field = register_.definition().find(name.trimmed());
        if (!field)
            return fail(line, QStringLiteral("%1 har inget fält %2").arg(register_.definition().name, name.trimmed()));
        if (!field->setText(record_, value))
            return fail(line, QStringLiteral("\"%1\" är inget värde för %2").arg(value, field->name));
        filled_ = true;
        return true;
    }
    bool finish(qint64 line) {
        if (!std::exchange(filled_, false))
            return true;
        if (register_.insert(record_) != RegisterStatus::Ok)
            return fail(line, register_.errorText());
        record_ = register_.definition().emptyRecord();
        return true;
    }
    bool fail(qint64 line, const QString& text) {
        if (error_)
            *error_ = QStringLiteral("Rad %1: %2").arg(line).arg(text);
        return false;
    }

private:
    Register& register_;
    QString* error_;
    QByteArray record_;
    bool filled_ = false;
};

bool loadTable(Loader& loader, const QString& text) {
    qsizetype at = 0;
    const QStringList names = takeRow(text, at);
    for (qint64 line = 2; at < text.size(); ++line) {
        const QStringList cells = takeRow(text, at);
        if (cells == QStringList{QString()})
            continue;
        if (cells.size() != names.size())
            return loader.fail(line, QStringLiteral("%1 värden till %2 fält").arg(cells.size()).arg(names.size()));
        for (qsizetype i = 0; i < cells.size(); ++i)
            if (!loader.set(names[i], cells[i], line))
                return false;
        if (!loader.finish(line))
            return false;
    }
    return true;
}

bool loadBlocks(Loader& loader, const QString& text) {
    qint64 number = 0;
    for (QStringView line : QStringView(text).split(u'\n')) {
        ++number;
        if (line.endsWith(u'\r'))
            line.chop(1);
        const qsizetype sign = line.indexOf(u'=');
        if (line.trimmed().isEmpty()) {
            if (!loader.finish(number))
                return false;
        } else if (sign < 0) {
            return loader.fail(number, QStringLiteral("FÄLT=värde saknas"));
        } else if (!loader.set(line.first(sign).toString(), unescaped(line.sliced(sign + 1)), number)) {
            return false;
        }
    }
    return loader.finish(number);
}

} // namespace

void RegisterText::write(const Register& reg, QIODevice& out, Form form, const QStringList& fields) {
    std::vector<const FieldDefinition*> shown;
    for (const FieldDefinition& field : reg.definition().fields)
        if (fields.isEmpty())
            shown.push_back(&field);
    for (const QString& name : fields)
        if (const FieldDefinition* field = reg.definition().find(name))
            shown.push_back(field);

    if (form == Form::Blocks) {
        const int keyField = reg.definition().keys.front().segments.front().field;
        for (RegisterWalk walk(reg); walk.next();) {
            QString block;
            for (const FieldDefinition* field : shown)
                if (const QString text = shownText(*field, walk.record()); !text.isEmpty())
                    block += field->name + u'=' + escaped(text) + u'\n';
            if (block.isEmpty()) // a record all the same
                block = reg.definition().fields[size_t(keyField)].name + "=\n";
            out.write((block + u'\n').toUtf8());
        }
        return;
    }
    if (fields.isEmpty()) { // columns that hold anything
        std::vector<const FieldDefinition*> used;
        for (RegisterWalk walk(reg); walk.next();)
            for (const FieldDefinition*& field : shown)
                if (field && !shownText(*field, walk.record()).isEmpty())
                    used.push_back(std::exchange(field, nullptr));
        std::sort(used.begin(), used.end(), [](auto* a, auto* b) { return a->offset < b->offset; });
        shown = used;
    }
    QStringList cells;
    for (const FieldDefinition* field : shown)
        cells << field->name;
    out.write((cells.join(u',') + u'\n').toUtf8());
    for (RegisterWalk walk(reg); walk.next();) {
        cells.clear();
        for (const FieldDefinition* field : shown) {
            const QString text = field->text(walk.record());
            cells << quoted(field->rightAdjusted ? text.trimmed() : text);
        }
        out.write((cells.join(u',') + u'\n').toUtf8());
    }
}

bool RegisterText::read(Register& reg, QIODevice& in, QString* error) {
    QString text = QString::fromUtf8(in.readAll());
    if (text.startsWith(QChar::ByteOrderMark))
        text.remove(0, 1);
    Loader loader(reg, error);
    RegisterTransaction transaction(reg);
    if (transaction.status() != RegisterStatus::Ok || reg.clear() != RegisterStatus::Ok)
        return loader.fail(0, reg.errorText());
    const QStringView firstLine = QStringView(text).trimmed().split(u'\n').first();
    if (!(firstLine.contains(u'=') ? loadBlocks(loader, text) : loadTable(loader, text)))
        return false;
    if (transaction.commit() != RegisterStatus::Ok)
        return loader.fail(0, reg.errorText());
    return true;
}
