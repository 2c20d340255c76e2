#include "plan/mapwindow/legend/SymbolKey.h"

#include "maplib/draw/DrawingScope.h"
#include "maplib/draw/Sketch.h"
#include "maplib/state/Meny.h"
#include "maplib/state/RivData.h"
#include "maplib/store/MapEdit.h"
#include "maplib/symbology/LagraMan.h"
#include "plan/mapedit/edit/EditSession.h"
#include "plan/mapedit/edit/KnappMen.h"
#include "plan/mapedit/edit/MapView.h"
#include "plan/mapedit/edit/ToolState.h"

#include <QPointer>
#include <QVBoxLayout>

namespace {

// The strings as they are placed, one below the other within each.
QStringList strings(const std::set<int>& numbers) {
    constexpr int longest = 46;
    QStringList all;
    QString text;
    for (const int number : numbers) {
        text += (text.isEmpty() ? QString() : QStringLiteral("|")) + QString::number(number);
        if (text.size() > longest)
            all += std::exchange(text, {});
    }
    if (!text.isEmpty())
        all += text;
    return all;
}

MapText placed(const QString& symbols, int code, Node at) {
    MapText text{code, true, {}};
    text.placement.text = symbols;
    RitaText::SetTextPlacement(text, at, {}, false, false, false, 1);
    return text;
}

class Window : public TFormGrundKnappMeny {
public:
    Window(QWidget* parent, std::set<int> numbers, int code)
        : TFormGrundKnappMeny(parent), numbers_(std::move(numbers)), code_(code) {
        setObjectName(QStringLiteral("FormTeckenforklaring"));
        setWindowTitle(QStringLiteral("Teckenförklaring"));
        setAttribute(Qt::WA_DeleteOnClose);
        (new QVBoxLayout(this))->addWidget(buttonPanel());
        idle([this](ToolIo& io) { SymbolKey::PlaceNumberList(io, numbers_, code_); });
    }
    void pointerModeSet() override {
        mapView()->setStatus(0, windowTitle());
        mapView()->setStatus(1, QStringLiteral("Peka ut platsen för symbolerna"));
    }
    void finish() override { editSession().stop(); }
    void mapClicked(Node) override { inputWithoutClick(); }
    void inputWithoutClick() override {
        edit([this](ToolIo& io) { SymbolKey::PlaceNumberList(io, numbers_, code_); });
        close();
    }

protected:
    void closeEvent(QCloseEvent* event) override {
        TFormGrundKnappMeny::closeEvent(event);
        if (MapView* view = mapView()) {
            view->setTool(PointerMode::Digitise, nullptr);
            view->setPointerMode(PointerMode::Pan);
        }
    }

private:
    const std::set<int> numbers_;
    const int code_;
};

} // namespace

void SymbolKey::PlaceNumberList(ToolIo& io, const std::set<int>& numbers, int code) {
    io.labels({QStringLiteral("Placera"), QStringLiteral("Återställ")});
    const QStringList rows = strings(numbers);
    for (qsizetype i = 0; i < rows.size(); ++i) {
        ToolInput input = io.next();
        for (; input.kind != ToolInput::Ended && input.kind != ToolInput::Pressed; input = io.next())
            io.show(Sketch([&] { RitaText::DrawText(placed(rows[i], code, input.at), input.at); }));
        io.show({});
        if (input.kind == ToolInput::Ended || !input.is(ToolInput::White))
            return;
        MapEdit edit;
        edit.add(ObjectType::Symbol, code, TextGroup{{}, {placed(rows[i], code, input.at).placement}, {}});
        edit.commit();
        if (MapView* view = mapView())
            view->redraw();
        Meny::ShowStatus(i + 1 < rows.size() ? QStringLiteral("Fler symboler att placera ut")
                                             : QStringLiteral("Klart"));
    }
}

void SymbolKey::begin(const std::set<int>& numbers) {
    MapView* view = mapView();
    if (!view || numbers.empty())
        return;
    int code = toolState().code(ObjectType::Symbol);
    if (int asked = code;
        code >= Codes::of(ObjectType::Symbol) || !LagraMan::HasNamedDefinition(ObjectType::Symbol, asked))
        code = 0;
    static QPointer<Window> window;
    delete window;
    window = new Window(dynamic_cast<QWidget*>(view), numbers, code);
    window->show();
    view->setTool(PointerMode::Digitise, window);
    view->setPointerMode(PointerMode::Digitise);
}
