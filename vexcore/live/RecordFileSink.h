#pragma once

#include <string>

#include "platform/File.h"
#include "vexcore/RemoteCamera3.h"

namespace vexcore {

/// Writes a stream into a file of this computer. It is set up before the frames come.
class RecordFileSink : public IAVDataListener {
public:
    /// Hears of each failure. The id and the number are what it is told.
    void setMessageListener(IMessageListener* listener) { listener_ = listener; }
    void setDeviceId(const std::string& deviceId) { deviceId_ = deviceId; }
    void setCameraId(int cameraId) { cameraId_ = cameraId; }

    /// Makes the file, or empties it. Result::InvalidParameter without a name, Result::CannotOpenFile when it can't be
    /// opened or another sink writes it.
    int openFile(const std::string& path);
    /// Result::InvalidParameter when the system couldn't close it.
    int closeFile();

    /// 0, Result::NoSuchFile without a file, Result::CannotWriteFile when the disk didn't take all of it.
    int onAVData(const AVFrameData* frame) override;

private:
    int write(const AVFrameData& frame);

    quenor::File file_;
    std::int64_t length_ = 0;
    IMessageListener* listener_ = nullptr;
    std::string deviceId_;
    int cameraId_ = 0;
};

}  // namespace vexcore
