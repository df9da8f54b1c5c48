/*
 * Joins the variables, the two networks, the shell function for devices and a test's own script,
 * in that order because later parts use earlier ones.
 */
#include "tests/pelorus/searcher/engine/DeviceNetwork.h"

#include "base/Settings.h"
#include "tests/OwnNamespace.h"
#include "tests/TestFolder.h"
#include "tests/TwoNetworks.h"

namespace pelorus {
namespace {

const std::string key = "0123456789abcdefghijklmnopqrstuvwxyz";

// Returns to the script once the simulator has written its first output, so the test doesn't start
// before it.
const std::string devices = R"(
devices() {
    cat >/run/devices$1
    stranger $1 python3 "$TEST_FOLDER/device/device.py" --key "$DEVICE_KEY" --port 30001 --adapter all \
        --config /run/devices$1 --log /run/log$1 </dev/null >/run/ready$1 &
    until [ -s /run/ready$1 ]; do sleep 0.05; done
}
)";

}  // namespace

bool isInDeviceNetwork(const std::string& script) {
    // Program and simulated devices must share one key.
    quenor::Settings::instance().passwordFieldKey = key;
    return quenor::isInNamespace("DEVICE_KEY=" + key + "\nTEST_FOLDER='" + testFolder() + "'\n" + quenor::twoNetworks +
                                 devices + script);
}

}  // namespace pelorus
