// A free text of the stand on one of the pages: read there, written in the editor that opens at a click.
#pragma once

#include "plan/stands/standwindow/StandPart.h"

class QTextEdit;

class NotesPage : public StandPart {
public:
    // `type` of the free text; the controls go by their names.
    NotesPage(TFormMdiFplAvd& window, StandPage page, int type, const QString& text, const QString& button);
    void standChanged() override;
    void pageShown() override;
    void edit();

private:
    bool eventFilter(QObject* object, QEvent* event) override;
    QTextEdit* text_;
    const int type_;
    bool loaded_ = false; // the text is the current stand's
};
