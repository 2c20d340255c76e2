// "Skapa karta": where the map of a property that has none is to lie. Whole kilometres of the national grid.
#pragma once

#include "common/Project.h"

#include <QDialog>
#include <optional>

class QLineEdit;

struct MapExtent {
    int west = 0, east = 0, south = 0, north = 0;
    // The sides stand the right way round and none is 0. A map without width passes here; the map program refuses it.
    bool good() const { return west && east && south && north && east >= west && north >= south; }
};

class TfrmSkapaKarta : public QDialog {
public:
    TfrmSkapaKarta();
    MapExtent extent() const; // 0 for what is no number

private:
    void accept() override;
    QLineEdit *enorth, *ewest, *eeast, *esouth;
};

namespace SkapaNyKarta {

std::optional<MapExtent> AskMapExtent();
// Offers a map to a property that has none, and makes it. True when the property has a map afterwards.
bool offerMap(const TActProjPara& property);
// For one whose map lies wrong and holds nothing yet: the same dialog, after a question.
void makeAnew(const TActProjPara& property);

} // namespace SkapaNyKarta
