#pragma once

#include <atomic>
#include <functional>

#include "vexcore/media/PSPacketParser.h"
#include "vexcore/tagAVFrameData.h"

namespace vexcore {

class AVData;

/// The frame as the plain record that unpackagers hand out; it borrows the bytes.
VEXC_STRUCT::tagAVFrameData plainFrame(const AVData& frame);

/// What an application wants of the frames of a program stream.
struct ProgramFrameForm {
    static constexpr int Elementary = 1, Program = 4;  // anything else: neither bytes nor length

    std::atomic<int> format{Elementary};
    std::atomic<bool> useData{true};  // false: lengths alone
};

/// Reads a piece of a program stream and hands out its frames in that form.
void unpackProgram(PSPacketParser& parser, Bytes piece, const ProgramFrameForm& form,
                   const std::function<void(VEXC_STRUCT::tagAVFrameData&)>& use);

}  // namespace vexcore
