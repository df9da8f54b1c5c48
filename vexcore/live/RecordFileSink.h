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

    /// Makes the file, or empties it. -8 without a name, -103 when it can't be opened or another sink writes it.
    int openFile(const std::string& path);
    /// -8 when the system couldn't close it.
    int closeFile();

    /// 0, -101 without a file, -105 when the disk didn't take all of it.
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
