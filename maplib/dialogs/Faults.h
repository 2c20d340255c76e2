// What is wrong in a window's fields, shown at each field while one types: a red ground, and the reason as its hint. A
// window asks for each field anew after every change, and lets "Ok" through when nothing is wrong.
//
//     faults_.clear();
//     faults_.number(*ui_->EditSkala, 1, 999999999, para_.scale);
//     faults_.require(*ui_->EditNamn, !name.isEmpty(), QStringLiteral("Namnet saknas"));
//     ui_->BitBtnOk->setEnabled(!faults_.first());
#pragma once

#include <QPointer>
#include <QString>
#include <vector>

class QLineEdit;
class QWidget;

class Faults {
public:
    void clear();
    bool require(QWidget& field, bool good, const QString& reason); // `good` again
    // A number between both, with a comma or a point. `value` stays as it was when it is none.
    bool number(QLineEdit& field, double min, double max, double& value);
    bool number(QLineEdit& field, double min, double max);
    // The same for a field of a settings file: a macro ("%2%") may stand there.
    bool numberOrMacro(QLineEdit& field, double min, double max);
    // Why a text cannot stand between quotes in a settings file; empty: it can.
    static QString unquotable(const QString& text, bool needed = false);
    static QString notAMap(const QString& text); // the same for the name of a map
    QWidget* first() const { return marked_.empty() ? nullptr : marked_.front().data(); }

private:
    std::vector<QPointer<QWidget>> marked_;
};
