// The parameters of the check functions, told once for each function: which fields they have, in which order, with
// which limits and captions. One walk over them reads them from a settings file ("2.000 ; 1.000 ; Nej"), writes them
// back, or describes them on a report.
#pragma once

#include <QString>
#include <QStringList>
#include <vector>

struct TProjektion;

class ParaFields {
public:
    virtual ~ParaFields() = default;

    struct Range {
        double min = -1e300, max = 1e300;
    };
    enum Unit { None, Metres, MapUnits, Millimetres, Degrees };
    struct Word {
        QString written; // its first letter is enough
        QString shown;
    };

    virtual void yesNo(bool& value, const QString& caption) = 0;
    virtual void number(double& value, Range range, const QString& caption, int shownDecimals = 3,
                        Unit unit = None) = 0;
    virtual void integer(int& value, int min, int max, const QString& caption) = 0;
    // `value` is a word's place in the list; for any other word `otherwise`, or as it was when that is negative.
    virtual void word(int& value, const std::vector<Word>& words, int otherwise, const QString& caption) = 0;
    virtual void letter(QChar& value, const QString& caption) = 0;
    virtual void text(QString& value, const QString& caption) = 0;
    virtual void rest(QString& value, const QString& caption) = 0;       // all that is left, with its ";"
    virtual void projection(TProjektion& value, const QString& caption); // likewise

    virtual bool none() { return false; } // when reading: there is only "-"
    virtual void refuse() {}              // when reading: what has been read is not valid
    virtual bool describing() const { return false; }
    virtual void line(const QString&) {}       // when describing: a line of its own
    virtual void replaceAll(const QString&) {} // when writing: the whole string
};

class ParaReader : public ParaFields {
public:
    explicit ParaReader(const QString& text);
    bool ok() const { return ok_; }

    void yesNo(bool&, const QString&) override;
    void number(double&, Range, const QString&, int, Unit) override;
    void integer(int&, int, int, const QString&) override;
    void word(int&, const std::vector<Word>&, int, const QString&) override;
    void letter(QChar&, const QString&) override;
    void text(QString&, const QString&) override;
    void rest(QString&, const QString&) override;
    bool none() override;
    void refuse() override { ok_ = false; }

private:
    QString next();
    QString rest_;
    bool ok_ = true;
};

class ParaWriter : public ParaFields {
public:
    QString text() const; // "-" without any field

    void yesNo(bool&, const QString&) override;
    void number(double&, Range, const QString&, int, Unit) override;
    void integer(int&, int, int, const QString&) override;
    void word(int&, const std::vector<Word>&, int, const QString&) override;
    void letter(QChar&, const QString&) override;
    void text(QString&, const QString&) override;
    void rest(QString&, const QString&) override;
    void replaceAll(const QString& text) override { fields_ = {text}; }

private:
    QStringList fields_;
};

// Lines for a report: "  Räkna längder och arealer JA".
class ParaLines : public ParaFields {
public:
    // Values stand `gap` characters after the widest caption; 0: directly after their own.
    explicit ParaLines(int gap) : gap_(gap) {}
    QStringList lines() const;

    void yesNo(bool&, const QString&) override;
    void number(double&, Range, const QString&, int, Unit) override;
    void integer(int&, int, int, const QString&) override;
    void word(int&, const std::vector<Word>&, int, const QString&) override;
    void letter(QChar&, const QString&) override;
    void text(QString&, const QString&) override;
    void rest(QString&, const QString&) override;
    bool describing() const override { return true; }
    void line(const QString& text) override { items_.push_back({{}, text}); }

private:
    struct Item {
        QString caption, value;
    };
    std::vector<Item> items_;
    int gap_;
};
