// Everything the house says to or asks of its user goes through one port, so that deep library code can speak in a
// window, in an unattended run and in a test alike. Three hosts: windows (platform/widgets), unattended (text to stderr
// and the run's log; a question gets its safe answer) and scripted (tests).
#pragma once

#include <QString>
#include <QStringList>
#include <functional>
#include <memory>
#include <optional>
#include <vector>

class Progress; // LongRun.h

enum class Answer { Yes, No, Cancel };

class MessagePort {
public:
    virtual ~MessagePort() = default;

    virtual void error(const QString& text, const QString& caption = {}) = 0;
    virtual void warning(const QString& text, const QString& caption = {}) = 0;
    virtual void info(const QString& text, const QString& caption = {}) = 0;
    // `safe` is what an unattended run answers: the answer that changes and loses nothing.
    virtual Answer ask(const QString& text, Answer safe = Answer::No, bool withCancel = false,
                       const QString& caption = {}) = 0;
    virtual bool confirm(const QString& text, const QString& caption = {}) = 0; // OK / Avbryt; unattended: false

    virtual std::optional<QString> inputText(const QString& caption, const QString& prompt, const QString& text) = 0;
    virtual int chooseFromList(const QString& caption, const QString& prompt, const QStringList& lines) = 0; // -1: none

    // Filters as Qt writes them: "Urval (*.URV)". Empty when cancelled.
    virtual QString openFile(const QString& caption, const QString& folder, const QString& filter) = 0;
    virtual QString saveFile(const QString& caption, const QString& path, const QString& filter) = 0;
    virtual QString chooseFolder(const QString& caption, const QString& folder) = 0;

    virtual void status(const QString& text) = 0; // a passing line, "" takes it away
    virtual bool attended() const = 0;            // is a person there?
    // The visible side of a long run (see LongRun.h); may be null.
    virtual std::unique_ptr<Progress> progress(const QString& caption, qint64 maximum) = 0;
};

MessagePort& messages(); // unattended until a host installs another
void installMessages(std::unique_ptr<MessagePort> port);

// Text to stderr and to `sink` when given ("FEL: ..." lines of a run).
class UnattendedMessages : public MessagePort {
public:
    enum class Kind { Error, Warning, Info, Question, Status };
    explicit UnattendedMessages(std::function<void(Kind, const QString&)> sink = {});
    void error(const QString&, const QString&) override;
    void warning(const QString&, const QString&) override;
    void info(const QString&, const QString&) override;
    Answer ask(const QString&, Answer safe, bool, const QString&) override;
    bool confirm(const QString&, const QString&) override;
    std::optional<QString> inputText(const QString&, const QString&, const QString&) override;
    int chooseFromList(const QString&, const QString&, const QStringList&) override;
    QString openFile(const QString&, const QString&, const QString&) override;
    QString saveFile(const QString&, const QString&, const QString&) override;
    QString chooseFolder(const QString&, const QString&) override;
    void status(const QString&) override;
    bool attended() const override { return false; }
    std::unique_ptr<Progress> progress(const QString&, qint64) override;

private:
    void say(Kind kind, const QString& text);
    std::function<void(Kind, const QString&)> sink_;
};

// For tests: answers are given beforehand, everything said is kept. Installed for the life of the object; a question
// without an answer gets the safe one.
class ScriptedMessages {
public:
    ScriptedMessages();
    ~ScriptedMessages();
    ScriptedMessages& answer(Answer answer);      // to the next ask() or confirm()
    ScriptedMessages& input(const QString& text); // to the next inputText(), openFile(), saveFile(), chooseFolder()
    ScriptedMessages& choose(int index);
    ScriptedMessages& cancelAfter(qint64 steps); // a progress then says that the user has stopped
    QStringList said() const;                    // "Error: ...", "Warning: ...", "Info: ...", "Ask: ..."
    QString last() const;
    QString status() const; // the last passing line
    void clear();

private:
    struct Port;
    Port* port_;
    std::unique_ptr<MessagePort> before_;
};

// The main program's helpers: the text goes to the trace log first.
void ShowError(const QString& text);
void ShowWarning(const QString& text);
void ShowInfo(const QString& text);
// True after OK, with what was entered; otherwise the value stays. A text that is no whole number counts as 0.
bool AskString(const QString& caption, const QString& prompt, QString& text);
bool AskInteger(const QString& caption, const QString& prompt, int& value);
