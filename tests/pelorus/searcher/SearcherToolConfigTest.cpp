#include <gtest/gtest.h>

#include <QAbstractButton>
#include <QLabel>
#include <QTabBar>
#include <QTest>
#include <set>

#include "tests/pelorus/searcher/Window.h"

namespace pelorus {
namespace {

/// What can be read in the window at present, with the marks of its keys.
std::vector<std::pair<QString, QWidget*>> visibleTexts(const QWidget& window) {
    std::vector<std::pair<QString, QWidget*>> texts;
    for (auto* label : window.findChildren<QLabel*>()) texts.emplace_back(label->text(), label);
    for (auto* button : window.findChildren<QAbstractButton*>()) texts.emplace_back(button->text(), button);
    std::erase_if(texts, [](const auto& text) { return !text.second->isVisible(); });
    return texts;
}

}  // namespace

TEST(SearcherToolConfigTest, EveryTextHasRoomAndEachKeyLeadsToOneControl) {
    for (const int language : {1, 2}) {
        Window window(language);
        auto& tabs = *window.widget().findChild<QTabWidget*>();
        window.widget().resize(window.widget().minimumSizeHint());
        EXPECT_FALSE(window.widget().windowTitle().isEmpty());
        for (int column = 0; column < window.devices().columnCount(); ++column) {
            EXPECT_FALSE(window.devices().horizontalHeaderItem(column)->text().isEmpty()) << column;
        }
        for (int page = 0; page < tabs.count(); ++page) {
            tabs.setCurrentIndex(page);
            QTest::qWait(50);
            std::set<QString> keys{QKeySequence::mnemonic(tabs.tabText(0)).toString(),
                                   QKeySequence::mnemonic(tabs.tabText(1)).toString()};
            ASSERT_EQ(keys.size(), 2U);
            for (const auto& [text, control] : visibleTexts(window.widget())) {
                const QString key = QKeySequence::mnemonic(text).toString();
                EXPECT_TRUE(key.isEmpty() || keys.insert(key).second) << text.toStdString();
                const int width = control->width();
                const bool wraps = control->hasHeightForWidth();
                EXPECT_GE(width, wraps ? 0 : control->sizeHint().width()) << text.toStdString();
                EXPECT_GE(control->height(), wraps ? control->heightForWidth(width) : 0) << text.toStdString();
            }
        }
    }
}

}  // namespace pelorus
