#pragma once

#include <atomic>
#include <cstdint>

namespace vexcore {

/// Notices when recordings that go from a disk make no room there: somebody else takes it, or the disk needs it for
/// something else. New files fail all the same then, and soon no recording would be left. After three of them in a row
/// one recording a minute goes, or as many little ones as one file takes, until a new file works. Any thread may call;
/// times are on the steady clock.
class RoomWatch {
public:
    /// Whether a recording may go now.
    bool isOpen() const;
    /// The same for who deletes one at once: where that is rare, nobody else may before a minute has passed.
    bool enter();
    /// He has deleted nothing, or less than a new file takes: another recording may go.
    void leave() { next_ = 0; }
    /// What a file takes: what was written now, most of the room that there was for it or all that it may hold, or
    /// nothing more, as the disk has no room.
    enum class Takes { Some, All, Nothing };
    /// Tells that of a file for which room was made at that time, or at 0 none. True when it is the third in a row that
    /// got none.
    bool judge(std::int64_t begin, Takes takes);

private:
    std::atomic<int> refused_{0};
    std::atomic<std::int64_t> lastRefusal_{0};
    std::atomic<std::int64_t> next_{0};  // when a recording may go again
};

}  // namespace vexcore
