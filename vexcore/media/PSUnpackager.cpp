#include "vexcore/PSUnpackager.h"

#include "vexcore/media/PlainFrame.h"
#include "vexcore/media/UnpackWorker.h"

namespace vexcore {

struct PSUnpackager::State {
    void read(Bytes piece) {
        unpackProgram(parser, piece, form, [this](VEXC_STRUCT::tagAVFrameData& frame) { worker.deliver(frame); });
    }

    PSPacketParser parser;
    ProgramFrameForm form;
    UnpackWorker worker{"PSUnpackagerImpl", [this] { parser.reset(); }, [this](Bytes piece) { read(piece); }};
};

PSUnpackager::PSUnpackager() : state_(std::make_unique<State>()) {}
PSUnpackager::~PSUnpackager() = default;
bool PSUnpackager::start() { return state_->worker.start(); }
void PSUnpackager::stop() { state_->worker.stop(); }
int PSUnpackager::inputPSData(const char* data, unsigned int length) { return state_->worker.input(data, length); }
void PSUnpackager::setUnpackageCallBack(long value, VEXC_STRUCT::UnpackageCallBack callback, void* user) {
    state_->worker.setCallBack(value, callback, user);
}
void PSUnpackager::setFrameDataFormat(int format) { state_->form.format = format; }
void PSUnpackager::setUseDateFlag(bool use) { state_->form.useData = use; }

}  // namespace vexcore
