#include "plan/mapwindow/dialogs/FrmInsHa.h"

#include "maplib/state/RivData.h"
#include "plan/mapedit/devices/DigBord.h"
#include "plan/mapedit/devices/GpsPort.h"
#include "plan/mapwindow/window/MapGps.h"
#include "plan/mapwindow/window/ViewMain.h"
#include "platform/base/Messages.h"
#include "platform/widgets/Application.h"
#include "platform/widgets/FormState.h"

#include <QButtonGroup>
#include <QCheckBox>
#include <QDialog>
#include <QDialogButtonBox>
#include <QGroupBox>
#include <QLabel>
#include <QPushButton>
#include <QRadioButton>
#include <QSlider>
#include <QVBoxLayout>

namespace {

using FrmInsHa::Tablet;

class TFormInsHardvaru : public QDialog {
public:
    explicit TFormInsHardvaru(QWidget* owner) : QDialog(owner) {
        setObjectName(QStringLiteral("FormInsHardvaru"));
        setWindowTitle(QStringLiteral("Hårdvaru inställningar"));
        auto* column = new QVBoxLayout(this);
        column->addWidget(pointers());
        gps_ = new QCheckBox(QStringLiteral("&GPS sattelit mottagare"));
        gps_->setObjectName(QStringLiteral("CheckBoxGps"));
        gps_->setEnabled(GpsPort::settings().has_value());
        gps_->setChecked(gpsPort().isOpen());
        column->addWidget(gps_);
        column->addWidget(area());
        auto* buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel);
        column->addWidget(buttons);
        connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
        connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
        RestoreFormPos(this, true, false);
    }
    int pointer() const { return pointers_->checkedId(); }
    bool checksContact() const { return contact_->isChecked(); }
    bool gps() const { return gps_->isChecked(); }
    int megapixels() const { return area_->value(); }

private:
    void testTablet() {
        if (!digBord().isOpen())
            return messages().info(QStringLiteral("Bordet ej aktiverat."));
        const WaitCursor hourglass;
        switch (digBord().test()) {
        case DigBord::Contact::Good:
            return messages().info(QStringLiteral("Bordet verkar skicka rätt."));
        case DigBord::Contact::OutOfStep:
            return messages().info(QStringLiteral("Bordet verkar skicka. Synkningen fungerar ej"));
        case DigBord::Contact::None:
            messages().info(QStringLiteral("Ingen kontakt. Bordet stängs."));
            ViewMain::window()->tablet().use(false);
        }
    }
    void done(int result) override {
        SaveFormPos(this);
        QDialog::done(result);
    }
    QWidget* pointers() {
        auto* group = new QGroupBox(QStringLiteral("Pekdon"));
        auto* rows = new QVBoxLayout(group);
        pointers_ = new QButtonGroup(this);
        for (const char* text : {"Mus &2 knapp", "Mus &3 knappar", "&Digbord"}) {
            auto* button = new QRadioButton(QString::fromUtf8(text));
            pointers_->addButton(button, int(pointers_->buttons().size()));
            rows->addWidget(button);
        }
        const bool tablet = digBord().isOpen();
        pointers_->button(tablet ? Tablet : RivData::map().window.pointingDevice == 1)->setChecked(true);
        auto* line = new QHBoxLayout;
        contact_ = new QCheckBox(QStringLiteral("&Kolla kommunikationen"));
        contact_->setObjectName(QStringLiteral("CheckBoxKollaKom"));
        contact_->setChecked(digBord().checksContact);
        auto* test = new QPushButton(QStringLiteral("&Testa"));
        test->setObjectName(QStringLiteral("ButtonTestaDigbord"));
        test->setAutoDefault(false);
        test->setVisible(tablet);
        connect(test, &QPushButton::clicked, this, &TFormInsHardvaru::testTablet);
        QSizePolicy stays = contact_->sizePolicy();
        stays.setRetainSizeWhenHidden(true);
        contact_->setSizePolicy(stays);
        contact_->setVisible(tablet);
        connect(pointers_, &QButtonGroup::idToggled, contact_, [this] { contact_->setVisible(pointer() == Tablet); });
        line->addWidget(contact_);
        line->addStretch();
        line->addWidget(test);
        rows->addLayout(line);
        return group;
    }
    QWidget* area() {
        auto* group = new QGroupBox(QStringLiteral("&Ritarea"));
        auto* rows = new QGridLayout(group);
        area_ = new QSlider(Qt::Horizontal);
        area_->setObjectName(QStringLiteral("TrackBarRitArea"));
        area_->setAccessibleName(QStringLiteral("Ritarea"));
        area_->setRange(1, 8);
        area_->setPageStep(1);
        area_->setTickPosition(QSlider::TicksBelow);
        area_->setValue(RivData::map().display.sheetMemory);
        const auto label = [&](const char* text, int row, int place, Qt::Alignment side) {
            rows->addWidget(new QLabel(QString::fromUtf8(text)), row, place, side);
        };
        label("Liten", 0, 0, Qt::AlignLeft);
        label("Stor", 0, 2, Qt::AlignRight);
        rows->addWidget(area_, 1, 0, 1, 3);
        label("3 Mb", 2, 0, Qt::AlignLeft);
        label("12 Mb", 2, 1, Qt::AlignCenter);
        label("24 Mb", 2, 2, Qt::AlignRight);
        label("Snabbt", 3, 0, Qt::AlignLeft);
        label("Långsamt", 3, 2, Qt::AlignRight);
        auto* best = new QPushButton(QStringLiteral("&Optimera"));
        best->setObjectName(QStringLiteral("ButtonRitAreaOpt"));
        best->setAutoDefault(false);
        connect(best, &QPushButton::clicked, this, [this] {
            constexpr int usual = 4; // megapixels, on every machine with more than 128 MB
            area_->setValue(usual);
        });
        rows->addWidget(best, 4, 1);
        return group;
    }

    QButtonGroup* pointers_;
    QCheckBox *gps_, *contact_;
    QSlider* area_;
};

} // namespace

void FrmInsHa::SetPointingDevice(int kind) {
    TVIEWFORM* window = ViewMain::window();
    quint8& device = RivData::map().window.pointingDevice;
    if (kind != Tablet)
        device = quint8(kind);
    const bool tablet = window && window->tablet().use(kind == Tablet);
    if (kind == Tablet)
        device = tablet ? Tablet : 0;
}

bool FrmInsHa::RunInsHardvaru() {
    TVIEWFORM* window = ViewMain::window();
    TFormInsHardvaru form(window);
    if (!window || form.exec() != QDialog::Accepted)
        return false;
    digBord().checksContact = form.checksContact();
    SetPointingDevice(form.pointer());
    if (form.gps() != gpsPort().isOpen())
        window->gps().follow(form.gps());
    const int before = std::exchange(RivData::map().display.sheetMemory, quint16(form.megapixels()));
    return before != form.megapixels();
}
