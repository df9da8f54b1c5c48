#include "pelorus/searcher/ListCtrlEx.h"

#include <QHeaderView>
#include <QKeyEvent>
#include <QScrollBar>
#include <algorithm>
#include <tuple>

#include "platform/NetAddress.h"

namespace pelorus {
namespace {

constexpr int mostCharacters = 40;  // that a column grows for; devices may send any text

class Cell : public QTableWidgetItem {
public:
    explicit Cell(const QString& text) : QTableWidgetItem(text) { setFlags(Qt::ItemIsSelectable | Qt::ItemIsEnabled); }

    bool operator<(const QTableWidgetItem& other) const override { return rank(text()) < rank(other.text()); }

private:
    using Rank = std::tuple<int, qulonglong, QString>;
    static Rank rank(const QString& text) {
        const auto address = quenor::NetAddress::parse(text.toStdString(), 0, quenor::IPVersion::v4);
        if (address) return {0, address->ipv4Number(), {}};
        bool isNumber = false;
        const qulonglong number = text.toULongLong(&isNumber);
        return isNumber ? Rank{1, number, {}} : Rank{2, 0, text};
    }
};

}  // namespace

ListCtrlEx::ListCtrlEx(const QList<Column>& columns, int rows)
    : QTableWidget(0, int(columns.size())), rowsAtFirst_(rows) {
    setSelectionBehavior(SelectRows);
    setSelectionMode(SingleSelection);
    setEditTriggers(NoEditTriggers);
    setTabKeyNavigation(false);
    setWordWrap(false);
    verticalHeader()->hide();
    verticalHeader()->setDefaultSectionSize(verticalHeader()->minimumSectionSize());
    horizontalHeader()->setDefaultAlignment(Qt::AlignLeft | Qt::AlignVCenter);
    horizontalHeader()->setHighlightSections(false);
    horizontalHeader()->setStretchLastSection(true);
    for (int column = 0; column < columns.size(); ++column) {
        setHorizontalHeaderItem(column, new QTableWidgetItem(columns[column].title));
        setColumnWidth(column, fontMetrics().averageCharWidth() * columns[column].characters);
        widen(column, horizontalHeader()->sectionSizeHint(column));
    }
    connect(horizontalHeader(), &QHeaderView::sectionClicked, this, &ListCtrlEx::sortBy);
    connect(this, &QTableWidget::cellClicked, this, [this](int row) {
        if (row == selectedRow()) emit rowChosen(row);  // with Ctrl, a click takes the mark away
    });
}

int ListCtrlEx::addRow(const QStringList& texts) {
    const int row = rowCount();
    insertRow(row);
    for (int column = 0; column < texts.size(); ++column) setCellText(row, column, texts[column]);
    return row;
}

void ListCtrlEx::setCellText(int row, int column, const QString& text) {
    if (QTableWidgetItem* cell = item(row, column)) {
        if (cell->text() == text) return;
        cell->setText(text);
    } else {
        setItem(row, column, new Cell(text));
    }
    widen(column, fontMetrics().horizontalAdvance(text.left(mostCharacters) + "MM"));
}

int ListCtrlEx::selectedRow() const {
    const auto rows = selectionModel()->selectedRows();
    return rows.isEmpty() ? -1 : rows.first().row();
}

QSize ListCtrlEx::sizeHint() const {
    const int rows = horizontalHeader()->sizeHint().height() + rowsAtFirst_ * verticalHeader()->defaultSectionSize();
    const int columns = horizontalHeader()->length() + verticalScrollBar()->sizeHint().width();
    return QSize(columns, rows) + QSize(2, 2) * frameWidth();
}

void ListCtrlEx::keyPressEvent(QKeyEvent* event) {
    const bool isEnter = event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter;
    const bool isArrow = event->key() == Qt::Key_Down || event->key() == Qt::Key_Up;
    const bool isFirst = selectedRow() == -1 && rowCount() > 0 && (isEnter || isArrow);
    if (isFirst) selectRow(std::max(currentRow(), 0));
    if (isEnter && selectedRow() != -1) {
        emit rowChosen(selectedRow());
    } else if (isFirst) {
        event->accept();
    } else {
        QTableWidget::keyPressEvent(event);
    }
}

void ListCtrlEx::sortBy(int column) {
    const bool isTurned = column == sortColumn_ && order_ == Qt::AscendingOrder;
    order_ = isTurned ? Qt::DescendingOrder : Qt::AscendingOrder;
    sortColumn_ = column;
    markSortedColumn();
    sortItems(column, order_);
}

void ListCtrlEx::markSortedColumn() {
    for (int column = 0; column < columnCount(); ++column) {
        QString title = horizontalHeaderItem(column)->text().remove(u'▲').remove(u'▼');
        if (column == sortColumn_) title += order_ == Qt::AscendingOrder ? u'▲' : u'▼';
        horizontalHeaderItem(column)->setText(title);
        widen(column, horizontalHeader()->sectionSizeHint(column));
    }
}

void ListCtrlEx::widen(int column, int width) {
    if (columnWidth(column) < width) setColumnWidth(column, width);
}

}  // namespace pelorus
