#include "vexcore/central/Announcement.h"

#include "dictionary/engine/BinaryForm.h"
#include "vexcore/Results.h"
#include "vexcore/domain/RecordXml.h"
#include "vexcore/protocol/CommandBody.h"
#include "vexcore/protocol/CommandHead.h"
#include "vexcore/protocol/ConfigureHead.h"

namespace vexcore {
namespace {

constexpr int summaryAnnouncement = 16, baseInfoAnnouncement = 20, networkAnnouncement = 23, summary = 10;
constexpr std::size_t mostCameras = 1024;
constexpr int isAnnounced = 2;  // as the state of a device that has told of itself

Version versionOf(const char* hardware, const char* software) {
    Version version;
    version.setHardwareVer(hardware);
    version.setSoftwareVer(software);
    return version;
}

void copy(const DeviceSummary& told, KnownDevice& known) {
    DeviceBaseInfo& device = known.info;
    device.setDeviceId(told.getDeviceId());
    device.setDeviceType(told.getDeviceType());
    device.setManufacturerId(told.getManufacturerId());
    device.setManufacturerName(told.getManufacturerName());
    device.setCameraNum(told.getCameraNum());
    device.setAlarmInNum(told.getAlarmInNum());
    device.setAlarmOutNum(told.getAlarmOutNum());
    device.setRS485Num(told.getRS485Num());
    device.setVersion(versionOf(told.getHardwareVer(), told.getSoftwareVer()));
    device.setDevicePort(told.getControlPort());
    known.network.setRegisterPort(told.getRegisterPort());
    known.network.setHttpPort(told.getHttpPort());
}

void copy(const DeviceNetworkAnnouncement& told, KnownDevice& known) {
    DeviceBaseInfo& device = known.info;
    device.setDeviceId(told.getDeviceId());
    device.setDeviceType(told.getDeviceType());
    device.setManufacturerName(told.getManufacturerName());
    device.setProductModel(told.getProductModel());
    device.setMACAddress(told.getMACAddress());
    device.setBarCode(told.getBarCode());
    device.setVersion(versionOf(told.getHardwareVer(), told.getSoftwareVer()));
    device.setDevicePort(told.getControlPort());
    known.network.setLocalSubnetMask(told.getSubnetMask());
    known.network.setGateway(told.getGateway());
    known.network.setPrimaryDNSIp(told.getPreferredDNSIP());
}

void copy(const DeviceSummaryInfo& told, KnownDevice& known) {
    DeviceBaseInfo& device = known.info;
    device.setDeviceId(told.getDeviceId());
    device.setDeviceName(told.getDeviceName());
    device.setDeviceType(told.getDeviceType());
    device.setManufacturerId(told.getManufacturerId());
    device.setManufacturerName(told.getManufacturerName());
    device.setProductModel(told.getProductModel());
    device.setProductDescription(told.getProductDescription());
    device.setHardwareModel(told.getHardwareModel());
    device.setHardwareDescription(told.getHardwareDescription());
    device.setMACAddress(told.getMACAddress());
    device.setBarCode(told.getBarCode());
    device.setProductionTime(told.getProductionTime());
    device.setCameraNum(told.getCameraNum());
    device.setAlarmInNum(told.getAlarmInNum());
    device.setAlarmOutNum(told.getAlarmOutNum());
    device.setRS485Num(told.getRS485Num());
    device.setVersion(told.getVersion());
}

void copy(const DeviceBaseInfo& told, KnownDevice& known) { known.info = told; }

template <class Told>
int readBytes(std::string_view body, Told& told) {
    quenor::ByteReader in(body);
    return quenor::readBinary(in, told) ? 0 : Result::DamagedCommandBody;
}

template <class Told>
int readXml(std::string_view body, Told& told) {
    return parseXmlString(std::string(body.substr(0, body.find('\0'))), told) ? 0 : Result::DamagedCommandBody;
}

/// Looks before it reads: a small packed datagram may hold many, and reading them all would leave no time for others.
bool hasTooManyCameras(std::string_view body) {
    std::size_t count = 0;
    for (std::size_t at = 0; (at = body.find("<CameraDevice", at)) != std::string_view::npos; ++at) ++count;
    return count > mostCameras;
}

int readBaseInfo(std::string_view body, DeviceBaseInfo& told) {
    return hasTooManyCameras(body) ? Result::DamagedCommandBody : readXml(body, told);
}

int readSummaryAnswer(std::string_view body, DeviceSummaryInfo& told) {
    ConfigureHead head;
    head.isXml = body.starts_with('<');
    std::size_t taken = 0;
    if (const int result = head.read(body, taken)) return result;
    return head.subCommandId == summary ? readBytes(body.substr(taken), told) : Result::OtherCommand;
}

}  // namespace

int Announcement::read(std::string_view command) {
    CommandHead head;
    if (!head.read(command)) return Result::DamagedCommandBody;
    const std::string_view body = command.substr(CommandHead::length);
    int result = Result::OtherCommand;
    if (head.commandId == summaryAnnouncement) result = readBytes(body, told_.emplace<DeviceSummary>());
    if (head.commandId == baseInfoAnnouncement) result = readBaseInfo(body, told_.emplace<DeviceBaseInfo>());
    if (head.commandId == networkAnnouncement) result = readXml(body, told_.emplace<DeviceNetworkAnnouncement>());
    if (head.commandId == configureCommandId) result = readSummaryAnswer(body, told_.emplace<DeviceSummaryInfo>());
    return result == 0 && getDeviceId().empty() ? Result::DamagedCommandBody : result;
}

std::string Announcement::getDeviceId() const {
    return std::visit([](const auto& told) -> std::string { return told.getDeviceId(); }, told_);
}

void Announcement::copyTo(KnownDevice& known) const {
    std::visit([&](const auto& told) { copy(told, known); }, told_);
    known.info.setState(isAnnounced);
}

void KnownDevice::setAddress(const quenor::Endpoint& from) {
    info.setDeviceIP(from.address.c_str());
    info.setIPProtoVer(static_cast<int>(from.version));
}

NetVideoDeviceInfo KnownDevice::toFoundDevice() const {
    NetVideoDeviceInfo found;
    found.setDeviceId(info.getDeviceId());
    found.setDeviceType(info.getDeviceType());
    found.setLocalIp(info.getDeviceIP());
    found.setSubnetMask(network.getLocalSubnetMask());
    found.setGateway(network.getGateway());
    found.setPreferredDNSIp(network.getPrimaryDNSIp());
    found.setControlPort(info.getDevicePort());
    found.setHttpPort(network.getHttpPort());
    found.setVersion(info.getVersion());
    found.setManufacturerId(info.getManufacturerId());
    found.setManufacturerName(info.getManufacturerName());
    found.setProductModel(info.getProductModel());
    return found;
}

std::string writeSummaryQuestion() {
    ConfigureHead head;
    head.operatorType = static_cast<std::uint8_t>(Operator::get);
    head.subCommandId = summary;
    return buildCommand(configureCommandId, head.write() + writeQuestion(configureRow(summary)));
}

}  // namespace vexcore
