// Measures on the map: the length of a line in metres, an area in hectares, drawn for it or already there.
#pragma once

#include "plan/mapedit/edit/KnappMen.h"

class QToolButton;

class TFormAreaLangd : public TFormGrundKnappMeny {
public:
    explicit TFormAreaLangd(QWidget* parent = nullptr);
    void Reset();

    void pointerModeSet() override;
    void finish() override;
    void mapClicked(Node at) override;
    void inputWithoutClick() override;

protected:
    void showEvent(QShowEvent* event) override;

private:
    ObjectType measured() const;
    void measure(ToolIo& io);

    QToolButton *lines_, *areas_;
    QLabel* result_;
};
