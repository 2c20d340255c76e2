#include "maplib/project/MyDialog.h"

#include "platform/base/LongRun.h"
#include "platform/base/Messages.h"

namespace MyDialog {

namespace {

QString& abortQuestion() {
    static QString text = QStringLiteral("Avbryt");
    return text;
}

std::function<void(const QString&)> statusReceiver;

} // namespace

void ShowError(const QString& text) {
    messages().error(text);
}

bool AskYesNo(const QString& text) {
    return messages().ask(text) == Answer::Yes;
}

void ShowStatus(const QString& text) {
    if (statusReceiver)
        statusReceiver(text);
    else
        messages().status(text);
}

void setStatusReceiver(std::function<void(const QString&)> receiver) {
    statusReceiver = std::move(receiver);
}

void SetAbortQuestion(const QString& text) {
    abortQuestion() = text;
}

void CheckAbort(bool& abort) {
    if (!LongRun::stopAsked())
        return;
    abort = AskYesNo(abortQuestion());
    if (!abort)
        LongRun::goOn();
}

} // namespace MyDialog
