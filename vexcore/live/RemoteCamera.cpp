#include "vexcore/RemoteCamera.h"

#include <atomic>
#include <mutex>

#include "vexcore/AVFrameData.h"
#include "vexcore/Results.h"
#include "vexcore/live/AVConnector.h"
#include "vexcore/live/Opened.h"
#include "vexcore/live/StreamReader.h"

namespace vexcore {
namespace {

constexpr int noCamera = -1;
constexpr int framesBetweenCorrections = 30;

}  // namespace

struct RemoteCamera::State {
    std::mutex mutex;  // of the settings
    DeviceInfoEx device;
    int cameraId = noCamera;
    TransferProtocol protocol = TransferProtocol::tcp;
    VideoEncodeQuality wanted;  // of the stream

    Opened<AVConnector> stream;
    std::atomic<bool> sendsTS{true};
    std::atomic<int> frameRateOfTS{0};
    std::atomic<int> bitRate{0};  // as the last picture told it, by RTP

    // Reads take turns, and so do commands; close() needs no turn.
    std::mutex steering;
    std::mutex reading;
    StreamReader reader;
    int wrongFrames = 0;

    State() {
        wanted.setImageFormatId(0);
        wanted.setFrameRate(0);
        wanted.setBitRateType(0);
        wanted.setBitRate(0);
        wanted.setQuality(0);
    }

    template <class Change>
    void prefer(Change change) {
        const std::lock_guard guard(mutex);
        change(wanted);
    }
    template <class Command>
    int steer(Command command) {
        const std::lock_guard turn(steering);
        const auto target = stream.get();
        return target ? command(*target) : Result::NotOpen;
    }
    template <class Change>
    int changeNow(Change change) {
        return steer([&](AVConnector& target) {
            VideoEncodeQuality quality = target.getQuality();
            change(quality);
            return target.setQuality(quality);
        });
    }
    /// Changes the running stream, and what a later one begins with.
    template <class Change>
    int change(Change change) {
        const int result = changeNow(change);
        if (result == 0) prefer(change);
        return result;
    }
    template <class Value>
    int tell(Value (VideoEncodeQuality::*getter)() const, int& value) {
        return steer([&](AVConnector& target) {
            value = static_cast<int>((target.getQuality().*getter)());
            return 0;
        });
    }

    int read(AVFrameData& out, bool asTransportStream, bool copies);
    bool hasWantedFormat(const AVData& frame);
};

/// Other applications may have changed the camera: it is asked to change back, though not for each frame.
bool RemoteCamera::State::hasWantedFormat(const AVData& frame) {
    int format = 0;
    prefer([&](const VideoEncodeQuality& quality) { format = quality.getImageFormatId(); });
    if (!frame.isVideo() || frame.getImageFormatId() == format) return true;
    if (wrongFrames++ % framesBetweenCorrections == 0) {
        change([=](VideoEncodeQuality& quality) { quality.setImageFormatId(format); });
    }
    return false;
}

int RemoteCamera::State::read(AVFrameData& out, bool asTransportStream, bool copies) {
    const std::lock_guard turn(reading);
    const auto source = stream.get();
    if (!source) return Result::NotOpen;
    const StreamReader::Way way{.copies = copies};
    AVData frame;
    const int wantedFormat = asTransportStream ? AVData::TransportStream : AVData::ElementaryStream;
    if (const int result = reader.next(source, wantedFormat, way, frame)) return result;
    const bool isPiece = frame.getStreamFormat() == AVData::TransportStream;
    sendsTS = isPiece || reader.takesApart();
    if (isPiece) {
        frame.setFrameType(0);
        return reader.give(frame, out, way);
    }
    if (frame.getStreamFormat() != AVData::ElementaryStream) return Result::NothingReceived;
    if (frame.isVideo()) frameRateOfTS = frame.getFrameRate();
    if (source->followsBitRate() && frame.isVideo() && frame.getBitRate() != 0) bitRate = frame.getBitRate();
    if (!hasWantedFormat(frame) || !reader.lets(frame)) return Result::NothingReceived;
    return asTransportStream ? Result::WrongEnvironment : reader.give(frame, out, way);
}

RemoteCamera::RemoteCamera() : state_(std::make_unique<State>()) {}
RemoteCamera::RemoteCamera(const DeviceInfo& device, int cameraId) : RemoteCamera() {
    state_->device = device;
    state_->cameraId = cameraId;
}
RemoteCamera::RemoteCamera(const DeviceInfoEx& device, int cameraId) : RemoteCamera() {
    state_->device = device;
    state_->cameraId = cameraId;
}
RemoteCamera::~RemoteCamera() { close(); }

void RemoteCamera::setDeviceInfo(const DeviceInfo& device) {
    state_->prefer([&](auto&) { state_->device = device; });
}
void RemoteCamera::setDeviceInfo(const DeviceInfoEx& device) {
    state_->prefer([&](auto&) { state_->device = device; });
}
void RemoteCamera::setCameraID(int cameraId) {
    state_->prefer([&](auto&) { state_->cameraId = cameraId; });
}
void RemoteCamera::setTransferProtocol(int protocol) {
    state_->prefer([&](auto&) { state_->protocol = toTransferProtocol(protocol); });
}
void RemoteCamera::setDefaultImageFormatId(int id) {
    state_->prefer([=](VideoEncodeQuality& quality) { quality.setImageFormatId(id); });
}
void RemoteCamera::setDefaultFrameRate(int rate) {
    state_->prefer([=](VideoEncodeQuality& quality) { quality.setFrameRate(rate); });
}
void RemoteCamera::setDefaultBitRate(int type, int rate) {
    state_->prefer([=](VideoEncodeQuality& quality) {
        quality.setBitRateType(type);
        quality.setBitRate(rate);
    });
}
void RemoteCamera::setDefaultQuality(int value) {
    state_->prefer([=](VideoEncodeQuality& quality) { quality.setQuality(value); });
}
void RemoteCamera::setDefaultIFrameInterval(int interval) {
    state_->prefer([=](VideoEncodeQuality& quality) { quality.setIFrameInterval(interval); });
}

int RemoteCamera::open() {
    State& state = *state_;
    {
        const std::lock_guard guard(state.mutex);
        if (state.cameraId == noCamera) return Result::InvalidParameter;
        if (state.protocol == TransferProtocol::unknown) return Result::UnknownProtocol;
    }
    const auto make = [&] {
        const std::lock_guard guard(state.mutex);
        return std::make_shared<AVConnector>(state.device, state.cameraId, state.wanted, state.protocol);
    };
    state.bitRate = 0;
    return state.stream.open(make, [&](AVConnector& stream) {
        const int result = stream.open(state.stream.getWish());
        const int format = stream.getQuality().getImageFormatId();
        if (result == 0) setDefaultImageFormatId(format);
        return result;
    });
}

void RemoteCamera::close() { state_->stream.close(); }

void RemoteCamera::allow(bool on) { state_->stream.allow(on); }

int RemoteCamera::read(AVFrameData& out) { return state_->read(out, false, true); }
int RemoteCamera::readTS(AVFrameData& out) { return state_->read(out, true, true); }
int RemoteCamera::readEx(AVFrameData& out, bool asTransportStream) {
    return state_->read(out, asTransportStream, false);
}

int RemoteCamera::startAudio() {
    return state_->steer([](AVConnector& stream) { return stream.startAudio(); });
}
int RemoteCamera::stopAudio() {
    return state_->steer([](AVConnector& stream) { return stream.stopAudio(); });
}
int RemoteCamera::makeKeyFrame() {
    return state_->steer([](AVConnector& stream) { return stream.makeKeyFrame(); });
}
int RemoteCamera::getVideoInfo(VideoInfo& info) {
    return state_->steer([&](AVConnector& stream) {
        info = stream.getVideoInfo();
        return 0;
    });
}
int RemoteCamera::getAudioInfo(AudioInfo& info) {
    return state_->steer([&](AVConnector& stream) {
        info = stream.getAudioInfo();
        return 0;
    });
}
int RemoteCamera::getVideoSystem(int& system) { return state_->tell(&VideoEncodeQuality::getVideoSystem, system); }

int RemoteCamera::setCurrentFrameRate(int rate) {
    return state_->changeNow([=](VideoEncodeQuality& quality) { quality.setFrameRate(rate); });
}
int RemoteCamera::getCurrentFrameRate(int& rate) {
    const int result = state_->tell(&VideoEncodeQuality::getFrameRate, rate);
    if (result == 0 && state_->sendsTS) rate = state_->frameRateOfTS;
    return result;
}
int RemoteCamera::setCurrentImageFormatId(int id) {
    return state_->change([=](VideoEncodeQuality& quality) { quality.setImageFormatId(id); });
}
int RemoteCamera::getCurrentImageFormatId(int& id) { return state_->tell(&VideoEncodeQuality::getImageFormatId, id); }
int RemoteCamera::setCurrentConfirmBitRate(int type, int rate) {
    const int result = state_->change([=](VideoEncodeQuality& quality) {
        quality.setBitRateType(type);
        quality.setBitRate(rate);
    });
    if (result == 0) state_->bitRate = 0;  // until the next picture
    return result;
}
int RemoteCamera::getCurrentConfirmBitRate(int& type, int& rate) {
    const int result = state_->tell(&VideoEncodeQuality::getBitRateType, type);
    if (result != 0 || (rate = state_->bitRate) != 0) return result;
    return state_->tell(&VideoEncodeQuality::getBitRate, rate);
}
int RemoteCamera::setCurrentQuant(int quant) {
    return state_->changeNow([=](VideoEncodeQuality& quality) { quality.setQuant(quant); });
}
int RemoteCamera::getCurrentQuant(int& quant) { return state_->tell(&VideoEncodeQuality::getQuant, quant); }
int RemoteCamera::setCurrentQuality(int value) {
    return state_->change([=](VideoEncodeQuality& quality) { quality.setQuality(value); });
}
int RemoteCamera::getCurrentQuality(int& value) { return state_->tell(&VideoEncodeQuality::getQuality, value); }
int RemoteCamera::setCurrentIFrameInterval(int interval) {
    return state_->change([=](VideoEncodeQuality& quality) { quality.setIFrameInterval(interval); });
}
int RemoteCamera::getCurrentIFrameInterval(int& interval) {
    return state_->tell(&VideoEncodeQuality::getIFrameInterval, interval);
}

}  // namespace vexcore
