#include "vexcore/RemotePTZConfigure.h"
#include "vexcore/PTZKeeper.h"
#include "vexcore/PTZPreset.h"
#include "vexcore/PTZScan.h"
#include "vexcore/PTZTour.h"
#include "vexcore/PTZTourEx.h"
#include "vexcore/PTZTourNodeEx.h"
#include "vexcore/PTZTrack.h"
#include "vexcore/domain/UserDefineParamRecords.h"
#include "vexcore/messages/PTZKeeperSwitch.h"

namespace vexcore {
namespace {

using Params = std::vector<UserDefineParam>;

/// Stands for the parameters of a record's kind that a camera has: all, or those with one number.
template <class Record>
UserDefineParam filter(int camera, const char* idName = nullptr, int id = 0) {
    UserDefineParam wanted;
    wanted.setParamType(std::string(Record::form.name));
    const auto add = [&wanted](const char* name, int value) {
        UserDefineParamItem item;
        item.setParamItemType(std::string(name));
        item.setParamItemValue(std::to_string(value));
        wanted.addParamItem(item);
    };
    add("CameraId", camera);
    if (idName) add(idName, id);
    return wanted;
}

/// Puts parameters in the place of those that the filters stand for. A device can't replace them at once: when it
/// deleted the old ones and takes no new ones, it gets the old ones back.
int replace(RemoteUserDefineParamConfigure& store, const Params& filters, const Params& now) {
    Params old;
    int result = store.selectParam(filters, old);
    if (result != 0) return result;
    if (!old.empty()) result = store.deleteParam(filters);
    if (result == 0) result = store.insertParam(now);
    if (result == 0 || old.empty()) return result;
    Params left;  // without an answer, nobody knows what was done
    if (store.selectParam(filters, left) == 0 && left.empty()) store.insertParam(old);
    return result;
}

template <class Record>
int load(RemoteUserDefineParamConfigure& store, int camera, std::vector<Record>& records) {
    Params found;
    const int result = store.selectParam({filter<Record>(camera)}, found);
    if (result == 0) records = recordsIn<Record>(found);
    return result;
}

/// Fields that the device doesn't tell stay as they were. It may have none at all for the camera.
template <class Record>
int loadOne(RemoteUserDefineParamConfigure& store, int camera, Record& record, const Record& unset) {
    Params found;
    const int result = store.selectParam({filter<Record>(camera)}, found);
    if (result != 0) return result;
    for (const UserDefineParam& param : found) {
        if (readParam(param, Record::form, &record)) return 0;
    }
    record = unset;
    return 0;
}

Params tourFilters(int camera, int tourId) {
    return {filter<PTZTour>(camera, "TourId", tourId), filter<PTZTourNodeEx>(camera, "TourId", tourId)};
}

}  // namespace

int RemotePTZConfigure::setPTZPreset(const PTZPreset& preset) {
    return replace(*this, {filter<PTZPreset>(preset.getCameraId(), "PresetId", preset.getPresetId())},
                   {toUserDefineParam(preset)});
}
int RemotePTZConfigure::getPTZPreset(int camera, std::vector<PTZPreset>& presets) {
    return load(*this, camera, presets);
}
int RemotePTZConfigure::deletePTZPreset(int camera, int presetId) {
    return deleteParam({filter<PTZPreset>(camera, "PresetId", presetId)});
}

int RemotePTZConfigure::setPTZTrack(const PTZTrack& track) {
    return replace(*this, {filter<PTZTrack>(track.getCameraId(), "TrackId", track.getTrackId())},
                   {toUserDefineParam(track)});
}
int RemotePTZConfigure::getPTZTrack(int camera, std::vector<PTZTrack>& tracks) { return load(*this, camera, tracks); }
int RemotePTZConfigure::deletePTZTrack(int camera, int trackId) {
    return deleteParam({filter<PTZTrack>(camera, "TrackId", trackId)});
}

int RemotePTZConfigure::setPTZScan(const PTZScan& scan) {
    return replace(*this, {filter<PTZScan>(scan.getCameraId(), "ScanId", scan.getScanId())}, {toUserDefineParam(scan)});
}
int RemotePTZConfigure::getPTZScan(int camera, std::vector<PTZScan>& scans) { return load(*this, camera, scans); }
int RemotePTZConfigure::deletePTZScan(int camera, int scanId) {
    return deleteParam({filter<PTZScan>(camera, "ScanId", scanId)});
}

int RemotePTZConfigure::setPTZTour(int camera, const PTZTourEx& tour) {
    PTZTour head;
    head.setCameraId(camera);
    head.setTourId(tour.getTourID());
    head.setTourName(tour.getTourName());
    Params params{toUserDefineParam(head)};
    std::vector<PTZTourPoint> points;
    tour.getTourPointVec(points);
    for (const PTZTourPoint& point : points) {
        PTZTourNodeEx stop;
        stop.setCameraId(camera);
        stop.setTourId(tour.getTourID());
        stop.setPresetId(point.getPresetId());
        stop.setWaitTime(point.getWaitTime());
        stop.setSpeed(point.getSpeed());
        params.push_back(toUserDefineParam(stop));
    }
    return replace(*this, tourFilters(camera, tour.getTourID()), params);
}

int RemotePTZConfigure::getPTZTour(int camera, std::vector<PTZTourEx>& tours) {
    Params found;
    const int result = selectParam({filter<PTZTour>(camera), filter<PTZTourNodeEx>(camera)}, found);
    if (result != 0) return result;
    const std::vector<PTZTourNodeEx> stops = recordsIn<PTZTourNodeEx>(found);
    tours.clear();
    for (const PTZTour& head : recordsIn<PTZTour>(found)) {
        PTZTourEx& tour = tours.emplace_back();
        tour.setTourID(head.getTourId());
        tour.setTourName(head.getTourName());
        for (const PTZTourNodeEx& stop : stops) {
            if (stop.getTourId() != head.getTourId()) continue;
            PTZTourPoint point;
            point.setPresetId(stop.getPresetId());
            point.setWaitTime(stop.getWaitTime());
            point.setSpeed(stop.getSpeed());
            tour.addTourPoint(point);
        }
    }
    return 0;
}

int RemotePTZConfigure::deletePTZTour(int camera, int tourId) { return deleteParam(tourFilters(camera, tourId)); }

int RemotePTZConfigure::setPTZKeeper(const PTZKeeper& keeper) {
    return replace(*this, {filter<PTZKeeper>(keeper.getCameraId())}, {toUserDefineParam(keeper)});
}
int RemotePTZConfigure::getPTZKeeper(int camera, PTZKeeper& keeper) {
    PTZKeeper unset;
    unset.setCameraId(camera);
    return loadOne(*this, camera, keeper, unset);
}
int RemotePTZConfigure::deletePTZKeeper(int camera) { return deleteParam({filter<PTZKeeper>(camera)}); }

int RemotePTZConfigure::setPTZKeeperState(int camera, int state) {
    PTZKeeperSwitch value;
    value.setCameraId(camera);
    value.setKeeperSwitchValue(state);
    return replace(*this, {filter<PTZKeeperSwitch>(camera)}, {toUserDefineParam(value)});
}
int RemotePTZConfigure::getPTZKeeperState(int camera, int& state) {
    PTZKeeperSwitch value;
    value.setKeeperSwitchValue(state);
    const int result = loadOne(*this, camera, value, value);
    if (result == 0) state = value.getKeeperSwitchValue();
    return result;
}

}  // namespace vexcore
