#include "maplib/draw/ToolScript.h"

#include <QRegularExpression>
#include <stdexcept>

namespace {

ToolInput inputOf(const QString& text) {
    static const QRegularExpression form(QStringLiteral("^(\\w+)\\s+(-?\\d+)\\s*,\\s*(-?\\d+)$"),
                                         QRegularExpression::UseUnicodePropertiesOption);
    static const QStringList words{QStringLiteral("pek"),   QStringLiteral("vit"), QStringLiteral("röd"),
                                   QStringLiteral("grön"),  QStringLiteral("blå"), QStringLiteral("gul"),
                                   QStringLiteral("radera")};
    const auto match = form.match(text);
    const qsizetype word = words.indexOf(match.captured(1));
    if (word < 0)
        throw std::invalid_argument("no input: " + text.toStdString());
    ToolInput input{word == 0 ? ToolInput::Moved : ToolInput::Pressed,
                    {match.captured(2).toInt(), match.captured(3).toInt()}};
    if (word >= 1 && word <= 4)
        input.button = ToolInput::Button(word);
    input.yellow = word == 5;
    input.deleteKey = word == 6;
    if (input.deleteKey)
        input.button = ToolInput::Blue;
    return input;
}

} // namespace

ToolScript::ToolScript(const QString& script) {
    static const QRegularExpression between(QStringLiteral("[;\\n]"));
    for (const QString& input : script.split(between, Qt::SkipEmptyParts))
        if (!input.trimmed().isEmpty())
            add(input);
}

void ToolScript::add(const QString& input) {
    inputs.push_back(inputOf(input.trimmed()));
}

ToolInput ToolScript::next(bool) {
    constexpr int patience = 100;
    if (inputs.empty()) {
        if (++asked_ > patience)
            throw std::logic_error("the tool goes on after its end");
        return {};
    }
    const ToolInput input = inputs.front();
    inputs.pop_front();
    return input;
}

void ToolScript::codeChosen(ObjectType type, int code) {
    codes.emplace_back(type, code);
}

QStringList ToolScript::meanings() const {
    QStringList white;
    for (const ButtonLabels& step : steps)
        white << step.white;
    return white;
}
