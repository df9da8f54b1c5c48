#include <algorithm>
#include <array>
#include <cstring>
#include <string>

#include "base/text/Strings.h"
#include "dictionary/engine/ByteFields.h"
#include "vexcore/CameraInfo.h"
#include "vexcore/DeviceBaseInfo.h"
#include "vexcore/DeviceStateInfo.h"
#include "vexcore/DeviceSummaryInfo.h"
#include "vexcore/DeviceType.h"

namespace vexcore {

void DeviceType::translateDeviceTypeName(int type, char* name) {
    static constexpr const char* names[] = {"Unknown Type", "IP CAM", "DVR", "DVS", "IP Dome", "NVR", "Onvif Device"};
    if (name) std::strcpy(name, names[type > 0 && type < static_cast<int>(std::size(names)) ? type : 0]);
}

CameraInfo::CameraInfo(const char* deviceId, int cameraId) : CameraId_(cameraId) { setDeviceId(deviceId); }

bool DeviceBaseInfo::operator==(const DeviceBaseInfo& other) const {
    const auto texts = [](const DeviceBaseInfo& device) {
        return std::array<std::string_view, 13>{
            device.DeviceId_,
            device.DeviceName_,
            device.DeviceIP_,
            device.UserID_,
            device.ManufacturerId_,
            device.ManufacturerName_,
            device.ProductModel_,
            device.ProductDescription_,
            device.HardwareModel_,
            device.MACAddress_,
            device.BarCode_,
            device.ProductionTime_,
            device.HardwareDescription_,
        };
    };
    const auto numbers = [](const DeviceBaseInfo& device) {
        return std::array<std::uint64_t, 8>{
            static_cast<std::uint32_t>(device.DeviceType_), device.DevicePort_,
            static_cast<std::uint32_t>(device.IPProtoVer_), static_cast<std::uint32_t>(device.CameraNum_),
            static_cast<std::uint32_t>(device.AlarmInNum_), static_cast<std::uint32_t>(device.AlarmOutNum_),
            static_cast<std::uint32_t>(device.RS485Num_),   device.State_,
        };
    };
    return std::ranges::equal(texts(*this), texts(other), quenor::equalsIgnoreCase) &&
           numbers(*this) == numbers(other) && Password_ == other.Password_ && Version_ == other.Version_ &&
           std::ranges::is_permutation(CameraDeviceList_, other.CameraDeviceList_);
}

namespace {

/// The software version grew after the body was laid out: the rest of it stands at the end.
constexpr std::size_t versionWidth = 16, restWidth = 32;

}  // namespace

bool DeviceSummaryInfo::writeBody(quenor::ByteWriter& out) const {
    const std::string software = Version_.getSoftwareVer();
    out.writeText(DeviceName_, 32).writeText(DeviceId_, 32).writeText(ManufacturerId_, 32).write(DeviceType_);
    out.writeText(ManufacturerName_, 32).writeText(ProductModel_, 32).writeText(ProductDescription_, 32);
    out.writeText(HardwareModel_, 32).writeText(HardwareDescription_, 64).writeText(MACAddress_, 20);
    out.writeText(BarCode_, 16).writeText(ProductionTime_, 32);
    out.writeText(Version_.getHardwareVer(), versionWidth).writeText(software, versionWidth);
    out.write(CameraNum_).write(AlarmInNum_).write(AlarmOutNum_).write(RS485Num_).write(RS232Num_).write(VideoSystem_);
    out.writeText(software.substr(std::min(software.size(), versionWidth)), restWidth);
    out.writeText(Reserve3_, 16).writeText(Reserve4_, 16);
    return true;
}

bool DeviceSummaryInfo::readBody(quenor::ByteReader& in) {
    std::string hardware, software, rest;
    const bool read = in.readText(32, DeviceName_) && in.readText(32, DeviceId_) && in.readText(32, ManufacturerId_) &&
                      in.read(DeviceType_) && in.readText(32, ManufacturerName_) && in.readText(32, ProductModel_) &&
                      in.readText(32, ProductDescription_) && in.readText(32, HardwareModel_) &&
                      in.readText(64, HardwareDescription_) && in.readText(20, MACAddress_) &&
                      in.readText(16, BarCode_) && in.readText(32, ProductionTime_) &&
                      in.readText(versionWidth, hardware) && in.readText(versionWidth, software) &&
                      in.read(CameraNum_) && in.read(AlarmInNum_) && in.read(AlarmOutNum_) && in.read(RS485Num_) &&
                      in.read(RS232Num_) && in.read(VideoSystem_) && in.readText(restWidth, rest) &&
                      in.readText(16, Reserve3_) && in.readText(16, Reserve4_);
    return read && Version_.setHardwareVer(hardware.c_str()) && Version_.setSoftwareVer((software + rest).c_str());
}

namespace {

constexpr std::size_t idWidth = 32, stateLength = idWidth + 4 + 1;

}  // namespace

bool DeviceStateInfo::getCommand(char* buffer, int& length) const {
    if (!buffer) return false;
    quenor::ByteWriter out;
    const auto type = static_cast<std::uint32_t>(DeviceType_);
    out.writeText(DeviceId_, idWidth)
        .write(__builtin_bswap32(type))
        .write(OnlineState_);  // the lowest byte comes first
    std::memcpy(buffer, out.bytes().data(), stateLength);
    length = static_cast<int>(stateLength);
    return true;
}

bool DeviceStateInfo::parseCommand(const char* buffer, int length) {
    if (!buffer || length < static_cast<int>(stateLength)) return false;
    quenor::ByteReader in(std::string_view(buffer, stateLength));
    std::uint32_t type = 0;
    if (!in.readText(idWidth, DeviceId_) || !in.read(type) || !in.read(OnlineState_)) return false;
    DeviceType_ = static_cast<std::int32_t>(__builtin_bswap32(type));
    return true;
}

}  // namespace vexcore
