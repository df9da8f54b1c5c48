#pragma once

namespace vexcore {

// What the facades have in common, beside their bases.

inline constexpr int facadeTimeoutMs = 5000;

/// Applications know 4 as another name of 1.
inline int facadeProtocol(int protocol) { return protocol == 4 ? 1 : protocol; }

}  // namespace vexcore
