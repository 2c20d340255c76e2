#include "plan/data/property/CodeList.h"
#include "common/CodeLists.h"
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

QString CodeList::textOf(const Field& field, QByteArrayView record) const {
    if (field.definition().isText() && !field.definition().rightAdjusted) { // few, and short lists
        const QString code = field.definition().text(record).trimmed();
        for (const Choice& choice : choices_)
            if (choice.code.toString() == code)
                return choice.text;
        return code;
    }
    const qint64 code = field.definition().integer(record);
    if (code >= 0 && size_t(code) < texts_.size() && !texts_[size_t(code)].isEmpty())
        return texts_[size_t(code)];
    return code ? QString::number(code) : QString();
}

bool CodeList::hasCodeOf(const Field& field, QByteArrayView record) const {
    const QString code = field.definition().text(record).trimmed();
    return code.isEmpty() || code == u"0" || choices_.size() < 2 ||
           std::ranges::any_of(choices_,
                               [&](const Choice& choice) { return choice.code.toString().trimmed() == code; });
}

void CodedFields::offer(Table& table, const QStringList& fields, const QString& list) {
    const CodeList& codes = lists_[list];
    for (const QString& name : fields) {
        fields_.insert(&table.field(name), &codes);
        table.field(name).accepts = [&codes](const Field& f, QByteArrayView record) {
            return codes.hasCodeOf(f, record);
        };
    }
}

void CodedFields::show(Table& table, const QStringList& fields, const QString& list) {
    offer(table, fields, list);
    const CodeList& codes = lists_[list];
    for (const QString& name : fields) {
        Field& field = table.field(name);
        field.onGetText = [&codes](const Field& f, QByteArrayView record, bool) { return codes.textOf(f, record); };
        field.onSetText = [&codes](Field& f, const QString& text) {
            const QVariant code = codeOfText(codes.choices(), text);
            if (!code.isValid())
                throw RegisterError(
                    RegisterStatus::WrongLength,
                    QStringLiteral("\"%1\" finns inte i listan för %2").arg(text.trimmed(), f.displayLabel()));
            f.setValue(code);
        };
    }
}

void CodedFields::set(const QString& name, Choices choices) {
    CodeList& list = lists_[name];
    list.set(std::move(choices));
    // Columns as wide as their texts, within reason, unless somebody has chosen another width.
    constexpr qsizetype widest = 25;
    for (auto it = fields_.cbegin(); it != fields_.cend(); ++it) {
        Field& field = *it.key();
        if (*it != &list || !field.onGetText || field.displayWidth() != field.definition().width)
            continue;
        qsizetype longest = field.displayWidth();
        for (const Choice& choice : list.choices())
            longest = std::max(longest, std::min(choice.text.size(), widest));
        field.setDisplayWidth(int(longest));
    }
}

void CodedFields::readCodeLists() {
    for (const auto& [name, list] : lists_)
        if (name.startsWith(QLatin1String("CSV_")))
            set(name, choicesByPosition(CodeLists::list(name)));
}

const Choices* CodedFields::choicesOf(const Field& field) const {
    const CodeList* list = fields_.value(const_cast<Field*>(&field));
    return list ? &list->choices() : nullptr;
}

QStringList fieldFamily(const QString& name, int count) {
    QStringList names;
    for (int i = 1; i <= count; ++i)
        names << name + QString::number(i);
    return names;
}
