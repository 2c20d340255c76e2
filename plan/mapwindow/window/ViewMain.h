// The map window. It loads the definitions and one sheet of a property's map, shows it, and leads pointer and keys to
// whoever they are meant for. It holds no command's code: what stands in its menus are rows of MapCommands, which rooms
// add in their Commands.cpp before the first window is made.
//
// The forest map derives from it (TViewFormSkog) and says so with ViewMain::setMaker().
#pragma once

#include "common/Project.h"
#include "maplib/draw/ToolIo.h"
#include "plan/mapedit/edit/MapView.h"
#include "plan/mapwindow/window/MapCanvas.h"
#include "plan/mapwindow/window/MapTablet.h"
#include "platform/base/Files.h"

#include <QMainWindow>
#include <array>

class QLabel;
class QMenu;
class QToolButton;
class MapGps;
class MapUser;
class OpenMap;
class TFormGrundKnappMeny;

class TVIEWFORM : public QMainWindow, public MapView {
    Q_OBJECT
public:
    explicit TVIEWFORM(QWidget* owner = nullptr);
    ~TVIEWFORM() override;

    // ---- the map; the map library's current session is the open map's ----
    // The property's map, loaded unless it is there already. False after a message; the window stays usable.
    bool openMap(const TActProjPara& property);
    bool mapPresent() const { return bool(map_); }
    const TActProjPara& property() const { return property_; }
    bool save();        // "&Spara"; false after a message, and when the user rather has what others have drawn
    bool askToSave();   // what has changed; false: the user would rather stay
    bool unsaved();     // is there anything to ask about? Mere colours go first when others have written the sheet
    void emptyMap();    // gives the sheet back, asking nobody
    bool reload();      // the same map anew from its files, where it is looked at now
    void showChanged(); // the store has changed, or whether it may be saved
    // `work` lays a selection's colours on the map, as others have left it. They take no lock: while nothing else has
    // changed, what others write comes in unasked, and they are gone.
    void colour(const std::function<void()>& work);
    void tellGoneColours(); // once, to somebody who wants more of them, or a picture
    Right takeSheet() override;
    void followFile() override;

    // ---- the view ----
    struct Place {
        Box rectangle, seen;
        double unitsPerPixel = 1;
    };
    Place place() const { return {graf_.rectangle(), visible(), unitsPerPixel()}; }
    void showAgain(const Place& place);
    Graf& graf() { return graf_; }
    MapCanvas& canvas() { return *canvas_; }
    void viewMoved();      // shows it, and has a new picture drawn when the old one does not reach
    void showWholeSheet(); // "&Hela kartan"
    void showWholeInWindow();
    void showStartView();                                           // as the definitions say
    void showRectangle(const Box& rectangle) override;              // a section becomes all that is seen
    void showRectangle(const Box& rectangle, double unitsPerPixel); // 0: as fine as the megapixels let all of it be
    Box sheetExtent() const;
    void zoomStep(bool in, std::optional<QPointF> about = {});
    QImage picture(); // of what is seen, when it is whole
    // At the window's scale, as far as the rectangle then has no more than the drawing area's megapixels. Null when
    // there is no room for it.
    QImage pictureOf(const Box& rectangle);
    double pictureUnits(const Box& rectangle) const; // map units a pixel of that picture
    // All that the window shows of maps, from below: screen, paper and pictures are made of these.
    std::vector<MapLayer> layers(bool areas) const;
    void drawPicture(MapPicture& picture, const MapPicture::View& view); // of the same map, as the window draws it
    void drawOver(bool areas); // once more over what is seen; when that is stretched the map is drawn anew
    bool filledAreas() const { return areas_; }
    void setFilledAreas(bool on) { areas_ = on; }

    Box visible() const override { return graf_.visible(); }
    double unitsPerPixel() const override { return graf_.unitsPerPixel(); }
    Box drawingArea() const override { return graf_.rectangle(); }
    void showFrame(const Box& frame) override;
    void paintOver(const QImage& picture, const Box& part) override;
    void showMarks(const Sketch& marks) override;
    void showText(const Box& around) override;
    void centre(Node at, double unitsPerPixel = 0) override;
    void redraw() override;
    void refresh(const Box& changed) override;
    void setPointerMode(PointerMode mode) override;
    bool run(const QString& word, int code = -1) override;

    // ---- quick zoom: close up for a moment, with the old picture kept ----
    void quickZoom(int unitsPerPixel); // 1 or 2, about the last press; 0: back to the view before
    int quickZoomOn() const { return quick_ ? int(graf_.unitsPerPixel()) : 0; }
    double unitsBeforeQuickZoom() const { return quick_ ? quick_->unitsPerPixel() : graf_.unitsPerPixel(); }
    void setQuickPan(bool on) { quickPan_ = on; } // the map follows the pointer until the next release

    // ---- pointer and tools ----
    PointerMode pointerMode() const { return mode_; }
    void setTool(PointerMode mode, TFormGrundKnappMeny* window) override;
    virtual void EndOperation();
    virtual void CloseToolWindows();
    // A command word from a key, a menu field or an action file, and the number that goes with it.
    void ExecuteCommand(QString word, int code = -1);
    // Where a rectangle of that size (map units) is to have its upper left corner: it follows the pointer until a
    // click.
    void askPlace(Node size, std::function<void(Node)> done);
    std::unique_ptr<ToolIo> toolIo(TFormGrundKnappMeny& menu) override;
    void setUser(MapUser* user) { user_ = user; } // of the edit that runs
    Node pointerPlace() const;
    void pointerAt(QPointF at, bool draws);       // what follows a pointer; `draws`: the tool's user moves with it
    void toolInput(const ToolInput& input);       // nothing without a tool
    void showInputNames();                        // of the buttons, in the tools' windows
    void showLength(std::optional<double> units); // from a tool's last place to the pointer; {}: none
    void pointTo(std::optional<Node> at) override;
    // What a tool has shown goes when the map has been drawn anew: the finished object takes its place.
    void sketchDone(const QString& layer);
    void setStatus(int panel, const QString& text) override; // 0 the pointer mode, 1 what is going on

    // ---- devices ----
    MapTablet& tablet() { return tablet_; }
    MapGps& gps() { return *gps_; }

protected:
    virtual void mapLoaded() {}                                 // a sheet has come, or has been read again
    virtual void mapEmptied() {}                                // none is there any more
    virtual void clicked(Node /*at*/, Qt::KeyboardModifiers) {} // a plain click in a mode that is no tool's
    virtual void contextMenu(QPoint place);                     // after a right click there, on the screen
    void closeEvent(QCloseEvent* event) override;
    void showEvent(QShowEvent* event) override;
    void changeEvent(QEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    bool eventFilter(QObject* object, QEvent* event) override;

private:
    bool load();
    void showPresence();
    bool mayClose();
    void atRest();
    Right meetOthers();
    void draw(bool again);
    MapPicture::Paint under() const;
    void showKeys(); // in the menus
    void buildMenus();
    void buildStatusBar();
    void refreshCommands();
    void showScale();
    void pressed(QMouseEvent& event);
    void moved(QMouseEvent& event);
    void released(QMouseEvent& event);
    void wheel(QWheelEvent& event);
    bool panOnMove(QPointF at);
    void showPlace(QPointF at);
    void showMovedRectangle(QPointF at);
    TFormGrundKnappMeny* tool() const;
    void movePointer(QPointF to);
    void saveByItself();
    void scrollAtEdge(QPointF pointer);
    bool commandKey(int key, Qt::KeyboardModifiers with); // false: it has no meaning here
    bool toolKey(int key);

    TActProjPara property_;
    std::unique_ptr<OpenMap> map_; // none while no map can be shown
    Files::Stamp met_;             // of the sheet's file, when the user was last told that others have written it
    bool coloursGone_ = false;     // a selection's
    bool areas_ = true;

    Graf graf_;
    MapCanvas* canvas_;
    MapPicture drawing_;
    QStringList missing_; // what the last drawing had to do without

    PointerMode mode_ = PointerMode::Pan;
    std::array<TFormGrundKnappMeny*, 9> tools_{};
    QPointF anchor_;
    Qt::MouseButtons pressed_; // in this gesture
    bool held_ = false, panned_ = false, quickPan_ = false;
    std::function<void(Node)> placeDone_;
    Node placeSize_;
    class CommandMenus* menus_ = nullptr;
    bool placed_ = false;        // where the user or the first opening has put it
    bool settles_ = false;       // what has changed becomes a step as soon as the program waits
    bool wholeInWindow_ = false; // until the user looks elsewhere; the window may get another size meanwhile
    std::optional<Graf> quick_;  // the view before quick zoom
    qint64 savedAt_ = 0;         // ms
    MapUser* user_ = nullptr;
    std::optional<ToolInput> begins_; // the edit that is about to run
    QString leaving_;                 // the layer of a tool's last sketch

    std::vector<std::pair<QImage, Box>> paintedOver_;

    MapTablet tablet_{*this};
    std::unique_ptr<MapGps> gps_;

    std::array<QLabel*, 2> panels_{};
    QLabel *scale_, *north_, *east_, *length_;
};

namespace ViewMain {

TVIEWFORM* window();                                            // null until there is one
TVIEWFORM& make();                                              // the one there is, or a new one
void setMaker(std::function<TVIEWFORM*(QWidget* owner)> maker); // the forest map; none: a plain one
bool CloseMapWindow();                                          // true when no map window is shown any more

// What the picture is made of. Redraw modes, other maps and raster backgrounds set these; none: the open sheet.
struct Drawing {
    std::function<std::vector<MapLayer>(bool areas)> layers;
    std::function<MapPicture::Paint()> under;
    std::function<QString()> underFault; // why it can't be shown; empty: it can, or there is none
};
Drawing& drawing();

} // namespace ViewMain
