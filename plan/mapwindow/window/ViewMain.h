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

#include <QMainWindow>
#include <array>

class QLabel;
class QMenu;
class QToolButton;
class MapUser;
class TFormGrundKnappMeny;

class TVIEWFORM : public QMainWindow, public MapView {
    Q_OBJECT
public:
    explicit TVIEWFORM(QWidget* owner = nullptr);
    ~TVIEWFORM() override;

    // ---- the map; the map library's current session is the open map's ----
    // The property's map, loaded unless it is there already. False after a message; the window stays usable.
    bool openMap(const TActProjPara& property);
    bool mapPresent() const { return present_; }
    const TActProjPara& property() const { return property_; }
    QString MapFileName() const;
    bool LoadAll(bool definitions, bool symbology);
    bool save();        // "&Spara"; false after a message
    bool askToSave();   // what has changed; false: the user would rather stay
    void emptyMap();    // gives the sheet back, asking nobody
    void showChanged(); // the store has changed, or whether it may be saved

    // ---- the view ----
    Graf& graf() { return graf_; }
    MapCanvas& canvas() { return *canvas_; }
    void viewMoved();      // shows it, and has a new picture drawn when the old one does not reach
    void showWholeSheet(); // "&Hela kartan"
    void showWholeInWindow();
    void showRectangle(const Box& rectangle) override; // a section becomes all that is seen
    Box sheetExtent() const;
    void zoomStep(bool in, std::optional<QPointF> about = {});
    QImage picture(); // of what is seen, when it is whole
    bool filledAreas() const { return areas_; }
    void setFilledAreas(bool on) { areas_ = on; }

    Box visible() const override { return graf_.visible(); }
    double unitsPerPixel() const override { return graf_.unitsPerPixel(); }
    Box drawingArea() const override { return graf_.rectangle(); }
    void showFrame(const Box& frame) override;
    void centre(Node at, int magnification = 0) override;
    void redraw() override;
    void refresh(const Box& changed) override;
    void setPointerMode(PointerMode mode) override;
    bool run(const QString& word) override;

    // ---- pointer and tools ----
    PointerMode pointerMode() const { return mode_; }
    void setTool(PointerMode mode, TFormGrundKnappMeny* window) override;
    virtual void EndOperation();
    virtual void CloseToolWindows();
    std::unique_ptr<ToolIo> toolIo(TFormGrundKnappMeny& menu) override;
    void setUser(MapUser* user) { user_ = user; } // of the edit that runs
    Node pointerPlace() const;
    void pointTo(std::optional<Node> at) override;
    // What a tool has shown goes when the map has been drawn anew: the finished object takes its place.
    void sketchDone(const QString& layer);
    void setStatus(int panel, const QString& text) override; // 0 the pointer mode, 1 what is going on

protected:
    virtual void mapLoaded() {}                                 // a sheet has come, or has been read again
    virtual void mapEmptied() {}                                // none is there any more
    virtual void clicked(Node /*at*/, Qt::KeyboardModifiers) {} // a plain click in a mode that is no tool's
    void closeEvent(QCloseEvent* event) override;
    void showEvent(QShowEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void keyReleaseEvent(QKeyEvent* event) override;
    bool eventFilter(QObject* object, QEvent* event) override;

private:
    bool LoadDefinitions(bool definitions, bool symbology);
    bool LoadKarta();
    void setPresent(bool present);
    void refuse(const QString& text);
    void draw(bool again);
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
    TFormGrundKnappMeny* tool() const;
    void toolInput(const ToolInput& input);
    bool toolKey(int key);

    TActProjPara property_;
    bool present_ = false, definitionsRead_ = false, areas_ = true;
    QStringList sheets_; // DELBLAD.LST

    Graf graf_;
    MapCanvas* canvas_;
    MapPicture drawing_;

    PointerMode mode_ = PointerMode::Pan;
    std::array<TFormGrundKnappMeny*, 9> tools_{};
    QPointF anchor_;
    bool held_ = false, panned_ = false;
    MapUser* user_ = nullptr;
    std::optional<ToolInput> begins_; // the edit that is about to run
    QString leaving_;                 // the layer of a tool's last sketch

    std::array<QLabel*, 2> panels_{};
    QLabel *scale_, *north_, *east_;
};

namespace ViewMain {

TVIEWFORM* window();                                            // null until there is one
TVIEWFORM& make();                                              // the one there is, or a new one
void setMaker(std::function<TVIEWFORM*(QWidget* owner)> maker); // the forest map
bool CloseMapWindow();                                          // true when no map window is shown any more

// What the picture is made of. Redraw modes, other maps and raster backgrounds set these; none: the open sheet.
struct Drawing {
    std::function<std::vector<MapLayer>(bool areas)> layers;
    std::function<MapPicture::Paint()> under;
};
Drawing& drawing();

} // namespace ViewMain
