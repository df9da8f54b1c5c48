/*
 * Checks that a device service URL can be built from host and port and taken apart again. Parsing
 * is lenient about what is left out, but a refused URL leaves host and port unchanged.
 */
#include "base/text/DeviceServiceUrl.h"

#include <gtest/gtest.h>

using namespace quenor;

TEST(DeviceServiceUrl, ReadsWhatItWrites) {
    for (const char* device : {"192.168.1.10", "camera.local", "fe80::1"}) {
        std::string url;
        std::string host;
        std::uint16_t port = 0;
        EXPECT_TRUE(makeDeviceServiceUrl(device, 8080, url));
        EXPECT_TRUE(parseDeviceServiceUrl(url, host, port)) << url;
        EXPECT_EQ(host, device);
        EXPECT_EQ(port, 8080);
    }
    // An IPv6 address is put in brackets, as its own colons would hide where the port begins.
    // Parsing takes them off again.
    std::string url;
    makeDeviceServiceUrl("fe80::1", 80, url);
    EXPECT_EQ(url, "http://[fe80::1]:80/onvif/device_service");
}

TEST(DeviceServiceUrl, TakesAddressesWithoutPortOrScheme) {
    // A missing port and an empty one both mean 80. In the last text "://" stands behind a slash,
    // so it belongs to the path and marks no scheme.
    for (const char* url : {"http://camera/onvif/device_service", "camera", "HTTP://camera:/x", "camera/a://b"}) {
        std::string host;
        std::uint16_t port = 0;
        EXPECT_TRUE(parseDeviceServiceUrl(url, host, port)) << url;
        EXPECT_EQ(host, "camera") << url;
        EXPECT_EQ(port, 80) << url;
    }
}

TEST(DeviceServiceUrl, RefusesWhatHasNoHostOrPort) {
    std::string host = "old";
    std::uint16_t port = 1;
    // Another scheme is refused as well, and so are a port above 65535 and a bracket that isn't
    // closed.
    for (const char* url :
         {"", "http://", "https://camera:80/", "http://:80/", "camera:x", "camera:70000", "[fe80::1"}) {
        EXPECT_FALSE(parseDeviceServiceUrl(url, host, port)) << url;
    }
    EXPECT_EQ(host, "old");
    EXPECT_EQ(port, 1);
}
