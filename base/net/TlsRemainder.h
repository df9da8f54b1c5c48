#pragma once

#include <cstddef>
#include <string>

namespace quenor {

/// What TLS leaves on a connection that goes on in the clear: the other side's last records, an alert mostly, stand
/// before the first bare byte. That byte must not look like the begin of a record.
class TlsRemainder {
public:
    /// Takes the records out of what was received; how many bytes stay, moved to the front.
    std::size_t strip(char* data, std::size_t length);

private:
    bool isOver_ = false;
    std::string head_;      // of a record, as far as it has come
    std::size_t rest_ = 0;  // of its body
};

}  // namespace quenor
