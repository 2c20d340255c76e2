// The drop-down lists of a run's window that stand for whole sections of its settings. A list says what the section
// holds now, or names the file ("Ef", "Ep" ...) that it takes its lines from; ".." opens the sections in their editor.
#pragma once

#include "rivycmd/cmd/SettingsKey.h"

#include <functional>
#include <map>

class QComboBox;
class QToolButton;

class SectionLists {
public:
    struct List {
        char letter; // of the section
        QComboBox* combo;
        QToolButton* dots;
    };
    struct Run {
        char letter;
        std::function<QString(char section)> describe;  // in a few words
        std::function<QStringList(char section)> write; // with its heading
        std::function<bool(const QStringList& lines)> read;
        bool (*edit)(char front, QStringList& sections); // true when they were changed
    };
    // `links`: the files that the run's settings have named, by section.
    SectionLists(Run run, std::vector<List> lists, const std::map<char, QString>& links);

    QStringList sections() const; // as a settings file has them, linked or written out
    std::function<void()> changed;

private:
    QString kind(const List& list) const; // "Ef"
    void choose(const List& list);
    void edit(const List& list);

    const Run run_;
    const std::vector<List> lists_;
};

namespace SettingsKeys {

// Sections into a job, their links followed. False after a report.
template <class Job>
bool readSections(char run, const std::vector<SettingsKey<Job>>& keys, Job& job, const QStringList& lines) {
    struct Hooks : SettingsHooks {
        const std::vector<SettingsKey<Job>>& keys;
        Job& job;
        Hooks(const std::vector<SettingsKey<Job>>& keys, Job& job) : keys(keys), job(job) {}
        Value value(const QString& key, const QString& value, int number) override {
            return SettingsKeys::read(keys, job, key, value, number);
        }
    } hooks(keys, job);
    return KommTolk::InterpretCommandFile(run, {}, {}, hooks, &lines) != KommTolk::End::Failed;
}

} // namespace SettingsKeys

// The sections of a job whose keys are a table.
template <class Job>
SectionLists::Run sectionsOf(char run, Job& job, const std::vector<SettingsKey<Job>>& keys,
                             QString (*describe)(const Job&, char), QStringList (*write)(const Job&, char),
                             bool (*edit)(char, QStringList&)) {
    return {run, [&job, describe](char section) { return describe(job, section); },
            [&job, write](char section) { return write(job, section); },
            [&job, &keys, run](const QStringList& lines) { return SettingsKeys::readSections(run, keys, job, lines); },
            edit};
}
