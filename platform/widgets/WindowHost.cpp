#include "platform/widgets/WindowHost.h"

#include "platform/base/LongRun.h"
#include "platform/base/Messages.h"
#include "platform/base/Paths.h"
#include "platform/widgets/Application.h"
#include "platform/widgets/Icons.h"

#include <QAction>
#include <QApplication>
#include <QCloseEvent>
#include <QDialog>
#include <QDialogButtonBox>
#include <QElapsedTimer>
#include <QFileDialog>
#include <QFileInfo>
#include <QLabel>
#include <QLineEdit>
#include <QListWidget>
#include <QMessageBox>
#include <QPainter>
#include <QPointer>
#include <QPrintDialog>
#include <QPrinter>
#include <QProgressBar>
#include <QPushButton>
#include <QRegularExpression>
#include <QVBoxLayout>
#include <QWindow>

namespace {

// Runs shorter than this, in milliseconds, are over before a window of theirs could be read.
constexpr int showAfter = 400;

QPointer<TfrmProgress> shownProgress;
bool stopAsked = false; // Escape before the progress window has come up

QWidget* owner() {
    QWidget* window = QApplication::activeModalWidget();
    return window ? window : QApplication::activeWindow();
}

// Empty when the user has given up. Folders that a typed path passes would stay chosen, and be taken in its place.
QString chosenIn(QFileDialog& dialog) {
    auto* name = dialog.findChild<QLineEdit*>(QStringLiteral("fileNameEdit")); // none in the desktop's own dialog
    if (auto* files = dialog.findChild<QAbstractItemView*>(QStringLiteral("treeView")); name && files)
        QObject::connect(name, &QLineEdit::textEdited, files, [files] { files->clearSelection(); });
    return dialog.exec() == QDialog::Accepted ? dialog.selectedFiles().value(0) : QString();
}

// Texts are shown as they stand: names of files and properties in them may look like markup.
class Box : public QMessageBox {
public:
    Box(Icon icon, const QString& text, const QString& caption) : QMessageBox(icon, caption, {}, NoButton, owner()) {
        setTextFormat(Qt::PlainText);
        setText(text);
        setIconPixmap(::icon(QString::fromLatin1(icon == Critical   ? "error"
                                                 : icon == Warning  ? "warning"
                                                 : icon == Question ? "help"
                                                                    : "information"))
                          .pixmap(32, 32));
    }
    // Window managers pass over tool windows: what is typed next would go to the map.
    ~Box() override {
        if (parentWidget() && parentWidget()->windowType() == Qt::Tool)
            parentWidget()->activateWindow();
    }
};

void say(QMessageBox::Icon icon, const QString& text, const QString& caption) {
    Box box(icon, text, caption);
    box.addButton(QStringLiteral("OK"), QMessageBox::AcceptRole);
    box.exec();
}

// A prompt over one control, with OK and "Avbryt" below.
bool askIn(const QString& caption, const QString& prompt, QWidget* control) {
    QDialog dialog(owner());
    dialog.setWindowTitle(caption);
    auto* column = new QVBoxLayout(&dialog);
    auto* label = new QLabel(prompt);
    label->setTextFormat(Qt::PlainText);
    label->setWordWrap(prompt.size() > 80);
    label->setBuddy(control);
    column->addWidget(label);
    column->addWidget(control);
    column->addStretch();
    auto* buttons = new QDialogButtonBox;
    buttons->addButton(QStringLiteral("OK"), QDialogButtonBox::AcceptRole)->setDefault(true);
    buttons->addButton(QStringLiteral("Avbryt"), QDialogButtonBox::RejectRole);
    column->addWidget(buttons);
    QObject::connect(buttons, &QDialogButtonBox::accepted, &dialog, &QDialog::accept);
    QObject::connect(buttons, &QDialogButtonBox::rejected, &dialog, &QDialog::reject);
    dialog.setMinimumWidth(340);
    control->setFocus();
    const bool accepted = dialog.exec() == QDialog::Accepted;
    control->setParent(nullptr); // the caller reads it and owns it
    return accepted;
}

class WindowProgress : public Progress {
public:
    WindowProgress(const QString& caption, qint64 maximum) : caption_(caption), maximum_(maximum) {
        stopAsked = false;
        clock_.start();
    }
    ~WindowProgress() override { delete window_; }
    void show(const QString& text, qint64 done, qint64 maximum) override {
        if (!window_ && clock_.elapsed() >= showAfter)
            shownProgress = window_ = new TfrmProgress(owner(), caption_);
        if (window_)
            window_->show(text, done, maximum > 0 ? maximum : maximum_);
    }
    bool cancelled() override { return stopAsked || (window_ && window_->cancelled()); }
    void goOn() override {
        stopAsked = false;
        if (window_)
            window_->goOn();
    }

private:
    QString caption_;
    qint64 maximum_;
    QElapsedTimer clock_;
    QPointer<TfrmProgress> window_;
};

class WindowMessages : public MessagePort {
public:
    explicit WindowMessages(std::function<void(const QString&)> status) : status_(std::move(status)) {}

    void error(const QString& text, const QString& caption) override {
        say(QMessageBox::Critical, text, caption.isEmpty() ? QStringLiteral("Fel") : caption);
    }
    void warning(const QString& text, const QString& caption) override {
        say(QMessageBox::Warning, text, caption.isEmpty() ? QStringLiteral("Varning") : caption);
    }
    void info(const QString& text, const QString& caption) override {
        say(QMessageBox::Information, text, caption.isEmpty() ? QStringLiteral("Information") : caption);
    }
    Answer ask(const QString& text, Answer safe, bool withCancel, const QString& caption) override {
        Box box(QMessageBox::Question, text, caption.isEmpty() ? QStringLiteral("Bekräfta") : caption);
        QPushButton* yes = box.addButton(QStringLiteral("&Ja"), QMessageBox::YesRole);
        QPushButton* no = box.addButton(QStringLiteral("&Nej"), QMessageBox::NoRole);
        QPushButton* cancel = withCancel ? box.addButton(QStringLiteral("Avbryt"), QMessageBox::RejectRole) : nullptr;
        box.setDefaultButton(safe == Answer::Yes ? yes : safe == Answer::Cancel && cancel ? cancel : no);
        box.setEscapeButton(cancel ? cancel : no);
        box.exec();
        return box.clickedButton() == yes                ? Answer::Yes
               : cancel && box.clickedButton() == cancel ? Answer::Cancel
                                                         : Answer::No;
    }
    bool confirm(const QString& text, const QString& caption) override {
        Box box(QMessageBox::Question, text, caption.isEmpty() ? QStringLiteral("Bekräfta") : caption);
        QPushButton* ok = box.addButton(QStringLiteral("OK"), QMessageBox::AcceptRole);
        box.setEscapeButton(box.addButton(QStringLiteral("Avbryt"), QMessageBox::RejectRole));
        box.setDefaultButton(ok);
        box.exec();
        return box.clickedButton() == ok;
    }
    std::optional<QString> inputText(const QString& caption, const QString& prompt, const QString& text) override {
        QLineEdit edit(text);
        edit.selectAll();
        if (!askIn(caption, prompt, &edit))
            return std::nullopt;
        return edit.text();
    }
    int chooseFromList(const QString& caption, const QString& prompt, const QStringList& lines) override {
        if (prompt.endsWith(u'?')) { // its answers, the last one of which changes nothing
            Box box(QMessageBox::Question, prompt, caption);
            std::vector<QPushButton*> answers;
            for (const QString& line : lines)
                answers.push_back(box.addButton(line, QMessageBox::ActionRole));
            box.setEscapeButton(answers.back());
            box.exec();
            return int(std::find(answers.begin(), answers.end(), box.clickedButton()) - answers.begin());
        }
        constexpr qsizetype seen = 15;
        QListWidget list;
        list.addItems(lines);
        list.setCurrentRow(0);
        list.setFixedHeight(int(std::clamp<qsizetype>(lines.size(), 2, seen)) * list.sizeHintForRow(0) +
                            2 * list.frameWidth());
        QObject::connect(&list, &QListWidget::itemDoubleClicked, &list,
                         [&list] { qobject_cast<QDialog*>(list.window())->accept(); });
        return askIn(caption, prompt, &list) ? list.currentRow() : -1;
    }
    QString openFile(const QString& caption, const QString& folder, const QString& filter) override {
        QFileDialog dialog(owner(), caption, Paths::resolve(folder), filter);
        dialog.setFileMode(QFileDialog::ExistingFile);
        return chosenIn(dialog);
    }
    QString saveFile(const QString& caption, const QString& path, const QString& filter) override {
        QFileDialog dialog(owner(), caption, Paths::resolve(path), filter);
        dialog.setAcceptMode(QFileDialog::AcceptSave);
        QString file = chosenIn(dialog);
        const QString chosen = dialog.selectedNameFilter();
        // A name typed without its extension gets the one of the chosen kind.
        static const QRegularExpression extension(QStringLiteral("\\*(\\.[A-Za-z0-9]+)"));
        if (!file.isEmpty() && QFileInfo(file).suffix().isEmpty())
            if (const auto match = extension.match(chosen.isEmpty() ? filter : chosen); match.hasMatch()) {
                file += match.captured(1);
                // The dialog has asked about the name without it.
                if (QFileInfo::exists(file) &&
                    ask(QStringLiteral("OK att skriva över %1").arg(file), Answer::No, false, caption) != Answer::Yes)
                    return {};
            }
        return file;
    }
    QString chooseFolder(const QString& caption, const QString& folder) override {
        QFileDialog dialog(owner(), caption, Paths::resolve(folder));
        dialog.setFileMode(QFileDialog::Directory);
        dialog.setOption(QFileDialog::ShowDirsOnly);
        return chosenIn(dialog);
    }
    void status(const QString& text) override {
        if (status_)
            status_(text);
    }
    bool attended() const override { return true; }
    std::unique_ptr<Progress> progress(const QString& caption, qint64 maximum) override {
        return std::make_unique<WindowProgress>(caption, maximum);
    }

private:
    std::function<void(const QString&)> status_;
};

// While a run breathes: paints, timers and sockets go through, the user's input does not, but for the progress window,
// Escape, and a message that has opened meanwhile. A press on a button with the property `stopsRun`, or closing a
// window that has it, means Escape.
class RunningFilter : public QObject {
public:
    RunningFilter() : modal_(QApplication::activeModalWidget()) { qApp->installEventFilter(this); }

private:
    bool eventFilter(QObject* receiver, QEvent* event) override {
        switch (event->type()) {
        case QEvent::KeyPress:
        case QEvent::KeyRelease:
        case QEvent::Shortcut:
        case QEvent::ShortcutOverride:
        case QEvent::MouseButtonPress:
        case QEvent::MouseButtonRelease:
        case QEvent::MouseButtonDblClick:
        case QEvent::MouseMove:
        case QEvent::Wheel:
        case QEvent::ContextMenu:
        case QEvent::TouchBegin:
        case QEvent::TouchUpdate:
        case QEvent::TouchEnd:
        case QEvent::TabletPress:
        case QEvent::TabletMove:
        case QEvent::TabletRelease:
        case QEvent::DragEnter:
        case QEvent::Drop:
            break;
        case QEvent::Close:
            if (event->spontaneous())
                break;
            return false;
        default:
            return false;
        }
        QWidget* modal = QApplication::activeModalWidget();
        if (modal && modal != modal_)
            return false;
        if (shownProgress) {
            auto* widget = qobject_cast<QWidget*>(receiver);
            if (widget ? widget->window() == shownProgress : receiver == shownProgress->windowHandle())
                return false;
        }
        // The window system's own events come to the window first.
        const QWidget* ending = event->type() == QEvent::Close ? modal_ : qobject_cast<QWidget*>(receiver);
        if (!ending && event->type() == QEvent::MouseButtonPress)
            ending = QApplication::widgetAt(static_cast<QMouseEvent*>(event)->globalPosition().toPoint());
        if ((event->type() == QEvent::KeyPress && static_cast<QKeyEvent*>(event)->key() == Qt::Key_Escape) ||
            ((event->type() == QEvent::Close || event->type() == QEvent::MouseButtonPress) && ending &&
             ending->property("stopsRun").toBool())) {
            stopAsked = true;
            if (shownProgress)
                shownProgress->cancel();
        }
        event->ignore();
        return true;
    }
    QWidget* modal_;
};

} // namespace

void installWindowHost(std::function<void(const QString&)> status) {
    installMessages(std::make_unique<WindowMessages>(std::move(status)));
    setEventPump([] {
        RunningFilter filter;
        QCoreApplication::processEvents();
    });
}

// --- progress --------------------------------------------------------------------------------------------------------

TfrmProgress::TfrmProgress(QWidget* owner, const QString& caption)
    : QWidget(owner, Qt::Dialog | Qt::CustomizeWindowHint | Qt::WindowTitleHint | Qt::WindowCloseButtonHint),
      lbl(new QLabel), bar(new QProgressBar), btnAvbryt(new QPushButton(QStringLiteral("Avbryt"))) {
    setObjectName(QStringLiteral("frmProgress"));
    lbl->setObjectName(QStringLiteral("lbl"));
    lbl->setTextFormat(Qt::PlainText);
    bar->setObjectName(QStringLiteral("bar"));
    btnAvbryt->setObjectName(QStringLiteral("btnAvbryt"));
    setWindowTitle(caption.isEmpty() ? QApplication::applicationDisplayName() : caption);
    auto* column = new QVBoxLayout(this);
    column->setContentsMargins(14, 12, 14, 12);
    column->setSpacing(8);
    column->addWidget(lbl);
    column->addWidget(bar);
    column->addWidget(btnAvbryt, 0, Qt::AlignRight);
    bar->setTextVisible(false);
    setFixedWidth(380);
    connect(btnAvbryt, &QPushButton::clicked, this, &TfrmProgress::cancel);
}

void TfrmProgress::show(const QString& text, qint64 done, qint64 maximum) {
    // Counts may pass what a bar holds, so it shows thousandths.
    const int range = maximum > 0 ? 1000 : 0;
    if (bar->maximum() != range)
        bar->setRange(0, range);
    if (range)
        bar->setValue(int(qBound<qint64>(0, done, maximum) * 1000 / maximum));
    if (!cancelled_ && lbl->text() != text)
        lbl->setText(lbl->fontMetrics().elidedText(text, Qt::ElideMiddle, width() - 28));
    if (!isVisible()) {
        QWidget::show();
        raise();
    }
}

void TfrmProgress::cancel() {
    cancelled_ = true;
    btnAvbryt->setEnabled(false);
    lbl->setText(QStringLiteral("Avbryter..."));
}

void TfrmProgress::goOn() {
    cancelled_ = false;
    btnAvbryt->setEnabled(true);
}

void TfrmProgress::closeEvent(QCloseEvent* event) {
    cancel(); // the run closes it
    event->ignore();
}

void TfrmProgress::keyPressEvent(QKeyEvent* event) {
    if (event->key() == Qt::Key_Escape)
        cancel();
}

void offerPath(QLineEdit* field, bool folder) {
    const QString caption = folder ? QStringLiteral("Välj mapp") : QStringLiteral("Välj fil");
    QAction* choose = field->addAction(icon(QStringLiteral("open")), QLineEdit::TrailingPosition);
    choose->setObjectName(QStringLiteral("choosePath"));
    choose->setToolTip(caption);
    QObject::connect(choose, &QAction::triggered, field, [field, folder, caption] {
        const QString path = folder ? messages().chooseFolder(caption, field->text())
                                    : messages().openFile(caption, field->text(), QStringLiteral("Alla filer (*)"));
        if (path.isEmpty())
            return;
        field->setText(path);
        Q_EMIT field->textEdited(path);
    });
}

void PrintForm(QWidget* form) {
    QPrinter printer(QPrinter::HighResolution);
    printer.setPageOrientation(form->width() > form->height() ? QPageLayout::Landscape : QPageLayout::Portrait);
    printer.setDocName(form->windowTitle());
    QPrintDialog dialog(&printer, form);
    if (dialog.exec() != QDialog::Accepted)
        return;
    WaitCursor hourglass;
    const QPixmap picture = form->grab();
    QPainter painter(&printer);
    const QRect page = painter.viewport();
    QSize size = picture.size().scaled(page.size(), Qt::KeepAspectRatio);
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    painter.drawPixmap(QRect(page.topLeft(), size), picture);
}
