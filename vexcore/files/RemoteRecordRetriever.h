#pragma once

#include <vector>

#include "vexcore/RemoteVideoFile.h"
#include "vexcore/files/IRetriever.h"

namespace vexcore {

/// Reads a recording of a device as it is asked for.
class RemoteRecordRetriever : public IRetriever {
public:
    explicit RemoteRecordRetriever(const DeviceInfoEx& device) : file_(device) {}

    int open(const RecordInfo& info, bool flag) override { return file_.open(info, flag); }
    int open(const char* fileName) override { return file_.openFtpFile(fileName); }
    int read(char** data) override {
        *data = piece_.data();
        return file_.readEx(piece_.data(), static_cast<unsigned>(piece_.size()));
    }
    int locateTime(unsigned long time) override { return file_.locateTime(time); }
    int locateNextIFrame() override { return file_.locateNextIFrame(); }
    int locatePreIFrame(unsigned long time) override { return file_.locatePreIFrame(time); }
    int locatePreIFrame() override { return file_.locatePreIFrame(); }
    int close() override { return file_.close(); }

private:
    static constexpr std::size_t pieceSize = 1000 * 188;  // packets

    RemoteVideoFile file_;
    std::vector<char> piece_ = std::vector<char>(pieceSize);
};

}  // namespace vexcore
