#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "vexcore/media/Bytes.h"

namespace vexcore {

struct Program_Number_PID_Map {
    std::uint16_t program_number = 0;
    std::uint16_t PID = 0;
};

/// The table that tells which packets carry the description of each program.
class ProgramAssociationSection {
public:
    void setTransportStreamId(std::uint16_t id);
    void addProgram(std::uint16_t number, std::uint16_t pid);
    /// Where the description of the first program travels; 0 when there is none.
    std::uint16_t getProgramMapPID() const;

    /// The section as it travels; made anew, with the next version, only after a change.
    const std::string& write();
    /// False, and unchanged, for anything but a whole, sound section of this kind.
    bool parse(Bytes section);

private:
    std::uint16_t transportStreamId_ = 0;
    std::uint8_t version_ = 0;
    std::vector<Program_Number_PID_Map> programs_;
    bool changed_ = true;
    std::string section_;
};

}  // namespace vexcore
