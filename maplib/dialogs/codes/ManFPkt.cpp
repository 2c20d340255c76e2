#include "maplib/dialogs/codes/ManFPkt.h"

#include "maplib/definitions/DefFiler.h"
#include "maplib/dialogs/UbeUtilsViews.h"
#include "maplib/state/RivData.h"
#include "maplib/symbology/LagraMan.h"
#include "platform/base/Messages.h"
#include "platform/base/Numbers.h"
#include "platform/base/Paths.h"
#include "ui_ManFPkt.h"

#include <QFontDatabase>
#include <QMouseEvent>
#include <QPainter>
#include <QPainterPath>
#include <QVBoxLayout>

namespace {

constexpr int side = 250, near = 10; // pixels
constexpr double unitMm = 0.05;      // of a drawing at scale 1
const QString archiveFiles = QStringLiteral("Bildarkiv (*.LIB)");

std::optional<SymbolDrawing::Letter> letterOf(const TManerDef& definition) {
    const auto info = LagraMan::DecodeTrueTypeSymbol(definition.Glyph);
    if (!info)
        return {};
    const auto& v = info->values;
    return SymbolDrawing::Letter{info->fontName, info->character, v[1], v[0], v[2], {v[3], v[4]}};
}

} // namespace

class TFormManerPkt::Picture : public QWidget {
public:
    explicit Picture(QWidget* parent) : QWidget(parent) {
        setFixedSize(side, side);
        setMouseTracking(true);
    }
    void show(const SymbolDrawing::Drawing& drawing, const SymbolDrawing::Letter& letter) {
        shapes_ = SymbolDrawing::shapes(drawing);
        letter_ = letter;
        cross = {0, 0};
        Box box = SymbolDrawing::extent(drawing);
        box.add({0, 0});
        if (letter.character >= 0) {
            box.add(letter.offset);
            box.add({letter.offset.x + letter.width, letter.offset.y + letter.height});
        }
        const int size = std::max(box.x1 - box.x0, box.y1 - box.y0);
        static constexpr std::pair<int, double> zooms[]{{24, 8},    {49, 4},      {99, 2},    {199, 1},
                                                        {399, 0.5}, {599, 0.375}, {799, 0.25}};
        zoom_ = 0.125;
        for (const auto& [most, zoom] : zooms)
            if (size <= most) {
                zoom_ = zoom;
                break;
            }
        origin_ = QPointF(side, side) / 2 - QPointF(box.x0 + box.x1, box.y0 + box.y1) / 2 * zoom_;
        update();
    }
    PointD cross; // in drawing units

private:
    QPointF pixel(PointD at) const { return origin_ + QPointF(at.x, at.y) * zoom_; }

    void paintEvent(QPaintEvent*) override {
        QPainter painter(this);
        painter.fillRect(rect(), letter_.character >= 0 ? Qt::lightGray : Qt::white);
        if (letter_.character >= 0) {
            const QPointF cell = pixel(letter_.offset);
            painter.fillRect(QRectF(cell, QSizeF(letter_.width, letter_.height) * zoom_), Qt::white);
            const double base = cell.y() + letter_.ascent * zoom_;
            painter.drawLine(QPointF(0, base), QPointF(side, base));
        }
        painter.setRenderHint(QPainter::Antialiasing);
        static constexpr Qt::GlobalColor colours[]{Qt::black, Qt::blue, Qt::darkGreen};
        for (std::size_t pen = 0; pen < shapes_.size(); ++pen)
            for (const SymbolDrawing::Shape& shape : shapes_[pen])
                paint(painter, shape, colours[pen]);
        painter.setRenderHint(QPainter::Antialiasing, false);
        painter.setPen(QPen(Qt::red, 1, Qt::DotLine));
        const QPointF at = pixel(cross);
        painter.drawLine(QPointF(at.x(), 0), QPointF(at.x(), side));
        painter.drawLine(QPointF(0, at.y()), QPointF(side, at.y()));
    }

    void paint(QPainter& painter, const SymbolDrawing::Shape& shape, const QColor& colour) const {
        QPainterPath path;
        for (const auto& part : shape.parts) {
            path.moveTo(pixel(part.front()));
            for (const PointD at : part)
                path.lineTo(pixel(at));
        }
        const bool area = shape.kind == SymbolDrawing::Shape::Area;
        painter.setPen(QPen(colour, area ? 1 : 3));
        painter.setBrush(area ? QBrush(colour) : QBrush());
        if (shape.kind == SymbolDrawing::Shape::Dot)
            painter.drawEllipse(pixel(shape.parts.front().front()), 2, 2);
        else
            painter.drawPath(path);
    }

    enum Hand { None, Across, Up }; // the line that the pointer holds moves that way
    Hand handAt(QPointF at) const {
        const QPointF middle = pixel(cross);
        return std::abs(at.x() - middle.x()) < near ? Across : std::abs(at.y() - middle.y()) < near ? Up : None;
    }
    void mousePressEvent(QMouseEvent* event) override { held_ = handAt(event->position()); }
    void mouseMoveEvent(QMouseEvent* event) override {
        const Hand hand = held_ != None ? held_ : handAt(event->position());
        setCursor(hand == Across ? Qt::SplitHCursor : hand == Up ? Qt::SplitVCursor : Qt::ArrowCursor);
        if (held_ == None)
            return;
        const QPointF at = (event->position() - origin_) / zoom_;
        (held_ == Across ? cross.x : cross.y) = held_ == Across ? at.x() : at.y();
        update();
    }
    void mouseReleaseEvent(QMouseEvent*) override {
        held_ = None;
        cross = PointD(RivMath::RoundCoord(cross));
        update();
    }

    SymbolDrawing::Shapes shapes_;
    SymbolDrawing::Letter letter_;
    double zoom_ = 1;
    QPointF origin_;
    Hand held_ = None;
};

TFormManerPkt::TFormManerPkt(const TManerDef& definition, const QString& archives)
    : ui_(std::make_unique<Ui::ManFPkt>()), definition_(definition), archives_(archives) {
    ui_->setupUi(this);
    setWindowTitle(QStringLiteral("Symbol %1 %2").arg(definition.Code).arg(definition.Name));
    auto* place = new QVBoxLayout(ui_->ImageEdit);
    place->setContentsMargins(0, 0, 0, 0);
    picture_ = new Picture(ui_->ImageEdit);
    place->addWidget(picture_, 0, Qt::AlignTop);
    ui_->EditSkalfaktor->setText(QString::number(definition.PointSize, 'g', 6).replace(u'.', u','));
    ui_->ComboBoxTrueType->addItem({});
    ui_->ComboBoxTrueType->addItems(QFontDatabase::families());
    letter_ = letterOf(definition).value_or(letter_);
    if (letter_.character >= 0) {
        ui_->ComboBoxTrueType->setCurrentText(letter_.font);
        ui_->EditTrueTypeNr->setText(QString::number(letter_.character));
    }
    picture_->show(definition_.PointDrawing, letter_);

    for (QLineEdit* edit : {ui_->EditSkalfaktor, ui_->EditTrueTypeNr})
        connect(edit, &QLineEdit::textChanged, this, &TFormManerPkt::SetEnabled1);
    connect(ui_->ComboBoxTrueType, &QComboBox::currentIndexChanged, this, &TFormManerPkt::SetEnabled1);
    // A letter and its number are the same thing.
    connect(ui_->EditTrueTypeTecken, &QLineEdit::textEdited, this, [this](const QString& text) {
        ui_->EditTrueTypeNr->setText(text.isEmpty() ? QString() : QString::number(text.toUcs4().front()));
    });
    connect(ui_->EditTrueTypeNr, &QLineEdit::textEdited, this, [this](const QString& text) {
        const char32_t character = char32_t(Numbers::parseInt(text).value_or(0));
        ui_->EditTrueTypeTecken->setText(character ? QString::fromUcs4(&character, 1) : QString());
    });
    connect(ui_->ButtonTrueTypeHamta, &QPushButton::clicked, this, &TFormManerPkt::ButtonTrueTypeHamtaClick);
    connect(ui_->ButtonTrueTypeTaBort, &QPushButton::clicked, this, &TFormManerPkt::ButtonTrueTypeTaBortClick);
    connect(ui_->ButtonCopyToArkiv, &QPushButton::clicked, this, &TFormManerPkt::ButtonCopyToArkivClick);
    connect(ui_->ButtonHamtaFranArkiv, &QPushButton::clicked, this, &TFormManerPkt::ButtonHamtaFranArkivClick);
    connect(ui_->BitBtnOk, &QPushButton::clicked, this, &QDialog::accept);
    connect(ui_->BitBtnAvbryt, &QPushButton::clicked, this, &QDialog::reject);
    SetEnabled1();
}

TFormManerPkt::~TFormManerPkt() = default;

void TFormManerPkt::SetEnabled1() {
    faults_.clear();
    double factor = definition_.PointSize;
    const bool font = !ui_->ComboBoxTrueType->currentText().isEmpty();
    if (faults_.number(*ui_->EditSkalfaktor, 0.1, 9999.99, factor))
        definition_.PointSize = float(factor);
    ui_->BitBtnOk->setEnabled(!faults_.first());
    const Box box = SymbolDrawing::extent(definition_.PointDrawing);
    const auto mm = [&](int units) { return Numbers::formatFixedSv(units * unitMm * factor, 2); };
    ui_->LabelStorlek->setText(box.empty() ? QString()
                                           : mm(box.x1 - box.x0) + QStringLiteral(" * ") + mm(box.y1 - box.y0) +
                                                 QStringLiteral(" mm"));
    ui_->EditTrueTypeTecken->setEnabled(font);
    ui_->EditTrueTypeNr->setEnabled(font);
    const auto character = Numbers::parseInt(ui_->EditTrueTypeNr->text());
    constexpr int lastCharacter = 0xffff; // that the symbology file can name
    ui_->ButtonTrueTypeHamta->setEnabled(font && character && *character > 0 && *character <= lastCharacter);
    ui_->ButtonTrueTypeTaBort->setEnabled(letter_.character >= 0);
    ui_->ButtonCopyToArkiv->setEnabled(!box.empty());
}

void TFormManerPkt::take(const SymbolDrawing::Fitted& fitted) {
    if (!fitted.error.isEmpty())
        return messages().error(fitted.error, windowTitle());
    definition_.PointDrawing = fitted.drawing;
    letter_.offset = fitted.offset;
    picture_->show(definition_.PointDrawing, letter_);
    SetEnabled1();
}

void TFormManerPkt::ButtonTrueTypeHamtaClick() {
    SymbolDrawing::Letter letter;
    letter.font = ui_->ComboBoxTrueType->currentText();
    letter.character = int(Numbers::parseInt(ui_->EditTrueTypeNr->text()).value_or(0));
    const auto shapes = SymbolDrawing::letterShapes(letter);
    const auto fitted =
        SymbolDrawing::fit(shapes, SymbolDrawing::Insertion(ui_->ComboBoxInsattning->currentIndex()), letter, 1);
    if (fitted.error.isEmpty())
        letter_ = letter;
    take(fitted);
}

void TFormManerPkt::ButtonTrueTypeTaBortClick() {
    letter_ = {};
    ui_->ComboBoxTrueType->setCurrentIndex(0);
    ui_->EditTrueTypeTecken->clear();
    ui_->EditTrueTypeNr->clear();
    picture_->show(definition_.PointDrawing, letter_);
    SetEnabled1();
}

void TFormManerPkt::ButtonCopyToArkivClick() {
    if (archives_.isEmpty())
        return messages().info(QStringLiteral("Koppling till bildarkiv saknas. Start upp en karta först."));
    const QString file = messages().saveFile(windowTitle(), archives_, archiveFiles);
    if (file.isEmpty())
        return;
    if (const QString error = SymbolDrawing::writeArchive(file, definition().PointDrawing); !error.isEmpty())
        messages().error(error, windowTitle());
}

void TFormManerPkt::ButtonHamtaFranArkivClick() {
    if (archives_.isEmpty())
        return messages().info(QStringLiteral("Koppling till bildarkiv saknas."));
    const QString file = messages().openFile(windowTitle(), archives_, archiveFiles);
    if (file.isEmpty())
        return;
    const auto fitted = SymbolDrawing::readArchive(file);
    if (fitted.error.isEmpty())
        ButtonTrueTypeTaBortClick();
    take(fitted);
}

TManerDef TFormManerPkt::definition() const {
    TManerDef result = definition_;
    SymbolDrawing::Letter letter = letter_;
    if (!(picture_->cross == PointD())) {
        const Node cross = RivMath::RoundCoord(picture_->cross);
        result.PointDrawing = SymbolDrawing::moved(result.PointDrawing, {-cross.x, -cross.y});
        letter.offset = {letter.offset.x - cross.x, letter.offset.y - cross.y};
    }
    result.Glyph.clear();
    if (letter.character >= 0)
        result.Glyph = LagraMan::EncodeTrueTypeSymbol(
            {letter.font,
             letter.character,
             {letter.ascent, letter.height, letter.width, letter.offset.x, letter.offset.y}});
    return result;
}

void ManFPkt::EditPointSymbol(int code) {
    const TManerDef* old = LagraMan::GetDefinition(ObjectType::Point, code);
    if (!old)
        return;
    TFormManerPkt form(*old, RivData::map().secondFolder);
    if (!UbeUtils::ExecForm(form))
        return;
    const QString file = DefFiler::ManerPath();
    if (messages().ask(QStringLiteral("Symbolen lagras i %1. Även andra kartor kan rita efter den filen. Lagra")
                           .arg(Paths::nameOf(file))) != Answer::Yes)
        return;
    // Somebody may be drawing with the set in use: it stays as it is, and the file makes a new one.
    TManerListor set;
    if (!LagraMan::ReadManerChain(file, set))
        return;
    TManerDef changed = form.definition();
    changed.Code = code;
    if (TManerDef* definition = set.find(ObjectType::Point, code)) {
        changed.Own = definition->Own == TManerDef::Origin::Own ? definition->Own : TManerDef::Origin::OwnReplacing;
        *definition = changed;
    } else {
        changed.Own = TManerDef::Origin::Own;
        set.add(changed);
        set.refreshOrder();
    }
    if (LagraMan::WriteManer(file, set))
        LagraMan::LoadManer(file);
}
