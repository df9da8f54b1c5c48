#pragma once

#include "vexcore/RemoteObject.h"

namespace vexcore {

class AVData;
class RemoteSnapshotParam;

/// Has a camera take a picture. The picture's bytes are valid until the next call; its encoder type tells how they are
/// coded, and with MJPEG they are a JPEG file. One thread asks at a time.
class VEXCORE_API RemoteSnapshot : public RemoteObject {
public:
    RemoteSnapshot();
    explicit RemoteSnapshot(const DeviceInfo& device);
    explicit RemoteSnapshot(const DeviceInfoEx& device);
    ~RemoteSnapshot();
    RemoteSnapshot(const RemoteSnapshot&) = delete;
    RemoteSnapshot(RemoteSnapshot&& other) noexcept;
    RemoteSnapshot& operator=(const RemoteSnapshot&) = delete;

    void setDeviceInfo(const DeviceInfo& device) { setDeivceInfo(device); }
    void setDeviceInfo(const DeviceInfoEx& device) { setDeivceInfo(device); }

    /// -4 (NullPointer) when it isn't open. A device that answers with an empty picture is asked again until the time
    /// is over.
    int getSnapshotPicture(const RemoteSnapshotParam& wanted, AVData& picture);
    /// For devices that say first whether they can: their refusal is the result.
    int getSnapshotPictureV2(const RemoteSnapshotParam& wanted, AVData& picture);

private:
    struct Pictures;
    std::unique_ptr<Pictures> pictures_;
};

}  // namespace vexcore
