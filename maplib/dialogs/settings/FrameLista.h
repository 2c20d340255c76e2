// A list of rows as a grid with buttons to add, edit, remove and move them. Cells are edited in place, as texts or from
// drop-down lists. The rows are texts with ";" between their columns, or any list of the owner's (`source`).
//
//     list->headings = {QStringLiteral("Namn"), QStringLiteral("Parametrar")};
//     list->SetColumnFormats(QStringLiteral("-12s,-40s"));
//     list->SetEditColumns({0, 1});
#pragma once

#include <QSet>
#include <QStringList>
#include <QWidget>
#include <functional>
#include <optional>

class QPainter;
class QPushButton;
class QTableView;
class QToolButton;

class TFrameLista : public QWidget {
    Q_OBJECT
public:
    explicit TFrameLista(QWidget* parent = nullptr);

    QStringList rows; // the last column takes the rest of its line; RefreshRows() after a change
    QStringList headings;
    QString newRow; // what "Lägg till" begins with
    bool ascending = true;
    int sortColumn = -1;

    struct Source {
        std::function<int()> count;
        std::function<QString(int row, int column)> text;
        std::function<void(int row, int column, const QString& text)> setText;
        std::function<void(int row)> remove;
        std::function<void(int row, int other)> exchange;
        std::function<void()> add; // one at the end
    } source;                      // without `count` the rows are `rows`

    // All optional. Rows and columns count from 0.
    std::function<QString(int column, int row, const QString& text)> OnGetDisplayText;
    std::function<bool(int column, int row, QString& text)> OnValidateText; // false: cannot be typed
    std::function<bool(int column, int row)> OnIsReadOnly;
    std::function<QStringList(int column, const QString& text)> OnFillCombo; // the choices of a drop-down column
    std::function<void(int column, int row, const QString& text, const QRect& cell, QPainter& painter)> OnDrawText;
    std::function<void(int column, bool ascending)> OnHeaderClick; // the owner sorts
    std::function<void()> OnChanged, OnButtonsUpdated;
    std::function<void()> OnEdit; // "Ändra" and a double click, in place of editing the cell

    // Widths in characters and alignment, an item a column: "-12s" a text to the left, "30s" to the right, "8.2f"
    // numbers, "8.2f_" with blanks between thousands, "8.2f_x" with their commas below one another.
    void SetColumnFormats(const QString& formats);
    void SetEditColumns(const QSet<int>& editable, const QSet<int>& dropDown = {});
    void RefreshRows();
    void UpdateButtons();
    int rowCount() const;
    int currentRow() const; // -1: none
    std::optional<QString> GetCurrentRow() const;
    void SetCurrentRow(const QString& text);
    void FocusGrid(); // stores a cell that is being edited
    void ButtonInsertClick();

    QTableView* DrawGrid1;
    QPushButton *ButtonInsert, *ButtonEdit, *ButtonRemove;
    QToolButton *ButtonUp, *ButtonDown;

    // One column of a row's text, and the row with another text there. Nothing when the text cannot stand there: a ";"
    // would shift all columns behind it.
    static QString Cell(const QString& row, int column, int columns);
    static std::optional<QString> WithCell(const QString& row, int column, int columns, const QString& text);

private:
    class Model;
    class Delegate;
    class CellValidator;
    struct Format {
        bool left = false, thousands = false, align = false;
        int decimals = 0;
    };
    bool eventFilter(QObject* object, QEvent* event) override;
    void changed(int current);
    void ButtonEditClick();
    void ButtonRemoveClick();
    void move(int by);
    QString cellText(int column, int row) const;
    bool accepts(int column, int row, QString& text) const;
    bool SetCellText(int column, int row, QString text);
    QStringList choices(int column, const QString& text) const;

    Model* model_;
    std::vector<Format> formats_;
    QSet<int> editable_, dropDown_;
    bool enabled_ = true;
};
