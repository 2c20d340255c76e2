#include "plan/stands/notes/RichEdit.h"

#include "plan/data/property/FreeTexts.h"
#include "plan/stands/notes/Ruler.h"
#include "plan/stands/settings/StandSettings.h"
#include "platform/base/Files.h"
#include "platform/base/Messages.h"
#include "platform/base/Paths.h"
#include "platform/base/Text.h"
#include "platform/rtf/Rtf.h"
#include "platform/widgets/Application.h"
#include "platform/widgets/FormState.h"
#include "platform/widgets/Icons.h"

#include <QAction>
#include <QActionGroup>
#include <QBoxLayout>
#include <QClipboard>
#include <QDialog>
#include <QDialogButtonBox>
#include <QDropEvent>
#include <QFileInfo>
#include <QFontComboBox>
#include <QFontDialog>
#include <QLabel>
#include <QMenuBar>
#include <QMimeData>
#include <QPainter>
#include <QPrintDialog>
#include <QPrinter>
#include <QPushButton>
#include <QScopedValueRollback>
#include <QSignalBlocker>
#include <QSpinBox>
#include <QTextDocumentFragment>
#include <QTextList>
#include <QToolBar>
#include <optional>

namespace {

const QString untitled = QStringLiteral("Untitled");
const QString fileTypes = QStringLiteral("Rich Text Files (*.rtf *.RTF);;Text Files (*.txt *.TXT);;Alla filer (*)");
constexpr qint64 largestFile = 16 << 20; // bytes; a note holds 32,000

class NoteEdit : public QTextEdit {
public:
    std::function<void(const QString& path)> onFileDropped;

private:
    QVariant loadResource(int, const QUrl&) override { return {}; }
    bool canInsertFromMimeData(const QMimeData* data) const override {
        return data->hasUrls() || data->hasText() || data->hasHtml() || data->hasFormat(QStringLiteral("text/rtf"));
    }
    // What other programs give is read as a stored text would be: its letters and how they look, nothing else.
    void insertFromMimeData(const QMimeData* data) override {
        if (data->hasUrls() && data->urls().first().isLocalFile()) {
            if (onFileDropped)
                guarded(QStringLiteral("Öppna"), [&] { onFileDropped(data->urls().first().toLocalFile()); });
            return;
        }
        QString text = data->text();
        if (data->hasFormat(QStringLiteral("text/rtf"))) {
            text = Text::decode(data->data(QStringLiteral("text/rtf")));
        } else if (data->hasHtml()) {
            NoteEdit reader;
            reader.setHtml(data->html());
            text = Rtf::fromDocument(*reader.document());
        }
        if (!Rtf::isRtf(text)) {
            textCursor().insertText(text);
            return;
        }
        QTextDocument document;
        Rtf::load(text, document);
        textCursor().insertFragment(QTextDocumentFragment(&document));
    }
};

// Four lines, as long as a paragraph of that alignment has them.
QIcon alignmentIcon(Qt::Alignment alignment, const QColor& color) {
    QPixmap picture(32, 32);
    picture.fill(Qt::transparent);
    QPainter painter(&picture);
    painter.setPen(QPen(color, 2.6));
    for (int line = 0; line < 4; ++line) {
        const int length = line % 2 ? 16 : 26, free = 26 - length;
        const int x = 3 + (alignment & Qt::AlignRight ? free : alignment & Qt::AlignHCenter ? free / 2 : 0);
        painter.drawLine(x, 6 + 7 * line, x + length, 6 + 7 * line);
    }
    return picture;
}

class TFormRichEdit : public QDialog {
public:
    TFormRichEdit() {
        setObjectName(QStringLiteral("TFormRichEdit"));
        auto* column = new QVBoxLayout(this);
        column->setContentsMargins(0, 0, 0, 0);
        column->setSpacing(0);
        Editor = new NoteEdit;
        Editor->setObjectName(QStringLiteral("Editor"));
        Editor->setAcceptRichText(true);
        Editor->onFileDropped = [this](const QString& path) { openFile(path); };
        Editor->document()->setDocumentMargin(6);

        auto* menus = new QMenuBar;
        column->setMenuBar(menus);
        toolbar_ = new QToolBar;
        toolbar_->setIconSize(QSize(16, 16));
        column->addWidget(toolbar_);
        buildFileMenu(*menus->addMenu(QStringLiteral("&Arkiv")));
        buildEditMenu(*menus->addMenu(QStringLiteral("&Redigera")));
        buildFormatTools();

        auto* paper = new QWidget;
        auto* sheet = new QVBoxLayout(paper);
        sheet->setContentsMargins(8, 2, 8, 4);
        sheet->setSpacing(2);
        column->addWidget(paper, 1);
        sheet->addWidget(new Ruler(*Editor));
        sheet->addWidget(Editor, 1);

        auto* foot = new QHBoxLayout;
        foot->setContentsMargins(8, 4, 8, 8);
        foot->setSpacing(16);
        column->addLayout(foot);
        for (QLabel** panel : {&place_, &modified_}) {
            *panel = new QLabel;
            foot->addWidget(*panel);
        }
        place_->setObjectName(QStringLiteral("PanelRad"));
        modified_->setObjectName(QStringLiteral("PanelModified"));
        foot->addStretch(1);
        auto* buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel);
        buttons->button(QDialogButtonBox::Ok)->setAutoDefault(false); // Enter writes a line
        buttons->button(QDialogButtonBox::Cancel)->setAutoDefault(false);
        foot->addWidget(buttons);
        connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
        connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);

        connect(Editor, &QTextEdit::cursorPositionChanged, this, [this] { showState(); });
        connect(Editor, &QTextEdit::currentCharFormatChanged, this, [this] { showState(); });
        connect(Editor, &QTextEdit::textChanged, this, [this] { showState(); });
        connect(Editor->document(), &QTextDocument::modificationChanged, this, [this] { showState(); });
        resize(720, 520);
        RestoreFormPos(this);
        setFileName(untitled);
        Editor->setFocus();
    }

    NoteEdit* Editor;

    void start(const QString& fileName, const QTextEdit* box) {
        if (Paths::fileExists(fileName))
            load(fileName);
        else if (box)
            showRichText(*Editor, storedRichText(*box));
        if (!fileName.isEmpty())
            setFileName(fileName);
        if (Editor->document()->isEmpty() && standSettings().typsnittAnvand) {
            QTextCharFormat format;
            format.setFontFamilies({standSettings().typsnitt});
            format.setFontPointSize(standSettings().typsnittStorlek);
            Editor->textCursor().setBlockCharFormat(format);
            Editor->setCurrentCharFormat(format);
        }
        Editor->document()->setModified(fileName.isEmpty() && box && box->document()->isModified());
        Editor->document()->clearUndoRedoStacks();
        if (fileName.isEmpty() && box)
            note_ = storedRichText(*Editor);
        showState();
    }

    void reject() override { // Escape, "Avbryt", "Avsluta" and the window's cross
        // "Spara" writes a file, and the plan has not got what is in it.
        const bool isChanged = Editor->document()->isModified() || (note_ && storedRichText(*Editor) != *note_);
        if (!isChanged || messages().ask(QStringLiteral(
                              "Texten är ändrad.\n\nVill du stänga fönstret och förlora ändringarna?")) == Answer::Yes)
            QDialog::reject();
    }

    void done(int result) override {
        SaveFormPos(this);
        QDialog::done(result);
    }

private:
    QAction* add(QWidget& menu, const char* name, const char* text, const char* picture, const QKeySequence& key,
                 std::function<void()> run) {
        auto* action = new QAction(icon(QString::fromLatin1(picture)), QString::fromUtf8(text), this);
        action->setObjectName(QString::fromLatin1(name));
        action->setShortcut(key);
        connect(action, &QAction::triggered, this, run);
        menu.addAction(action);
        return action;
    }

    void buildFileMenu(QMenu& menu) {
        add(menu, "MenuNy", "&Ny", "insert", QKeySequence::New, [this] {
            if (mayLose())
                clear();
        });
        toolbar_->addAction(add(menu, "MenuOppna", "&Öppna...", "open", QKeySequence::Open, [this] { openFile({}); }));
        toolbar_->addAction(add(menu, "MenuSpara", "&Spara", "save", QKeySequence::Save, [this] { save(); }));
        add(menu, "MenuSparaSom", "Spara som...", "", QKeySequence::SaveAs, [this] { saveAs(); });
        menu.addSeparator();
        toolbar_->addAction(add(menu, "MenuSkrivUt", "Skriv ut...", "print", QKeySequence::Print, [this] { print(); }));
        menu.addSeparator();
        add(menu, "MenuAvsluta", "&Avsluta", "exit", {}, [this] { reject(); });
        toolbar_->addSeparator();
    }

    void buildEditMenu(QMenu& menu) {
        QAction* undo = add(menu, "MenuAngra", "&Ångra", "undo", QKeySequence::Undo, [this] { Editor->undo(); });
        toolbar_->addAction(undo);
        toolbar_->addSeparator();
        menu.addSeparator();
        QAction* cut = add(menu, "MenuKlippUt", "Klipp ut", "", QKeySequence::Cut, [this] { Editor->cut(); });
        QAction* copy = add(menu, "MenuKopiera", "&Kopiera", "", QKeySequence::Copy, [this] { Editor->copy(); });
        QAction* paste = add(menu, "MenuKlistraIn", "Klistra in", "", QKeySequence::Paste, [this] { Editor->paste(); });
        menu.addSeparator();
        add(menu, "MenuFont", "&Font...", "", {}, [this] { chooseFont(); });
        undo->setEnabled(false);
        connect(Editor, &QTextEdit::undoAvailable, undo, &QAction::setEnabled);
        for (QAction* action : {cut, copy}) {
            action->setEnabled(false);
            connect(Editor, &QTextEdit::copyAvailable, action, &QAction::setEnabled);
        }
        const auto showPaste = [this, paste] { paste->setEnabled(Editor->canPaste()); };
        showPaste();
        connect(QGuiApplication::clipboard(), &QClipboard::dataChanged, this, showPaste);
    }

    void buildFormatTools() {
        fonts_ = new QFontComboBox;
        fonts_->setObjectName(QStringLiteral("FontName"));
        fonts_->setFocusPolicy(Qt::ClickFocus);
        size_ = new QSpinBox;
        size_->setObjectName(QStringLiteral("FontSize"));
        size_->setRange(4, 144);
        size_->setFocusPolicy(Qt::ClickFocus);
        toolbar_->addWidget(fonts_);
        toolbar_->addWidget(size_);
        connect(fonts_, &QComboBox::textActivated, this, [this](const QString& family) {
            QTextCharFormat format;
            format.setFontFamilies({family});
            apply(format);
        });
        connect(size_, &QSpinBox::valueChanged, this, [this](int points) {
            QTextCharFormat format;
            format.setFontPointSize(points);
            apply(format);
        });

        toolbar_->addSeparator();
        const auto style = [this](const char* name, const char* letter, const char* tip, const char* key,
                                  std::function<void(QFont&)> look,
                                  std::function<void(QTextCharFormat&, bool)> change) {
            QAction* action = toolbar_->addAction(QString::fromLatin1(letter));
            action->setObjectName(QString::fromLatin1(name));
            action->setToolTip(QString::fromUtf8(tip));
            action->setShortcut(QKeySequence(QString::fromLatin1(key)));
            action->setCheckable(true);
            QFont font = toolbar_->font();
            look(font);
            toolbar_->widgetForAction(action)->setFont(font);
            connect(action, &QAction::triggered, this, [this, change](bool on) {
                QTextCharFormat format;
                change(format, on);
                apply(format);
            });
            return action;
        };
        bold_ = style(
            "BoldButton", "F", "Fet", "Ctrl+B", [](QFont& f) { f.setBold(true); },
            [](QTextCharFormat& f, bool on) { f.setFontWeight(on ? QFont::Bold : QFont::Normal); });
        italic_ = style(
            "ItalicButton", "K", "Kursivt", "Ctrl+I", [](QFont& f) { f.setItalic(true); },
            [](QTextCharFormat& f, bool on) { f.setFontItalic(on); });
        underline_ = style(
            "UnderlineButton", "U", "Understryk", "Ctrl+U", [](QFont& f) { f.setUnderline(true); },
            [](QTextCharFormat& f, bool on) { f.setFontUnderline(on); });

        toolbar_->addSeparator();
        auto* group = new QActionGroup(this);
        const std::tuple<const char*, const char*, Qt::Alignment> alignments[] = {
            {"LeftAlign", "Vänster anpassa", Qt::AlignLeft},
            {"CenterAlign", "Mitt", Qt::AlignHCenter},
            {"RightAlign", "Höger anpassa", Qt::AlignRight}};
        for (const auto& [name, tip, alignment] : alignments) {
            QAction* action = toolbar_->addAction(alignmentIcon(alignment, palette().color(QPalette::ButtonText)),
                                                  QString::fromUtf8(tip));
            action->setObjectName(QString::fromLatin1(name));
            action->setCheckable(true);
            action->setData(int(alignment));
            group->addAction(action);
            connect(action, &QAction::triggered, this, [this, alignment = alignment] {
                Editor->setAlignment(alignment);
                showState();
            });
        }
        alignments_ = group->actions();
        bullets_ = toolbar_->addAction(QStringLiteral("•"));
        bullets_->setObjectName(QStringLiteral("BulletsButton"));
        bullets_->setToolTip(QStringLiteral("Prickar"));
        bullets_->setCheckable(true);
        connect(bullets_, &QAction::triggered, this, [this](bool on) {
            QTextCursor cursor = Editor->textCursor();
            if (on) {
                cursor.createList(QTextListFormat::ListDisc);
            } else if (QTextList* list = cursor.currentList()) {
                list->remove(cursor.block());
                QTextBlockFormat format;
                format.setIndent(0);
                cursor.mergeBlockFormat(format);
            }
            showState();
        });
    }

    void apply(const QTextCharFormat& format) {
        if (showing_)
            return;
        Editor->mergeCurrentCharFormat(format);
        Editor->setFocus();
        showState();
    }

    // The tools follow the text under the cursor.
    void showState() {
        const QScopedValueRollback showing(showing_, true);
        const QTextCharFormat format = Editor->currentCharFormat();
        const QFont font = format.font();
        bold_->setChecked(font.bold());
        italic_->setChecked(font.italic());
        underline_->setChecked(font.underline());
        fonts_->setCurrentFont(font);
        size_->setValue(int(std::lround(font.pointSizeF())));
        const QTextCursor cursor = Editor->textCursor();
        bullets_->setChecked(cursor.currentList());
        for (QAction* action : std::as_const(alignments_))
            action->setChecked(Editor->alignment() & Qt::Alignment(action->data().toInt()));
        place_->setText(
            QStringLiteral("Rad: %1   Kol: %2").arg(cursor.blockNumber() + 1, 3).arg(cursor.positionInBlock() + 1, 3));
        modified_->setText(Editor->document()->isModified() ? QStringLiteral("Modified") : QString());
    }

    void chooseFont() {
        bool chosen = false;
        const QFont font = QFontDialog::getFont(&chosen, Editor->currentCharFormat().font(), this);
        if (!chosen)
            return;
        QTextCharFormat format;
        format.setFont(font);
        apply(format);
    }

    // ---- files ----
    void setFileName(const QString& path) {
        fileName_ = path;
        setWindowTitle(QStringLiteral("%1 - %2").arg(Paths::nameOf(path), QCoreApplication::applicationName()));
    }
    static QString folderFor(const char* setting, const QString& otherwise) {
        return ReadSetting(QString::fromLatin1(setting), otherwise);
    }
    static QString openFolder() { return folderFor("fplrich.openpath", Paths::programFolder()); }

    void clear() {
        Editor->clear();
        Editor->setReadOnly(false);
        Editor->document()->setModified(false);
        setFileName(untitled);
    }

    void load(const QString& path) {
        QString error;
        if (QFileInfo(Paths::resolve(path)).size() > largestFile)
            throw std::runtime_error(QStringLiteral("%1 är för stor.").arg(path).toStdString());
        const auto bytes = Files::readAll(path, &error);
        if (!bytes)
            throw std::runtime_error(error.toStdString());
        showRichText(*Editor, Text::decode(*bytes));
        Editor->setReadOnly(!QFileInfo(Paths::resolve(path)).isWritable());
        Editor->document()->setModified(false);
        setFileName(path);
    }

    bool mayLose() {
        if (!Editor->document()->isModified())
            return true;
        const Answer answer = messages().ask(QStringLiteral("Spara ändringarna till %1?").arg(Paths::nameOf(fileName_)),
                                             Answer::Cancel, true);
        return answer == Answer::No || (answer == Answer::Yes && save());
    }

    void openFile(QString path) {
        if (!mayLose())
            return;
        if (path.isEmpty())
            path = messages().openFile(QStringLiteral("Öppna"), openFolder(), fileTypes);
        if (path.isEmpty())
            return;
        load(path);
        WriteSetting(QStringLiteral("fplrich.openpath"), Paths::folderOf(path));
    }

    bool save() { return fileName_ == untitled ? saveAs() : write(fileName_); }

    bool write(const QString& path) {
        const bool plain = Text::sameText(Paths::extensionOf(path), u".txt");
        QString error;
        const bool written =
            plain ? Text::writeLines(path, Editor->toPlainText().split(u'\n'), Text::CodePage::Ansi1252, &error)
                  : Files::writeAll(path, Text::encode(Rtf::fromDocument(*Editor->document())), &error);
        if (!written) {
            ShowError(error);
            return false;
        }
        Editor->document()->setModified(false);
        setFileName(path);
        return true;
    }

    bool saveAs() {
        const QString path = messages().saveFile(
            QStringLiteral("Spara som"),
            Paths::join(folderFor("fplrich.savepath", openFolder()), Paths::nameOf(fileName_)), fileTypes);
        if (path.isEmpty())
            return false;
        if (!write(path))
            return false;
        WriteSetting(QStringLiteral("fplrich.savepath"), Paths::folderOf(path));
        return true;
    }

    void print() {
        QPrinter printer(QPrinter::HighResolution);
        printer.setDocName(Paths::nameOf(fileName_));
        QPrintDialog dialog(&printer, this);
        if (dialog.exec() == QDialog::Accepted)
            Editor->document()->print(&printer);
    }

    QToolBar* toolbar_;
    QFontComboBox* fonts_;
    QSpinBox* size_;
    QAction *bold_, *italic_, *underline_, *bullets_;
    QList<QAction*> alignments_;
    QLabel *place_, *modified_;
    QString fileName_;
    std::optional<QString> note_; // of the plan, as it was shown first
    bool showing_ = false;
};

} // namespace

void showRichText(QTextEdit& box, const QString& stored) {
    Rtf::load(stored, *box.document());
    box.moveCursor(QTextCursor::Start);
}

QString storedRichText(const QTextEdit& box) {
    return box.toPlainText().trimmed().isEmpty() ? QString() : Rtf::fromDocument(*box.document());
}

bool RedigeraText(const QString& fileName, QTextEdit* box) {
    TFormRichEdit window;
    try {
        window.start(fileName, box);
    } catch (const std::exception& error) {
        ShowError(QString::fromUtf8(error.what()));
    }
    if (window.exec() != QDialog::Accepted)
        return false;
    if (box)
        showRichText(*box, storedRichText(*window.Editor));
    return true;
}

void editFreeText(int type, TDataModule1& plan) {
    QString known = LasFritext(type, plan);
    QTextEdit text; // as it is stored
    showRichText(text, known);
    text.document()->setModified(false);
    while (RedigeraText({}, &text)) {
        text.document()->setModified(true); // when it comes back to the editor, it is still to be stored
        if (const QString now = LasFritext(type, plan); now != known) {
            QTextEdit others;
            showRichText(others, known = now);
            QTextCursor end(text.document());
            end.movePosition(QTextCursor::End);
            end.insertBlock();
            end.insertFragment(QTextDocumentFragment(others.document()));
            ShowWarning(QStringLiteral("Någon annan har ändrat texten medan du skrev. Den texten står nu efter din: "
                                       "behåll det som ska vara kvar."));
        } else if (SparaFritext(type, storedRichText(text), plan)) {
            return; // else it has said why; the editor opens again with the text
        }
    }
}
