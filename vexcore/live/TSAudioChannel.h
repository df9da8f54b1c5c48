#pragma once

#include "vexcore/AudioInfo.h"
#include "vexcore/live/DataChannel.h"

namespace vexcore {

/// Sound of the first generation, over the connection that asked for it. It is opened once; any thread may close it.
class TSAudioChannel {
public:
    /// By the command that asks; the next two numbers answer it and end the sound.
    enum class Way { fromDevice = 304, toDevice = 307 };

    TSAudioChannel(const DeviceInfoEx& device, int cameraId, Way way);

    int open();
    void close() { channel_.close(); }

    // Once it is open.

    DeviceConnection& media() { return *channel_.media(); }
    /// How the device codes its sound, or wants to have it.
    const AudioInfo& getAudioInfo() const { return audio_; }

private:
    int request();

    const DeviceInfoEx device_;
    const int cameraId_;
    const int command_;
    DataChannel channel_;
    AudioInfo audio_;
};

}  // namespace vexcore
