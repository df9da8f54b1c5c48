#include "vexcore/media/ProgramAssociationSection.h"

#include "vexcore/media/Section.h"

namespace vexcore {

void ProgramAssociationSection::setTransportStreamId(std::uint16_t id) {
    transportStreamId_ = id;
    changed_ = true;
}

void ProgramAssociationSection::addProgram(std::uint16_t number, std::uint16_t pid) {
    programs_.push_back({number, pid});
    changed_ = true;
}

std::uint16_t ProgramAssociationSection::getProgramMapPID() const {
    for (const Program_Number_PID_Map& program : programs_) {
        if (program.program_number != 0) return program.PID;  // 0 stands for the description of the network
    }
    return 0;
}

const std::string& ProgramAssociationSection::write() {
    if (!changed_) return section_;
    version_ = (version_ + 1) % 32;
    quenor::ByteWriter body;
    body.write(transportStreamId_).write<std::uint8_t>(0xC0 | version_ << 1 | 1).write<std::uint16_t>(0);
    for (const Program_Number_PID_Map& program : programs_) {
        body.write(program.program_number).write<std::uint16_t>(program.PID & 0x1FFF);
    }
    section_ = writeSection(0, 0xB0, body.bytes());
    changed_ = false;  // not before: memory may have run out
    return section_;
}

bool ProgramAssociationSection::parse(Bytes section) {
    Bytes body;
    if (!readSection(section, 0, body) || body.size() < 5) return false;
    transportStreamId_ = readWord(body, 0);
    version_ = body[2] >> 1 & 0x1F;
    programs_.clear();
    for (std::size_t at = 5; at + 4 <= body.size(); at += 4) {
        programs_.push_back({readWord(body, at), static_cast<std::uint16_t>(readWord(body, at + 2) & 0x1FFF)});
    }
    changed_ = true;
    return true;
}

}  // namespace vexcore
