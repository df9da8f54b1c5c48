#include "vexcore/LiveVideoLayout.h"

#include <gtest/gtest.h>

#include <string>

namespace vexcore {
namespace {

LiveVideoChannel channel(const char* device, int number) {
    LiveVideoChannel made;
    made.setDeviceID(device);
    made.setChannelID(number);
    return made;
}

LayoutWindow window(int id, std::vector<LiveVideoChannel> channels = {}) {
    LayoutWindow made;
    made.setWinId(id);
    made.setLiveVideoChannelList(channels);
    return made;
}

TEST(LiveVideoLayout, PutsAWindowInPlaceOfTheFirstWithItsNumber) {
    LiveVideoLayout layout;
    layout.setLayoutWindowList({window(1), window(2), window(1)});
    const LayoutWindow added = window(1, {channel("A", 1)});
    layout.addLayoutWindow(added);
    EXPECT_EQ(layout.getLayoutWindowList(), (std::vector{window(2), window(1), added}));
    layout.addLayoutWindow(layout.getLayoutWindowList()[0]);  // one of its own
    EXPECT_EQ(layout.getLayoutWindowList(), (std::vector{window(1), added, window(2)}));
    layout.removeLayoutWindow(1);
    layout.removeLayoutWindow(7);
    EXPECT_EQ(layout.getLayoutWindowList(), std::vector{window(2)});
}

TEST(LiveVideoLayout, TakesChannelsOutOfEveryWindowAndKeepsTheWindows) {
    LiveVideoLayout layout;
    layout.setLayoutWindowList(
        {window(1, {channel("A", 1), channel("A", 2), channel("B", 1)}), window(2, {channel("A", 2)})});
    layout.removeLiveVideoChannel(layout.getLayoutWindowList()[0].getLiveVideoChannelList()[1]);
    EXPECT_EQ(layout.getLayoutWindowList(), (std::vector{window(1, {channel("A", 1), channel("B", 1)}), window(2)}));
    layout.removeLiveVideoLayoutByDeviceId("a");
    layout.removeLiveVideoLayoutByDeviceId("A");
    EXPECT_EQ(layout.getLayoutWindowList(), (std::vector{window(1, {channel("B", 1)}), window(2)}));
    layout.setLayoutWindowList({window(1, {channel("A", 1), channel("B", 1), channel("A", 2)})});
    const auto& first = layout.getLayoutWindowList()[0].getLiveVideoChannelList()[0];
    layout.removeLiveVideoLayoutByDeviceId(first.getDeviceID());  // an id of its own
    EXPECT_EQ(layout.getLayoutWindowList(), std::vector{window(1, {channel("B", 1)})});
}

}  // namespace
}  // namespace vexcore
