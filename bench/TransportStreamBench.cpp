// Packing frames into a transport stream and taking them out again, 200 MB at a time, beside libavformat.
#include <benchmark/benchmark.h>

extern "C" {
#include <libavformat/avformat.h>
}

#include <algorithm>
#include <random>
#include <string>
#include <vector>

#include "vexcore/AVData.h"
#include "vexcore/media/ESToTSPackager.h"
#include "vexcore/media/TransportReader.h"

using namespace vexcore;

namespace {

constexpr std::size_t Total = 200 << 20;
constexpr int Room = 64 << 10;  // libavformat's usual buffers and our pieces

/// The pictures of a camera with 4 Mbit/s: a large one, then 49 small ones.
const std::vector<std::string>& frames() {
    static const std::vector<std::string> all = [] {
        std::minstd_rand random(1);
        std::vector<std::string> made;
        for (std::size_t length = 0; length < Total; length += made.back().size()) {
            std::string frame("\0\0\0\1\x09\xF0\0\0\0\1\x41", 11);
            frame.resize(made.size() % 50 == 0 ? 200'000 : 17'000);
            std::generate(frame.begin() + 11, frame.end(), [&] { return static_cast<char>(random() % 255 + 1); });
            made.push_back(std::move(frame));
        }
        return made;
    }();
    return all;
}

bool isKey(std::size_t number) { return number % 50 == 0; }

/// Hands each frame's packets to use.
template <typename Use>
void pack(Use&& use) {
    ESToTSPackager packager;
    packager.setVideoType(EncoderType::H264);
    std::vector<unsigned char> out;
    for (std::size_t i = 0; i < frames().size(); ++i) {
        AVData frame;
        frame.setESStreamType(AVData::Video);
        frame.setFrameType(isKey(i) ? AVData::IFrame : AVData::PFrame);
        frame.setTimeStamp(static_cast<std::int64_t>(i) * 40'000);
        frame.setData(frames()[i].data(), static_cast<int>(frames()[i].size()));
        const auto length = static_cast<std::size_t>(packager.getPackedLength(&frame));
        out.resize(std::max(out.size(), length));
        packager.packageAVData(&frame, out.data(), static_cast<int>(length));
        use(out.data(), length);
    }
}

const std::string& stream() {
    static const std::string packed = [] {
        std::string all;
        pack([&](const unsigned char* data, std::size_t length) {
            all.append(reinterpret_cast<const char*>(data), length);
        });
        return all;
    }();
    return packed;
}

void packOurs(benchmark::State& state) {
    frames();
    for (auto turn : state) {
        std::size_t length = 0;
        pack([&](const unsigned char*, std::size_t packed) { length += packed; });
        if (length < Total) state.SkipWithError("not packed");
    }
    state.SetBytesProcessed(static_cast<std::int64_t>(state.iterations() * Total));
}

int countBytes(void* opaque, std::uint8_t*, int length) {
    *static_cast<std::size_t*>(opaque) += static_cast<std::size_t>(length);
    return length;
}

void packLibavformat(benchmark::State& state) {
    frames();
    for (auto turn : state) {
        std::size_t length = 0;
        AVFormatContext* format = nullptr;
        avformat_alloc_output_context2(&format, nullptr, "mpegts", nullptr);
        auto* room = static_cast<unsigned char*>(av_malloc(Room));
        format->pb = avio_alloc_context(room, Room, 1, &length, nullptr, countBytes, nullptr);
        AVStream* video = avformat_new_stream(format, nullptr);
        video->codecpar->codec_type = AVMEDIA_TYPE_VIDEO;
        video->codecpar->codec_id = AV_CODEC_ID_H264;
        if (avformat_write_header(format, nullptr) < 0) state.SkipWithError("no header");
        AVPacket* packet = av_packet_alloc();
        for (std::size_t i = 0; i < frames().size(); ++i) {
            packet->data = reinterpret_cast<std::uint8_t*>(const_cast<char*>(frames()[i].data()));
            packet->size = static_cast<int>(frames()[i].size());
            packet->pts = packet->dts = static_cast<std::int64_t>(i) * 3600;
            packet->flags = isKey(i) ? AV_PKT_FLAG_KEY : 0;
            av_write_frame(format, packet);
        }
        av_write_trailer(format);
        av_packet_free(&packet);
        av_freep(&format->pb->buffer);
        avio_context_free(&format->pb);
        avformat_free_context(format);
        if (length < Total) state.SkipWithError("not packed");
    }
    state.SetBytesProcessed(static_cast<std::int64_t>(state.iterations() * Total));
}

void unpackOurs(benchmark::State& state) {
    const Bytes all = bytesOf(stream().data(), stream().size());
    for (auto turn : state) {
        TransportReader reader;
        TransportFrame frame;
        std::size_t count = 0;
        for (Bytes left = all; !left.empty();) {
            Bytes piece = left.first(std::min<std::size_t>(left.size(), Room));
            left = left.subspan(piece.size());
            while (reader.read(piece, frame)) ++count;
        }
        if (count + 1 != frames().size()) state.SkipWithError("frames are missing");
    }
    state.SetBytesProcessed(static_cast<std::int64_t>(state.iterations() * Total));
}

int readStream(void* opaque, std::uint8_t* out, int room) {
    auto& left = *static_cast<Bytes*>(opaque);
    const std::size_t length = std::min(left.size(), static_cast<std::size_t>(room));
    if (length == 0) return AVERROR_EOF;
    std::copy_n(left.begin(), length, out);
    left = left.subspan(length);
    return static_cast<int>(length);
}

void unpackLibavformat(benchmark::State& state) {
    const Bytes all = bytesOf(stream().data(), stream().size());
    for (auto turn : state) {
        Bytes left = all;
        AVFormatContext* format = avformat_alloc_context();
        auto* room = static_cast<unsigned char*>(av_malloc(Room));
        AVIOContext* input = avio_alloc_context(room, Room, 0, &left, readStream, nullptr, nullptr);
        format->pb = input;
        format->flags |= AVFMT_FLAG_NOPARSE | AVFMT_FLAG_NOFILLIN;  // frames as they are packed, as ours
        if (avformat_open_input(&format, nullptr, av_find_input_format("mpegts"), nullptr) < 0) {
            state.SkipWithError("not opened");
            return;
        }
        AVPacket* packet = av_packet_alloc();
        std::size_t count = 0;
        for (; av_read_frame(format, packet) == 0; ++count) av_packet_unref(packet);
        av_packet_free(&packet);
        avformat_close_input(&format);
        av_freep(&input->buffer);
        avio_context_free(&input);
        if (count != frames().size()) state.SkipWithError("frames are missing");
    }
    state.SetBytesProcessed(static_cast<std::int64_t>(state.iterations() * Total));
}

BENCHMARK(packOurs)->Unit(benchmark::kMillisecond);
BENCHMARK(packLibavformat)->Unit(benchmark::kMillisecond);
BENCHMARK(unpackOurs)->Unit(benchmark::kMillisecond);
BENCHMARK(unpackLibavformat)->Unit(benchmark::kMillisecond);

}  // namespace

BENCHMARK_MAIN();
