#include "vexcore/recording/RecordService.h"

#include <algorithm>

#include "base/thread/WithinMemory.h"
#include "vexcore/recording/StoringJob.h"

namespace vexcore {
namespace {

using Reasons = std::vector<RecordReason>;

/// A line for each reason that is in one list only.
void note(StoringJob& job, const char* change, const Reasons& reasons, const Reasons& others, std::size_t left) {
    for (const RecordReason& reason : reasons) {
        if (std::find(others.begin(), others.end(), reason) != others.end()) continue;
        job.note(std::string(change) + " MajorBurst(" + std::to_string(reason.majorType) + "),MinorBurst(" +
                 std::to_string(reason.minorType) + ") size[" + std::to_string(left) + "]");
    }
}

}  // namespace

RecordService::RecordService(const RecordInfo& source, RecordDirectories& directories, RecordThreads& threads,
                             RecordNotices& notices, std::size_t memory, TSFrameQueue::Frames frames)
    : clock_(directories),
      threads_(threads),
      job_(std::make_shared<StoringJob>(source, directories, notices, memory, frames)) {
    threads.add(job_);
}

RecordService::~RecordService() { job_->close(); }

std::shared_ptr<StoringJob> RecordService::job() const {
    const std::lock_guard guard(mutex_);
    return job_;
}

template <class Frame>
int RecordService::file(const Frame& frame) {
    Frame filed;
    filed = frame;
    filed.setTimeStamp(clock_.timeOf(frame));
    // A file may begin with any picture, and its index takes the mark from that one.
    if (frame.isKeyFrame()) {
        daylightSaving_ = FilingClock::isSummerTime(filed.getTimeStamp()) ? 1 : frame.getDaylightSavingTime();
    }
    filed.setDaylightSavingTime(daylightSaving_);
    std::shared_ptr<StoringJob> job = this->job();
    quenor::withinMemory("another disk", [&] {  // the next picture tries again
        const auto next = job->goOnElsewhere(threads_);
        if (next == nullptr) return;
        const std::lock_guard guard(mutex_);
        job_ = job = next;
    });
    const int result = job->queue().push(filed);
    if (overflow_.check(frame, result)) job->tellLoss();
    const bool isUnfit = result == TSFrameQueue::Unfit;
    if (isUnfit || (frame.isVideo() && result == TSFrameQueue::Taken))
        job->setUnfit(isUnfit && hasReason_, frame.getEncoderType());
    if (job->queue().takeNews()) job->wake();
    return isUnfit ? TSFrameQueue::Useless : result;
}

template <class Frame>
int RecordService::take(const Frame& frame) {
    int result = TSFrameQueue::NoRoom;
    if (quenor::withinMemory("a picture", [&] { result = file(frame); }) != 0) job()->queue().lose(frame);
    return result;
}
template int RecordService::take(const AVData&);
template int RecordService::take(const AVDataEX&);

void RecordService::setReasons(const std::vector<RecordReason>& reasons, bool isLocked) {
    const auto job = this->job();
    note(*job, "erase", reasons_, reasons, reasons.size());
    note(*job, "set", reasons, reasons_, reasons.size());
    reasons_ = reasons;
    if (reasons.empty()) {
        if (hasReason_) job->end();
        hasReason_ = false;  // not before: whoever finds no memory tries again
    } else {
        if (!hasReason_.exchange(true)) job->begin();
        job->queue().record(reasons, isLocked);
    }
    job->wake();
}

void RecordService::setSecondsBefore(int seconds) { job()->queue().setSecondsBefore(seconds); }
void RecordService::setAddress(const std::string& ip) { job()->setAddress(ip); }
void RecordService::tellOtherDevice(const std::string& id) const { job()->tellOtherDevice(id); }
void RecordService::setLost(bool isLost) { job()->setLost(isLost); }
void RecordService::reopen() { job()->reopen(); }
void RecordService::recordToBackup(bool on) { job()->recordToBackup(on); }

int RecordService::getState() const { return hasReason_ ? job()->state() : CameraRecording::NotWanted; }

RecordServiceStatus RecordService::getStatus() const { return job()->status(); }

}  // namespace vexcore
