// The values of settings files, told once: a function walks over an object's fields and says of each what it may be,
// what people call it and which control shows it. One walk reads them from a text, writes them back, describes them on
// a report, or makes their form:
//
//     void split(Fields& f, CheckParameters& p) {
//         f.number(p.topology.endDistance, {0, 1e300}, QStringLiteral("Avstånd linjeslut - linje"), 3, Fields::Metres);
//         f.yesNo(p.topology.storeConnections, QStringLiteral("Lagra i åtgärdsfilen"));
//     }
//
// Which fields there are may depend on those before them. Here are the walks over one text with ";" between its fields
// ("2.000 ; 1.000 ; Nej"); those over the values of a key are in SettingsKey.h.
#pragma once

#include "maplib/draw/OutputDriver.h"

#include <QString>
#include <QStringList>
#include <vector>

struct TDelbladUrval;
struct TProjektion;
struct TUtbredning;

class Fields {
public:
    virtual ~Fields() = default;

    struct Name {
        QString caption;
        const char* control; // objectName, "EditMarginal"; null: a form finds one
        bool inside;         // a form shows the caption in the empty control, not beside it
        Name(const QString& caption = {}, const char* control = nullptr, bool inside = false)
            : caption(caption), control(control), inside(inside) {}
    };
    struct Range {
        double min = -1e300, max = 1e300;
        double editMin = min, editMax = max; // what an editor accepts, where that is less
        int written = -1;                    // decimals in a file; -1: as many as it takes
    };
    enum Unit { None, Metres, MapUnits, Millimetres, Degrees };
    static QString unitText(double value, Unit unit); // " m (=0.400 mm)", by the scale of the map that is loaded
    struct Word {
        QString written; // its first letter is enough
        QString shown;
    };
    // The word itself, else the first one that begins like it; -1: none.
    static int find(const std::vector<Word>& words, const QString& text);

    // Each gives true when the value has just been read: then a function may look at it, and refuse() it.
    virtual bool yesNo(bool& value, const Name& name) = 0;
    virtual bool number(double& value, Range range, const Name& name, int shownDecimals = 3, Unit unit = None) = 0;
    virtual bool integer(int& value, Range range, const Name& name) = 0;
    bool integer(int& value, int min, int max, const Name& name) {
        return integer(value, Range{double(min), double(max)}, name);
    }
    // `value` is a word's place in the list; for any other word `otherwise`, or as it was when that is negative.
    virtual bool word(int& value, const std::vector<Word>& words, int otherwise, const Name& name) = 0;
    virtual bool letter(QChar& value, const Name& name) = 0;
    virtual bool text(QString& value, const Name& name) = 0;
    virtual bool file(QString& value, const Name& name) { return text(value, name); } // its path
    virtual bool rest(QString& value, const Name& name) = 0;                          // all that is left, with its ";"
    virtual bool projection(TProjektion& value, const Name& name);                    // likewise

    // A group that can be off: "N" in place of a key's first value, or before it when it is written ("N0"). False: its
    // fields do not follow.
    virtual bool on(bool& flag, const Name& name);
    // A word in place of all values.
    virtual bool instead(bool& flag, const QString& word, const Name& name);
    virtual bool choice(int& value, const QStringList& words,
                        const Name& name);              // a whole word of the list, in any case
    virtual bool colour(Cmyk& value, const Name& name); // "0:70:100:0", "07A0"
    // Of a settings file, "P Skog". `kind` is that of the files to choose from ("M_"); empty: any text.
    virtual bool spec(QString& value, const Name& name, const QString& kind = {});
    virtual bool sheets(TDelbladUrval& value, const Name& name); // FILVAL
    virtual bool extent(TUtbredning& value, const Name& name);   // KAPREKT, with its values
    // BASKAT, "%ACTBASKAT%" for the map that is open. True when the run must go to that map now.
    virtual bool map(QString& value, const Name& name);
    virtual bool raw(QString& value, const Name& name) { return text(value, name); } // written as it stands, unquoted

    virtual bool oneOf(QString& value, const QStringList& /*proposals*/, const Name& name) { return raw(value, name); }

    // The next fields count only when `on`; true when they are there all the same. A form greys them.
    virtual bool follows(bool on) { return on; }
    // The key stands in a file only where its values are not the map's own (`differs`); an editor asks a person. False:
    // no fields follow.
    virtual bool own(bool /*differs*/, const Name&) { return true; }
    // A key without values. True when it has just been read.
    virtual bool bare() { return false; }

    // When reading.
    virtual bool none() { return false; }                 // there is only "-"
    virtual void refuse(const QString& /*error*/ = {}) {} // what has been read is not valid; a run reports the error
    virtual void mayEnd() {}                              // a key's line may end before the next value
    // When writing.
    virtual bool writing() const { return false; }
    virtual void again() {}                    // the key once more
    virtual void replaceAll(const QString&) {} // the whole string
    // When a form is made.
    virtual bool forming() const { return false; }
    virtual void note(const QString&) {} // beside the last field
    // When describing.
    virtual bool describing() const { return false; }
    virtual void line(const QString&) {} // a line of its own; on a form the next fields' caption

protected:
    // "07A0", a digit for every tenth percent of a colour, or "0:70:100:0". What is no number changes nothing.
    static void readColour(const QString& text, Cmyk& colour);
};

class FieldReader : public Fields {
public:
    explicit FieldReader(const QString& text);
    bool ok() const { return ok_; }

    bool yesNo(bool&, const Name&) override;
    bool number(double&, Range, const Name&, int, Unit) override;
    bool integer(int&, Range, const Name&) override;
    bool word(int&, const std::vector<Word>&, int, const Name&) override;
    bool letter(QChar&, const Name&) override;
    bool text(QString&, const Name&) override;
    bool rest(QString&, const Name&) override;
    bool instead(bool&, const QString&, const Name&) override;
    bool none() override;
    void refuse(const QString&) override { ok_ = false; }

private:
    QString next();
    QString rest_;
    bool ok_ = true;
};

class FieldWriter : public Fields {
public:
    QString text() const; // "-" without any field

    bool yesNo(bool&, const Name&) override;
    bool number(double&, Range, const Name&, int, Unit) override;
    bool integer(int&, Range, const Name&) override;
    bool word(int&, const std::vector<Word>&, int, const Name&) override;
    bool letter(QChar&, const Name&) override;
    bool text(QString&, const Name&) override;
    bool rest(QString&, const Name&) override;
    bool instead(bool&, const QString&, const Name&) override;
    bool writing() const override { return true; }
    void replaceAll(const QString& text) override { fields_ = {text}; }

private:
    bool add(const QString& text);
    QStringList fields_;
};

// Lines for a report: "  Räkna längder och arealer JA".
class FieldLines : public Fields {
public:
    // Values stand `gap` characters after the widest caption; 0: directly after their own.
    explicit FieldLines(int gap) : gap_(gap) {}
    QStringList lines() const;

    bool yesNo(bool&, const Name&) override;
    bool number(double&, Range, const Name&, int, Unit) override;
    bool integer(int&, Range, const Name&) override;
    bool word(int&, const std::vector<Word>&, int, const Name&) override;
    bool letter(QChar&, const Name&) override;
    bool text(QString&, const Name&) override;
    bool rest(QString&, const Name&) override;
    bool describing() const override { return true; }
    void line(const QString& text) override { add({}, text); }

private:
    struct Item {
        QString caption, value;
    };
    bool add(const Name& name, const QString& value);
    std::vector<Item> items_;
    int gap_;
};
