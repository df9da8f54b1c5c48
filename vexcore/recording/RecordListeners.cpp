#include "vexcore/recording/RecordListeners.h"

#include "base/log/DebugPrinter.h"
#include "platform/Clock.h"
#include "platform/TimeUnits.h"

namespace vexcore {
namespace {

using quenor::Second;
constexpr std::size_t MostNotices = 10'000;  // a listener that never returns costs some megabytes, not all memory

AlarmInfoEx alarmNow(RecorderAlarm::MajorType type, int code) {
    AlarmInfoEx alarm;
    alarm.setMajorType(type);
    alarm.setMinorType(code);
    alarm.setAlarmTime(static_cast<std::uint32_t>(quenor::Clock::localWall() / Second));
    return alarm;
}

}  // namespace

RecordListeners::RecordListeners() : thread_("RecordAlarmInfoHandleThread", [this] { return work(); }) {}

void RecordListeners::addAlarmListener(IAlarmListenerEx* listener) {
    auto slot = std::make_shared<quenor::ListenerSlot<IAlarmListenerEx>>();
    slot->set(listener);
    const std::lock_guard guard(mutex_);
    alarmListeners_.push_back(std::move(slot));
}

void RecordListeners::clearAlarmListeners() {
    AlarmSlots old;
    {
        const std::lock_guard guard(mutex_);
        old.swap(alarmListeners_);
        std::erase_if(notices_, [](const Notice& notice) { return std::holds_alternative<AlarmInfoEx>(notice); });
    }
    for (const auto& slot : old) slot->set(nullptr);
}

void RecordListeners::setStateListener(IRecordStateListener* listener) {
    {
        const std::lock_guard guard(mutex_);
        hasStateListener_ = listener != nullptr;
    }
    stateListener_.set(listener);
}

void RecordListeners::postAlarm(const AlarmInfoEx& alarm) {
    {
        const std::lock_guard guard(mutex_);
        add(alarm);
    }
    thread_.wake();
}

void RecordListeners::postState(const RecordInfo& source, int state) {
    RecordState notice;
    notice.setDeviceId(source.getDeviceId());
    notice.setCameraId(source.getCameraId());
    notice.setState(state);
    {
        const std::lock_guard guard(mutex_);
        if (!hasStateListener_) return;
        const std::pair<std::string, int> camera(source.getDeviceId(), source.getCameraId());
        const auto known = states_.find(camera);
        if (known != states_.end() && known->second == state) return;
        add(notice);
        states_[camera] = state;  // not before: when memory runs out, it is told next time
    }
    thread_.wake();
}

void RecordListeners::onDiskAlarm(const DiskAlarm& disk) {
    AlarmInfoEx alarm = alarmNow(RecorderAlarm::OfDisk, disk.code);
    alarm.setDescription(disk.diskName.c_str());
    const std::string attribute = disk.attribute == AnyAttribute ? "" : ":" + std::to_string(disk.attribute);
    alarm.setSourceId((std::to_string(disk.group) + attribute).c_str());
    alarm.setSourceName(disk.sourceName.c_str());
    postAlarm(alarm);
}

void RecordListeners::onClockJump() { postAlarm(alarmNow(RecorderAlarm::OfDisk, RecorderAlarm::ClockJumped)); }

void RecordListeners::onLostPlace() { postAlarm(alarmNow(RecorderAlarm::OfDisk, RecorderAlarm::PlacesNotKept)); }

void RecordListeners::onSpeed(std::int64_t bytes) {
    AlarmInfoEx alarm = alarmNow(RecorderAlarm::OfCamera, RecorderAlarm::TooFast);
    alarm.setDescription(std::to_string(bytes).c_str());
    postAlarm(alarm);
}

void RecordListeners::add(Notice notice) {
    if (notices_.size() == MostNotices) {
        quenor::DebugPrinter::print(1, "A listener of the recorder holds up the others\n");
        notices_.pop_front();
    }
    notices_.push_back(std::move(notice));
}

bool RecordListeners::tellNext() {
    Notice notice;
    AlarmSlots slots;
    {
        const std::lock_guard guard(mutex_);
        if (notices_.empty()) return false;
        slots = alarmListeners_;  // first, for want of memory it may fail
        notice = std::move(notices_.front());
        notices_.pop_front();
    }
    if (const auto* alarm = std::get_if<AlarmInfoEx>(&notice)) {
        for (const auto& slot : slots) slot->call([&](IAlarmListenerEx& listener) { listener.onAlarm(*alarm); });
    } else {
        const RecordState& state = std::get<RecordState>(notice);
        stateListener_.call([&](IRecordStateListener& listener) {
            listener.onRecordState(state.getDeviceId(), state.getCameraId(), state.getState());
        });
    }
    return true;
}

std::int64_t RecordListeners::work() {
    while (!thread_.isStopping() && tellNext()) {
    }
    return quenor::SleeperThread::Long;
}

}  // namespace vexcore
