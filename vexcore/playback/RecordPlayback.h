#pragma once

#include <functional>
#include <memory>
#include <optional>

#include "vexcore/archive/PlainRecords.h"
#include "vexcore/playback/FileComparison.h"
#include "vexcore/playback/RecordTimeline.h"
#include "vexcore/playback/StreamSplice.h"

namespace vexcore {

/// Plays what a camera recorded in some time as one transport stream, whatever files it lies in. Results are 0, a
/// number of bytes or a record code. One thread uses it at a time.
class RecordPlayback {
public:
    /// Begins with the last key picture at or before the asked time, or with the next recording.
    int open(const Disks& disks, const CameraChoice& camera, const TimeSpan& time);
    void close();
    bool isOpen() const { return isOpen_; }

    /// 0 at the end; Result::NotReady when the camera is still recorded and nothing new is there yet.
    int read(char* buffer, int length);

    int locateTime(std::int64_t time);
    int locateNextKey();
    /// The last key picture before the present one, or before a time.
    int locatePreviousKey();
    int locatePreviousKey(std::int64_t time);

    /// The root of the disk that is being read.
    std::string root() const { return isOpen_ ? files_[current_].disk->root() : ""; }

private:
    int start(std::int64_t time);
    std::optional<std::int64_t> offsetAt(std::size_t number, std::int64_t time);
    using KeyFinder = std::function<KeyPicture(DiskFile&, const IndexEntry&)>;
    void learnKey(std::size_t number, const KeyFinder& find);
    void startFrom(std::int64_t offset);
    void seek(std::int64_t offset);
    std::optional<std::int64_t> keyFrom(std::int64_t offset) const;
    bool seekNextKey();
    std::int64_t readPackets(std::uint8_t* buffer, std::int64_t length);
    bool enterDay(const std::string& day, std::int64_t time);
    void forgetMissing(const TimelineFile& missing);
    bool enter(std::size_t number, std::int64_t offset);
    bool enterAt(std::size_t number, std::int64_t time);
    bool enterBehind(const TimelineFile& present, std::size_t number);
    bool hasMoved(const TimelineFile& missing, const TimelineFile& present);
    bool enterNext();
    bool enterPrevious();
    bool loadDay(const std::string& day);
    CopyJudge judgeCopies();
    void returnTo(const TimelineFile& present);
    bool grow();
    bool isStillRecorded();
    using KeyPlace = std::pair<std::string, std::int64_t>;  // a file's path, and where the picture begins in it
    int seekKeyBefore(std::int64_t offset, const KeyPlace& shown = {});
    const IndexEntry& entry() const { return *files_[current_].entry; }

    bool isOpen_ = false;
    std::set<std::string> refused_;  // since the last start: files that can't be opened and may be there
    bool isRefused_ = false;         // one of which nobody has been told yet
    std::unique_ptr<RecordTimeline> timeline_;
    TimeSpan time_;

    std::string day_;
    std::vector<TimelineFile> files_;             // of that day
    FileComparison comparison_;                   // of these
    std::set<std::shared_ptr<DayIndex>> tidied_;  // tell no more of files that are missing
    std::size_t current_ = 0;
    std::unique_ptr<DiskFile> file_;  // null while nothing follows that could be played
    std::int64_t offset_ = 0;
    std::int64_t lastOffset_ = 0;  // where the last read began
    std::int64_t endOffset_ = 0;
    std::optional<std::int64_t> lastGrowth_;  // when the camera was last seen being recorded, on the steady clock
    KeyPlace shown_;                          // the last one on the way back
    StreamSplice splice_;
};

}  // namespace vexcore
