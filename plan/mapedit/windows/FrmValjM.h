// The menu "Välj": a few lines to choose from, by mouse, keys or the tablet's puck. The last one is the way out, and
// what a closed menu gives.
#pragma once

#include <QDialog>
#include <optional>
#include <vector>

class QFrame;
class QLabel;
struct TabletInput;

class TFormValjFromMeny : public QDialog {
public:
    struct Item {
        QString caption;
        QString text = {}; // beside it
    };
    static constexpr int most = 13;

    TFormValjFromMeny(const QString& caption, const std::vector<Item>& items, int selected, QWidget* parent = nullptr);
    int chosen() const { return chosen_; }
    void tabletSays(const TabletInput& said);

protected:
    bool event(QEvent* event) override;
    bool eventFilter(QObject* item, QEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void keyReleaseEvent(QKeyEvent* event) override;

private:
    void select(int item);
    void choose(int item);

    std::vector<QFrame*> panels_;
    int selected_ = 0, chosen_;
    int pressed_ = 0; // the key that went down here: another window's last key must not choose
    bool wasActive_ = false;
    std::optional<int> tabletY_; // counts, where the puck last moved the selection
};

namespace FrmValjM {

// `modal`: nothing else can be used meanwhile. Otherwise the menu closes when the user turns to another window.
int ShowChoiceMenu(const QString& caption, const std::vector<TFormValjFromMeny::Item>& items, int selected = 0,
                   bool modal = false);
// "#MENY0".."#MENY5" become the word that is chosen there, or nothing. False: another word.
bool RunMenuCommand(QString& word);

} // namespace FrmValjM
