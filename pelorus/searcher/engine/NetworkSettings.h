#pragma once

#include <functional>
#include <memory>
#include <string>

#include "pelorus/messages/User.h"
#include "pelorus/searcher/engine/ChosenDevice.h"

namespace pelorus {

/// Reads and changes the network settings of a found device, on a thread of its own, one job at a time.
class NetworkSettings {
public:
    enum class Step { idle, askingGroup, loggingIn, reading, writing };

    /// Whom a job talks to.
    struct Access {
        ChosenDevice device;
        User account;
        /// Whether no other device was found at its address. Whoever answers there is then taken for it, when it
        /// doesn't say who it is.
        bool isAlone = false;
        /// Whether another one had it, too. When that has got its own, this computer goes on asking it for up to a
        /// minute.
        bool wasShared = false;
    };

    struct Outcome {
        int result = 0;
        /// The key of the text that tells the user what has failed and why; empty after a success.
        std::string hint;
        /// Another user name or password may help.
        bool wrongLogin = false;
        /// The device that was meant, with what is known of it after a success: the settings that it has told or taken.
        ChosenDevice device;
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

    /// Logs in to the device and reads its settings, but not those of another one that has the same address. Cancels a
    /// job that is on.
    void read(const Access& access, Done done);

    /// Asks the device through the multicast group; when that doesn't help, logs in and writes. Nothing is written to
    /// another device that has the same address. Cancels a job that is on.
    void change(const Access& access, const HostNetwork& wanted, Done done);

    /// Ends a job at once; it reports nothing any more. What a device has been told by then stays.
    void cancel();

    /// What is going on; idle from the moment on at which the outcome is reported.
    Step getStep() const;

private:
    class Job;
    std::unique_ptr<Job> job_;
};

}  // namespace pelorus
