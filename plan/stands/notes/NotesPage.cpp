#include "plan/stands/notes/NotesPage.h"

#include "plan/data/property/FreeTexts.h"
#include "plan/stands/notes/RichEdit.h"
#include "plan/stands/standwindow/FplAvd.h"
#include "platform/widgets/Application.h"

#include <QMouseEvent>
#include <QPushButton>

NotesPage::NotesPage(TFormMdiFplAvd& window, StandPage page, int type, const QString& text, const QString& button)
    : StandPart(window), text_(window.control<QTextEdit>(text)), type_(type) {
    this->page = int(page);
    // Reached with the mouse or by the button: someone who tabs through the page meets no editor.
    text_->setFocusPolicy(Qt::ClickFocus);
    text_->viewport()->installEventFilter(this);
    connect(window.control<QPushButton>(button), &QPushButton::clicked, this, [this] { edit(); });
}

void NotesPage::standChanged() {
    if (std::exchange(loaded_, false))
        text_->clear();
}

void NotesPage::pageShown() {
    if (loaded_ || !window().hasStand())
        return;
    showRichText(*text_, LasFritext(type_, window().plan()));
    loaded_ = true;
}

void NotesPage::edit() {
    if (!window().hasStand())
        return;
    pageShown();
    bool refused = false;
    while (RedigeraText({}, text_)) {
        if (SparaFritext(type_, storedRichText(*text_), window().plan()))
            return;
        refused = true; // it has said why; the editor opens again with the text
    }
    if (refused) {
        loaded_ = false; // what is stored is shown
        pageShown();
    }
}

bool NotesPage::eventFilter(QObject*, QEvent* event) {
    if (event->type() == QEvent::MouseButtonRelease && static_cast<QMouseEvent*>(event)->button() == Qt::LeftButton)
        guarded(text_->objectName(), [this] { edit(); });
    return false;
}
