#include "vexcore/PSUnpackagerV3.h"

#include "vexcore/media/FrameQueue.h"
#include "vexcore/media/PlainFrame.h"

namespace vexcore {

struct PSUnpackagerV3::State {
    FrameQueue frames;
    PSPacketParser parser;
    ProgramFrameForm form;
};

PSUnpackagerV3::PSUnpackagerV3() : state_(std::make_unique<State>()) {}
PSUnpackagerV3::~PSUnpackagerV3() = default;

bool PSUnpackagerV3::start() { return true; }

void PSUnpackagerV3::stop() {
    state_->frames.clear();
    state_->parser.reset();
}

int PSUnpackagerV3::inputPSData(const char* data, unsigned int length) {
    if (data == nullptr) return 0;
    unpackProgram(state_->parser, bytesOf(data, length), state_->form,
                  [this](VEXC_STRUCT::tagAVFrameData& frame) { state_->frames.insert(frame); });
    return 0;
}

void PSUnpackagerV3::setFrameDataFormat(int format) { state_->form.format = format; }
void PSUnpackagerV3::setUseDateFlag(bool use) { state_->form.useData = use; }
int PSUnpackagerV3::getNextAVFrameData(VEXC_STRUCT::tagAVFrameData* frame) { return state_->frames.next(frame); }
void PSUnpackagerV3::insertOneFrame(VEXC_STRUCT::tagAVFrameData* frame) {
    if (frame != nullptr) state_->frames.insert(*frame);
}

}  // namespace vexcore
