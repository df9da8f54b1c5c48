#pragma once

namespace vexcore {

/// How long a silent device is waited for, in milliseconds, where an application says nothing else.
struct Timeouts {
    static constexpr int connect = 3000;
    static constexpr int send = 3000;
    static constexpr int answer = 5000;
    static constexpr int work = 60'000;    ///< while it sends a mail or formats a disk
    static constexpr int stream = 90'000;  ///< that has begun and brings no frames
};

}  // namespace vexcore
