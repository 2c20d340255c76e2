// A settings file as its editor keeps it: sections in their order, each with its lines or the file that it takes them
// from. Nothing is interpreted, so macros, unknown keys and notes come back as they were. The editor's pages, its list
// of sections and its text view are three views of this.
#pragma once

#include <QString>
#include <QStringList>
#include <vector>

struct SettingsSection {
    char letter = 'n'; // of its page, see CmdPUtil::SectionLetter
    QString heading;   // "#KARTA"
    QString note,
        link; // what stands behind the heading; the spec of the linked file ("P Skog"), which then has the lines
    QStringList lines;

    QStringList text() const; // with the heading
};

class SettingsText {
public:
    explicit SettingsText(char run, const QStringList& lines = {}); // `run` is the letter of the run: E, K, O, P

    char run;
    QStringList before; // what stands above the first heading
    std::vector<SettingsSection> sections;
    QStringList prompts; // what a person is asked for %1%, %2% ...

    QStringList lines() const;
    void letReadingGoOn();               // past a start from the window, for sections that follow
    int find(char letter) const;         // the first section of that letter; -1: there is none
    int deepestLink() const;             // the highest project level that a link names; 0 without links
    int parameters() const;              // the highest n of %n%; 0 without any
    QStringList proposedPrompts() const; // for map and sheets that come from a parameter
};
