#include "vexcore/media/PlainFrame.h"

#include "vexcore/AVData.h"

namespace vexcore {

VEXC_STRUCT::tagAVFrameData plainFrame(const AVData& frame) {
    VEXC_STRUCT::tagAVFrameData plain;
    plain.StreamFormat = frame.getStreamFormat();
    plain.ESStreamType = frame.getESStreamType();
    plain.EncoderType = frame.getEncoderType();
    plain.CameraNo = frame.getCameraNo();
    plain.SequenceId = static_cast<std::int32_t>(frame.getSequenceId());
    plain.FrameType = frame.getFrameType();
    plain.TimeStamp = frame.getTimeStamp();
    plain.Data = frame.getData();
    plain.DataLength = frame.getDataLength();
    plain.FrameRate = frame.getFrameRate();
    plain.BitRate = frame.getBitRate();
    plain.ImageFormatId = frame.getImageFormatId();
    plain.ImageWidth = frame.getImageWidth();
    plain.ImageHeight = frame.getImageHeight();
    plain.VideoSystem = frame.getVideoSystem();
    plain.StreamId = frame.getStreamId();
    plain.TimeZone = frame.getTimeZone();
    plain.DaylightSavingTime = frame.getDaylightSavingTime();
    return plain;
}

void unpackProgram(PSPacketParser& parser, Bytes piece, const ProgramFrameForm& form,
                   const std::function<void(VEXC_STRUCT::tagAVFrameData&)>& use) {
    ProgramFrame found;
    AVData frame;
    while (parser.read(piece, found)) {
        found.describe(frame);
        const int format = form.format;
        if (format == ProgramFrameForm::Program) {
            if (found.packets.empty()) continue;  // the frame before had them
            frame.setStreamFormat(AVData::ProgramStream);
            frame.setData(reinterpret_cast<const char*>(found.packets.data()), static_cast<int>(found.packets.size()));
        }
        VEXC_STRUCT::tagAVFrameData plain = plainFrame(frame);
        const bool known = format == ProgramFrameForm::Program || format == ProgramFrameForm::Elementary;
        if (!known) plain.DataLength = 0;
        if (!known || !form.useData) plain.Data = nullptr;
        use(plain);
    }
}

}  // namespace vexcore
