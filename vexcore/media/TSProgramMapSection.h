#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "vexcore/media/Bytes.h"

namespace vexcore {

struct ES_PID_Map {
    std::uint8_t stream_id = 0;
    std::uint8_t stream_type = 0;
    std::uint16_t elementary_PID = 0;
    std::string name;
};

/// The table that tells which streams a program has.
class TSProgramMapSection {
public:
    /// What doesn't fit beside a few streams is cut off the text.
    void setProgram(std::uint16_t number, const std::string& programInfo);
    std::uint16_t getProgramNumber() const { return programNumber_; }
    const std::string& getProgramInfo() const { return programInfo_; }
    void setPCR_PID(std::uint16_t pid);
    std::uint16_t getPCR_PID() const { return pcrPid_; }

    /// False for a PID that is listed already and when the section would grow too long.
    bool addStream(const ES_PID_Map& stream);
    void removeStream(std::uint16_t pid);
    /// Null for a PID that isn't listed.
    const ES_PID_Map* findStream(std::uint16_t pid) const;
    const std::vector<ES_PID_Map>& getStreams() const { return streams_; }

    /// The section as it travels; made anew, with the next version, only after a change.
    const std::string& write();
    /// Takes over the program and adds its streams; known ones get the type and name that they have now. False, and
    /// unchanged, for anything but a whole, sound section of this kind.
    bool parse(Bytes section);

private:
    std::size_t length() const;

    std::uint16_t programNumber_ = 0;
    std::string programInfo_;
    std::uint16_t pcrPid_ = 0;
    std::vector<ES_PID_Map> streams_;
    std::uint8_t version_ = 0;
    bool changed_ = true;
    std::string section_;
};

}  // namespace vexcore
