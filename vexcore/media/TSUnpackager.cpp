#include "vexcore/TSUnpackager.h"

#include "vexcore/media/PlainFrame.h"
#include "vexcore/media/TSFrameReader.h"
#include "vexcore/media/UnpackWorker.h"

namespace vexcore {

struct TSUnpackager::State {
    void read(Bytes piece) {
        AVData frame;
        while (reader.take(piece, frame)) {
            VEXC_STRUCT::tagAVFrameData plain = plainFrame(frame);
            worker.deliver(plain);
        }
    }

    TSFrameReader reader;
    UnpackWorker worker{"TSUnpackagerImpl", [this] { reader.restart(); }, [this](Bytes piece) { read(piece); }};
};

TSUnpackager::TSUnpackager() : state_(std::make_unique<State>()) {}
TSUnpackager::~TSUnpackager() = default;
bool TSUnpackager::start() { return state_->worker.start(); }
void TSUnpackager::stop() { state_->worker.stop(); }
int TSUnpackager::inputTSData(const char* data, unsigned int length) { return state_->worker.input(data, length); }
void TSUnpackager::setUnpackageCallBack(long value, VEXC_STRUCT::UnpackageCallBack callback, void* user) {
    state_->worker.setCallBack(value, callback, user);
}

}  // namespace vexcore
