#pragma once

#include <cstdint>
#include <list>

#include "vexcore/media/AccessUnits.h"
#include "vexcore/media/Bytes.h"
#include "vexcore/media/PesHeader.h"
#include "vexcore/media/ProgramFrame.h"
#include "vexcore/media/PsStreamMap.h"

namespace vexcore {

/// Takes the frames out of a program stream that comes in pieces of any size. What this kit packed is out at once; a
/// frame of others is out when its stream's next one begins.
class PSPacketParser {
public:
    /// Reads up to the end of a frame, and takes what it used off the input. False when the input is used up; the
    /// parser keeps what it needs of it.
    bool read(Bytes& input, ProgramFrame& frame);
    /// Nothing follows: gives what came last, one frame a call.
    bool finish(ProgramFrame& frame);
    void reset() { *this = PSPacketParser(); }

private:
    struct Stream {
        std::uint16_t id = 0;
        GrowingBytes bytes;
        bool collecting = false;
        ProgramFrame frame;  // with which the bytes begin
        bool own = false;    // this kit packed it

        // Pictures of others, once they are known, needn't begin with a packet. The time of one belongs to the first
        // that begins in it.
        AccessUnits units;
        std::int64_t nextTime = 0;
        std::size_t nextFrom = 0;
    };

    bool parse(ProgramFrame& frame);
    Stream* readHeader(Bytes packet, PesHeader& header, Bytes& payload);
    bool takeMedia(Bytes packet, ProgramFrame& frame);
    bool findStart();
    Stream* find(std::uint16_t id);
    void begin(Stream& stream, const PesHeader& header, Bytes payload);
    bool givePicture(ProgramFrame& frame);
    bool give(Stream& stream, std::size_t length, ProgramFrame& frame);
    void dropGiven();
    void dropAll();

    GrowingBytes input_;          // from the end of the last frame's packets
    std::size_t at_ = 0;          // of the next packet in it
    std::size_t media_ = 0;       // behind the last one that held media
    std::uint64_t position_ = 0;  // of input_ in the whole stream
    bool described_ = false;      // headers came since the last frame
    std::list<Stream> streams_;
    PsStreamMap map_;

    // what was given last and isn't needed any more
    Stream* given_ = nullptr;
    std::size_t givenBytes_ = 0;
};

}  // namespace vexcore
