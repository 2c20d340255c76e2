// PRINTFLAGG of the property register: the choices of the last printing, one character each, which the reports read.
#pragma once

#include <QStringList>

class PrintFlags {
public:
    static constexpr int summaries = 12; // positions 1 to 12: parts of the main report
    enum Position {
        Layout = 30,
        NoNatureClass = 33,
        OwnNotes = 34, // 0 none, 1 one empty line, 2 three
        History = 35,
        CurrentSelection = 36,
        PageNumbers = 37,
        Date = 38,
        Logo = 39,
        Length = 40
    };

    explicit PrintFlags(const QString& stored = {}) { text_ = stored.leftJustified(Length, u'0', true); }
    const QString& text() const { return text_; }
    int at(int position) const { return position >= 1 && position <= Length ? text_[position - 1].digitValue() : 0; }
    bool is(int position) const { return at(position) == 1; }
    void put(int position, QChar value) { text_[position - 1] = value; }
    void set(int position, bool on) { put(position, QChar(on ? u'1' : u'0')); }
    bool operator==(const PrintFlags&) const = default;

private:
    QString text_;
};

// The main report's parts; number 1 is the property page. The list begins with an empty entry.
const QStringList& summaryNames();
