// What a person chooses for one kind of run, shown in the run's window (RunWindow.h) in place of its list of commands,
// and the editor of its settings files. A room's add_ROOM_runs() adds both beside the run itself:
//
//     Runs::add({'K', QStringLiteral("KONTROLL"), KontFrm::RunCheck});
//     addRunWindows({'K', makeCheckPage, KontFIns::EditCheckSettings});
#pragma once

#include <QStringList>
#include <QWidget>
#include <functional>
#include <memory>

class Run;

class RunPage : public QWidget {
public:
    using QWidget::QWidget;
    virtual QString missing() const = 0; // what there is to fill in first: " Utkatalog"; empty: the run can start
    virtual bool confirmStart(const QString& caption); // asks before a start
    virtual void take() = 0;                           // what is chosen goes into the run
    virtual QStringList settings() const = 0;          // the same as a settings file
    virtual QString helpTopic() const { return {}; }   // a page of the help "Rivy"; empty: there is none
    std::function<void()> changed;                     // told by the page, so that its window can ask missing() again
    std::function<void()> start;                       // given by the window: starts the run as it is now
};

struct RunWindows {
    char letter;                                // of the run
    std::unique_ptr<RunPage> (*page)(Run& run); // null: the run's window shows its list of commands
    // Edits a settings file, or a new one when `spec` is empty; `spec` is the file that was saved or opened last. Null:
    // there is no editor.
    bool (*edit)(QString& spec);
};

void addRunWindows(const RunWindows& windows);
const RunWindows* runWindowsOf(char letter); // null: the run has none
