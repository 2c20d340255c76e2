#include "plan/mapedit/edit/KnappMen.h"

#include <QGridLayout>
#include <QLabel>

namespace {

struct Colour {
    const char *name, *style;
};
constexpr std::array<Colour, 5> colours{{{"Vit", "background: white; color: black"},
                                         {"Rod", "background: #d02020; color: white"},
                                         {"Gron", "background: #188038; color: white"},
                                         {"Bla", "background: #2050c0; color: white"},
                                         {"Gul", "background: #ffe030; color: black"}}};

} // namespace

TFormGrundKnappMeny::TFormGrundKnappMeny(QWidget* parent) : QWidget(parent, Qt::Tool), panel_(new QWidget(this)) {
    auto* rows = new QGridLayout(panel_);
    rows->setContentsMargins(0, 0, 0, 0);
    rows->setColumnStretch(1, 1);
    for (int i = 0; i < int(colours.size()); ++i) {
        QLabel* field = fields_[size_t(i)] = new QLabel(panel_);
        field->setObjectName(QLatin1StringView("Panel") + QLatin1StringView(colours[size_t(i)].name));
        field->setStyleSheet(QLatin1StringView(colours[size_t(i)].style));
        field->setFrameShape(QFrame::Panel);
        field->setAlignment(Qt::AlignCenter);
        field->setMinimumWidth(fontMetrics().horizontalAdvance(QStringLiteral(" Ctrl+H ")));
        QLabel* meaning = meanings_[size_t(i)] = new QLabel(panel_);
        meaning->setObjectName(QLatin1StringView("Label") + QLatin1StringView(colours[size_t(i)].name));
        meaning->setTextFormat(Qt::PlainText);
        rows->addWidget(field, i, 0);
        rows->addWidget(meaning, i, 1);
    }
    SetButtonLabels({ButtonLabels::none, ButtonLabels::none, ButtonLabels::none, ButtonLabels::none});
}

void TFormGrundKnappMeny::SetButtonLabels(const ButtonLabels& labels) {
    const QString texts[] = {labels.white, labels.red, labels.green, labels.blue, labels.yellow};
    for (size_t i = 0; i < 5; ++i) {
        const bool yellow = i == 4;
        meanings_[i]->setText(texts[i] == ButtonLabels::none           ? QString()
                              : texts[i].isEmpty() && i > 0 && !yellow ? QStringLiteral("--\"--")
                                                                       : texts[i]);
        if (yellow) {
            fields_[i]->setVisible(!texts[i].isEmpty());
            meanings_[i]->setVisible(!texts[i].isEmpty());
        }
    }
}

void TFormGrundKnappMeny::setInputNames(const std::array<QString, 5>& names) {
    for (size_t i = 0; i < names.size(); ++i)
        fields_[i]->setText(names[i]);
}
