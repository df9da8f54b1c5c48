#pragma once

#include <deque>
#include <functional>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <vector>

#include "vexcore/media/IAVDataPackager.h"
#include "vexcore/recording/StreamWatch.h"
#include "vexcore/storage/IRecordStorage.h"

namespace vexcore {

/// How many bytes may wait for each camera in any case, on a recorder for so many cameras.
/// "config/TSFrameQueueConfig.ini" in the program's folder may name another number.
std::size_t frameQueueMemorySize(int cameras);

// A picture has three times, all in microseconds: the camera's, by which it is filed; the stream's, in which gaps take
// none and which never goes back; and the file's, which is the stream's plus a shift, as a file begins at 0 or goes on
// where an earlier recording ended.

/// Frames that are stored at once, packed into memory of their own.
struct FrameGroup {
    RecordBlock block;
    int recording = 0;  // the one that it belongs to

    std::shared_ptr<std::uint8_t[]> memory;
    std::size_t capacity = 0, size = 0;
    std::int64_t arrival = 0;     // of its first frame, on the steady clock
    std::int64_t lastTime = 0;    // the camera's, of its last picture
    std::int64_t streamTime = 0;  // the stream's, of its first frame
    std::int64_t streamEnd = 0;   // the stream's, of its last picture
    std::int64_t queuedAt = 0;    // the stream's, when it began to wait for the disk
    std::int64_t shift = 0;       // from the stream's to the times in the packets
    int pictures = 0;
};

/// What one camera sent last, in groups that begin with a key picture where that is possible. One thread fills the
/// queue and another one stores what belongs to a recording. What doesn't yet is held: the seconds before the next
/// recording, and always all that the newest picture builds on.
class TSFrameQueue {
public:
    /// A camera that sends MJPEG may have each picture stored as it is, in a group of its own.
    enum class Frames { Packed, Pictures };

    /// So many bytes may wait in any case. Of a camera that sends more, fifteen seconds may wait for the disk besides
    /// those before a recording, or five once all queues together have a quarter of the computer's memory.
    explicit TSFrameQueue(std::size_t memory, Frames frames = Frames::Packed);
    ~TSFrameQueue();
    Frames frames() const { return frames_; }

    /// A picture that is unfit is coded in a way that no recording can hold.
    enum Result { Taken = 0, Empty = 1, Useless = -1, NoRoom = -2, Unfit = -3 };
    /// Packs the frame, whose time is in microseconds. What waits for the disk never goes to make room: the frame is
    /// refused then, and with it all up to the next key picture that fits.
    int push(const AVData& frame);
    int push(const AVDataEX& frame);  // pictures only
    /// There was no memory to push the frame, which is refused then, too.
    void lose(const AVDescription& frame);

    void setSecondsBefore(int seconds);

    // For a program that fills a queue of its own and stores otherwise than the recorder; nothing here calls these.
    /// What a camera with few key pictures sends comes to the disk after so many seconds; three, as at first, are the
    /// most.
    void setMaxGroupDuration(int seconds);
    /// Whether a recording goes on in its file, as at first, after ten seconds without a picture.
    void setIgnoreTimeJump(bool on);

    /// What is held and what comes belongs to a recording, for these reasons from now on.
    void record(const std::vector<RecordReason>& reasons, bool isLocked);
    /// What has come so far ends the recording.
    void stop();

    struct Next {
        FrameGroup* group = nullptr;  // nothing changes it before it is popped
        int recording = 0;            // the group's, or without one that which is under way; 0 for none
        bool hasEnded = false;        // nothing more will come for it
        bool isOver = false;          // somebody else stores now
        std::int64_t due = 0;         // when there is a group at the latest, on the steady clock; 0: nobody knows
    };
    /// The oldest group that is to be stored. For the one thread that stores, as the following, each time with the
    /// number that it was given; the first one's is 0.
    Next next(int storer = 0);
    void pop(int storer = 0);
    bool isOver(int storer) const;
    bool continueAt(std::int64_t time, int storer = 0);
    /// Another thread stores from now on, if the present one still hangs. The group that this one holds is left to it.
    bool handOver(int storer, const std::function<bool()>& isHanging, std::unique_ptr<FrameGroup>& left);

    /// Whether that thread has something to do that it hasn't been told of.
    bool takeNews();
    std::vector<std::string> takeNotes();
    /// How much waits for the disk, as a share of what may wait in any case.
    double fill() const;

private:
    using Groups = std::deque<std::unique_ptr<FrameGroup>>;

    template <class Frame>
    int add(const Frame& frame);
    template <class Frame>
    int take(const Frame& frame);
    int refuse(const AVDescription& frame, int result);
    bool needsGroup(const AVDescription& frame, std::size_t size) const;
    void beginGroup(const AVDescription& frame, std::size_t size);
    void endGroup();
    void mark(FrameGroup& group, int recording) const;
    bool stamp(FrameGroup& group, std::int64_t shift) const;
    void moveOn(const AVDescription& picture);

    bool isFull(std::size_t size) const;
    bool makeRoom(const AVDescription& frame, std::size_t size);
    Groups::iterator secondKey();
    void forgetOld();
    void drop(Groups::iterator end);
    void recycle(std::unique_ptr<FrameGroup> group);

    const std::size_t memory_;
    const Frames frames_;
    mutable std::mutex mutex_;
    const std::unique_ptr<IAVDataPackager> packager_;
    StreamWatch watch_;

    Groups waiting_;  // for the disk
    Groups held_;     // for a recording to come
    std::unique_ptr<FrameGroup> growing_;
    std::unique_ptr<FrameGroup> spare_;
    std::size_t size_ = 0;  // of all that wait, are held or grow

    int storer_ = 0;
    int recording_ = 0, lastRecording_ = 0;
    std::vector<RecordReason> reasons_;
    bool isLocked_ = false;
    bool hasNews_ = false;
    std::int64_t before_ = 0;
    std::int64_t longestGroup_;

    std::int64_t groupBegin_ = 0, pictureTime_ = 0;  // the camera's time, of the last picture the second one
    std::int64_t streamTime_ = 0;                    // the same in the stream
    std::optional<std::int64_t> origin_;             // what lies between
    std::int64_t shift_ = 0;                         // from the stream to the file that is written
    std::int64_t fileTime_ = 0;                      // how far that file has come
};

}  // namespace vexcore
