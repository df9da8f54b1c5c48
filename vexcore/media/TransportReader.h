#pragma once

#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "vexcore/media/Bytes.h"
#include "vexcore/media/PesHeader.h"
#include "vexcore/media/ProgramAssociationSection.h"
#include "vexcore/media/Section.h"
#include "vexcore/media/TSProgramMapSection.h"
#include "vexcore/media/TransportPacket.h"

namespace vexcore {

class AVData;

/// A frame as it came out of a transport stream. Its bytes are valid until the next read.
struct TransportFrame {
    std::uint16_t pid = 0;
    std::uint8_t streamId = 0;    ///< 0xE0 to 0xEF is video, 0xC0 to 0xDF sound
    std::uint8_t streamType = 0;  ///< as the program's description names it
    bool randomAccess = false;    ///< decoding can begin here
    bool discontinuity = false;
    std::uint64_t time = 0;   ///< 90,000 ticks a second: when to decode it, else to show it, else the stream's clock
    std::uint64_t begin = 0;  ///< the input byte where it begins, tables that were written for it included
    std::uint64_t end = 0;    ///< where the next one begins in the same way
    Bytes bytes;
    Bytes privateData;

    /// Writes it into a frame record, which borrows the bytes.
    void describe(AVData& out) const;
};

/// Takes the frames out of a transport stream that comes in pieces of any size. A frame is out when the next one of
/// any stream begins. A lost or damaged packet costs the frame that it belongs to, bytes between packets cost nothing
/// but a search.
class TransportReader {
public:
    /// Reads up to the end of a frame, and takes what it used off the input. False when the input is used up; the
    /// reader keeps what it needs of it.
    bool read(Bytes& input, TransportFrame& frame);

    /// The last frame, which no other one ends. For whoever knows that the input is over.
    bool readLast(TransportFrame& frame);

    /// Forgets what isn't out yet: what comes next doesn't continue it. The tables stay.
    void restart();
    /// How many bytes at the end of the input belong to a frame that isn't out yet.
    std::uint64_t unfinished() const;

    /// Room for frames of that size from the start; they may be larger.
    void reserve(std::size_t size) { unit_.reserve(size); }
    std::size_t capacity() const { return unit_.capacity(); }

    /// From now on takes streams that no table names, too. They have no type.
    void takeUnnamed() { takesUnnamed_ = true; }

    const TSProgramMapSection& program() const { return program_; }
    bool knowsProgram() const { return knowsProgram_; }
    /// The last text that came beside the program's description; each comes out once.
    std::optional<std::string> takeText() { return std::exchange(text_, std::nullopt); }

private:
    std::size_t walk(Bytes packets);
    bool walkHeld(Bytes& input);
    bool takePlain(const std::uint8_t* bytes);
    bool take(const TransportPacket& packet);
    void takeTable(const TransportPacket& packet);
    void begin(const TransportPacket& packet);
    bool repeats(const TransportPacket& packet) const;
    bool finish(TransportFrame& frame);

    ProgramAssociationSection programs_;
    TSProgramMapSection program_;
    SectionCollector programsSections_, programSections_;
    bool knowsProgram_ = false;
    bool takesUnnamed_ = false;
    std::optional<std::string> text_;

    // the frame that is being put together, its head included
    GrowingBytes unit_;
    bool collecting_ = false;
    bool ended_ = false;  ///< the next packet begins another one
    bool cut_ = false;    ///< packets are missing at its end
    std::uint8_t counter_ = 0;
    std::size_t lastPayload_ = 0;
    std::uint64_t clock_ = 0;
    std::string privateData_;
    TransportFrame frame_;

    // input that couldn't be read yet: a packet that came in part, or bytes among which packets are looked for
    std::vector<std::uint8_t> held_;
    bool lost_ = false;

    std::uint64_t position_ = 0;           ///< of the next packet in the whole input
    std::optional<std::uint64_t> tables_;  ///< where those in front of the next frame begin
};

}  // namespace vexcore
