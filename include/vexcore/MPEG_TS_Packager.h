#pragma once

#include <cstdint>
#include <memory>
#include <string>

#include "platform/Export.h"
#include "vexcore/EncoderType.h"

namespace vexcore {

class AVData;
class AVDataEX;

namespace MPEG_TS {

/// Packs frames into an MPEG-2 transport stream of one program. The tables that describe it go before every I-frame.
class VEXCORE_API MPEG_TS_Packager {
public:
    static constexpr unsigned short NoStream = 0xFFFF;

    explicit MPEG_TS_Packager(unsigned short transportStreamId);
    ~MPEG_TS_Packager();
    MPEG_TS_Packager(const MPEG_TS_Packager&) = delete;
    MPEG_TS_Packager& operator=(const MPEG_TS_Packager&) = delete;

    void addProgram(unsigned short programNumber, const std::string& name);
    /// Adds a stream and returns its PID; NoStream for a type that has no place in a transport stream.
    unsigned short addStream(unsigned short programNumber, EncoderType::ES_STREAM_TYPE type, const std::string& name);
    /// As addStream(), for one video and one audio stream at most: another type takes the place of the one before, and
    /// the video stream carries the clock.
    unsigned short addStreamEx(unsigned short programNumber, EncoderType::ES_STREAM_TYPE type);
    void setPCR_stream(unsigned short pid);
    static std::string getStreamName(EncoderType::ES_STREAM_TYPE type);

    /// How many packets of 188 bytes the frame takes, tables included; 0 when it can't be packed.
    int countPackets(int pid, const AVData* frame);
    int countPackets(int pid, const AVDataEX* frame);
    /// Writes them to out, which holds that many, and returns their number. The frame's time counts 90,000 ticks a
    /// second. Each piece of an AVDataEX ends a packet.
    int EStoTS_Packet(int pid, unsigned char* out, const AVData* frame);
    int EStoTS_Packet(int pid, unsigned char* out, const AVDataEX* frame);
    /// Writes at most 4,093 bytes of a text, which take 23 packets, and returns the number of packets.
    int PrivateDatatoTS_Packet(unsigned char* out, const std::string& text);

    /// Moves the times in packed frames so that the first one is base. Returns the time of the frame after the last
    /// one, or a negative result for bytes that no packager wrote; what stands before them is then moved already.
    static std::int64_t adjustTimeStamp(unsigned char* ts, unsigned int length, std::uint64_t base);

private:
    struct State;
    std::unique_ptr<State> state_;
};

}  // namespace MPEG_TS
}  // namespace vexcore
