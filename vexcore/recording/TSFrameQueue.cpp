#include "vexcore/recording/TSFrameQueue.h"

#include <algorithm>
#include <atomic>
#include <cstdlib>
#include <numeric>
#include <utility>

#include "base/ProgramDirectory.h"
#include "base/text/IniFile.h"
#include "platform/Clock.h"
#include "platform/Program.h"
#include "platform/TimeUnits.h"
#include "vexcore/AVDataEX.h"
#include "vexcore/media/ESToTSPackager.h"
#include "vexcore/media/FrameInfoHead.h"
#include "vexcore/media/StreamTypes.h"
#include "vexcore/recording/PicturePackager.h"
#include "vexcore/storage/AnswerWatch.h"

namespace vexcore {
namespace {

using quenor::Second;

constexpr std::int64_t LongestGroup = 3 * Second;
constexpr std::int64_t Picture = 40'000, Rounded = 2 * Second;
constexpr std::int64_t ShortReserve = 5 * Second;                          // that a disk may need to go on
constexpr std::int64_t Reserve = AnswerWatch::LongestWait + ShortReserve;  // until another disk has taken over
constexpr std::size_t GroupSize = 1 << 20;
constexpr std::size_t MostMemory = 64;  // times what there is in any case: nobody sends so much in a few seconds

/// Hundreds of cameras whose disk hangs would take the memory that the computer needs itself.
const std::size_t MostOfAll = quenor::computerMemory() / 4;
std::atomic<std::size_t> sizeOfAll{0};  // of what waits or is held, in all queues

std::int64_t ticks(std::int64_t time) { return time / 100 * 9; }

bool isKey(const std::unique_ptr<FrameGroup>& group) { return group->block.isKey; }

int pack(IAVDataPackager& packager, const AVData& frame, std::uint8_t* out, std::size_t room) {
    return packager.packageAVData(&frame, out, static_cast<int>(room));
}
int pack(IAVDataPackager& packager, const AVDataEX& frame, std::uint8_t* out, std::size_t room) {
    return packager.packageAVDataEX(&frame, out, static_cast<int>(room));
}

std::unique_ptr<IAVDataPackager> makePackager(TSFrameQueue::Frames frames) {
    if (frames == TSFrameQueue::Frames::Pictures) return std::make_unique<PicturePackager>();
    return std::make_unique<ESToTSPackager>();
}

}  // namespace

std::size_t frameQueueMemorySize(int cameras) {
    const char* key = cameras <= 4    ? "04ChunnelSize"
                      : cameras <= 8  ? "08ChunnelSize"
                      : cameras <= 16 ? "16ChunnelSize"
                                      : "32ChunnelSize";
    const quenor::IniFile file(quenor::getProgramDirectory() + "config/TSFrameQueueConfig.ini");
    const int megabytes = cameras <= 32 ? file.getInt("", key, 0) : 0;
    return std::size_t{megabytes > 0 && megabytes < 11 ? static_cast<unsigned>(megabytes) : 3} << 20;
}

TSFrameQueue::TSFrameQueue(std::size_t memory, Frames frames)
    : memory_(memory), frames_(frames), packager_(makePackager(frames)), longestGroup_(LongestGroup) {
    packager_->setVideoType(EncoderType::H264);
    packager_->setAudioType(EncoderType::G7231);
}

TSFrameQueue::~TSFrameQueue() { sizeOfAll -= size_; }

int TSFrameQueue::push(const AVData& frame) { return add(frame); }
int TSFrameQueue::push(const AVDataEX& frame) { return add(frame); }

void TSFrameQueue::lose(const AVDescription& frame) {
    const std::lock_guard guard(mutex_);
    watch_.lose(frame);
}

template <class Frame>
int TSFrameQueue::add(const Frame& frame) {
    if (frame.getDataLength() == 0) return Empty;
    const std::lock_guard guard(mutex_);
    const int result = take(frame);
    hasNews_ = hasNews_ || watch_.hasNotes();
    return result;
}

template <class Frame>
int TSFrameQueue::take(const Frame& frame) {
    Frame timed;
    timed = frame;
    if (frames_ == Frames::Pictures) timed.setFrameType(AVDescription::IFrame);  // none builds on another
    if (frame.isVideo()) packager_->setVideoType(frame.getEncoderType());
    if (!frame.isVideo()) packager_->setAudioType(frame.getEncoderType());
    // Asked before the watch sees it: sound alone makes no recording.
    if (packager_->getPackedLength(&timed) == 0) return refuse(timed, frame.isVideo() ? Unfit : Useless);
    if (!watch_.admits(timed, groupBegin_)) return Useless;
    // Where the watch lets a stream go back, the recording stands still until it has caught up.
    if (frame.isVideo() && !watch_.isBroken()) timed.setTimeStamp(std::max(frame.getTimeStamp(), pictureTime_));
    char head[FrameInfoHead::Length];
    attachFrameInfoHead(timed, head);
    const auto size = static_cast<std::size_t>(packager_->getPackedLength(&timed));
    const bool isNew = needsGroup(timed, size);
    if (isNew) endGroup();
    if (!makeRoom(timed, size)) return refuse(timed, NoRoom);
    if (frame.isVideo()) moveOn(timed);
    if (isNew) beginGroup(timed, size);

    FrameGroup& group = *growing_;
    timed.setTimeStamp(streamTime_ + group.shift);  // that of the last picture for sound, which may have another clock
    pack(*packager_, timed, group.memory.get() + group.size, group.capacity - group.size);
    group.size += size;
    size_ += size;
    sizeOfAll += size;
    group.lastTime = pictureTime_;
    group.streamEnd = streamTime_;
    if (frame.isVideo()) ++group.pictures;
    if (frames_ == Frames::Pictures) endGroup();
    return Taken;
}

int TSFrameQueue::refuse(const AVDescription& frame, int result) {
    watch_.lose(frame);
    return result;
}

bool TSFrameQueue::needsGroup(const AVDescription& frame, std::size_t size) const {
    if (growing_ == nullptr || growing_->size + size > growing_->capacity) return true;
    if (!frame.isVideo()) return false;
    // Some encoders send nothing but key pictures.
    const std::int64_t length = frame.getTimeStamp() - growing_->block.time;
    const int encoder = usualEncoderType(frame.getEncoderType());
    const bool hasOthers = encoder == EncoderType::H264 || encoder == EncoderType::H265;
    const bool isFresh = frame.isKeyFrame() && (hasOthers || length >= Second);
    return isFresh || watch_.isBroken() || !growing_->block.isVideo || length > longestGroup_;
}

/// Long gaps take no time in the stream, and it never goes back.
void TSFrameQueue::moveOn(const AVDescription& picture) {
    const std::int64_t time = picture.getTimeStamp();
    const bool isGap = time / Second - groupBegin_ / Second > LongestStreamGap;
    if (!origin_) origin_ = time;
    if (streamTime_ > 0 && (isGap || watch_.isBroken())) origin_ = time - (streamTime_ / Second + 1) * Second;
    streamTime_ = time - *origin_;
    pictureTime_ = time;
}

void TSFrameQueue::beginGroup(const AVDescription& frame, std::size_t size) {
    auto group = std::move(spare_);
    if (group == nullptr || group->capacity < size) {
        group = std::make_unique<FrameGroup>();
        group->capacity = frames_ == Frames::Pictures ? size : std::max(size, GroupSize);
        group->memory = std::make_shared_for_overwrite<std::uint8_t[]>(group->capacity);
    }
    RecordBlock& block = group->block;
    block.time = groupBegin_ = pictureTime_;
    block.isVideo = frame.isVideo();
    block.isKey = frame.isKeyFrame();
    block.startsFile = block.isVideo && watch_.isBroken();
    block.timeZone = frame.getTimeZone();
    block.daylightSaving = frame.getDaylightSavingTime();
    block.stream = {frame.getImageWidth(), frame.getImageHeight(), usualEncoderType(frame.getEncoderType())};
    group->arrival = quenor::Clock::steady();
    group->streamTime = streamTime_;
    group->shift = shift_;
    if (recording_ != 0) mark(*group, recording_);
    if (block.isVideo) watch_.endBreak();  // not before: memory may have run out
    growing_ = std::move(group);
    hasNews_ = hasNews_ || recording_ != 0;
    if (block.isKey) forgetOld();
}

void TSFrameQueue::endGroup() {
    if (growing_ == nullptr) return;
    RecordBlock& block = growing_->block;
    block.packets = {growing_->memory.get(), growing_->size};
    block.seconds = static_cast<int>((growing_->lastTime - block.time + Second / 2) / Second);
    growing_->queuedAt = streamTime_;
    (growing_->recording != 0 ? waiting_ : held_).push_back(std::move(growing_));
}

void TSFrameQueue::mark(FrameGroup& group, int recording) const {
    group.recording = recording;
    group.block.isLocked |= isLocked_;
    for (const RecordReason& reason : reasons_) {
        auto& known = group.block.reasons;
        if (std::find(known.begin(), known.end(), reason) == known.end()) known.push_back(reason);
    }
}

/// Moves the times in the packets to where the file that is written has come.
bool TSFrameQueue::stamp(FrameGroup& group, std::int64_t shift) const {
    if (group.shift == shift || frames_ == Frames::Pictures) return true;
    group.shift = shift;
    const auto time = static_cast<std::uint64_t>(ticks(group.streamTime + shift));
    return MPEG_TS::MPEG_TS_Packager::adjustTimeStamp(group.memory.get(), static_cast<unsigned>(group.size), time) >= 0;
}

void TSFrameQueue::setSecondsBefore(int seconds) {
    const std::lock_guard guard(mutex_);
    before_ = seconds * Second;
}

void TSFrameQueue::setMaxGroupDuration(int seconds) {
    const std::lock_guard guard(mutex_);
    longestGroup_ = std::min(seconds * Second, LongestGroup);
}

void TSFrameQueue::setIgnoreTimeJump(bool on) {
    const std::lock_guard guard(mutex_);
    watch_.setIgnoreTimeJump(on);
}

void TSFrameQueue::record(const std::vector<RecordReason>& reasons, bool isLocked) {
    const std::lock_guard guard(mutex_);
    reasons_ = reasons;
    isLocked_ = isLocked;
    const int recording = recording_ != 0 ? recording_ : lastRecording_ + 1;
    while (!held_.empty()) {  // one by one: when memory runs out, the others are next, before what comes meanwhile
        auto& group = held_.front();
        mark(*group, recording);
        group->queuedAt = streamTime_;
        waiting_.push_back(std::move(group));
        held_.pop_front();
    }
    if (growing_ != nullptr) mark(*growing_, recording);
    recording_ = lastRecording_ = recording;
    hasNews_ = true;
}

void TSFrameQueue::stop() {
    const std::lock_guard guard(mutex_);
    endGroup();
    recording_ = 0;
    hasNews_ = true;
}

TSFrameQueue::Next TSFrameQueue::next(int storer) {
    Next next;
    std::int64_t shift = 0;
    {
        const std::lock_guard guard(mutex_);
        next.isOver = storer != storer_;
        if (next.isOver) return next;
        next.recording = recording_;
        if (waiting_.empty() && recording_ != 0 && growing_ != nullptr) {
            next.due = growing_->arrival + longestGroup_ + Second;
            if (quenor::Clock::steady() >= next.due) endGroup();
        }
        if (waiting_.empty()) return next;
        next.group = waiting_.front().get();
        next.recording = next.group->recording;
        next.hasEnded = next.recording != recording_;
        shift = shift_;
    }
    stamp(*next.group, shift);
    return next;
}

bool TSFrameQueue::isOver(int storer) const {
    const std::lock_guard guard(mutex_);
    return storer != storer_;
}

void TSFrameQueue::pop(int storer) {
    const std::lock_guard guard(mutex_);
    if (waiting_.empty() || storer != storer_) return;
    auto group = std::move(waiting_.front());
    waiting_.pop_front();
    fileTime_ = group->streamEnd + group->shift + Picture;
    recycle(std::move(group));
}

/// The other groups follow when their turn comes.
bool TSFrameQueue::continueAt(std::int64_t time, int storer) {
    const std::lock_guard guard(mutex_);
    if (waiting_.empty() || storer != storer_) return false;
    FrameGroup& group = *waiting_.front();
    // How long a file is, its index tells in rounded numbers, and its time must not go back.
    const bool isLast = std::abs(fileTime_ - time) < Rounded;
    const std::int64_t begin = time == 0 ? 0 : isLast ? fileTime_ : time + Rounded;
    shift_ = begin - group.streamTime;
    return stamp(group, shift_);
}

bool TSFrameQueue::handOver(int storer, const std::function<bool()>& isHanging, std::unique_ptr<FrameGroup>& left) {
    const std::lock_guard guard(mutex_);
    if (!isHanging()) return false;  // it goes on, and needs this lock before it touches another group
    if (!waiting_.empty()) {
        FrameGroup& held = *waiting_.front();
        auto copy = std::make_unique<FrameGroup>(held);
        copy->memory = std::make_shared_for_overwrite<std::uint8_t[]>(held.capacity);
        std::copy_n(held.memory.get(), held.size, copy->memory.get());
        copy->block.packets = {copy->memory.get(), copy->size};
        left = std::exchange(waiting_.front(), std::move(copy));
    }
    storer_ = storer;  // not before: without memory for the copy, the former one has to go on
    return true;
}

/// What is held for a recording to come may take what it needs, within reason; so may what the disk takes in time.
bool TSFrameQueue::isFull(std::size_t size) const {
    if (size_ == 0 || size_ + size <= memory_) return false;
    if (size_ + size > MostMemory * memory_) return true;
    const std::int64_t reserve = sizeOfAll < MostOfAll ? Reserve : ShortReserve;
    return recording_ != 0 && !waiting_.empty() && streamTime_ - waiting_.front()->queuedAt > before_ + reserve;
}

bool TSFrameQueue::makeRoom(const AVDescription& frame, std::size_t size) {
    while (isFull(size)) {
        const auto end = secondKey();
        // What the newest picture builds on has to stay.
        if (held_.empty() || (end == held_.end() && !frame.isKeyFrame())) return false;
        for (auto group = held_.begin(); group != end; ++group)
            watch_.countDropped((*group)->pictures, (*group)->block.isKey ? 1 : 0);
        drop(end);
    }
    return true;
}

/// Where the second oldest key picture is held.
TSFrameQueue::Groups::iterator TSFrameQueue::secondKey() {
    return held_.empty() ? held_.end() : std::find_if(std::next(held_.begin()), held_.end(), isKey);
}

/// Keeps the seconds before a recording, now that another key picture has come. They are those of our own clock: a
/// camera that comes back may have another time, and what it sent just before it went tells who cut it off.
void TSFrameQueue::forgetOld() {
    const std::int64_t now = growing_->arrival;
    while (!held_.empty()) {
        const auto end = secondKey();
        // The last picture that builds on the oldest key picture was shown until the next one, unless the camera went.
        const std::int64_t next = end == held_.end() ? now : (*end)->arrival;
        const std::int64_t last = std::min(next, (*std::prev(end))->arrival + LongestGroup);
        if (last + before_ > now) return;
        drop(end);
    }
}

void TSFrameQueue::drop(Groups::iterator end) {
    for (auto group = held_.begin(); group != end; ++group) recycle(std::move(*group));
    held_.erase(held_.begin(), end);
}

void TSFrameQueue::recycle(std::unique_ptr<FrameGroup> group) {
    size_ -= group->size;
    sizeOfAll -= group->size;
    group->size = 0;
    group->pictures = group->recording = 0;
    group->block = {};
    spare_ = std::move(group);
}

bool TSFrameQueue::takeNews() {
    const std::lock_guard guard(mutex_);
    return std::exchange(hasNews_, false);
}

std::vector<std::string> TSFrameQueue::takeNotes() {
    const std::lock_guard guard(mutex_);
    return watch_.takeNotes();
}

double TSFrameQueue::fill() const {
    const std::lock_guard guard(mutex_);
    const std::size_t size = std::accumulate(waiting_.begin(), waiting_.end(), std::size_t{0},
                                             [](std::size_t sum, const auto& group) { return sum + group->size; });
    return static_cast<double>(size) / static_cast<double>(memory_);
}

}  // namespace vexcore
