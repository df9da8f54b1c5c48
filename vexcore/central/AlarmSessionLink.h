#pragma once

#include <cstdint>
#include <deque>
#include <string>
#include <vector>

#include "vexcore/AlarmInfo.h"
#include "vexcore/AlarmInfoEx.h"
#include "vexcore/session/DeviceConnection.h"

namespace vexcore {

/// What a device and this side tell one another over a connection that carries alarms. One thread uses it.
class AlarmSessionLink {
public:
    static constexpr int oneAlarm = 551, alarmList = 554;  ///< kinds of what arrives

    explicit AlarmSessionLink(DeviceConnection& connection, std::string deviceId = {});

    /// The next alarm, or list of alarms, as `kind` then says; the list is replaced. Result::NothingReceived when none
    /// was whole in time, and what isCommandError() tells of a single command that is of no use. Anything else ends the
    /// connection.
    int receive(AlarmInfo& alarm, std::vector<AlarmInfoEx>& list, int& kind, int timeoutMs = 2000);
    // Its two halves: waiting for the device, and understanding it, which takes its time for a long list.
    int hear(std::string& command, int timeoutMs);
    static int read(const std::string& command, AlarmInfo& alarm, std::vector<AlarmInfoEx>& list, int& kind);
    /// Whether a command has begun that is too long for a thread that serves many.
    bool hasLongPart() const { return connection_.hasLongPart(); }
    static bool isCommandError(int result) { return result <= -401 && result >= -406; }

    /// Tells the device that the alarm received last has come. It never waits: what finds no room goes with sendRest(),
    /// and nothing more should be received before.
    int sendSessionNotice(int sequenceId);
    int sendRest();
    bool hasRest() const { return !unsent_.empty(); }

    /// The handshake that some devices want. Alarms that come before its answer are received afterwards.
    int openAlarmChannel(std::uint32_t first, std::uint32_t second, int timeoutMs = 2000);

private:
    DeviceConnection& connection_;
    const std::string deviceId_;
    std::deque<std::string> early_;  // commands that came before an answer
    std::string unsent_;
};

}  // namespace vexcore
