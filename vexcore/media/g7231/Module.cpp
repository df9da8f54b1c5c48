// The module that holds G.723.1, by the coder and decoder of libavcodec.

extern "C" {
#include <libavcodec/avcodec.h>
#include <libavutil/channel_layout.h>
}

#include <algorithm>
#include <cstring>
#include <memory>

#include "vexcore/media/G7231Module.h"

namespace {

using vexcore::G7231Module;

constexpr int SampleRate = 8000, BitRate = 6300;
constexpr int Quiet = 1000;  // so much less important are the library's messages

struct Coder {
    AVCodecContext* context = nullptr;
    AVPacket* packet = av_packet_alloc();
    AVFrame* frame = av_frame_alloc();

    ~Coder() {
        avcodec_free_context(&context);
        av_packet_free(&packet);
        av_frame_free(&frame);
    }
};

bool start(Coder& coder, bool encoder) {
    const AVCodec* codec =
        encoder ? avcodec_find_encoder(AV_CODEC_ID_G723_1) : avcodec_find_decoder(AV_CODEC_ID_G723_1);
    coder.context = avcodec_alloc_context3(codec);
    if (codec == nullptr || coder.context == nullptr || coder.packet == nullptr || coder.frame == nullptr) return false;
    coder.context->log_level_offset = Quiet;
    coder.context->sample_rate = SampleRate;
    coder.context->bit_rate = BitRate;
    coder.context->sample_fmt = AV_SAMPLE_FMT_S16;
    coder.context->thread_count = 1;
    av_channel_layout_default(&coder.context->ch_layout, 1);
    return avcodec_open2(coder.context, codec, nullptr) == 0;
}

void* open(bool encoder) {
    auto coder = std::make_unique<Coder>();
    return start(*coder, encoder) ? coder.release() : nullptr;
}

void close(void* coder) { delete static_cast<Coder*>(coder); }

bool encode(void* self, const std::int16_t* samples, std::uint8_t* out) {
    Coder& coder = *static_cast<Coder*>(self);
    AVFrame* frame = coder.frame;
    frame->nb_samples = G7231Module::Samples;
    frame->format = AV_SAMPLE_FMT_S16;
    frame->sample_rate = SampleRate;
    av_channel_layout_default(&frame->ch_layout, 1);
    if (av_frame_get_buffer(frame, 0) != 0) return false;
    std::memcpy(frame->data[0], samples, G7231Module::Samples * sizeof *samples);
    const bool coded =
        avcodec_send_frame(coder.context, frame) == 0 && avcodec_receive_packet(coder.context, coder.packet) == 0;
    av_frame_unref(frame);
    const bool fits = coded && coder.packet->size == G7231Module::SpeechLength;
    if (fits) std::copy_n(coder.packet->data, coder.packet->size, out);
    av_packet_unref(coder.packet);
    return fits;
}

bool decode(void* self, const std::uint8_t* bytes, int length, std::int16_t* samples) {
    Coder& coder = *static_cast<Coder*>(self);
    if (av_new_packet(coder.packet, length) != 0) return false;
    std::copy_n(bytes, length, coder.packet->data);
    const bool decoded =
        avcodec_send_packet(coder.context, coder.packet) == 0 && avcodec_receive_frame(coder.context, coder.frame) == 0;
    av_packet_unref(coder.packet);
    const bool fits = decoded && coder.frame->nb_samples == G7231Module::Samples;
    if (fits) std::memcpy(samples, coder.frame->data[0], G7231Module::Samples * sizeof *samples);
    av_frame_unref(coder.frame);
    return fits;
}

}  // namespace

extern "C" __attribute__((visibility("default"))) const G7231Module* vexcoreG7231Module() {
    static constexpr G7231Module module{open, close, encode, decode};
    return &module;
}
