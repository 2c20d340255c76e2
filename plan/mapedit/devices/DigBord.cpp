#include "plan/mapedit/devices/DigBord.h"

#include "maplib/state/Meny.h"
#include "maplib/state/RivData.h"
#include "maplib/state/TabletSettings.h"

#include <QDeadlineTimer>
#include <QEventLoop>
#include <QTimer>

DigBord& digBord() {
    static DigBord only;
    return only;
}

// ---- the line ----

static LineSettings lineOf(const TDigbordPara& tablet) {
    LineSettings line;
    line.port = QStringLiteral("COM%1").arg(tablet.port);
    line.baud = tablet.baud;
    line.dataBits = tablet.dataBits;
    line.stopBits = tablet.stopBits == 2 ? 2 : 1;
    line.parity = tablet.parity == TDigbordPara::Even  ? LineSettings::Even
                  : tablet.parity == TDigbordPara::Odd ? LineSettings::Odd
                                                       : LineSettings::None;
    return line;
}

static void letPass(int ms) {
    QEventLoop loop;
    QTimer::singleShot(ms, &loop, &QEventLoop::quit);
    loop.exec(QEventLoop::ExcludeUserInputEvents);
}

DigBord::Opened DigBord::open() {
    close();
    const TDigbordPara& tablet = tabletSettings().tablet;
    if (!tablet.usable())
        return Opened::NoTablet;
    packets_ = TabletPackets(tablet.type, tablet.maxY);
    last_ = {};
    line_ = SerialLine::open(lineOf(tablet));
    if (!line_)
        return Opened::NoPort;
    line_->received = [this](QByteArrayView bytes) { take(bytes); };
    line_->lost = [this](const QString&) {
        close();
        if (lost)
            lost();
    };
    constexpr int pause = 50, patience = 1000; // ms; a tablet needs time for every character
    for (const char character : tablet.start) {
        letPass(pause);
        if (!line_ || !line_->write({&character, 1})) {
            close();
            return Opened::NotSent;
        }
    }
    if (!checksContact || hears(2, patience))
        return Opened::Yes;
    Meny::ShowStatus(QStringLiteral("Dig bordet initialiserat, men inget mottagit. Nytt försök görs."));
    const bool there = hears(2, patience);
    Meny::ShowStatus({});
    if (there)
        return Opened::Yes;
    close();
    return Opened::Silent;
}

void DigBord::close() {
    line_.reset();
}

// As many bytes as so many packets have.
bool DigBord::hears(int packets, int ms) {
    heard_ = decoded_ = 0;
    for (const QDeadlineTimer end(ms); line_ && heard_ < packets * packets_.length() && !end.hasExpired();) {
        constexpr int step = 10;
        letPass(step);
    }
    return line_ && heard_ >= packets * packets_.length();
}

DigBord::Contact DigBord::test() {
    constexpr int patience = 1000; // ms
    if (!hears(2, patience))
        return Contact::None;
    return decoded_ > 0 ? Contact::Good : Contact::OutOfStep;
}

void DigBord::take(QByteArrayView bytes) {
    heard_ += int(bytes.size());
    packets_.take(bytes, [this](const TabletReading& reading) {
        ++decoded_;
        last_ = reading;
        if (reading.button >= 0)
            pressed_ = reading;
        if (const auto said = meaning(reading); said && input)
            input(*said);
    });
}

// ---- what a reading means ----

std::optional<TabletInput> DigBord::meaning(const TabletReading& reading) const {
    const TDigbordPara& tablet = tabletSettings().tablet;
    const PointD place(reading.x, reading.y);
    const bool pressed = reading.button >= 0, elsewhere = RivData::DrawOptions().alternativeMenuFit;
    const QString button = pressed ? Meny::MenuTables().tablet[size_t(reading.button)] : QString();
    TabletInput said;
    if (!fitting && (elsewhere || (reading.x > tablet.maxX && reading.y >= tablet.menuY))) {
        const PointD menu = elsewhere ? TabletFit::of(TabletFit::Menu)(place)
                                      : PointD(reading.x - tablet.maxX, reading.y - tablet.menuY) * tablet.resolution;
        if (const auto field = TabletFit::menu().at(menu.x, menu.y)) {
            said.kind = TabletInput::Word;
            said.word = Meny::MenuTables().numbered[size_t(field->command)];
            said.code = field->number;
            return pressed && !said.word.isEmpty() ? std::optional(said) : std::nullopt;
        }
    }
    said.at = RivMath::RoundCoord(TabletFit::of(TabletFit::active())(place));
    if (button.isEmpty())
        return said;
    const char16_t first = button[0].unicode();
    constexpr char16_t escape = 27;
    if (first == u'#') {
        said.kind = TabletInput::Word;
        said.word = button;
    } else if (first >= u'1' && first <= u'5') {
        said.kind = TabletInput::Button;
        said.button = first - u'0';
    } else {
        said.kind = first == escape                          ? TabletInput::Escape
                    : button.size() > 1 && button[1] == u'1' ? TabletInput::Option
                                                             : TabletInput::Key;
        said.key = first;
    }
    return said;
}

DigBord::Typed DigBord::typed(const TabletReading& reading) {
    if (reading.button < 0)
        return {};
    const TabletSettings::Key& key = tabletSettings().keys[size_t(reading.button)];
    return {key.character, key.code};
}

// ---- fits ----

TabletFit::Which TabletFit::active() {
    return RivData::DrawOptions().screenFit ? Screen : Map;
}

TTransformPara& TabletFit::of(Which which) {
    return RivData::map().fits[size_t(which)];
}

double TabletFit::unitsPerCount(double inputScale) {
    const TKartPara& map = RivData::map().para;
    return tabletSettings().tablet.resolution / (map.scale / inputScale * map.unitMm);
}

TTransformPara TabletFit::whole() {
    const TDigbordPara& tablet = tabletSettings().tablet;
    const TDelbladRec& sheet = RivData::map().currentSheet();
    const double width = double(sheet.w) * sheet.m, height = double(sheet.h) * sheet.m;
    const double scale = std::max({width / tablet.maxX, height / tablet.maxY, unitsPerCount(RivData::InputScale())});
    return {{sheet.x0 + width - tablet.maxX * scale, scale, 0, sheet.y0 + height - tablet.maxY * scale, 0, scale}};
}

TabletMenu TabletFit::menu() {
    const TDigbordPara& tablet = tabletSettings().tablet;
    return TabletMenu((tablet.maxY - tablet.menuY) * tablet.resolution);
}
