/*
 * Offers the packager interface for both kinds of frames, whose overloads meet in one private
 * template. The stream ids that the two setters store decide where a frame goes.
 */
#pragma once

#include <cstdint>

#include "vexcore/MPEG_TS_Packager.h"
#include "vexcore/media/IAVDataPackager.h"

namespace vexcore {

/// Packs the frames of a recording into a transport stream.
class ESToTSPackager : public IAVDataPackager {
public:
    ESToTSPackager();

    bool reset() override { return true; }
    void setAudioType(int type) override;
    void setVideoType(int type) override;

    int getPackedLength(const AVDataEX* frame) override;
    int getPackedLength(const AVData* frame) override;
    /// Video only.
    int packageAVDataEX(const AVDataEX* frame, unsigned char* out, int outSize) override;
    int packageAVData(const AVData* frame, unsigned char* out, int outSize) override;

private:
    // Shared by the two public methods; it is defined in the source file, where both of its uses
    // are.
    template <typename Frame>
    int package(const Frame* frame, unsigned char* out, int outSize);
    int pidOf(const AVData& frame) const;
    int pidOf(const AVDataEX& frame) const;

    MPEG_TS::MPEG_TS_Packager packager_;
    // NoStream until setVideoType has run, so the type has to be set before the first frame is
    // measured or packed.
    std::uint16_t videoPid_ = MPEG_TS::MPEG_TS_Packager::NoStream;
    std::uint16_t audioPid_ = MPEG_TS::MPEG_TS_Packager::NoStream;
};

}  // namespace vexcore
