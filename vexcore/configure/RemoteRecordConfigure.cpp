#include <string>
#include <string_view>

#include "vexcore/DeviceInfoEx.h"
#include "vexcore/ManualRecordParameter.h"
#include "vexcore/ManualRecordStatus.h"
#include "vexcore/RecordDirInfo.h"
#include "vexcore/RecordInfo.h"
#include "vexcore/RecordPolicy.h"
#include "vexcore/RecordQualityParam.h"
#include "vexcore/RecordState.h"
#include "vexcore/RemoteRecordConfigure.h"
#include "vexcore/Results.h"
#include "vexcore/configure/CopyText.h"
#include "vexcore/messages/RecordFileHead.h"
#include "vexcore/messages/RecordServiceState.h"
#include "vexcore/session/DeviceCall.h"

namespace vexcore {
namespace {

constexpr std::size_t longestHead = 128;

/// The id of a device behind this one. Cut, it would be another's.
int checkId(const char* id) {
    constexpr std::size_t longestId = 32;
    if (!id) return Result::NullPointer;
    return std::string_view(id).size() > longestId ? Result::WrongLength : 0;
}

}  // namespace

// clang-format off

int RemoteRecordConfigure::setRecordPolicy(int camera, const RecordPolicy& in) { return device().setOne(53, {.cameraId = camera}, in); }
int RemoteRecordConfigure::getRecordPolicy(int camera, RecordPolicy& out) { return device().getOne(53, {.cameraId = camera}, out); }
int RemoteRecordConfigure::setAllRecordPolicy(const std::vector<RecordPolicy>& in, std::uint8_t kind) { return device(kind).set(53, {.cameraId = -1}, in); }
int RemoteRecordConfigure::getAllRecordPolicy(std::vector<RecordPolicy>& out, std::uint8_t kind) { return device(kind).get(53, {.cameraId = -1}, out); }
int RemoteRecordConfigure::setRecordDirInfo(const std::vector<RecordDirInfo>& in, std::uint8_t kind) { return device(kind).set(57, {}, in); }
int RemoteRecordConfigure::getRecordDirInfo(std::vector<RecordDirInfo>& out, std::uint8_t kind) { return device(kind).get(57, {}, out); }
int RemoteRecordConfigure::setSnapshotDirInfo(const std::vector<RecordDirInfo>& in, std::uint8_t kind) { return device(kind).set(79, {}, in); }
int RemoteRecordConfigure::getSnapshotDirInfo(std::vector<RecordDirInfo>& out, std::uint8_t kind) { return device(kind).get(79, {}, out); }
int RemoteRecordConfigure::getRecordQualityParam(int camera, RecordQualityParam& out) { return device().getOne(26, {.cameraId = camera}, out); }
int RemoteRecordConfigure::startManualRecord(const ManualRecordParameter& in) { return device().send(720, in); }
int RemoteRecordConfigure::getManualRecordStatus(std::vector<ManualRecordStatus>& out) { return device().ask(722, 723, out); }
int RemoteRecordConfigure::startRecordService() { return device().send(739); }
int RemoteRecordConfigure::stopRecordService() { return device().send(740); }

// clang-format on

int RemoteRecordConfigure::setRecordPolicy(const char* deviceId, int camera, const RecordPolicy& policy) {
    if (const int result = checkId(deviceId)) return result;
    return device(recorderKind).setOne(53, {.cameraId = camera, .requestDeviceId = deviceId}, policy);
}
int RemoteRecordConfigure::getRecordPolicy(const char* deviceId, int camera, RecordPolicy& policy) {
    if (const int result = checkId(deviceId)) return result;
    return device(recorderKind).getOne(53, {.cameraId = camera, .requestDeviceId = deviceId}, policy);
}

int RemoteRecordConfigure::setRecordFileHead(const char* text) {
    RecordFileHead head;
    if (!text) return Result::NullPointer;
    return head.setText(text) ? device().set(49, {}, head) : Result::WrongLength;
}
int RemoteRecordConfigure::getRecordFileHead(char* text) {
    if (!text) return Result::NullPointer;
    RecordFileHead head;
    int length = 0;
    const int result = device().get(49, {}, head);
    return result == 0 ? copyText(head.getText(), text, longestHead + 1, length) : result;
}

int RemoteRecordConfigure::stopManualRecord(int camera) {
    RecordInfo record;
    record.setCameraId(camera);
    return device().send(721, std::vector{record});
}
int RemoteRecordConfigure::getRecordStateList(std::vector<RecordState>& states) {
    const std::string id = getDeviceInfo().getDeviceID();
    return device().ask(738, std::vector<RecordState>(), 738, states, id + '\0');
}
int RemoteRecordConfigure::getRecordServiceState(int& state) {
    RecordServiceState answer;
    const int result = device().ask(741, RecordServiceState(), 741, answer);
    if (result == 0) state = answer.getState();
    return result;
}

}  // namespace vexcore
