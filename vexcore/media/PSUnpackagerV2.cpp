#include "vexcore/PSUnpackagerV2.h"

#include "vexcore/PSUnpackager.h"
#include "vexcore/Results.h"
#include "vexcore/media/FrameQueue.h"

namespace vexcore {

struct PSUnpackagerV2::State {
    FrameQueue frames;
    PSUnpackager unpackager;
};

PSUnpackagerV2::PSUnpackagerV2() : state_(std::make_unique<State>()) {}
PSUnpackagerV2::~PSUnpackagerV2() = default;

bool PSUnpackagerV2::start() {
    const auto insert = [](long, VEXC_STRUCT::tagAVFrameData* frame, void* self) {
        static_cast<PSUnpackagerV2*>(self)->insertOneFrame(frame);
        return 0L;
    };
    state_->unpackager.setUnpackageCallBack(0, insert, this);
    return state_->unpackager.start();
}

void PSUnpackagerV2::stop() {
    state_->unpackager.stop();
    state_->frames.clear();
}

int PSUnpackagerV2::inputPSData(const char* data, unsigned int length) {
    constexpr std::size_t MostFrames = 1000;
    return state_->frames.size() > MostFrames ? Result::QueueFull : state_->unpackager.inputPSData(data, length);
}

void PSUnpackagerV2::setFrameDataFormat(int format) { state_->unpackager.setFrameDataFormat(format); }
void PSUnpackagerV2::setUseDateFlag(bool use) { state_->unpackager.setUseDateFlag(use); }
int PSUnpackagerV2::getNextAVFrameData(VEXC_STRUCT::tagAVFrameData* frame) { return state_->frames.next(frame); }
void PSUnpackagerV2::insertOneFrame(VEXC_STRUCT::tagAVFrameData* frame) {
    if (frame != nullptr) state_->frames.insert(*frame);
}

}  // namespace vexcore
