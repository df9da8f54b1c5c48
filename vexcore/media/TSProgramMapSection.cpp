#include "vexcore/media/TSProgramMapSection.h"

#include <algorithm>

#include "vexcore/media/Section.h"

namespace vexcore {

namespace {

/// A text behind its length; false when less is left than announced.
bool readText(Bytes& left, std::string& text) {
    if (left.size() < 2) return false;
    const std::size_t length = readWord(left, 0) & 0x0FFFu;
    if (left.size() < 2 + length) return false;
    text.assign(reinterpret_cast<const char*>(left.data()) + 2, length);
    left = left.subspan(2 + length);
    return true;
}

/// Tables are small; a stream that announces streams without end is none of ours.
constexpr std::size_t MostStreams = 256;

}  // namespace

void TSProgramMapSection::setProgram(std::uint16_t number, const std::string& programInfo) {
    programNumber_ = number;
    programInfo_ = programInfo.substr(0, LongestTable / 2);
    changed_ = true;
}

void TSProgramMapSection::setPCR_PID(std::uint16_t pid) {
    changed_ = changed_ || pcrPid_ != pid;
    pcrPid_ = pid;
}

std::size_t TSProgramMapSection::length() const {
    std::size_t length = 16 + programInfo_.size();
    for (const ES_PID_Map& stream : streams_) length += 5 + stream.name.size();
    return length;
}

bool TSProgramMapSection::addStream(const ES_PID_Map& stream) {
    if (findStream(stream.elementary_PID) != nullptr || length() + 5 + stream.name.size() > LongestTable) return false;
    streams_.push_back(stream);
    changed_ = true;
    return true;
}

void TSProgramMapSection::removeStream(std::uint16_t pid) {
    std::erase_if(streams_, [pid](const ES_PID_Map& stream) { return stream.elementary_PID == pid; });
    changed_ = true;
}

const ES_PID_Map* TSProgramMapSection::findStream(std::uint16_t pid) const {
    for (const ES_PID_Map& stream : streams_) {
        if (stream.elementary_PID == pid) return &stream;
    }
    return nullptr;
}

const std::string& TSProgramMapSection::write() {
    if (!changed_) return section_;
    version_ = (version_ + 1) % 32;
    // Readers of these streams know the marks beside the numbers as they stand here.
    quenor::ByteWriter body;
    body.write(programNumber_).write<std::uint8_t>(0x40 | version_ << 1 | 1).write<std::uint16_t>(0);
    body.write<std::uint16_t>(0x2000 | (pcrPid_ & 0x1FFF));
    body.write<std::uint16_t>(static_cast<std::uint16_t>(0x1000 | programInfo_.size())).writeBytes(programInfo_);
    for (const ES_PID_Map& stream : streams_) {
        body.write(stream.stream_type).write<std::uint16_t>(stream.elementary_PID & 0x1FFF);
        body.write(static_cast<std::uint16_t>(stream.name.size())).writeBytes(stream.name);
    }
    section_ = writeSection(2, 0x90, body.bytes());
    changed_ = false;  // not before: memory may have run out
    return section_;
}

bool TSProgramMapSection::parse(Bytes section) {
    Bytes body;
    std::string info;
    if (!readSection(section, 2, body) || body.size() < 9) return false;
    Bytes left = body.subspan(7);
    if (!readText(left, info)) return false;
    std::vector<ES_PID_Map> streams;
    while (left.size() >= 5) {
        ES_PID_Map stream;
        stream.stream_type = left[0];
        stream.elementary_PID = readWord(left, 1) & 0x1FFF;
        left = left.subspan(3);
        if (!readText(left, stream.name)) return false;
        streams.push_back(std::move(stream));
    }

    programNumber_ = readWord(body, 0);
    version_ = body[2] >> 1 & 0x1F;
    pcrPid_ = readWord(body, 5) & 0x1FFF;
    programInfo_ = std::move(info);
    for (ES_PID_Map& stream : streams) {
        const auto known = std::find_if(streams_.begin(), streams_.end(), [&](const ES_PID_Map& other) {
            return other.elementary_PID == stream.elementary_PID;
        });
        if (known != streams_.end()) {
            *known = std::move(stream);
        } else if (streams_.size() < MostStreams) {
            streams_.push_back(std::move(stream));
        }
    }
    changed_ = true;
    return true;
}

}  // namespace vexcore
