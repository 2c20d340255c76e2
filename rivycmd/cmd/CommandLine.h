// The command lines of batch files: "EXPORT: 'P Vägar' 0101". Words in quotes are as written, others in upper case. The
// first word with a colon is the command; what stands before it is passed over.
#pragma once

#include <QList>
#include <QString>
#include <QStringList>
#include <optional>

namespace CommandLine {

struct Word {
    QString text;
    QChar quote; // ' or ", or none
};
QList<Word> split(const QString& line);

struct Command {
    QString name;          // without its colon
    QStringList arguments; // nine at most
    QString rest;          // the line after the colon as it stands
};
std::optional<Command> parse(const QString& line);

std::optional<QString> quoted(const QString& text); // nothing when it holds both kinds of quotes
// A value that came from outside, as one word of a line for the system's command processor, or as a part of one that
// stands in quotes already. Nothing when it holds anything that the processor would act on.
std::optional<QString> shellWord(const QString& value, bool inQuotes = false);

} // namespace CommandLine
