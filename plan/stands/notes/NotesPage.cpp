#include "plan/stands/notes/NotesPage.h"

#include "plan/data/property/FreeTexts.h"
#include "plan/stands/notes/RichEdit.h"
#include "plan/stands/standwindow/FplAvd.h"
#include "platform/widgets/Application.h"

#include <QMouseEvent>
#include <QPushButton>
#include <QTextBlock>

NotesPage::NotesPage(TFormMdiFplAvd& window, StandPage page, int type, const QString& text, const QString& button)
    : StandPart(window), text_(window.control<QTextEdit>(text)), type_(type) {
    this->page = int(page);
    // Reached with the mouse or by the button: someone who tabs through the page meets no editor.
    text_->setFocusPolicy(Qt::ClickFocus);
    text_->viewport()->installEventFilter(this);
    text_->installEventFilter(this);
    connect(window.control<QPushButton>(button), &QPushButton::clicked, this, [this] { edit(); });
}

void NotesPage::standChanged() {
    if (std::exchange(loaded_, false))
        text_->clear();
}

// Letters have the sizes that were given them; beside a form with larger text they grow with it.
static void grow(QTextDocument& text, double factor) {
    for (QTextBlock block = text.begin(); block.isValid(); block = block.next()) {
        std::vector<std::pair<QTextCursor, double>> sizes;
        for (auto piece = block.begin(); !piece.atEnd(); ++piece) {
            const QTextFragment fragment = piece.fragment();
            QTextCursor letters(&text);
            letters.setPosition(fragment.position());
            letters.setPosition(fragment.position() + fragment.length(), QTextCursor::KeepAnchor);
            if (fragment.charFormat().fontPointSize() > 0)
                sizes.emplace_back(letters, fragment.charFormat().fontPointSize() * factor);
        }
        for (auto& [letters, size] : sizes) {
            QTextCharFormat format;
            format.setFontPointSize(size);
            letters.mergeCharFormat(format);
        }
    }
}

void NotesPage::pageShown() {
    if (loaded_ || !window().hasStand())
        return;
    constexpr double usual = 9; // points, of a form that has not grown
    showRichText(*text_, LasFritext(type_, window().plan()));
    grow(*text_->document(), text_->font().pointSizeF() / usual);
    loaded_ = true;
}

void NotesPage::edit() {
    if (!window().hasStand() || !window().followOthers())
        return;
    editFreeText(type_, window().plan());
    loaded_ = false;
    pageShown();
}

bool NotesPage::eventFilter(QObject* object, QEvent* event) {
    if (object == text_ && event->type() == QEvent::FontChange && std::exchange(loaded_, false) &&
        window().isInFront(StandPage(page)))
        pageShown();
    if (object != text_ && event->type() == QEvent::MouseButtonRelease &&
        static_cast<QMouseEvent*>(event)->button() == Qt::LeftButton)
        guarded(text_->objectName(), [this] { edit(); });
    return false;
}
