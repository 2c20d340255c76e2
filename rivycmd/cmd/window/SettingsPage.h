// One kind of section of a settings file as controls. The editor around it (CmdGrund.h) reads and writes the file.
#pragma once

#include "maplib/dialogs/Faults.h"

#include <QStringList>
#include <QWidget>
#include <functional>

class SettingsPage : public QWidget {
public:
    using QWidget::QWidget;
    // The section's lines as they stand in the file, macros and all. What they do not say has its start value, so that
    // no lines at all make a new section.
    virtual void setLines(const QStringList& lines) = 0;
    virtual QStringList lines() const = 0;
    virtual void check(Faults& faults) { (void)faults; } // marks what the run would refuse
    // What stands behind the tab's caption: "Format = HPGL"; empty: nothing.
    virtual QString summary() const { return {}; }

    // The file has several sections of a kind, so a start key in one of them must let the reading go on (STARTMENY ends
    // it).
    bool several = false;
    std::function<void()> changed; // told by the page; not while it is being filled
};
