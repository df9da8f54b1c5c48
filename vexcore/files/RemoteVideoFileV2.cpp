#include "vexcore/RemoteVideoFileV2.h"

#include <functional>
#include <mutex>
#include <optional>

#include "vexcore/AVFrameData.h"
#include "vexcore/Results.h"
#include "vexcore/domain/TimeForms.h"
#include "vexcore/files/QNRecordRetriever.h"
#include "vexcore/live/Opened.h"
#include "vexcore/live/StreamReader.h"
#include "vexcore/session/FrameReceiver.h"

namespace vexcore {
namespace {

/// Hands the one frame that was found to the reader that brings frames into the wanted form.
struct FoundFrame : FrameSource {
    int read(AVData& out, bool, bool, int) override {
        out = frame;
        return 0;
    }
    AVData frame;
};

using Form = int (StreamReader::*)(const std::shared_ptr<FrameSource>&, AVFrameData&, const StreamReader::Way&);
constexpr Form plain = &StreamReader::readFrame, asTS = &StreamReader::readTS, asPS = &StreamReader::readPS;

using Move = std::function<int(QNRecordRetriever&, AVData&)>;

int next(QNRecordRetriever& file, AVData& frame) { return file.nextFrame(frame); }
int nextVideo(QNRecordRetriever& file, AVData& frame) { return file.nextVideoFrame(frame); }
int nextKey(QNRecordRetriever& file, AVData& frame) { return file.nextIFrame(frame); }
int previous(QNRecordRetriever& file, AVData& frame) { return file.previousFrame(frame); }
Move previousKey(bool includeCurrent) {
    return [=](QNRecordRetriever& file, AVData& frame) { return file.previousVideoIFrame(frame, includeCurrent); };
}

std::uint32_t secondsOf(TimeStruct time) {
    std::uint32_t seconds = 0;
    syncTimeWithTimeStruct(seconds, time);
    return seconds;
}
Move keyAt(const TimeStruct& time) {
    return [=](QNRecordRetriever& file, AVData& frame) { return file.locateFrame(secondsOf(time), frame); };
}
Move keyBefore(const TimeStruct& time) {
    return [=](QNRecordRetriever& file, AVData& frame) { return file.locatePreIFrame(secondsOf(time), frame); };
}

}  // namespace

struct RemoteVideoFileV2::State {
    DeviceInfoEx device;
    Opened<QNRecordRetriever> file;

    std::mutex turn;      // of those who read; close() needs none
    DeviceInfoEx opened;  // whose recording it is
    int camera = 0;
    std::optional<StreamReader> reader;
    const std::shared_ptr<FoundFrame> found = std::make_shared<FoundFrame>();

    int read(const Move& move, AVFrameData& out, Form form = plain) {
        const std::lock_guard guard(turn);
        const auto present = file.get();
        if (!present) return Result::NullPointer;
        for (;;) {
            if (const int result = move(*present, found->frame)) return result;
            nameSource(found->frame, opened, camera);
            // Some frames have no place in a program stream.
            if (const int result = ((*reader).*form)(found, out, {}); result != Result::NothingReceived) return result;
        }
    }
    /// Streams that are packed begin anew where the time doesn't go on.
    int jump(const Move& move, AVFrameData& out, Form form = plain) {
        {
            const std::lock_guard guard(turn);
            reader.emplace(StreamReader::Begin::anywhere);
        }
        return read(move, out, form);
    }
};

RemoteVideoFileV2::RemoteVideoFileV2() : state_(std::make_unique<State>()) {}
RemoteVideoFileV2::RemoteVideoFileV2(const DeviceInfoEx& device) : RemoteVideoFileV2() { state_->device = device; }
RemoteVideoFileV2::~RemoteVideoFileV2() { close(); }

void RemoteVideoFileV2::setDeviceInfo(const DeviceInfoEx& device) { state_->device = device; }

int RemoteVideoFileV2::open(const RecordInfo& record, bool flag) {
    close();
    {
        const std::lock_guard guard(state_->turn);
        state_->opened = state_->device;
        state_->camera = record.getCameraId();
        state_->reader.emplace(StreamReader::Begin::anywhere);
    }
    const auto make = [this] { return std::make_shared<QNRemoteRecordRetriever>(state_->device, true); };
    return state_->file.open(make, [&](QNRecordRetriever& file) { return file.open(record, flag); });
}

int RemoteVideoFileV2::close() {
    state_->file.close();
    return 0;
}

bool RemoteVideoFileV2::recallRead() {
    const std::lock_guard guard(state_->turn);
    const auto present = state_->file.get();
    return present && present->recallRead();
}

int RemoteVideoFileV2::readNextFrame(AVFrameData& frame) { return state_->read(next, frame); }
int RemoteVideoFileV2::readNextVideoFrame(AVFrameData& frame) { return state_->read(nextVideo, frame); }
int RemoteVideoFileV2::readNextIFrame(AVFrameData& frame) { return state_->read(nextKey, frame); }
int RemoteVideoFileV2::prevFrame(AVFrameData& frame) { return state_->read(previous, frame); }
int RemoteVideoFileV2::readPreviousVideoIFrame(AVFrameData& frame, bool includeCurrent) {
    return state_->read(previousKey(includeCurrent), frame);
}
int RemoteVideoFileV2::locatePreIFrame(const TimeStruct& time, AVFrameData& frame) {
    return state_->read(keyBefore(time), frame);
}
int RemoteVideoFileV2::locateFrame(const TimeStruct& time, AVFrameData& frame) {
    return state_->read(keyAt(time), frame);
}

int RemoteVideoFileV2::readNextFrameTS(AVFrameData& frame) { return state_->read(next, frame, asTS); }
int RemoteVideoFileV2::readNextVideoFrameTS(AVFrameData& frame) { return state_->read(nextVideo, frame, asTS); }
int RemoteVideoFileV2::readPreviousVideoIFrameTS(AVFrameData& frame) {
    return state_->jump(previousKey(false), frame, asTS);
}
int RemoteVideoFileV2::locateFrameTS(const TimeStruct& time, AVFrameData& frame) {
    return state_->jump(keyAt(time), frame, asTS);
}

int RemoteVideoFileV2::readNextFramePS(AVFrameData& frame) { return state_->read(next, frame, asPS); }
int RemoteVideoFileV2::readNextVideoFramePS(AVFrameData& frame) { return state_->read(nextVideo, frame, asPS); }
int RemoteVideoFileV2::readPreviousVideoIFramePS(AVFrameData& frame) {
    return state_->jump(previousKey(false), frame, asPS);
}
int RemoteVideoFileV2::locateFramePS(const TimeStruct& time, AVFrameData& frame) {
    return state_->jump(keyAt(time), frame, asPS);
}

}  // namespace vexcore
