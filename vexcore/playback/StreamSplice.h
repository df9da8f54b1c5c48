#pragma once

#include <cstdint>
#include <optional>
#include <span>

namespace vexcore {

/// Lets the times of a transport stream go on where it is put together from several files, as each file's begin anew.
/// As within a file, a gap in the recording takes no time.
class StreamSplice {
public:
    /// What comes next is another file, and belongs behind what was there last.
    void goOn() { joins_ = true; }
    /// What comes next doesn't follow on what was there last, and keeps the times of its file.
    void restart() {
        seek();
        shift_ = 0;
    }
    /// Goes on at another place in the file that is there.
    void seek() {
        joins_ = false;
        last_ = std::nullopt;
    }

    /// Changes whole packets, which come in their order.
    void pass(std::span<std::uint8_t> packets);

private:
    void change(std::uint8_t* packet);

    std::uint64_t shift_ = 0;            // in ticks, with the 33 bits of all times
    std::optional<std::uint64_t> last_;  // the latest time that was told since the last seek
    bool joins_ = false;
};

}  // namespace vexcore
