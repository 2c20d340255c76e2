#include "platform/base/Messages.h"

#include "platform/base/Log.h"
#include "platform/base/LongRun.h"
#include "platform/base/Numbers.h"

#include <cstdio>
#include <deque>

namespace {

std::unique_ptr<MessagePort>& installed() {
    static std::unique_ptr<MessagePort> port;
    return port;
}

QString answerText(Answer answer) {
    return answer == Answer::Yes  ? QStringLiteral("Ja")
           : answer == Answer::No ? QStringLiteral("Nej")
                                  : QStringLiteral("Avbryt");
}

} // namespace

MessagePort& messages() {
    std::unique_ptr<MessagePort>& port = installed();
    if (!port)
        port = std::make_unique<UnattendedMessages>();
    return *port;
}

void installMessages(std::unique_ptr<MessagePort> port) {
    installed() = std::move(port);
}

UnattendedMessages::UnattendedMessages(std::function<void(Kind, const QString&)> sink) : sink_(std::move(sink)) {}

void UnattendedMessages::say(Kind kind, const QString& text) {
    static constexpr const char* starts[] = {"FEL: ", "VARNING: ", "", "", ""};
    if (kind != Kind::Status) {
        fprintf(stderr, "%s%s\n", starts[int(kind)], text.toLocal8Bit().constData());
        fflush(stderr);
    }
    if (sink_)
        sink_(kind, text);
}

void UnattendedMessages::error(const QString& text, const QString&) {
    say(Kind::Error, text);
}

void UnattendedMessages::warning(const QString& text, const QString&) {
    say(Kind::Warning, text);
}

void UnattendedMessages::info(const QString& text, const QString&) {
    say(Kind::Info, text);
}

Answer UnattendedMessages::ask(const QString& text, Answer safe, bool, const QString&) {
    say(Kind::Question, text + u' ' + answerText(safe));
    return safe;
}

bool UnattendedMessages::confirm(const QString& text, const QString&) {
    say(Kind::Question, text + u' ' + answerText(Answer::Cancel));
    return false;
}

std::optional<QString> UnattendedMessages::inputText(const QString&, const QString& prompt, const QString&) {
    say(Kind::Question, prompt + u' ' + answerText(Answer::Cancel));
    return {};
}

int UnattendedMessages::chooseFromList(const QString&, const QString& prompt, const QStringList&) {
    say(Kind::Question, prompt + u' ' + answerText(Answer::Cancel));
    return -1;
}

QString UnattendedMessages::openFile(const QString& caption, const QString&, const QString&) {
    say(Kind::Question, caption + u' ' + answerText(Answer::Cancel));
    return {};
}

QString UnattendedMessages::saveFile(const QString& caption, const QString&, const QString&) {
    say(Kind::Question, caption + u' ' + answerText(Answer::Cancel));
    return {};
}

QString UnattendedMessages::chooseFolder(const QString& caption, const QString&) {
    say(Kind::Question, caption + u' ' + answerText(Answer::Cancel));
    return {};
}

void UnattendedMessages::status(const QString& text) {
    say(Kind::Status, text);
}

std::unique_ptr<Progress> UnattendedMessages::progress(const QString&, qint64) {
    return {};
}

struct ScriptedMessages::Port : MessagePort {
    std::deque<Answer> answers;
    std::deque<QString> inputs;
    std::deque<int> choices;
    QStringList said;
    QString lastStatus;
    qint64 cancelAfter = -1;

    template <class T> static std::optional<T> next(std::deque<T>& queue) {
        if (queue.empty())
            return {};
        T value = queue.front();
        queue.pop_front();
        return value;
    }
    void keep(const char* kind, const QString& text) { said += QLatin1String(kind) + text; }

    void error(const QString& text, const QString&) override { keep("Error: ", text); }
    void warning(const QString& text, const QString&) override { keep("Warning: ", text); }
    void info(const QString& text, const QString&) override { keep("Info: ", text); }
    Answer ask(const QString& text, Answer safe, bool, const QString&) override {
        keep("Ask: ", text);
        return next(answers).value_or(safe);
    }
    bool confirm(const QString& text, const QString&) override {
        keep("Ask: ", text);
        return next(answers).value_or(Answer::Cancel) == Answer::Yes;
    }
    std::optional<QString> inputText(const QString&, const QString& prompt, const QString&) override {
        keep("Input: ", prompt);
        return next(inputs);
    }
    int chooseFromList(const QString&, const QString& prompt, const QStringList&) override {
        keep("Choose: ", prompt);
        return next(choices).value_or(-1);
    }
    QString openFile(const QString& caption, const QString&, const QString&) override {
        keep("Open: ", caption);
        return next(inputs).value_or(QString());
    }
    QString saveFile(const QString& caption, const QString&, const QString&) override {
        keep("Save: ", caption);
        return next(inputs).value_or(QString());
    }
    QString chooseFolder(const QString& caption, const QString&) override {
        keep("Folder: ", caption);
        return next(inputs).value_or(QString());
    }
    void status(const QString& text) override { lastStatus = text; }
    bool attended() const override { return true; }

    // Counts the run's own steps, so that a test stops at the same place on every machine.
    struct Steps : Progress {
        explicit Steps(qint64 stop) : stop(stop) {}
        void show(const QString&, qint64 at, qint64) override { done = at; }
        bool cancelled() override { return stop >= 0 && done >= stop; }
        int interval() const override { return stop >= 0 ? 0 : 100; }
        void goOn() override { stop = -1; }
        qint64 stop, done = 0;
    };
    std::unique_ptr<Progress> progress(const QString&, qint64) override { return std::make_unique<Steps>(cancelAfter); }
};

ScriptedMessages::ScriptedMessages() : port_(new Port), before_(std::move(installed())) {
    installed().reset(port_);
}

ScriptedMessages::~ScriptedMessages() {
    installed() = std::move(before_);
}

ScriptedMessages& ScriptedMessages::answer(Answer answer) {
    port_->answers.push_back(answer);
    return *this;
}

ScriptedMessages& ScriptedMessages::input(const QString& text) {
    port_->inputs.push_back(text);
    return *this;
}

ScriptedMessages& ScriptedMessages::choose(int index) {
    port_->choices.push_back(index);
    return *this;
}

ScriptedMessages& ScriptedMessages::cancelAfter(qint64 steps) {
    port_->cancelAfter = steps;
    return *this;
}

QStringList ScriptedMessages::said() const {
    return port_->said;
}

QString ScriptedMessages::last() const {
    return port_->said.value(port_->said.size() - 1);
}

QString ScriptedMessages::status() const {
    return port_->lastStatus;
}

void ScriptedMessages::clear() {
    port_->said.clear();
    port_->lastStatus.clear();
}

void ShowError(const QString& text) {
    Log(QStringLiteral("Error\r\n") + text);
    messages().error(text);
}

void ShowWarning(const QString& text) {
    Log(QStringLiteral("Warning\r\n") + text);
    messages().warning(text);
}

void ShowInfo(const QString& text) {
    Log(QStringLiteral("Info\r\n") + text);
    messages().info(text);
}

bool AskString(const QString& caption, const QString& prompt, QString& text) {
    const std::optional<QString> entered = messages().inputText(caption, prompt, text);
    text = entered.value_or(text);
    return entered.has_value();
}

bool AskInteger(const QString& caption, const QString& prompt, int& value) {
    QString text = QString::number(value);
    if (!AskString(caption, prompt, text))
        return false;
    value = Numbers::parseIntOr(text, 0);
    return true;
}
