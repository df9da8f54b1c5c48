#pragma once

#include "vexcore/RecordRetriever.h"
#include "vexcore/RemoteVideoFile.h"

namespace vexcore {

/// A recording of a device, read as those of this computer are.
class RemoteRecordReader : public IRecordRetriever {
public:
    explicit RemoteRecordReader(const DeviceInfoEx& device) : file_(device) {}

    int open(const RecordInfo& info, bool flag) override { return file_.open(info, flag); }
    int open(const char* fileName) override { return file_.openFtpFile(fileName); }
    int read(char* buffer, int length) override { return file_.readEx(buffer, static_cast<unsigned>(length)); }
    int locateTime(unsigned long time) override { return file_.locateTime(time); }
    int locateNextIFrame() override { return file_.locateNextIFrame(); }
    int locatePreIFrame(unsigned long time) override { return file_.locatePreIFrame(time); }
    int locatePreIFrame() override { return file_.locatePreIFrame(); }
    bool close() override { return file_.close() == 0; }

private:
    RemoteVideoFile file_;
};

}  // namespace vexcore
