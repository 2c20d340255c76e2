// A part of the stand window with a subject of its own: the species panel, a page, the DGS box. The window makes its
// parts, owns them and tells them what happens; bound controls need nothing of this, they follow the register.
//
//     class MeasuresPage : public StandPart {
//     public:
//         explicit MeasuresPage(TFormMdiFplAvd& window) : StandPart(window) {
//         ui_.setupUi(window.page(StandPage::Atgard)); }
//
// and one line in makePages() (plan/stands/pages/Pages.cpp).
#pragma once

#include <QObject>

class TFormMdiFplAvd;

// The tabs of PageControl1. Föryngring, Diagram and Bild are never shown.
enum class StandPage {
    Atgard,
    ArealAvdrag,
    Tradslag,
    BeskNot,
    Historik,
    MarkLage,
    Foryngring,
    Naturvard,
    Kontroll,
    Diagram,
    Bild,
    Ekonomi,
    Produktionsmal,
    Atgardskommentar,
    EgnaFalt
};

class StandPart : public QObject {
public:
    explicit StandPart(TFormMdiFplAvd& window);

    // The registers are open, or what the whole property shares may differ: code system, priorities, field labels,
    // settings. Also when the window comes to the front again.
    virtual void propertyChanged() {}
    // Another stand is shown. None when the register is empty: window().hasStand().
    virtual void standChanged() {}
    // What follows from the record's figures is to be shown anew: after standChanged(), a save, a recalculation and a
    // change of page. Never edits the register.
    virtual void refresh() {}
    // The page (see `page`) came to the front, or another stand came while it was there: load what only this page
    // shows.
    virtual void pageShown() {}
    // "Uppdatera bestånd", before the figures are calculated: hand over what is not in the record yet.
    virtual void beforeSave() {}

    int page = -1; // the tab that pageShown() is about; -1: none

protected:
    TFormMdiFplAvd& window() const { return window_; }

private:
    TFormMdiFplAvd& window_;
};
