#pragma once

#include <QList>
#include <QStringList>
#include <QTableWidget>

namespace pelorus {

/// A list whose rows are sorted by a click on a column's header, and the other way round by the next click. Addresses
/// stand before numbers and these before other texts, each in their own order.
class ListCtrlEx : public QTableWidget {
    Q_OBJECT
public:
    struct Column {
        QString title;
        int characters;  // its width at first
    };
    /// So many rows have room at first.
    ListCtrlEx(const QList<Column>& columns, int rows);

    /// Adds a row at the end. A column grows with its texts.
    int addRow(const QStringList& texts);
    void setCellText(int row, int column, const QString& text);
    QString cellText(int row, int column) const { return item(row, column)->text(); }
    /// -1 without one.
    int selectedRow() const;

    QSize sizeHint() const override;

signals:
    /// By a click, or by Enter on the selected row; without one, Enter and the arrows begin at the first.
    void rowChosen(int row);

protected:
    void keyPressEvent(QKeyEvent* event) override;

private:
    void sortBy(int column);
    void markSortedColumn();
    void widen(int column, int width);

    const int rowsAtFirst_;
    int sortColumn_ = -1;
    Qt::SortOrder order_ = Qt::AscendingOrder;
};

}  // namespace pelorus
