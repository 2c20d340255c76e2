#include "maplib/project/MyDialog.h"

#include "platform/base/LongRun.h"
#include "platform/base/Messages.h"

namespace MyDialog {

namespace {

QString& abortQuestion() {
    static QString text = QStringLiteral("Avbryt");
    return text;
}

} // namespace

void ShowError(const QString& text) {
    messages().error(text);
}

bool AskYesNo(const QString& text) {
    return messages().ask(text) == Answer::Yes;
}

void ShowStatus(const QString& text) {
    messages().status(text);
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
