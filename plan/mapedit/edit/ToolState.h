// What the drawing-tool window and the tools have chosen together: one for the program, kept while it runs.
#pragma once

#include "maplib/Codes.h"
#include "maplib/store/MapStore.h"

#include <QString>
#include <array>

struct ToolState {
    ObjectType kind = ObjectType::Line;    // of the objects that are worked on
    std::array<int, Codes::types> codes{}; // of new objects, a kind each

    struct Parallel {
        double width = 1; // mm on the map, from side to side
        int centre = -1;  // line code that the middle line gets; -1: there is none
    };
    std::array<Parallel, 4> parallels;
    double strokeLength = 1;   // mm on the map, of perpendicular strokes
    int rightAngledWidth = 40; // map units; of the last right-angled figure

    // What new texts and symbol strings say.
    struct Lettering {
        QString text, group; // the group's name in the register; empty: none
        int alignment = 7;   // as stored: 1..9, 7 the base line's beginning
        double height = 2.5; // mm; like the rest where the code leaves the style free
        bool italic = false, bold = false, underline = false;
        std::array<char, TAttriRec::dataSize> record{}; // of a map of place names; see PlaceName.h

        LetterStyle style() const;
    };
    std::array<Lettering, 2> letterings; // texts, symbol strings
    // What the window does with the texts when a tool has ended: the fields are emptied for a new one, or the dialog
    // opens with the one that was fetched.
    enum class Afterwards { Nothing, NewText, EditText } afterwards = Afterwards::Nothing;
    Lettering& lettering(bool symbols) { return letterings[symbols]; }

    // The object of each kind that was fetched or made last; the attribute window shows it. One that is gone reads as
    // none.
    struct Current {
        Ref<PointObject> point;
        Ref<Line> line;
        Ref<Area> area;
        TextRef text; // or symbol string

        const AttributeRecords* attributes(ObjectType type) const; // null: there is no such object
        // Calls `use` with the reference to the object of a kind, and gives what it returns.
        template <class Use> auto visit(ObjectType type, Use use) const {
            switch (type) {
            case ObjectType::Point:
                return use(point);
            case ObjectType::Line:
                return use(line);
            case ObjectType::Area:
                return use(area);
            case ObjectType::Text:
            case ObjectType::Symbol:
                break;
            }
            return use(text.group);
        }
    } current;

    int& code(ObjectType type) { return codes[size_t(type)]; }
    bool areas() const { return kind == ObjectType::Area; }
};

ToolState& toolState();
