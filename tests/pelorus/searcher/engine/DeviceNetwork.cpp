#include "tests/pelorus/searcher/engine/DeviceNetwork.h"

#include "base/Settings.h"
#include "tests/OwnNamespace.h"

namespace pelorus {
namespace {

const std::string key = "0123456789abcdefghijklmnopqrstuvwxyz";

const std::string network = R"(
mount -t tmpfs tmpfs /run  # where ip keeps the names of namespaces
for n in 0 1; do
    ip netns add cams$n
    ip link add cam$n type veth peer name eth0 netns cams$n
    ip address add 10.1.$n.1/24 dev cam$n
    ip link set cam$n up
    ip -n cams$n link set lo up
    ip -n cams$n address add 10.1.$n.2/24 dev eth0
    ip -n cams$n link set eth0 up
    ip -n cams$n route add local 10.1.$n.128/25 dev lo
done
stranger() {
    n=$1
    shift
    ip netns exec cams$n "$@"
}
devices() {
    cat >/run/devices$1
    stranger $1 python3 "$TEST_FOLDER/device/device.py" --key "$DEVICE_KEY" --port 30001 --adapter all \
        --config /run/devices$1 --log /run/log$1 </dev/null >/run/ready$1 &
    until [ -s /run/ready$1 ]; do sleep 0.05; done
}
)";

}  // namespace

bool isInDeviceNetwork(const std::string& script) {
    quenor::Settings::instance().passwordFieldKey = key;
    return quenor::isInNamespace("DEVICE_KEY=" + key + "\nTEST_FOLDER='" TEST_FOLDER "'\n" + network + script);
}

}  // namespace pelorus
