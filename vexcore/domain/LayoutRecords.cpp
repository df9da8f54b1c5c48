#include <algorithm>
#include <string>
#include <vector>

#include "vexcore/DecodingAbility.h"
#include "vexcore/LiveVideoLayout.h"
#include "vexcore/domain/FindRecord.h"

namespace vexcore {
namespace {

/// Takes channels out of all windows.
template <class Condition>
void removeChannels(std::vector<LayoutWindow>& windows, Condition condition) {
    for (LayoutWindow& window : windows) {
        std::vector<LiveVideoChannel> channels = window.getLiveVideoChannelList();
        std::erase_if(channels, condition);
        window.setLiveVideoChannelList(channels);
    }
}

}  // namespace

void LiveVideoLayout::addLayoutWindow(const LayoutWindow& window) {
    const LayoutWindow added = window;  // it may be one of the list
    const auto old = std::ranges::find(LayoutWindowList_, added.getWinId(), &LayoutWindow::getWinId);
    if (old != LayoutWindowList_.end()) LayoutWindowList_.erase(old);
    LayoutWindowList_.push_back(added);
}

void LiveVideoLayout::removeLayoutWindow(int id) {
    std::erase_if(LayoutWindowList_, [&](const LayoutWindow& window) { return window.getWinId() == id; });
}

void LiveVideoLayout::removeLiveVideoChannel(const LiveVideoChannel& channel) {
    const LiveVideoChannel removed = channel;
    removeChannels(LayoutWindowList_, [&](const LiveVideoChannel& other) { return other == removed; });
}

void LiveVideoLayout::removeLiveVideoLayoutByDeviceId(const std::string& id) {
    const std::string removed = id;
    removeChannels(LayoutWindowList_, [&](const LiveVideoChannel& other) { return other.getDeviceID() == removed; });
}

bool LayoutDecodingAbility::findSubWinDecodingAbility(int window, VideoResolution& found) const {
    const auto holds = [&](const SubWinDecodingAbility& ability) {
        return std::ranges::count(ability.getSubWinList(), window) > 0;
    };
    const auto at = std::ranges::find_if(SubWinDecodingAbilityList_, holds);
    if (at == SubWinDecodingAbilityList_.end()) return false;
    found = at->getMaxVideoResolution();
    return true;
}

bool DecodingAbility::findLayoutDecodingAbility(int layout, LayoutDecodingAbility& found) const {
    return findRecord(LayoutDecodingAbilityList_, layout, &LayoutDecodingAbility::getLayoutModeID, found);
}

}  // namespace vexcore
