#include "rivycmd/plot/windows/PlotFIns.h"

#include "rivycmd/cmd/window/CmdGrund.h"
#include "rivycmd/cmd/window/KeysPage.h"
#include "rivycmd/plot/PlotKomm.h"

#include <QTabWidget>

namespace {

using PlotPage = JobPage<AnvParaType>;

// What a new file begins with; a run without these keys has others.
AnvParaType newFile() {
    AnvParaType para;
    PlotKomm::LoadMapSettings(para);
    para.colours = AnvParaType::BlackAndWhite;
    para.screenFrequency = 133;
    para.jpegQuality = 34;
    para.sheets.kind = TDelbladUrval::Current;
    para.folder = QStringLiteral("%ACTPROJKAT%\\PLOTFILE");
    return para;
}

class PlotEditor : public TfmCmdGrund {
public:
    explicit PlotEditor(bool wholeFile)
        : TfmCmdGrund('P', QStringLiteral("PLOT inställningar"), QStringLiteral("Plot_inst_llningsfil")) {
        setObjectName(QStringLiteral("TFormPlotIns"));
        keepsText = true;
        const AnvParaType start = newFile();
        const auto page = [&](char letter, const QString& name, const QString& heading) {
            auto* made = new PlotPage(PlotKomm::Keys(), letter, start);
            addPage(letter, name, name, heading, made);
            return made;
        };
        PlotPage* format = page('f', QStringLiteral("Format"), QStringLiteral("#FORMAT"));
        format->setSecondColumn(QStringLiteral("PlotBredd"));
        format->summarize = [format] {
            static const QStringList names{QStringLiteral("HPGL"), QStringLiteral("PostScript"),
                                           QStringLiteral("Metafil"), QStringLiteral("Raster"),
                                           QStringLiteral("AI (Adobe)")};
            return names[format->job.format];
        };
        page('l', QStringLiteral("Layout"), QStringLiteral("#LAYOUT"));
        page('o', QStringLiteral("Fonter"), QStringLiteral("#FONTER"));
        if (wholeFile) {
            page('k', QStringLiteral("Karta"), QStringLiteral("#KARTA"));
            PlotPage* output = page('u', QStringLiteral("Utkörning"), QStringLiteral("#UTKORNING"));
            output->addStart();
            output->before = [format, output] { output->job.colours = format->job.colours; }; // has its plot logs
        }
        resize(960, 620);
    }
};

} // namespace

bool PlotFIns::EditSettingsFile(QString& spec) {
    return PlotEditor(true).EditFile(spec);
}

bool PlotFIns::EditSections(char front, QStringList& lines) {
    return PlotEditor(false).EditSections(front, lines);
}
