#include "pelorus/searcher/ListCtrlEx.h"

#include <gtest/gtest.h>

#include <QHeaderView>
#include <QTest>

#include "tests/pelorus/searcher/Window.h"

namespace pelorus {

TEST(ListCtrlExTest, AClickOnAHeaderSortsAndMarksIt) {
    const Window qt;
    ListCtrlEx list({{"Name", 10}, {"IP", 10}}, 5);
    const auto column = [&](int number) {
        QStringList texts;
        for (int row = 0; row < list.rowCount(); ++row) texts << list.cellText(row, number);
        return texts;
    };
    const auto title = [&](int number) { return list.horizontalHeaderItem(number)->text(); };
    const auto click = [&](int number) { emit list.horizontalHeader()->sectionClicked(number); };
    for (const char* ip : {"192.168.1.10", "unknown", "192.168.1.9", "1.2.3", "20.0.0.1"}) {
        list.addRow({QString::number(list.rowCount() + 7), ip});
    }

    click(1);
    EXPECT_EQ(column(1), QStringList({"20.0.0.1", "192.168.1.9", "192.168.1.10", "1.2.3", "unknown"}));
    EXPECT_EQ(title(1), "IP▲");
    click(1);
    EXPECT_EQ(column(1), QStringList({"unknown", "1.2.3", "192.168.1.10", "192.168.1.9", "20.0.0.1"}));
    EXPECT_EQ(title(1), "IP▼");
    click(0);
    EXPECT_EQ(column(0), QStringList({"7", "8", "9", "10", "11"})) << "another column begins upwards";
    EXPECT_EQ(title(0), "Name▲");
    EXPECT_EQ(title(1), "IP");
}

TEST(ListCtrlExTest, TheKeyboardBeginsAtTheFirstRow) {
    const Window qt;
    ListCtrlEx list({{"Name", 10}}, 5);
    for (const char* name : {"a", "b", "c"}) list.addRow({name});
    QList<int> chosen;
    QObject::connect(&list, &ListCtrlEx::rowChosen, [&](int row) { chosen << row; });
    list.setCurrentCell(0, 0, QItemSelectionModel::NoUpdate);  // as Tab leaves it
    QTest::keyClick(&list, Qt::Key_Return);
    QTest::keyClick(&list, Qt::Key_Down);
    QTest::keyClick(&list, Qt::Key_Return);
    list.clearSelection();
    list.setCurrentCell(0, 0, QItemSelectionModel::NoUpdate);
    QTest::keyClick(&list, Qt::Key_Down);
    QTest::keyClick(&list, Qt::Key_Return);
    EXPECT_EQ(chosen, QList<int>({0, 1, 0}));
}

TEST(ListCtrlExTest, AClickChoosesARowOnlyWhenItMarksIt) {
    const Window qt;
    ListCtrlEx list({{"Name", 10}}, 5);
    list.addRow({"a"});
    list.show();
    int chosen = 0;
    QObject::connect(&list, &ListCtrlEx::rowChosen, [&] { ++chosen; });
    const QPoint place = list.visualItemRect(list.item(0, 0)).center();
    QTest::mouseClick(list.viewport(), Qt::LeftButton, {}, place);
    EXPECT_EQ(chosen, 1);
    QTest::mouseClick(list.viewport(), Qt::LeftButton, Qt::ControlModifier, place);
    EXPECT_EQ(list.selectedRow(), -1);
    EXPECT_EQ(chosen, 1);
}

}  // namespace pelorus
