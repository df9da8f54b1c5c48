#include "vexcore/central/AlarmChannel.h"

#include "vexcore/messages/AlarmChannelCloseCommand.h"
#include "vexcore/messages/AlarmChannelRequestCommand.h"
#include "vexcore/messages/AlarmChannelResponseCommand.h"

namespace vexcore {
namespace {

constexpr int lossMs = 15'000;

}  // namespace

AlarmChannel::AlarmChannel(const DeviceInfoEx& device) : channel_(device), deviceId_(device.getDeviceID()) {}

int AlarmChannel::open() {
    return channel_.open(DataChannel::Kind::alarms, DataChannel::Wish::repeated, [this] {
        channel_.media()->setLossTimeout(lossMs);
        link_.emplace(*channel_.media(), deviceId_);
        AlarmChannelResponseCommand answer;  // alarms may come before it: they wait on the connection
        return channel_.request({558, 559, 560}, AlarmChannelRequestCommand(), answer, AlarmChannelCloseCommand());
    });
}

void AlarmChannel::close(const std::vector<std::shared_ptr<AlarmChannel>>& channels) {
    std::vector<DataChannel*> all;
    for (const auto& channel : channels) all.push_back(&channel->channel_);
    DataChannel::close(all);
}

}  // namespace vexcore
