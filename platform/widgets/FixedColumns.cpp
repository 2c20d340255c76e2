#include "platform/widgets/FixedColumns.h"

#include <QEvent>
#include <QHeaderView>
#include <QPainter>
#include <QScrollBar>
#include <algorithm>

FixedColumns::FixedColumns(QTableView* grid, std::function<bool(int)> keeps)
    : QTableView(grid), grid_(grid), keeps_(std::move(keeps)) {
    hide();
    setModel(grid->model());
    setSelectionModel(grid->selectionModel());
    setSelectionBehavior(grid->selectionBehavior());
    setSelectionMode(grid->selectionMode());
    setAlternatingRowColors(grid->alternatingRowColors());
    setWordWrap(false);
    setEditTriggers(NoEditTriggers);
    setFocusPolicy(Qt::NoFocus); // the keys stay with the grid
    setFrameShape(QFrame::NoFrame);
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    setVerticalScrollMode(grid->verticalScrollMode());
    verticalHeader()->hide();
    verticalHeader()->setSectionResizeMode(QHeaderView::Fixed);
    verticalHeader()->setDefaultSectionSize(grid->verticalHeader()->defaultSectionSize());

    QHeaderView *titles = horizontalHeader(), *under = grid->horizontalHeader();
    titles->setHighlightSections(false);
    titles->setSectionResizeMode(QHeaderView::Fixed);
    titles->setSectionsClickable(true);
    connect(titles, &QHeaderView::sectionClicked, under, &QHeaderView::sectionClicked);
    connect(under, &QHeaderView::sortIndicatorChanged, this, &FixedColumns::place);
    connect(under, &QHeaderView::sectionResized, this, &FixedColumns::place);
    connect(under, &QHeaderView::sectionMoved, this, &FixedColumns::place);
    connect(grid->model(), &QAbstractItemModel::modelReset, this, &FixedColumns::place);
    connect(grid->horizontalScrollBar(), &QScrollBar::valueChanged, this, &FixedColumns::place);
    connect(grid->verticalScrollBar(), &QScrollBar::valueChanged, verticalScrollBar(), &QScrollBar::setValue);
    connect(verticalScrollBar(), &QScrollBar::valueChanged, grid->verticalScrollBar(), &QScrollBar::setValue);
    grid->viewport()->installEventFilter(this);
}

int FixedColumns::covered() const {
    return isHidden() ? 0 : width();
}

bool FixedColumns::eventFilter(QObject*, QEvent* event) {
    if (event->type() == QEvent::Resize || event->type() == QEvent::Show)
        place();
    return false;
}

void FixedColumns::place() {
    const QHeaderView* under = grid_->horizontalHeader();
    std::vector<int> kept;
    int pixels = 0;
    for (int place = 0; place < under->count(); ++place)
        if (const int column = under->logicalIndex(place);
            under->sectionViewportPosition(column) < pixels && keeps_(column)) {
            kept.push_back(column);
            pixels += under->sectionSize(column);
        }
    if (kept.empty() || pixels > grid_->viewport()->width() / 2) { // little room: the rest matters more
        hide();
        return;
    }
    for (int column = 0; column < under->count(); ++column)
        setColumnHidden(column, std::find(kept.begin(), kept.end(), column) == kept.end());
    for (size_t place = 0; place < kept.size(); ++place) {
        horizontalHeader()->moveSection(horizontalHeader()->visualIndex(kept[place]), int(place));
        setColumnWidth(kept[place], under->sectionSize(kept[place]));
    }
    horizontalHeader()->setSortIndicatorShown(under->isSortIndicatorShown());
    horizontalHeader()->setSortIndicator(under->sortIndicatorSection(), under->sortIndicatorOrder());
    horizontalHeader()->setFixedHeight(under->height());
    const QRect view = grid_->viewport()->geometry();
    setGeometry(view.left(), view.top() - under->height(), pixels, view.height() + under->height());
    verticalScrollBar()->setValue(grid_->verticalScrollBar()->value());
    show();
    raise();
}

void FixedColumns::paintEvent(QPaintEvent* event) {
    QTableView::paintEvent(event);
    QPainter edge(viewport());
    edge.setPen(palette().color(QPalette::Dark));
    edge.drawLine(viewport()->width() - 1, 0, viewport()->width() - 1, viewport()->height());
}
