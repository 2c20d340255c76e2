// The lines of one section of a settings file as it is written: items side by side on lines of at most 77 characters,
// and an empty line at the end.
#pragma once

#include <QString>
#include <QStringList>

class SectionLines {
public:
    explicit SectionLines(const QString& heading) : lines_{heading} {}

    void add(const QString& item) {
        constexpr qsizetype longest = 77;
        const QString joined = pending_.isEmpty() ? item : pending_ + QStringLiteral("  ") + item;
        if (!pending_.isEmpty() && joined.size() > longest) {
            lines_ += pending_;
            pending_ = item;
        } else {
            pending_ = joined;
        }
    }
    void addAlone(const QString& item) { // on a line of its own
        if (!pending_.isEmpty())
            lines_ += pending_;
        pending_.clear();
        lines_ += item;
    }
    QStringList lines() const {
        return pending_.isEmpty() ? lines_ + QStringList{{}} : lines_ + QStringList{pending_, {}};
    }

private:
    QStringList lines_;
    QString pending_;
};
