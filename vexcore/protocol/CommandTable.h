#pragma once

#include <cstdint>

namespace vexcore {

/// What a command's number means, and what is unusual about how it travels. Most carry XML with a zero byte at its end,
/// behind a binary head.
struct CommandRow {
    std::uint16_t number;
    const char* name;         ///< for traces
    bool isBinary = false;    ///< the body holds fields instead of XML
    bool hasXmlHead = false;  ///< the configure head is always XML
    bool isNameless = false;  ///< the configure head names no device
    bool isDocument = false;  ///< "DeviceConfigure" stands around the record
    bool isRootless = false;  ///< in it, the record's fields have no element of their own
    bool hasZeroAtEnd = true;
    bool mayBeUnset = false;       ///< a device has none for a camera before somebody sets one
    bool isEmptyWhenDone = false;  ///< a good result in place of the answer is an empty list
    std::uint8_t setVersion = 1;   ///< of the command that sets it
    std::uint16_t refusedAs = 0;   ///< another number by which devices refuse it
    bool hasAnyNumber = false;     ///< some devices name another part in its answer's head,
    bool hasAnyLength = false;     ///< or tell another length there
};

/// The parts of a device that command 401 reads and sets. A number that isn't listed gives an XML row without a name.
const CommandRow& configureRow(int subCommandId);

/// Commands with a number of their own.
const CommandRow& commandRow(int commandId);

constexpr int configureCommandId = 401;

}  // namespace vexcore
