// Reads the handheld's XML front to back, a tag at a time, with the text behind it: names of letters, digits, "-" and
// "_", values between double quotes, comments passed over. Stricter than XML and looser: what TXmlWriter writes and the
// handhelds send back.
//
//     TXMLReader xml(bytes); // which outlive it
//     while (xml.Read())
//         if (xml.kind != TXMLReader::End && xml.name == "bestand")
//             use(xml.attributes, xml.text());
//     if (!xml.problem().isEmpty()) ...
#pragma once

#include <QByteArray>
#include <QString>
#include <vector>

class TXMLReader {
public:
    enum Kind { Start, Empty, End, Instruction };
    struct Attribute {
        QByteArrayView name, value; // as in the file
        qsizetype from, to;         // its bytes, with one blank behind it
        QString text() const { return decode(value); }
    };

    explicit TXMLReader(QByteArrayView bytes) : bytes_(bytes) {}
    bool Read(); // false at the end of the root element, and at a fault

    Kind kind = Start;
    QByteArrayView name;
    std::vector<Attribute> attributes;
    qsizetype from = 0, to = 0; // the tag's bytes
    QString text() const;       // without the blanks around it

    QString problem() const; // what is wrong and where, for people; empty when all is well
    static QString decode(QByteArrayView value);

private:
    char next() const { return at_ < bytes_.size() ? bytes_[at_] : '\0'; }
    bool take(QByteArrayView expected);
    void skipBlanks();
    bool skipComments();
    QByteArrayView takeName();
    bool skipPast(QByteArrayView end);
    bool readTag();
    bool readAttributes();
    bool nest();
    bool readText();

    const QByteArrayView bytes_;
    qsizetype at_ = 0;
    std::vector<QByteArrayView> open_;
    QByteArray text_;
    bool literal_ = false; // the text has no entities
    bool ended_ = false, broken_ = false;
};
