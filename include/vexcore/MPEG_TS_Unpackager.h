#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "platform/Export.h"

namespace vexcore {

class AVData;

namespace MPEG_TS {

struct StreamInfo {
    std::uint16_t elementaryPID = 0;
    std::string streamName;
    int encoderType = 255;  // a value of EncoderType::ES_STREAM_TYPE
};

struct ProgramInfo {
    std::uint16_t programNumber = 0;
    std::uint16_t PCR_PID = 0;
    std::string programInfo;
    std::vector<StreamInfo> streams;
};

/// Takes the frames out of an MPEG-2 transport stream, one at a time.
class VEXCORE_API MPEG_TS_Unpackager {
public:
    MPEG_TS_Unpackager();
    ~MPEG_TS_Unpackager();
    MPEG_TS_Unpackager(const MPEG_TS_Unpackager&) = delete;
    MPEG_TS_Unpackager& operator=(const MPEG_TS_Unpackager&) = delete;

    /// Room for frames of that size from the start. Larger ones make it grow, up to 16 MiB.
    void setBufferSize(int size);
    int getBufferSize() const;

    /// Reads up to the end of a frame and returns the PID of its stream, or 0 when the data end before. consumed tells
    /// how many bytes were used: whoever calls keeps the rest, less than a packet when the result is 0, and gives it
    /// again in front of what follows. The frame's bytes are valid until the next call; its time counts 90,000 ticks a
    /// second. A frame ends where the next one begins.
    int parsePackets(const unsigned char* data, int length, int& consumed, AVData& out);

    /// Looks for nothing but a text that travels beside the description of the program.
    bool searchPrivateData(const unsigned char* data, int length, int& consumed, std::string& text);
    /// The last such text that parsePackets met; each comes out once.
    bool getPrivateData(std::string& text);

    /// Whether the stream has described its program, and how.
    bool checkProgramInfo() const;
    ProgramInfo getProgramInfo() const;

    /// Where packets begin, when 60 of them in a row do.
    static bool getTSHeaderPos(const char* data, int length, int& pos);

private:
    struct State;
    std::unique_ptr<State> state_;
};

}  // namespace MPEG_TS
}  // namespace vexcore
