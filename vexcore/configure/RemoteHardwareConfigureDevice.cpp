#include "vexcore/CommunicationParam.h"
#include "vexcore/DeviceSummaryInfo.h"
#include "vexcore/DeviceWorkState.h"
#include "vexcore/DiskStatistic.h"
#include "vexcore/RemoteHardwareConfigure.h"
#include "vexcore/Results.h"
#include "vexcore/TimeStruct.h"
#include "vexcore/TimeZoneAbility.h"
#include "vexcore/TimeZoneParam.h"
#include "vexcore/messages/DecoderWindowModeCommand.h"
#include "vexcore/messages/DeviceText.h"
#include "vexcore/messages/DeviceTime.h"
#include "vexcore/messages/DiskFormatCommand.h"
#include "vexcore/messages/LanguageSetting.h"
#include "vexcore/messages/VideoOut.h"
#include "vexcore/messages/WorkingModeSetting.h"
#include "vexcore/protocol/Timeouts.h"
#include "vexcore/session/DeviceCall.h"

namespace vexcore {
namespace {

/// The texts for a device's own heads, in a record that refuses what is too long for it.
int setText(DeviceCall device, int subCommand, const char* text) {
    DeviceText value;
    if (!text) return Result::NullPointer;
    return value.setText(text) ? device.set(subCommand, {}, value) : Result::WrongLength;
}

}  // namespace

// clang-format off

int RemoteHardwareConfigure::getDeviceWorkState(DeviceWorkState& out) { return device().ask(404, 405, out); }
int RemoteHardwareConfigure::getDeviceDiskInfo(std::vector<DiskStatistic>& out) { return device().ask(406, 407, out); }
int RemoteHardwareConfigure::formatDisk() { return device().waitAtLeast(Timeouts::work).send(603); }
int RemoteHardwareConfigure::setCommunicationParam(const CommunicationParam& in) { return device().set(44, {}, in); }
int RemoteHardwareConfigure::getCommunicationParam(CommunicationParam& out) { return device().get(44, {}, out); }
int RemoteHardwareConfigure::setDeviceTime(const TimeStruct& in) { return device().set(67, {}, in); }
int RemoteHardwareConfigure::getDeviceTime(TimeStruct& out) { return device().get(67, {}, out); }
int RemoteHardwareConfigure::setTimeZoneParam(const TimeZoneParam& in, std::uint8_t kind) { return device(kind).set(87, {}, in); }
int RemoteHardwareConfigure::getTimeZoneParam(TimeZoneParam& out, std::uint8_t kind) { return device(kind).get(87, {.reserveValue = {-1}}, out); }
int RemoteHardwareConfigure::getDefaultTimeZoneParam(int zone, TimeZoneParam& out, std::uint8_t kind) { return device(kind).get(87, {.reserveValue = {zone}}, out); }
int RemoteHardwareConfigure::getTimeZoneAbility(int zone, TimeZoneAbility& out) { return device().get(91, {.reserveValue = {zone}}, out); }

// clang-format on

int RemoteHardwareConfigure::setDeviceId(const char* id, std::uint8_t kind) { return setText(device(kind), 36, id); }
int RemoteHardwareConfigure::setDeviceName(const char* name, std::uint8_t kind) {
    return setText(device(kind), 35, name);
}

int RemoteHardwareConfigure::setWorkingMode(int mode) {
    return device().setValue(70, {}, &WorkingModeSetting::setModeID, mode);
}
int RemoteHardwareConfigure::getWorkingMode(int& mode) {
    return device().getValue(70, {}, &WorkingModeSetting::getModeID, mode);
}
int RemoteHardwareConfigure::setSystemLanguage(int language) {
    return device().setValue(82, {}, &LanguageSetting::setLanguageID, language);
}
int RemoteHardwareConfigure::getSystemLanguage(int& language) {
    return device().getValue(82, {}, &LanguageSetting::getLanguageID, language);
}
int RemoteHardwareConfigure::setVideoOutSwitchFlag(bool isOn) {
    return device().setValue(92, {}, &VideoOut::setSwitchFlag, isOn);
}
int RemoteHardwareConfigure::getVideoOutSwitchFlag(bool& isOn) {
    return device().getValue(92, {}, &VideoOut::getSwitchFlag, isOn);
}
int RemoteHardwareConfigure::setWindowMode(int mode) {
    return device().setValue(105, {}, &DecoderWindowModeCommand::setWindowMode, mode);
}
int RemoteHardwareConfigure::getWindowMode(int& mode) {
    return device().getValue(105, {}, &DecoderWindowModeCommand::getWindowMode, mode);
}
int RemoteHardwareConfigure::setDeviceTime(unsigned long seconds) {
    return device().setValue(27, {}, &DeviceTime::setSeconds, std::int64_t{static_cast<std::uint32_t>(seconds)});
}
int RemoteHardwareConfigure::getDeviceTime(unsigned long& seconds) {
    std::int64_t read = 0;
    const int result = device().getValue(27, {}, &DeviceTime::getSeconds, read);
    if (result == 0) seconds = static_cast<std::uint32_t>(read);  // the upper half isn't used
    return result;
}

int RemoteHardwareConfigure::getSummaryInfo(DeviceSummaryInfo& info, std::uint8_t kind) {
    DeviceCall device = anybodysCall(kind);
    const int result = device.get(106, {}, info);
    const bool isOlder = result == Result::OtherCommand ||
                         result == Result::NothingReceived;  // it doesn't know the question, or keeps silent
    return isOlder ? device.get(10, {}, info) : result;
}

int RemoteHardwareConfigure::getSystemInfo(const InetAddr& address, DeviceSummaryInfo& info, int /*transferProtocol*/,
                                           std::uint8_t kind) {
    DeviceInfoEx device;
    device.setDeviceAddr(address);
    RemoteHardwareConfigure asker(device);
    return asker.getSummaryInfo(info, kind);
}

int RemoteHardwareConfigure::formatDiskEx(const char* name, int fileSystem) {
    if (!name) return Result::NullPointer;
    DiskFormatCommand command;
    command.setDiskName(name);
    command.setDiskFileSystemType(fileSystem);
    return device().waitAtLeast(Timeouts::work).send(609, command);
}

int RemoteHardwareConfigure::getSocketIP(std::string& ip) const {
    if (!isOpen()) return Result::NotOpen;
    const std::string found = getLocalIp();
    if (found.empty()) return -1;
    ip = found;
    return 0;
}

}  // namespace vexcore
