#include "pelorus/messages/LiveVideoLayout.h"

#include <algorithm>

namespace pelorus {
namespace {

template <class Condition>
void removeChannels(std::vector<LayoutWindow>& windows, Condition condition) {
    for (LayoutWindow& window : windows) {
        std::vector<LiveVideoChannel> channels = window.getLiveVideoChannelList();
        std::erase_if(channels, condition);
        window.setLiveVideoChannelList(std::move(channels));
    }
}

}  // namespace

void LiveVideoLayout::addLayoutWindow(const LayoutWindow& window) {
    const LayoutWindow added = window;  // it may lie in this very list
    const auto same = std::find_if(LayoutWindowList_.begin(), LayoutWindowList_.end(),
                                   [&](const LayoutWindow& other) { return other.getWinId() == added.getWinId(); });
    if (same != LayoutWindowList_.end()) LayoutWindowList_.erase(same);
    LayoutWindowList_.push_back(added);
}

void LiveVideoLayout::removeLayoutWindow(std::int32_t winId) {
    std::erase_if(LayoutWindowList_, [&](const LayoutWindow& window) { return window.getWinId() == winId; });
}

void LiveVideoLayout::removeLiveVideoChannel(const LiveVideoChannel& channel) {
    removeChannels(LayoutWindowList_, [removed = channel](const LiveVideoChannel& other) { return other == removed; });
}

void LiveVideoLayout::removeLiveVideoLayoutByDeviceId(const std::string& deviceId) {
    removeChannels(LayoutWindowList_,
                   [removed = deviceId](const LiveVideoChannel& other) { return other.getDeviceID() == removed; });
}

void LiveVideoLayout::removeLiveVideoChannelByChannelId(std::int32_t channelId) {
    removeChannels(LayoutWindowList_, [&](const LiveVideoChannel& other) { return other.getChannelID() == channelId; });
}

}  // namespace pelorus
