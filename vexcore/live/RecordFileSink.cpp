#include "vexcore/live/RecordFileSink.h"

#include <cerrno>

#include "vexcore/AVFrameData.h"
#include "vexcore/Results.h"

namespace vexcore {

int RecordFileSink::openFile(const std::string& path) {
    if (path.empty()) return Result::InvalidParameter;
    length_ = 0;
    using quenor::File;
    if (!file_.open(path, File::Write | File::Create)) return Result::CannotOpenFile;
    // Some shares know no locks, and are written all the same.
    const bool isTaken = !file_.lock(File::Lock::Exclusive) && errno == EWOULDBLOCK;
    if (!isTaken && File().open(path, File::Write | File::Empty)) return 0;
    file_.close();
    return Result::CannotOpenFile;
}

int RecordFileSink::closeFile() { return file_.close() ? 0 : Result::InvalidParameter; }

int RecordFileSink::write(const AVFrameData& frame) {
    if (!file_.isOpen()) return Result::NoSuchFile;
    const auto size = static_cast<std::size_t>(frame.getDataLen());
    if (!file_.write(frame.getData(), size, length_)) return Result::CannotWriteFile;
    length_ += frame.getDataLen();
    return 0;
}

int RecordFileSink::onAVData(const AVFrameData* frame) {
    const int result = write(*frame);
    if (result != 0 && listener_ != nullptr) listener_->onMessage(deviceId_.c_str(), cameraId_, result);
    return result;
}

}  // namespace vexcore
