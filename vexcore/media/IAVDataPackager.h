#pragma once

namespace vexcore {

class AVData;
class AVDataEX;

/// Packs frames for a recording. Their times are microseconds.
class IAVDataPackager {
public:
    virtual ~IAVDataPackager() = default;

    /// Called when a recording begins anew.
    virtual bool reset() = 0;
    /// A value of EncoderType::ES_STREAM_TYPE; NoEncoder packs no sound.
    virtual void setAudioType(int type) = 0;
    virtual void setVideoType(int type) = 0;

    /// Exactly how many bytes the frame takes; 0 when it can't be packed.
    virtual int getPackedLength(const AVDataEX* frame) = 0;
    virtual int getPackedLength(const AVData* frame) = 0;
    /// Writes them to out and returns their number; 0, and nothing is written, when they don't fit into outSize.
    virtual int packageAVDataEX(const AVDataEX* frame, unsigned char* out, int outSize) = 0;
    virtual int packageAVData(const AVData* frame, unsigned char* out, int outSize) = 0;
};

}  // namespace vexcore
