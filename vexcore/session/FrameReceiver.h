#pragma once

#include <functional>
#include <string_view>

#include "vexcore/media/MediaPacketReader.h"

namespace vexcore {

class AVDescription;
class DeviceConnection;
class DeviceInfoEx;

/// Receives until `next` takes something out of the reader or fails: its result, or Result::NothingReceived when
/// nothing was whole in time. What has come is kept.
int receiveNext(DeviceConnection& connection, MediaPacketReader& packets, const std::function<int()>& next,
                int timeoutMs);

/// The next frame of a connection that carries media; its bytes are the reader's.
int receiveFrame(DeviceConnection& connection, MediaPacketReader& packets, AVData& frame, int timeoutMs);

/// Says of a frame where it comes from. Its own head knows no more than the beginning of an id.
void nameSource(AVDescription& frame, const DeviceInfoEx& device, int cameraId);

/// The code of a refusal that came in place of media; 0 for anything else.
int refusalIn(std::string_view bytes);

}  // namespace vexcore
