// Writes XML front to back, to the byte as the handhelds read it: a blank before each ">", lines that end in CR LF,
// a blank of indentation for each enclosing element. Misuse throws std::logic_error.
//
//     TXmlWriter xml("gsy", file);
//     xml.StartElement("bestand");
//     xml.AddAttribute("hkl", u"G1");
//     xml.EndElement(); // <bestand hkl="G1" />
#pragma once

#include "platform/base/Files.h"

#include <QStringList>
#include <vector>

QString EscapeXml(QString text);   // "&", ">" and "<" as entities, nothing else
QString UnescapeXml(QString text); // and back

class TXmlWriter {
public:
    // The file outlives the writer and is committed after its end; its failed writes show there.
    TXmlWriter(QByteArrayView root, Files::AtomicWriter& file);
    ~TXmlWriter(); // ends all open elements
    TXmlWriter(const TXmlWriter&) = delete;
    TXmlWriter& operator=(const TXmlWriter&) = delete;

    void StartElement(QByteArrayView name);
    void EndElement();

    // Only directly after StartElement. Optimised, 0, false and empty texts are left out.
    void AddAttribute(QByteArrayView name, QStringView text); // trimmed; ' in place of "
    void AddFloatAttribute(QByteArrayView name, double value);
    void AddFloatAttribute(QByteArrayView name, float value); // 2.6, not 2.59999990463257
    void AddIntegerAttribute(QByteArrayView name, qint64 value);
    void AddBooleanAttribute(QByteArrayView name, bool value);

    void AddCData(const QString& text);
    // An "item" for each line with `value` and `display`. When the first line has a "=", they stand on its two sides in
    // every line; else the value is the line's code, or its place when there are no codes.
    void AddList(const QStringList& lines, const std::vector<int>& codes = {});

    void PushOptimize() { push(true); }
    void PushNoOptimize() { push(false); }
    void PopOptimize();

private:
    void push(bool optimize);
    void closeTag();
    void put(QByteArrayView bytes);
    void putAttribute(QByteArrayView name, QByteArrayView value);

    Files::AtomicWriter& file_;
    QByteArray buffer_;
    QByteArrayList open_;
    std::vector<bool> pushed_;
    bool optimize_ = false, tagOpen_ = false;
};
