#pragma once

#include <algorithm>

#include "vexcore/AVData.h"
#include "vexcore/AVDataEX.h"
#include "vexcore/EncoderType.h"
#include "vexcore/media/IAVDataPackager.h"
#include "vexcore/pictures/SnapshotStorage.h"

namespace vexcore {

/// Leaves the pictures of an MJPEG stream as they are, and packs nothing else. One that is too large to be stored would
/// hold up all that follow.
class PicturePackager : public IAVDataPackager {
public:
    bool reset() override { return true; }
    void setAudioType(int) override {}
    void setVideoType(int) override {}

    int getPackedLength(const AVDataEX* frame) override { return lengthOf(*frame); }
    int getPackedLength(const AVData* frame) override { return lengthOf(*frame); }
    int packageAVDataEX(const AVDataEX* frame, unsigned char* out, int outSize) override {
        const int length = lengthOf(*frame);
        if (length > outSize) return 0;
        for (const DataInfo& piece : frame->pieces()) out = std::copy_n(piece.data, piece.length, out);
        return length;
    }
    int packageAVData(const AVData* frame, unsigned char* out, int outSize) override {
        const int length = lengthOf(*frame);
        if (length > outSize) return 0;
        std::copy_n(frame->getData(), length, out);
        return length;
    }

private:
    template <class Frame>
    static int lengthOf(const Frame& frame) {
        const bool isPicture = frame.isVideo() && frame.getEncoderType() == EncoderType::MJPEG;
        const int length = frame.getDataLength();
        return isPicture && length <= SnapshotStorage::LargestPicture ? length : 0;
    }
};

}  // namespace vexcore
