// A section of an exchange's settings file as its editor shows it: the form of the section's keys, and what stands
// beside it.
#pragma once

#include "maplib/dialogs/settings/FrameLista.h"
#include "rivycmd/cmd/window/KeysPage.h"

#include <QRegularExpression>
#include <QVBoxLayout>

template <class Job> class SectionForm : public JobPage<Job> {
public:
    // `fresh`: the lines of a new file, which begins with more than a run takes for granted.
    SectionForm(const std::vector<SettingsKey<Job>>& keys, char section, const QStringList& fresh)
        : JobPage<Job>(keys, section, Job()), fresh_(fresh) {}

    void setLines(const QStringList& lines) override {
        JobPage<Job>::setLines(lines.isEmpty() ? fresh_ : lines);
        shown();
    }

protected:
    virtual void shown() {}          // other lines are
    void addBelow(QWidget* widget) { // takes the room that the form leaves
        auto* column = static_cast<QVBoxLayout*>(this->layout());
        column->setStretch(0, 0);
        column->insertWidget(1, widget, 1);
    }
    void tell() {
        if (this->changed)
            this->changed();
    }

private:
    const QStringList fresh_;
};

// Lines of a new file but for its outputs or inputs: it has none yet.
inline const QRegularExpression isNoRow(QStringLiteral("^(?!EXPORT:|IMPORT:)"));

// The section with the files: a row an output or an input, which is edited in a dialog.
template <class Job> class RowsForm : public SectionForm<Job> {
public:
    RowsForm(const std::vector<SettingsKey<Job>>& keys, char section, const QStringList& fresh, QStringList Job::*rows,
             const QString& fileHeading)
        : SectionForm<Job>(keys, section, fresh), list(new TFrameLista), rows_(rows) {
        list->newRow = QStringLiteral("; P L Y T ;");
        list->headings = {QStringLiteral("Nytt delblad"), QStringLiteral("Urval"), fileHeading};
        list->SetColumnFormats(QStringLiteral("-14s,-28s,-30s"));
        list->OnChanged = [this] {
            this->job.*rows_ = list->rows;
            this->tell();
        };
        this->addBelow(list);
        this->addStart();
    }
    TFrameLista* const list;

protected:
    void shown() override {
        list->rows = this->job.*rows_;
        list->RefreshRows();
    }

private:
    QStringList Job::*const rows_;
};
