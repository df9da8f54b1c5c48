#include "pelorus/searcher/CUserInfoDlg.h"

#include <gtest/gtest.h>

#include <QApplication>
#include <QMessageBox>
#include <QTest>
#include <QTimer>

#include "tests/pelorus/searcher/Window.h"

namespace pelorus {

TEST(CUserInfoDlgTest, StaysOpenUntilBothAreGiven) {
    Window window;
    CUserInfoDlg dialog(&window.widget(), SearcherToolConfigReader(sampleConfigPath()));
    dialog.setUserName("admin");
    dialog.open();
    QTest::keyClick(dialog.focusWidget(), Qt::Key_X);
    EXPECT_EQ(dialog.getPassword(), "x") << "the name is known";
    QTest::keyClick(dialog.focusWidget(), Qt::Key_Backspace);
    QString complaint;
    QTimer::singleShot(0, [&] {
        auto* box = qobject_cast<QMessageBox*>(QApplication::activeModalWidget());
        ASSERT_NE(box, nullptr);
        complaint = box->text();
        box->close();
    });
    QTest::keyClick(&dialog, Qt::Key_Return);
    EXPECT_EQ(complaint, "Please enter the password.");
    EXPECT_TRUE(dialog.isVisible());
    QTest::keyClicks(dialog.focusWidget(), "secret");
    EXPECT_EQ(dialog.getUserName(), "admin");
    QTest::keyClick(&dialog, Qt::Key_Return);
    EXPECT_EQ(dialog.result(), QDialog::Accepted);
    EXPECT_EQ(dialog.getPassword(), "secret");
}

}  // namespace pelorus
