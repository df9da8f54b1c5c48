#pragma once

#include <cstddef>

namespace quenor {

/// How much memory the records of one message take: a few bytes of it can stand for a thousand of a record. While one
/// of these lives, all that its thread reads belongs to the same message, also what records read by hand.
class RecordMemory {
public:
    RecordMemory();
    ~RecordMemory();
    RecordMemory(const RecordMemory&) = delete;
    RecordMemory& operator=(const RecordMemory&) = delete;

    /// False when the message would take more than the settings allow.
    static bool take(std::size_t count, std::size_t bytesOfEach);
};

}  // namespace quenor
