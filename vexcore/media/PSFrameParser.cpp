/*
 * Walks program streams with PSPacketParser: inputData keeps copies of all frames, while scanIndex
 * notes key frames with a parser that lasts between calls.
 */
#include "vexcore/media/PSFrameParser.h"

namespace vexcore {

int PSFrameParser::inputData(Bytes data, bool) {
    reset();
    PSPacketParser parser;
    ProgramFrame found;
    AVData frame;
    // finish gives the frames left at the end, one a call.
    while (parser.read(data, found) || parser.finish(found)) {
        found.describe(frame);
        append(frame);
    }
    if (isEmpty()) return -2;
    seekToBegin();
    return 0;
}

int PSFrameParser::scanIndex(Bytes data, std::vector<KeyFramePlace>& places) {
    ProgramFrame found;
    while (scanner_.read(data, found)) {
        if (found.key) places.push_back({found.begin, found.time, 0});
    }
    return 0;
}

}  // namespace vexcore
