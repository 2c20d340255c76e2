#include "platform/widgets/Application.h"

#include <QHash>
#include <QLocale>
#include <QTranslator>

// The toolkit's own texts that a user meets: buttons of message boxes, the menus of text fields, the choosers of files,
// colours, fonts and printers, and the frame of inner windows. A text that stands here is translated wherever it occurs.
static const QHash<QByteArray, QString>& swedish() {
    static const QHash<QByteArray, QString> texts = {
        // buttons
        {"OK", "OK"}, {"&OK", "OK"}, {"Cancel", "Avbryt"}, {"&Cancel", "Avbryt"}, {"&Yes", "&Ja"}, {"&No", "&Nej"},
        {"Yes to &All", "Ja till &alla"}, {"N&o to All", "N&ej till alla"}, {"Save", "Spara"}, {"&Save", "&Spara"},
        {"Save All", "Spara alla"}, {"Open", "Öppna"}, {"&Open", "&Öppna"}, {"Close", "Stäng"}, {"&Close", "&Stäng"},
        {"Discard", "Förkasta"}, {"Don't Save", "Spara inte"}, {"Close without Saving", "Stäng utan att spara"},
        {"Apply", "Verkställ"}, {"Reset", "Återställ"}, {"Restore Defaults", "Återställ standard"}, {"Help", "Hjälp"},
        {"Abort", "Avbryt"}, {"Retry", "Försök igen"}, {"Ignore", "Ignorera"}, {"Show Details...", "Visa detaljer..."},
        {"Hide Details...", "Dölj detaljer..."},
        // text fields
        {"&Undo", "&Ångra"}, {"&Redo", "&Gör om"}, {"Cu&t", "Klipp &ut"}, {"&Copy", "&Kopiera"},
        {"&Paste", "Klistra &in"}, {"Delete", "Ta bort"}, {"&Delete", "&Ta bort"}, {"Select All", "Markera allt"},
        {"Copy &Link Location", "Kopiera &länkadress"}, {"&Step up", "&Öka"}, {"Step &down", "&Minska"},
        // files
        {"Look in:", "Sök i:"}, {"Back", "Tillbaka"}, {"Go back", "Gå tillbaka"}, {"Forward", "Framåt"},
        {"Go forward", "Gå framåt"}, {"Parent Directory", "Överordnad mapp"},
        {"Go to the parent directory", "Gå till överordnad mapp"}, {"Create New Folder", "Skapa ny mapp"},
        {"Create a New Folder", "Skapa en ny mapp"}, {"&New Folder", "&Ny mapp"}, {"New Folder", "Ny mapp"},
        {"List View", "Lista"}, {"Change to list view mode", "Visa som lista"}, {"Detail View", "Detaljer"},
        {"Change to detail view mode", "Visa detaljer"}, {"File &name:", "Fil&namn:"}, {"Directory:", "Mapp:"},
        {"Files of type:", "Filtyp:"}, {"Sidebar", "Sidofält"}, {"Files", "Filer"},
        {"List of places and bookmarks", "Platser och bokmärken"}, {"&Choose", "&Välj"}, {"All Files (*)", "Alla filer (*)"},
        {"All files (*)", "Alla filer (*)"}, {"Directories", "Mappar"}, {"Find Directory", "Sök mapp"},
        {"Save As", "Spara som"}, {"Recent Places", "Senaste platser"}, {"&Rename", "&Byt namn"},
        {"Show &hidden files", "Visa &dolda filer"}, {"Remove", "Ta bort"}, {"My Computer", "Den här datorn"},
        {"Computer", "Dator"}, {"Name", "Namn"}, {"Size", "Storlek"}, {"Kind", "Typ"}, {"Type", "Typ"},
        {"Date Modified", "Ändrad"}, {"Drive", "Enhet"}, {"File", "Fil"}, {"Folder", "Mapp"}, {"%1 File", "%1-fil"},
        {"%1 bytes", "%1 byte"}, {"%1 KB", "%1 kB"}, {"%1 MB", "%1 MB"}, {"%1 GB", "%1 GB"},
        {"%1 already exists.\nDo you want to replace it?", "%1 finns redan.\nVill du ersätta den?"},
        {"%1\nFile not found.\nPlease verify the correct file name was given.",
         "%1\nFilen finns inte.\nKontrollera att namnet är rätt."},
        {"%1\nDirectory not found.\nPlease verify the correct directory name was given.",
         "%1\nMappen finns inte.\nKontrollera att namnet är rätt."},
        {"'%1' is write protected.\nDo you want to delete it anyway?",
         "”%1” är skrivskyddad.\nVill du ta bort den ändå?"},
        {"Are you sure you want to delete '%1'?", "Vill du ta bort ”%1”?"},
        {"Could not delete directory.", "Mappen kunde inte tas bort."},
        // colours
        {"Select Color", "Välj färg"}, {"&Basic colors", "&Grundfärger"}, {"&Custom colors", "&Egna färger"},
        {"&Add to Custom Colors", "&Lägg till i egna färger"}, {"&Pick Screen Color", "&Hämta färg från skärmen"},
        {"Hu&e:", "&Nyans:"}, {"&Sat:", "&Mättnad:"}, {"&Val:", "&Ljus:"}, {"&Red:", "&Röd:"}, {"&Green:", "&Grön:"},
        {"Bl&ue:", "&Blå:"}, {"A&lpha channel:", "&Alfakanal:"}, {"&HTML:", "&HTML:"},
        // typefaces
        {"Select Font", "Välj teckensnitt"}, {"&Font", "&Teckensnitt"}, {"Font st&yle", "S&til"}, {"&Size", "&Storlek"},
        {"Effects", "Effekter"}, {"Stri&keout", "&Genomstruken"}, {"&Underline", "&Understruken"}, {"Sample", "Exempel"},
        {"Wr&iting System", "S&kriftsystem"},
        // printing
        {"Print", "Skriv ut"}, {"&Print", "Skriv &ut"}, {"Print Preview", "Förhandsgranskning"}, {"Printer", "Skrivare"},
        {"&Name:", "&Namn:"}, {"P&roperties", "&Egenskaper"}, {"Location:", "Plats:"}, {"Preview", "Visa"},
        {"Type:", "Typ:"}, {"Output &file:", "Ut&fil:"}, {"Print range", "Omfång"}, {"Print all", "Skriv ut allt"},
        {"Pages from", "Sidor från"}, {"to", "till"}, {"Current Page", "Aktuell sida"}, {"Selection", "Markering"},
        {"Copies", "Kopior"}, {"Copies:", "Kopior:"}, {"Collate", "Sortera"}, {"Reverse", "Omvänd ordning"},
        {"Options", "Alternativ"}, {"Color Mode", "Färg"}, {"Color", "Färg"}, {"Grayscale", "Gråskala"},
        {"Duplex Printing", "Dubbelsidigt"}, {"None", "Inget"}, {"Long side", "Långsida"}, {"Short side", "Kortsida"},
        {"Page Setup", "Utskriftsformat"}, {"Page setup", "Utskriftsformat"}, {"Paper", "Papper"},
        {"Page size:", "Sidstorlek:"}, {"Width:", "Bredd:"}, {"Height:", "Höjd:"}, {"Paper source:", "Papperskälla:"},
        {"Orientation", "Orientering"}, {"Portrait", "Stående"}, {"Landscape", "Liggande"},
        {"Reverse landscape", "Omvänt liggande"}, {"Reverse portrait", "Omvänt stående"}, {"Margins", "Marginaler"},
        {"top margin", "övre marginal"}, {"left margin", "vänster marginal"}, {"right margin", "höger marginal"},
        {"bottom margin", "nedre marginal"}, {"Print to File (PDF)", "Skriv till fil (PDF)"},
        {"Print To File ...", "Skriv till fil..."}, {"&Options >>", "&Alternativ >>"}, {"&Options <<", "&Alternativ <<"},
        {"Next page", "Nästa sida"}, {"Previous page", "Föregående sida"}, {"First page", "Första sidan"},
        {"Last page", "Sista sidan"}, {"Fit width", "Anpassa till bredd"}, {"Fit page", "Anpassa till sida"},
        {"Zoom in", "Zooma in"}, {"Zoom out", "Zooma ut"}, {"Show single page", "Visa en sida"},
        {"Show facing pages", "Visa uppslag"}, {"Show overview of all pages", "Visa alla sidor"},
        {"Export to PDF", "Spara som PDF"},
        // inner windows
        {"&Restore", "Åter&ställ"}, {"&Move", "&Flytta"}, {"Mi&nimize", "Mi&nimera"}, {"Ma&ximize", "Ma&ximera"},
        {"Stay on &Top", "Alltid &överst"}, {"Minimize", "Minimera"}, {"Maximize", "Maximera"},
        {"Restore Down", "Återställ"}, {"Restore", "Återställ"}, {"Unshade", "Rulla ned"}, {"Shade", "Rulla upp"},
        {"Menu", "Meny"}, {"- [%1]", "- [%1]"}, {"%1 - [%2]", "%1 - [%2]"},
    };
    return texts;
}

namespace {
class SwedishTexts : public QTranslator {
public:
    using QTranslator::QTranslator;
    bool isEmpty() const override { return false; }
    QString translate(const char*, const char* source, const char*, int) const override {
        return source ? swedish().value(QByteArray::fromRawData(source, qsizetype(strlen(source)))) : QString();
    }
};
} // namespace

void useSwedishTexts() {
    QLocale::setDefault(QLocale(QLocale::Swedish, QLocale::Sweden));
    QCoreApplication::installTranslator(new SwedishTexts(qApp));
}
