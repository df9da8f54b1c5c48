#pragma once

#include <functional>
#include <memory>
#include <string>

#include "pelorus/messages/HostNetwork.h"
#include "pelorus/messages/User.h"
#include "pelorus/searcher/engine/FoundDeviceInfo.h"

namespace pelorus {

/// Reads and changes the network settings of a found device, on a thread of its own, one job at a time.
class NetworkSettings {
public:
    enum class Step { idle, askingGroup, loggingIn, reading, writing };

    struct Outcome {
        int result = 0;
        /// The key of the text that tells the user what has failed and why; empty after a success.
        std::string hint;
        /// Another user name or password may help.
        bool wrongLogin = false;
        /// The device that was meant, with its new address after a change.
        FoundDeviceInfo device;
        /// The settings that were read.
        HostNetwork network;
        /// The change went over a session, so the list may show it at once. One through the group shows when the device
        /// is found again.
        bool overSession = false;
    };
    /// Called once at the end of a job, on its thread, unless it was cancelled. It must not start or cancel a job.
    using Done = std::function<void(const Outcome&)>;

    NetworkSettings();
    ~NetworkSettings();
    NetworkSettings(const NetworkSettings&) = delete;
    NetworkSettings& operator=(const NetworkSettings&) = delete;

    /// Logs in to the device and reads the settings of the address at which it was found. Cancels a job that is on.
    void read(const FoundDeviceInfo& device, const User& account, Done done);

    /// Asks the device through the multicast group; when that doesn't help, logs in and writes. Nothing is written to
    /// another device that has the same address. Cancels a job that is on.
    void change(const FoundDeviceInfo& device, const User& account, const HostNetwork& wanted, Done done);

    /// Ends a job at once; it reports nothing any more. What a device has been told by then stays.
    void cancel();

    /// What is going on; idle from the moment on at which the outcome is reported.
    Step getStep() const;

private:
    class Job;
    std::unique_ptr<Job> job_;
};

}  // namespace pelorus
