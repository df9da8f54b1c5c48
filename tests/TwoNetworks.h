#pragma once

#include <string>

namespace quenor {

/// For isInNamespace(): two adapters, cam0 with the address 10.1.0.1 and cam1 with 10.1.1.1, each wired to a network
/// namespace of its own, cams0 and cams1. There eth0 has 10.1.N.2, and the addresses from .128 up are free for devices.
/// `stranger N` runs a command there.
inline const std::string twoNetworks = R"(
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
)";

/// Two adapters alone, cam0 with 10.1.0.1 and fd00:0::1, cam1 with 10.1.1.1 and fd00:1::1, and no route for groups.
inline const std::string twoAdapters = R"(
for n in 0 1; do
    ip link add cam$n type veth peer name far$n
    ip address add 10.1.$n.1/24 dev cam$n
    ip address add fd00:$n::1/64 dev cam$n nodad
    ip link set cam$n up
    ip link set far$n up
done
)";

}  // namespace quenor
