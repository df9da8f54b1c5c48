#pragma once

#include <deque>
#include <memory>
#include <mutex>
#include <string>

#include "vexcore/storage/RecordWriter.h"

namespace vexcore {

/// Files of a disk that have ended and still have to be closed, which takes until the disk has all of them. At midnight
/// all cameras come at once, and a hard disk takes longer for what they wrote last than they can wait.
class EndedFiles {
public:
    /// Closes a file, or takes it for later while another one is being closed.
    void close(const std::shared_ptr<RecordWriter>& writer);
    /// Takes a file for later.
    void add(std::shared_ptr<RecordWriter> writer);
    /// May take long: closes what waits, but not for much longer than some seconds.
    void closeSome();
    /// Closes that file if it waits.
    void closeNow(const std::string& path) { take(path); }

private:
    std::shared_ptr<RecordWriter> take(const std::string& path);

    std::mutex closingMutex_;  // held over the disk by who closes a file; nobody waits for it
    std::mutex mutex_;         // for moments
    std::deque<std::shared_ptr<RecordWriter>> files_;
};

}  // namespace vexcore
