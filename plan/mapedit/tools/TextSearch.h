// Finds the map's texts by a pattern and gives them other words.
#pragma once

#include "maplib/store/MapEdit.h"

#include <optional>

class TextSearch {
public:
    struct Wanted {
        QString pattern;           // "*" any letters, "?" one; large and small letters are the same
        bool registerText = false; // what the text is called in the register, in place of what the map shows
        std::optional<int> code;   // none: all
    };
    void find(const Wanted& wanted); // the first hit is the current one
    void clear() { hits_.reset(); }

    int count() const { return hits_ ? int(hits_->size()) : -1; } // -1: nothing has been searched for
    int current() const { return current_; }                      // from 0
    void step(int by) { current_ = std::clamp(current_ + by, 0, std::max(0, count() - 1)); }
    // The current hit becomes the text that is worked on. Its code; nothing when it is gone.
    std::optional<int> choose() const;

    bool deletes(const QString& with) const { return with.isEmpty() && !registerText_; }
    // An empty map text goes away. What has changed must be drawn anew.
    Box replace(const QString& with); // the current hit, which then is none any more
    Box replaceAll(const QString& with);

private:
    struct Hit {
        int code;
        TextRef text;
    };
    void replace(MapEdit& edit, const Hit& hit, const QString& with, Box& changed) const;

    std::optional<std::vector<Hit>> hits_;
    int current_ = 0;
    bool registerText_ = false;
};
