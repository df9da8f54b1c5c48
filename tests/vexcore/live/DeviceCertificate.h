#pragma once

#include <stdexcept>
#include <string>

#include "base/Settings.h"
#include "platform/Process.h"
#include "tests/TempFolder.h"

namespace vexcore {

/// For simulated devices that want TLS. From now on nobody's is checked: goodbyes may be said after the test's end.
class DeviceCertificate {
public:
    DeviceCertificate() {
        const std::string make =
            "openssl req -x509 -newkey ec -pkeyopt ec_paramgen_curve:P-256 -nodes -subj /CN=SIM-0001 "
            "-keyout $0 -out $0.crt 2> /dev/null && cat $0.crt >> $0";
        if (quenor::runProgram("sh", {"-c", make, path_}) != 0) throw std::runtime_error("no certificate");
        quenor::Settings::instance().tlsCheckPeer = false;
    }
    DeviceCertificate(const DeviceCertificate&) = delete;
    DeviceCertificate& operator=(const DeviceCertificate&) = delete;

    const std::string& path() const { return path_; }

private:
    const TempFolder folder_;
    const std::string path_ = folder_ / "device.pem";
};

}  // namespace vexcore
