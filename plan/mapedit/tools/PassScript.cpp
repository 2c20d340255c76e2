#include "plan/mapedit/tools/PassScript.h"

#include "maplib/draw/ToolScript.h"
#include "maplib/state/Meny.h"
#include "maplib/store/MapSearch.h"
#include "maplib/store/MapStore.h"
#include "plan/mapedit/edit/ToolState.h"
#include "plan/mapedit/tools/Passes.h"
#include "platform/base/Messages.h"

#include <QRegularExpression>
#include <stdexcept>

namespace {

const QStringList kinds{QStringLiteral("punkter"), QStringLiteral("linjer"), QStringLiteral("ytor"),
                        QStringLiteral("texter"), QStringLiteral("symboler")};

class Person : public ToolScript {
public:
    explicit Person(std::function<void(const QString&)> say) : say_(std::move(say)) {
        Meny::setStatusReceiver([this](const QString& text) {
            if (!text.isEmpty())
                tell(QStringLiteral("status: ") + text);
        });
    }
    ~Person() override { Meny::setStatusReceiver({}); }

    ToolInput next(bool pulse) override {
        hear();
        const ToolInput input = ToolScript::next(pulse);
        if (input.kind == ToolInput::Ended && !inputs.empty())
            tell(QStringLiteral("ett kommando väntar"));
        return input;
    }
    void labels(const ButtonLabels& labels) override {
        hear();
        QStringList texts{labels.white, labels.red, labels.green, labels.blue};
        if (!labels.yellow.isEmpty())
            texts << labels.yellow;
        const QString line = texts.join(QStringLiteral(" | "));
        if (line != shown_)
            tell(shown_ = line);
    }
    void codeChosen(ObjectType type, int code) override {
        toolState().code(type) = code;
        tell(QStringLiteral("kod: %1 %2").arg(kinds[int(type)]).arg(code));
    }

    void answer(const QString& text) {
        if (text == QStringLiteral("ja"))
            messages_.answer(Answer::Yes);
        else if (text == QStringLiteral("nej"))
            messages_.answer(Answer::No);
        else if (text == QStringLiteral("avbryt"))
            messages_.answer(Answer::Cancel);
        else
            messages_.input(text);
    }
    void hear() {
        const QStringList said = messages_.said();
        for (; heard_ < said.size(); ++heard_)
            tell(said[heard_]);
    }
    void tell(const QString& text) const {
        if (say_)
            say_(text);
    }

private:
    std::function<void(const QString&)> say_;
    ScriptedMessages messages_;
    qsizetype heard_ = 0;
    QString shown_;
};

[[noreturn]] void none(const QString& step) {
    throw std::invalid_argument("no step: " + step.toStdString());
}

ObjectType kindOf(const QString& word, const QString& step) {
    const qsizetype kind = kinds.indexOf(word);
    if (kind < 0)
        none(step);
    return ObjectType(kind);
}

int codeOf(ObjectType kind, const QString& word, const QString& step) {
    const int code = word.toInt();
    if (!Codes::valid(kind, code))
        none(step);
    return code;
}

void run(Person& person, const Pass* pass) {
    while (pass && !person.inputs.empty()) {
        const size_t before = person.inputs.size();
        pass->run(person, toolState().code(pass->kind));
        if (person.inputs.size() == before)
            throw std::logic_error("the tool takes no input");
    }
    person.hear();
}

} // namespace

void runPassScript(const QString& script, const std::function<void(const QString&)>& say) {
    static const QRegularExpression between(QStringLiteral("[;\\n]"));
    toolState() = {};
    MapSearch::setReach(1);
    Person person(say);
    const Pass* pass = nullptr;
    for (const QString& line : script.split(between, Qt::SkipEmptyParts)) {
        const QString step = line.trimmed();
        const QStringList words = step.split(u' ', Qt::SkipEmptyParts);
        if (words.isEmpty() || step.startsWith(u"# "))
            continue;
        const QString& verb = words.front();
        if (verb == QStringLiteral("svar")) {
            person.answer(step.sliced(verb.size()).trimmed());
        } else if (verb == QStringLiteral("skriv")) {
            run(person, pass);
            for (ToolState::Lettering& lettering : toolState().letterings)
                lettering.text = step.sliced(verb.size()).trimmed();
        } else if (verb == QStringLiteral("ord")) {
            person.inputs.emplace_back();
        } else if (verb == QStringLiteral("skala") && words.size() == 2) {
            run(person, pass);
            MapSearch::setReach(std::max(1, words[1].toInt()));
        } else if (verb == QStringLiteral("kod") && words.size() == 3) {
            run(person, pass);
            const ObjectType kind = kindOf(words[1], step);
            toolState().code(kind) = codeOf(kind, words[2], step);
        } else if (verb == QStringLiteral("kör") && words.size() >= 3) {
            run(person, pass);
            if (words[1].startsWith(u'#')) {
                const auto choice = Passes::byWord(words[1], toolState().kind);
                pass = choice ? Passes::find(choice->kind, choice->function) : nullptr;
            } else {
                pass = Passes::find(kindOf(words[1], step), words[2].toInt());
            }
            if (!pass)
                none(step);
            toolState().kind = pass->kind;
            toolState().code(pass->kind) = codeOf(pass->kind, words.back(), step);
        } else {
            person.add(step);
        }
    }
    run(person, pass);
}
