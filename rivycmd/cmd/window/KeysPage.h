// A section of a settings file as a form that is made from the table of its keys (SettingsKey.h):
//
//     editor.addPage('f', QStringLiteral("Format"), QStringLiteral("Format"), QStringLiteral("#FORMAT"),
//                    new JobPage<ExportJob>(ExpoKomm::Keys(), 'f', ExportJob()));
//
// Each key has a line with its fields; one that does not apply has none. Macros stay as they are. Keys that the form
// does not show, or whose values it cannot read, stand in a field of their own and are written as they were.
#pragma once

#include "rivycmd/cmd/SettingsKey.h"
#include "rivycmd/cmd/window/SettingsPage.h"

class FieldsForm;
class QComboBox;
class QLineEdit;

class KeysPage : public SettingsPage {
public:
    struct Key {
        QString name;
        std::function<void(Fields&)> fields;
        std::function<bool()> applies; // null: always
    };
    KeysPage(std::vector<Key> keys, std::function<void()> reset);
    ~KeysPage() override;

    // Before the first lines are set:
    void setSecondColumn(const QString& key) { second_ = key; } // its line and those after it stand beside the others
    void addStart(); // the section ends with what happens at a start: at once, after a look, or from the window

    void setLines(const QStringList& lines) override;
    QStringList lines() const override;
    void check(Faults& faults) override;
    QString summary() const override { return summarize ? summarize() : QString(); }
    void showValues(); // anew, after a change that no field has made
    std::function<QString()> summarize;
    std::function<void()> before; // each walk over the keys: what other sections say that these depend on

private:
    void readLine(const QString& line);
    bool readKey(int key, qsizetype& at, const QString& line);
    bool readStart(const QString& key);
    void walk(Fields& form);

    std::vector<Key> keys_;
    std::function<void()> reset_;
    QString second_;
    std::unique_ptr<FieldsForm> form_;
    QLineEdit* others_; // keys without a line
    QWidget* othersLine_;
    QComboBox* start_ = nullptr;
};

template <class Job> class JobPage : public KeysPage {
public:
    JobPage(const std::vector<SettingsKey<Job>>& keys, char section, const Job& start)
        : KeysPage(rows(keys, section), [this, start] { job = start; }), job(start) {}
    Job job; // as far as the form's texts are values

private:
    std::vector<Key> rows(const std::vector<SettingsKey<Job>>& keys, char section) {
        std::vector<Key> rows;
        for (const SettingsKey<Job>& key : keys)
            if (key.section == section && key.applies != SettingsKeys::never<Job>)
                rows.push_back({QString::fromUtf16(key.name), [this, &key](Fields& f) { key.fields(f, job); },
                                [this, &key] { return !key.applies || key.applies(job); }});
        return rows;
    }
};
