#include "platform/registers/Choices.h"
#include "platform/base/Text.h"

Choices choicesByPosition(const QStringList& texts) {
    Choices choices;
    for (const QString& text : texts)
        choices.push_back({text, int(choices.size()), {}});
    return choices;
}

QVariant codeOfText(const Choices& choices, const QString& typed, bool nearest) {
    const QString text = typed.trimmed();
    const bool texts = !choices.empty() && choices.back().code.typeId() == QMetaType::QString;
    if (text.isEmpty())
        return texts ? QVariant(QString()) : QVariant(0);
    for (const Choice& choice : choices)
        if (Text::sameText(choice.text.trimmed(), text))
            return choice.code;
    if (texts) {
        for (const Choice& choice : choices)
            if (Text::sameText(choice.code.toString().trimmed(), text))
                return choice.code;
    } else {
        bool number = false;
        const int code = text.toInt(&number);
        if (number && code >= 0)
            return code;
    }
    for (qsizetype length = text.size(); length > 0 && (nearest || length == text.size()); --length)
        for (const Choice& choice : choices)
            if (Text::startsWithText(choice.text, QStringView(text).left(length)))
                return choice.code;
    return {}; // nothing like it
}
