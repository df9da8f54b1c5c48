#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "vexcore/archive/RecordNames.h"

namespace vexcore {

// What somebody means who asks for recordings. Only what isn't told is any: 0 is a time and a camera like others, and a
// camera may have no address.

/// Seconds on the recorder's clock. Without an end it goes on.
struct TimeSpan {
    std::int64_t begin = 0;
    std::optional<std::int64_t> end = {};

    bool isEmpty() const { return end && *end < begin; }
    /// Whether something that lasted from one time to another was going on then. A begin that is the end, too, is a
    /// second.
    bool touches(std::int64_t from, std::int64_t until) const {
        return !isEmpty() && (until > begin || from >= begin) && (!end || from < *end || from == begin);
    }
    /// Whether all of it lies within.
    bool holds(std::int64_t from, std::int64_t until) const { return from >= begin && (!end || until <= *end); }
    bool isCutAt(std::int64_t until) const { return end && until > *end; }

    /// The names of the days whose recordings may touch it. One may have begun the day before. An empty last one is
    /// none.
    std::string firstDay() const;
    std::string lastDay() const { return end ? dayName(*end) : ""; }
};

/// As people write it or as folders are called.
bool isNumericAddress(std::string address);

struct CameraChoice {
    CameraChoice() = default;
    /// This camera at this address.
    CameraChoice(const RecordSource& source)
        : deviceId(source.deviceId), deviceIp(source.deviceIp), camera(source.camera) {}
    /// A camera at all the addresses that it had.
    static CameraChoice wherever(const RecordSource& source) {
        CameraChoice choice(source);
        choice.deviceIp = std::nullopt;
        return choice;
    }

    bool contains(const RecordSource& source) const;
    /// Whether it can't be more than one.
    bool isOneCamera() const { return deviceId && !deviceId->empty() && camera; }

    std::optional<std::string> deviceId;
    std::optional<std::string> deviceIp;
    std::optional<int> camera;
    bool isHost = false;  // the address is a host's name: the device is meant at all numeric ones, too
};

}  // namespace vexcore
