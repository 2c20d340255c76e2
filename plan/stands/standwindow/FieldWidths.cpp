#include "plan/stands/standwindow/FieldWidths.h"

#include <QComboBox>
#include <QLineEdit>
#include <QVariant>

void setFieldWidths(QWidget* form) {
    for (QWidget* field : form->findChildren<QWidget*>()) {
        const QVariant chars = field->property("chars");
        if (!chars.isValid())
            continue;
        const int text = field->fontMetrics().horizontalAdvance(u'0') * chars.toInt();
        if (auto* combo = qobject_cast<QComboBox*>(field)) {
            combo->setMinimumContentsLength(1);
            combo->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
            combo->setFixedWidth(text + (field->property("arrowInside").toBool() ? 12 : 30));
        } else if (qobject_cast<QLineEdit*>(field)) {
            if (chars.toInt() == 0)
                continue;
            field->setFixedWidth(text + 12);
        } else {
            field->setMinimumWidth(text);
            continue;
        }
        // Else a row of such fields would ask for all the room there is.
        field->setSizePolicy(QSizePolicy::Fixed, field->sizePolicy().verticalPolicy());
    }
}

void emphasise(QWidget* text, bool bold, QColor color) {
    QFont font;
    font.setResolveMask(0); // the rest comes from the form
    font.setBold(bold);
    text->setFont(font);
    if (!color.isValid())
        return;
    QPalette colors = text->palette();
    colors.setColor(QPalette::WindowText, color);
    colors.setColor(QPalette::Text, color); // on a white panel
    text->setPalette(colors);
}
