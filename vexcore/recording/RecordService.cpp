#include "vexcore/recording/RecordService.h"

#include "vexcore/recording/CameraRecorder.h"

namespace vexcore {

RecordService::RecordService(const RecordInfo& source, RecordDirectories& directories, RecordWriters& writers,
                             RecordNotices& notices, std::size_t memory)
    : notices_(notices),
      clock_(directories),
      recorder_(std::make_shared<CameraRecorder>(source, directories, notices, memory)) {
    overflow_.setRecordInfo(source);
    overflow_.setListener(this);
    writers.add(recorder_);
}

RecordService::~RecordService() { recorder_->close(); }

int RecordService::push(const AVData& frame) {
    AVData filed;
    filed = frame;
    filed.setTimeStamp(clock_.timeOf(frame));
    const int result = recorder_->queue.push(filed);
    overflow_.check(frame, result);
    if (recorder_->queue.takeNews()) recorder_->wake();
    return result;
}

void RecordService::setReasons(const std::vector<RecordReason>& reasons, bool isLocked) {
    const bool hadReason = hasReason_.exchange(!reasons.empty());
    if (reasons.empty()) {
        recorder_->queue.stop();
    } else {
        if (!hadReason) recorder_->begin();
        AlarmMarks marks;
        for (const RecordReason& reason : reasons) marks.add(reason.majorType, reason.minorType);
        recorder_->queue.record(marks, isLocked);
    }
    recorder_->wake();
}

void RecordService::setSecondsBefore(int seconds) { recorder_->queue.setSecondsBefore(seconds); }
void RecordService::setAddress(const std::string& ip) { recorder_->setAddress(ip); }
void RecordService::reopen() { recorder_->reopen(); }

int RecordService::getState() const { return hasReason_ ? recorder_->state() : CameraRecorder::Idle; }

RecordServiceStatus RecordService::getStatus() const { return recorder_->status(); }

int RecordService::onAlarm(const AlarmInfoEx& alarm) {
    notices_.postAlarm(alarm);
    return 0;
}

}  // namespace vexcore
