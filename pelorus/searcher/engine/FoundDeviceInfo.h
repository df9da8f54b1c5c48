#pragma once

#include <cstdint>
#include <string>
#include <utility>

#include "pelorus/messages/DeviceSummaryInfo.h"
#include "pelorus/messages/Version.h"

namespace pelorus {

/// A device that a search has found.
class FoundDeviceInfo {
public:
    /// From what a device says of itself.
    static FoundDeviceInfo of(const DeviceSummaryInfo& summary);

    const std::string& getDeviceId() const { return deviceId_; }
    /// Devices of type 5 change their network settings over a session only.
    std::int32_t getDeviceType() const { return deviceType_; }
    const std::string& getIp() const { return ip_; }
    std::uint16_t getControlPort() const { return controlPort_; }
    std::uint16_t getWebPort() const { return webPort_; }
    const Version& getVersion() const { return version_; }
    const std::string& getReserve() const { return reserve_; }
    const std::string& getManufacturerId() const { return manufacturerId_; }
    const std::string& getManufacturerName() const { return manufacturerName_; }
    const std::string& getProductModel() const { return productModel_; }

    FoundDeviceInfo& setDeviceId(std::string value) { return set(deviceId_, std::move(value)); }
    FoundDeviceInfo& setDeviceType(std::int32_t value) { return set(deviceType_, value); }
    FoundDeviceInfo& setIp(std::string value) { return set(ip_, std::move(value)); }
    FoundDeviceInfo& setControlPort(std::uint16_t value) { return set(controlPort_, value); }
    FoundDeviceInfo& setWebPort(std::uint16_t value) { return set(webPort_, value); }
    FoundDeviceInfo& setVersion(Version value) { return set(version_, std::move(value)); }
    FoundDeviceInfo& setReserve(std::string value) { return set(reserve_, std::move(value)); }
    FoundDeviceInfo& setManufacturerId(std::string value) { return set(manufacturerId_, std::move(value)); }
    FoundDeviceInfo& setManufacturerName(std::string value) { return set(manufacturerName_, std::move(value)); }
    FoundDeviceInfo& setProductModel(std::string value) { return set(productModel_, std::move(value)); }

    bool operator==(const FoundDeviceInfo&) const = default;

private:
    template <class Field>
    FoundDeviceInfo& set(Field& field, Field value) {
        field = std::move(value);
        return *this;
    }

    std::string deviceId_;
    std::int32_t deviceType_ = 0;
    std::string ip_;
    std::uint16_t controlPort_ = 0;
    std::uint16_t webPort_ = 0;
    Version version_;
    std::string reserve_;
    std::string manufacturerId_;
    std::string manufacturerName_;
    std::string productModel_;
};

}  // namespace pelorus
