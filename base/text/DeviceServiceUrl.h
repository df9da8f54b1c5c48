#pragma once

#include <cstdint>
#include <string>

namespace quenor {

// For a program that talks ONVIF with a device beside our own protocol; nothing here does.

/// The address of a device's ONVIF service: "http://host:port/onvif/device_service".
bool makeDeviceServiceUrl(const std::string& host, std::uint16_t port, std::string& url);

/// Takes host and port (80 when none is given) out of an address, with or without "http://". False, without change,
/// when there is no host, the port is none, or the scheme is another one.
bool parseDeviceServiceUrl(const std::string& url, std::string& host, std::uint16_t& port);

}  // namespace quenor
