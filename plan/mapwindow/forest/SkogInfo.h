// "Skogs info": a small window beside the map with the current stand's species, descriptions and measures. It also
// holds the stand that is marked in the map; the mark is painted over the picture and never stored.
#pragma once

#include "common/StandKey.h"
#include "maplib/geom/Node.h"

#include <QWidget>
#include <optional>

class FormBinder;
class QLabel;
class QPainter;
class QTabWidget;
class TViewFormSkog;
struct PlanSession;

class TFormSkogInfo : public QWidget {
public:
    explicit TFormSkogInfo(TViewFormSkog& map);

    void follow(PlanSession* plan); // whose map is shown; null: none is open
    void SetData();                 // the page in front

    void KartMarkeraAVD(const StandKey& key, bool centre); // marks the stand in place of the one marked before
    // A click: marks the stand that lies there and shows it in the stand window. `selection`: also adds it to the
    // filter window's marked stands.
    void MusBehandla(Node at, bool selection);
    void ClearMarkedStand();
    const std::optional<StandKey>& markedStand() const { return marked_; }

private:
    void buildPages();
    bool goTo(const StandKey& key);
    void paintMark(QPainter& painter) const;
    void closeEvent(QCloseEvent* event) override;

    TViewFormSkog& map_;
    PlanSession* plan_ = nullptr;
    FormBinder* binder_;
    QTabWidget* pages_;
    QLabel *trees_, *descriptions_, *measures_, *diameter_, *picture_;
    std::optional<StandKey> marked_;
    bool busy_ = false; // a click is moving the stand window, which asks for a mark in its turn
};
