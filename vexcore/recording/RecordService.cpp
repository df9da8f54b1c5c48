#include "vexcore/recording/RecordService.h"

#include "vexcore/recording/CameraRecorder.h"

namespace vexcore {

RecordService::RecordService(const RecordInfo& source, RecordDirectories& directories, RecordWriters& writers,
                             RecordNotices& notices, std::size_t memory)
    : notices_(notices),
      clock_(directories),
      writers_(writers),
      recorder_(std::make_shared<CameraRecorder>(source, directories, notices, memory)) {
    overflow_.setRecordInfo(source);
    overflow_.setListener(this);
    writers.add(recorder_);
}

RecordService::~RecordService() { recorder_->close(); }

std::shared_ptr<CameraRecorder> RecordService::recorder() const {
    const std::lock_guard guard(mutex_);
    return recorder_;
}

int RecordService::push(const AVData& frame) {
    AVData filed;
    filed = frame;
    filed.setTimeStamp(clock_.timeOf(frame));
    std::shared_ptr<CameraRecorder> recorder = this->recorder();
    if (const auto next = recorder->goOnElsewhere()) {
        writers_.add(next);
        const std::lock_guard guard(mutex_);
        recorder_ = recorder = next;
    }
    const int result = recorder->queue().push(filed);
    overflow_.check(frame, result);
    if (recorder->queue().takeNews()) recorder->wake();
    return result;
}

void RecordService::setReasons(const std::vector<RecordReason>& reasons, bool isLocked) {
    const bool hadReason = hasReason_.exchange(!reasons.empty());
    const auto recorder = this->recorder();
    if (reasons.empty()) {
        recorder->queue().stop();
    } else {
        if (!hadReason) recorder->begin();
        AlarmMarks marks;
        for (const RecordReason& reason : reasons) marks.add(reason.majorType, reason.minorType);
        recorder->queue().record(marks, isLocked);
    }
    recorder->wake();
}

void RecordService::setSecondsBefore(int seconds) { recorder()->queue().setSecondsBefore(seconds); }
void RecordService::setAddress(const std::string& ip) { recorder()->setAddress(ip); }
void RecordService::reopen() { recorder()->reopen(); }

int RecordService::getState() const { return hasReason_ ? recorder()->state() : CameraRecorder::Idle; }

RecordServiceStatus RecordService::getStatus() const { return recorder()->status(); }

int RecordService::onAlarm(const AlarmInfoEx& alarm) {
    notices_.postAlarm(alarm);
    return 0;
}

}  // namespace vexcore
