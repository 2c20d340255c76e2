// HTML texts from handheld devices become RTF: one walk over the text, no document tree, nothing loaded. Tags and
// entities that the settings file rtfhtml.ini names, section [html2rtf], become the RTF written there.
#pragma once

#include <QHash>
#include <QString>
#include <QStringList>

class HtmlToRtf {
public:
    // `settings` is the file's path; by default rtfhtml.ini in the program folder. It may be missing.
    explicit HtmlToRtf(const QString& settings = {});
    QString convert(const QString& html); // one text per converter

private:
    using Values = std::vector<std::pair<QString, QString>>;
    void parse(QStringView html);
    void tag(const QString& name, bool closing, QStringView text);
    void entity(const QString& text);
    void text(QStringView characters, bool dropControls = true);
    void character(char16_t c);
    void control(const QString& rtf);

    void font(const QString& name);
    void color(const char* word, QString color);
    void align(const QString& how);
    void size(int points);
    void toggle(const char* word, bool on, bool& state);

    QHash<QString, QString> rules_; // tag name, "/name" or "&entity;" to RTF
    QString body_;
    QStringList fonts_, colors_;
    int size_ = 20; // points
    bool italic_ = false, underline_ = false;
};

// A text that begins as an HTML page does, converted; any other text unchanged.
QString HtmlTillRtf(const QString& text);
