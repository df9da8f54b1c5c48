#include <algorithm>
#include <string>

#include "base/text/Numbers.h"
#include "dictionary/engine/RecordMemory.h"
#include "dictionary/engine/XmlForm.h"
#include "vexcore/AlarmSnapshotPolicy.h"
#include "vexcore/ManualSnapshotParameter.h"
#include "vexcore/ScheduleSnapshotPolicy.h"
#include "vexcore/SnapshotStatus.h"
#include "vexcore/domain/PolicyParts.h"
#include "vexcore/domain/SnapshotName.h"
#include "vexcore/messages/SnapshotFileList.h"

namespace vexcore {
namespace {

bool areOfOneCamera(const SnapshotFile& one, const SnapshotFile& other) {
    return one.getCameraId() == other.getCameraId() && std::string_view(one.getDeviceId()) == other.getDeviceId();
}

std::string nameOf(const SnapshotFile& file) {
    return SnapshotName{file.getDeviceId(), file.getDeviceIP(), file.getCameraId(), file.getSnapshotFileTime(),
                        file.getSnapshotPolicyType()}
        .toString();
}

}  // namespace

SnapshotParameter::SnapshotParameter(int duration, const vexcore::VideoResolution& resolution, unsigned int quality,
                                     int interval, int shootTimes)
    : Quality_(quality),
      Duration_(duration),
      ShootTimes_(shootTimes),
      Interval_(interval),
      VideoResolution_(resolution) {}

ManualSnapshotParameter::ManualSnapshotParameter(int cameraId, const vexcore::SnapshotParameter& parameter)
    : CameraId_(cameraId), SnapshotParameter_(parameter) {}

SnapshotStatus::SnapshotStatus(int cameraId, int status) : CameraId_(cameraId), Status_(status) {}

void SnapshotFileList::toXml(quenor::XmlWriter& out) const {
    std::vector<bool> isWritten(Files_.size());
    for (std::size_t i = 0; i < Files_.size(); ++i) {
        if (isWritten[i]) continue;
        const SnapshotFile& first = Files_[i];
        out.open("DeviceInfo");
        out.attribute("deviceId", first.getDeviceId());
        out.attribute("deviceIp", first.getDeviceIP());
        out.attribute("CameraId", std::to_string(first.getCameraId()));
        for (std::size_t j = i; j < Files_.size(); ++j) {
            if (!areOfOneCamera(Files_[j], first)) continue;
            out.open(SnapshotFile::form.name);
            quenor::writeXml(&Files_[j], SnapshotFile::form, out);
            out.close();
            isWritten[j] = true;
        }
        out.close();
    }
}

bool SnapshotFileList::fromXml(quenor::XmlElement element) {
    constexpr std::size_t growing = 2;  // a list that grows has room for more
    Files_.clear();
    for (quenor::XmlElement device = element.child("DeviceInfo"); device; device = device.next()) {
        if (device.name() != "DeviceInfo") continue;
        const auto text = [&](const char* name) {
            const quenor::XmlAttribute attribute = device.attribute(name);
            return attribute ? attribute.value() : std::string();
        };
        SnapshotFile ofDevice;
        ofDevice.setDeviceId(text("deviceId").c_str());
        ofDevice.setDeviceIP(text("deviceIp").c_str());
        ofDevice.setCameraId(quenor::leadingInt(text("CameraId")));
        for (quenor::XmlElement item = device.firstChild(); item; item = item.next()) {
            if (item.name() != SnapshotFile::form.name) continue;
            if (!quenor::RecordMemory::take(growing, sizeof(SnapshotFile))) return false;
            SnapshotFile file = ofDevice;
            if (!quenor::readXml(item, SnapshotFile::form, &file)) return false;
            file.setSnapshotFileName(nameOf(file).c_str());
            Files_.push_back(file);
        }
    }
    return true;
}

bool AlarmSnapshotPolicy::setAlarmSnapshotTime(int before, int after) {
    return setAlarmPreSnapshotTime(before) && setAlarmDelaySnapshotTime(after);
}

void AlarmSnapshotPolicy::addAlarmEvent(const AlarmEvent& event) { addOnce(AlarmEventList_, event); }

bool AlarmSnapshotPolicy::operator==(const AlarmSnapshotPolicy& other) const {
    return SnapshotParameter_ == other.SnapshotParameter_ && AlarmPreSnapshotTime_ == other.AlarmPreSnapshotTime_ &&
           AlarmDelaySnapshotTime_ == other.AlarmDelaySnapshotTime_ &&
           AlarmSnapshotFileLockedState_ == other.AlarmSnapshotFileLockedState_ &&
           AlarmSnapshotOpenState_ == other.AlarmSnapshotOpenState_ &&
           std::ranges::is_permutation(AlarmEventList_, other.AlarmEventList_);
}

bool ScheduleSnapshotPolicy::operator==(const ScheduleSnapshotPolicy& other) const {
    return ScheduleSnapshotOpenState_ == other.ScheduleSnapshotOpenState_ && ScheduleType_ == other.ScheduleType_ &&
           SnapshotParameter_ == other.SnapshotParameter_ &&
           haveSameDays(ScheduleTimeParam_, other.ScheduleTimeParam_) &&
           std::ranges::is_permutation(*ScheduleTimeParam_.getScheduleTimeSegmentList(),
                                       *other.ScheduleTimeParam_.getScheduleTimeSegmentList());
}

}  // namespace vexcore
