#pragma once

#include <deque>
#include <map>
#include <memory>
#include <mutex>
#include <string>
#include <utility>
#include <variant>
#include <vector>

#include "base/thread/ListenerSlot.h"
#include "base/thread/SleeperThread.h"
#include "vexcore/IAlarmListenerEx.h"
#include "vexcore/IRecordStateListener.h"
#include "vexcore/RecordState.h"
#include "vexcore/recording/RecordService.h"
#include "vexcore/storage/RecordDirectory.h"

namespace vexcore {

/// Tells an application's listeners what becomes of its recordings, one thing after the other and on a thread of its
/// own. So nobody who records waits for a listener, and a listener may call anything. They are borrowed; once one is
/// removed, none of its calls is running any more, except one that removes it.
class RecordListeners : public RecordNotices, public StorageListener {
public:
    RecordListeners();
    bool start() { return thread_.start(); }
    /// What hasn't been told yet stays untold.
    void stop() { thread_.stop(); }

    void addAlarmListener(IAlarmListenerEx* listener);
    /// Forgets the alarms that haven't been told yet, too.
    void clearAlarmListeners();
    /// Null is none.
    void setStateListener(IRecordStateListener* listener);

    void postAlarm(const AlarmInfoEx& alarm) override;
    /// Only a state that differs from the last one of its camera is told.
    void postState(const RecordInfo& source, int state) override;
    void onDiskAlarm(const DiskAlarm& alarm) override;
    void onClockJump() override;
    void onLostPlace() override;
    /// The cameras send so many bytes a second, more than allowed.
    void onSpeed(std::int64_t bytes);

private:
    using AlarmSlots = std::vector<std::shared_ptr<quenor::ListenerSlot<IAlarmListenerEx>>>;
    using Notice = std::variant<AlarmInfoEx, RecordState>;
    void add(Notice notice);
    bool tellNext();
    std::int64_t work();

    std::mutex mutex_;
    std::deque<Notice> notices_;
    AlarmSlots alarmListeners_;
    bool hasStateListener_ = false;
    std::map<std::pair<std::string, int>, int> states_;  // the last ones, by device and camera
    quenor::ListenerSlot<IRecordStateListener> stateListener_;

    quenor::SleeperThread thread_;  // last, so that it ends before what it uses
};

}  // namespace vexcore
