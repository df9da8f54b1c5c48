#include "pelorus/searcher/ActiveSearch2.h"

#include <gtest/gtest.h>

#include "tests/pelorus/searcher/Window.h"

namespace pelorus {

TEST(ActiveSearch2Test, TakesARangeOnceAndRefusesWhatCantBeSearched) {
    Window window;
    window.widget().findChild<QTabWidget*>()->setCurrentIndex(1);
    const auto& ranges = *window.widget().findChild<ActiveSearch2*>()->findChild<ListCtrlEx*>();
    const auto add = [&](const char* begin, const char* end, const char* port) {
        window.type("BeginIP", begin);
        window.type("EndIP", end);
        window.type("Port", port);
        window.press("Add");
        return ranges.rowCount();
    };
    window.press("Start");
    EXPECT_TRUE(window.button("Start").isEnabled()) << "there is no range yet";

    EXPECT_EQ(add("10.0.0.5", "10.0.0.1", "30001"), 0);
    EXPECT_EQ(add("10.0.0.1", "x", "30001"), 0);
    EXPECT_EQ(add("10.0.0.1", "10.0.0.256", "30001"), 0);
    EXPECT_EQ(add("10.0.0.1", "10.0.0.5", "70000"), 0);
    EXPECT_EQ(add("10.0.0.1", "10.0.0.5", "0"), 0);
    EXPECT_EQ(add("10.0.0.5", "10.0.0.5", "65535"), 1);
    EXPECT_EQ(add("10.0.0.5", "10.0.0.5", "8000"), 1) << "the same addresses";
    EXPECT_EQ(add("10.0.0.5", "10.0.0.6", "8000"), 2);
    window.press("Delete");
    EXPECT_EQ(ranges.rowCount(), 1);
    window.press("Clear");
    EXPECT_EQ(ranges.rowCount(), 0);
}

}  // namespace pelorus
