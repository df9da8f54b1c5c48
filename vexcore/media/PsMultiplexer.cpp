#include "vexcore/media/PsMultiplexer.h"

#include <algorithm>
#include <utility>

namespace vexcore {

namespace {

constexpr std::uint64_t Second = 27'000'000, MostRate = (1 << 22) - 1;

}  // namespace

int PsMultiplexer::addStream(PsStreamFormat format) {
    const auto isFree = [this](std::uint16_t id) {
        return std::none_of(formats_.begin(), formats_.end(), [&](const auto& each) { return each.streamId == id; });
    };
    if (formats_.size() == MostStreams || !format.complete(isFree)) return -1;
    const auto more = static_cast<std::uint64_t>(std::max(format.bitRate, 0)) * 2 / 400;
    rateBound_ = static_cast<std::uint32_t>(std::min(rateBound_ + more, MostRate));
    formats_.push_back(std::move(format));
    queues_.emplace_back();
    return static_cast<int>(formats_.size());
}

bool PsMultiplexer::pushFrame(int streamNumber, const PsFrame& frame) {
    if (streamNumber < 1 || static_cast<std::size_t>(streamNumber) > queues_.size()) return false;
    if (frame.pts == 0 && frame.dts != 0) return false;
    queues_[static_cast<std::size_t>(streamNumber) - 1].push_back(frame);
    return true;
}

void PsMultiplexer::mux(std::vector<PsBlock>& out) {
    for (;;) {
        std::deque<PsFrame>* first = nullptr;
        for (std::deque<PsFrame>& queue : queues_) {
            if (!queue.empty() && (first == nullptr || queue.front().dts < first->front().dts)) first = &queue;
        }
        if (first == nullptr) return;
        write(formats_[static_cast<std::size_t>(first - queues_.data())], first->front(), out);
        first->pop_front();
    }
}

void PsMultiplexer::write(const PsStreamFormat& format, const PsFrame& frame, std::vector<PsBlock>& out) {
    measure(frame.dts);
    const std::size_t begin = out.size();
    const auto isVideo = [](const PsStreamFormat& each) { return each.category == PsStreamFormat::Video; };
    // Without pictures, sound has to carry the clock.
    if (isVideo(format) || std::none_of(formats_.begin(), formats_.end(), isVideo)) {
        out.push_back({writePackHeader(mpeg2_, frame.dts, rateBound_), {}});
    }
    if (frame.key) out.push_back({writeStreamMap(formats_, static_cast<unsigned>(formats_.size())), {}});
    Bytes left = frame.payload;
    for (bool first = true; first || !left.empty(); first = false) {
        const Bytes piece = left.first(std::min(left.size(), LongestPayload));
        out.push_back({writePacketHeader(mpeg2_, format, frame, first, piece.size()), piece});
        left = left.subspan(piece.size());
    }
    for (std::size_t i = begin; i < out.size(); ++i) windowBytes_ += out[i].header.size() + out[i].payload.size();
}

void PsMultiplexer::measure(std::uint64_t ticks) {
    if (windowBytes_ != 0 && ticks > windowStart_ + Second) {
        rateBound_ = static_cast<std::uint32_t>(std::clamp<std::uint64_t>(windowBytes_ / 50, 1, MostRate));
        windowBytes_ = 0;
    }
    if (windowBytes_ == 0) windowStart_ = ticks;
}

}  // namespace vexcore
