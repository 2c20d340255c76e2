#include "maplib/dialogs/Faults.h"

#include "maplib/project/ProjUtil.h"
#include "maplib/project/UbeUtils.h"
#include "platform/base/Numbers.h"

#include <QLineEdit>
#include <QRegularExpression>

void Faults::clear() {
    for (const QPointer<QWidget>& field : marked_)
        if (field) {
            field->setPalette({});
            field->setToolTip(field->property("hint").toString());
        }
    marked_.clear();
}

bool Faults::require(QWidget& field, bool good, const QString& reason) {
    if (good || std::find(marked_.begin(), marked_.end(), &field) != marked_.end())
        return good;
    constexpr QColor red(255, 214, 214);
    QPalette palette = field.palette();
    for (const QPalette::ColorRole ground : {QPalette::Base, QPalette::Button})
        palette.setColor(ground, red);
    field.setPalette(palette);
    field.setProperty("hint", field.toolTip());
    field.setToolTip(reason);
    marked_.emplace_back(&field);
    return false;
}

bool Faults::number(QLineEdit& field, double min, double max, double& value) {
    const auto read = UbeUtils::StrToFloatRange(field.text().trimmed(), min, max);
    value = read.value_or(value);
    const QString from = Numbers::formatGeneral(min).replace(u'.', u','),
                  to = Numbers::formatGeneral(max).replace(u'.', u',');
    return require(field, read.has_value(),
                   std::abs(min) >= 1e300 || std::abs(max) >= 1e300
                       ? QStringLiteral("Ska vara ett tal")
                       : QStringLiteral("Ska vara ett tal från %1 till %2").arg(from, to));
}

bool Faults::number(QLineEdit& field, double min, double max) {
    double unused = 0;
    return number(field, min, max, unused);
}

bool Faults::numberOrMacro(QLineEdit& field, double min, double max) {
    return field.text().startsWith(u'%') || number(field, min, max);
}

QString Faults::unquotable(const QString& text, bool needed) {
    if (needed && text.isEmpty())
        return QStringLiteral("Ska fyllas i");
    if (text.contains(u'\''))
        return QStringLiteral("Får inte innehålla '");
    static const QRegularExpression readable(QStringLiteral("^([^%]|%[A-ZÅÄÖ0-9_]+%)*$"));
    return readable.match(text).hasMatch()
               ? QString()
               : QStringLiteral("Tecknet % kan bara stå på båda sidor om en styrparameter: %BASKAT%");
}

QString Faults::notAMap(const QString& text) {
    const QString reason = unquotable(text, true);
    const bool possible = text.contains(u'%') || ProjUtil::IsValidFileName(text);
    return reason.isEmpty() && !possible ? QStringLiteral("Så kan ingen karta heta") : reason;
}
