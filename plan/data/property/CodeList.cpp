#include "plan/data/property/CodeList.h"
#include "platform/registers/Table.h"

void CodeList::set(Choices choices) {
    choices_ = std::move(choices);
    texts_.clear();
    for (const Choice& choice : choices_) {
        const int code = choice.code.typeId() == QMetaType::QString ? -1 : choice.code.toInt();
        if (code < 0)
            continue;
        if (size_t(code) >= texts_.size())
            texts_.resize(size_t(code) + 1);
        if (texts_[size_t(code)].isEmpty())
            texts_[size_t(code)] = choice.text;
    }
}

QString CodeList::textOf(qint64 code) const {
    if (code >= 0 && size_t(code) < texts_.size() && !texts_[size_t(code)].isEmpty())
        return texts_[size_t(code)];
    return code ? QString::number(code) : QString();
}

void showAsText(Field& field, const CodeList& list) {
    field.onGetText = [&list](const Field& f, QByteArrayView record, bool) {
        return list.textOf(f.definition().integer(record));
    };
    field.onSetText = [&list](Field& f, const QString& text) {
        const QVariant code = codeOfText(list.choices(), text);
        if (!code.isValid())
            throw RegisterError(
                RegisterStatus::WrongLength,
                QStringLiteral("\"%1\" finns inte i listan för %2").arg(text.trimmed(), f.displayLabel()));
        f.setValue(code);
    };
}

void widenFor(Field& field, const CodeList& list) {
    constexpr qsizetype widest = 25;
    qsizetype longest = field.definition().width;
    if (field.displayWidth() != longest || !field.onGetText)
        return;
    for (const Choice& choice : list.choices())
        longest = std::max(longest, std::min(choice.text.size(), widest));
    field.setDisplayWidth(int(longest));
}
