#include "maplib/dialogs/MyWindows.h"

#include "maplib/state/Meny.h"
#include "platform/base/Messages.h"

#include <QLabel>
#include <QPointer>
#include <QScreen>
#include <QVBoxLayout>

namespace {

QPointer<TFormInfoText> infoWindow;

} // namespace

TFormInfoText::TFormInfoText(QWidget* parent)
    : QDialog(parent, Qt::Dialog | Qt::CustomizeWindowHint | Qt::WindowTitleHint | Qt::WindowStaysOnTopHint) {
    setObjectName(QStringLiteral("FormInfoText"));
    LabelInfo = new QLabel(this);
    LabelInfo->setObjectName(QStringLiteral("LabelInfo"));
    LabelInfo->setAlignment(Qt::AlignCenter);
    LabelInfo->setWordWrap(true);
    (new QVBoxLayout(this))->addWidget(LabelInfo);
    setFixedSize(458, 107);
}

namespace MyInfTxt {

void ShowInfoText(const QString& text) {
    if (!messages().attended()) {
        messages().status(text);
        return;
    }
    if (!infoWindow) {
        infoWindow = new TFormInfoText;
        const QRect screen = infoWindow->screen()->availableGeometry();
        infoWindow->move(screen.left() + (screen.width() - infoWindow->width()) / 2,
                         screen.top() + (screen.height() - infoWindow->height()) / 5);
        Meny::setStatusReceiver([](const QString& status) {
            if (!infoWindow)
                return;
            infoWindow->LabelInfo->setText(status);
            infoWindow->LabelInfo->repaint(); // the run that says it lets no events through
        });
    }
    infoWindow->setWindowTitle(text);
    infoWindow->show();
}

void CloseInfoText() {
    Meny::setStatusReceiver({});
    delete infoWindow;
}

} // namespace MyInfTxt
