#pragma once

#include <atomic>
#include <functional>
#include <memory>
#include <mutex>
#include <span>
#include <string>
#include <vector>

#include "vexcore/domain/RecordRef.h"
#include "vexcore/protocol/CommandHead.h"
#include "vexcore/protocol/Exchange.h"
#include "vexcore/protocol/Timeouts.h"
#include "vexcore/session/ConnectionsInUse.h"
#include "vexcore/session/DeviceConnection.h"

namespace vexcore {

class AVDescription;

/// A login, and a connection of its own over which a device sends or takes media. It is opened once. Any thread may
/// close it: whoever waits for the device then gets Result::NotOpen at once.
class DataChannel {
public:
    /// Sound leaves TLS once the connection has its number; everything else stays in it. With none there is only the
    /// login, for media that travel in datagrams.
    enum class Kind { none, alarms, commands, sound, serialPort, turningUnit, video };
    using Wish = SecuritySession::Wish;

    explicit DataChannel(const DeviceInfoEx& device, int timeoutMs = Timeouts::answer);
    ~DataChannel() { close(); }

    /// Logs in, asks where the device serves data, connects there and has the connection numbered. `begin` then
    /// requests what it shall carry. When anything fails, all is undone.
    int open(Kind kind, Wish wish, const std::function<int()>& begin);
    int open(Kind kind, const std::function<int()>& begin) { return open(kind, Wish::ofApplication, begin); }
    void close() {
        DataChannel* self = this;
        close({&self, 1});
    }
    /// Closes several, whose goodbyes together take no longer than one.
    static void close(std::span<DataChannel*> channels);

    /// Whether the device has forgotten the login with which the channel was opened, as after a restart. Who asks it
    /// doesn't wait; a later call knows.
    bool isForgotten(bool asks);

    /// Says of a frame that it comes from this device.
    void nameSource(AVDescription& frame, int cameraId) const;
    /// By which address of this computer the device is reached; empty before anything was said to it.
    std::string getLocalIp() const;

    /// By which a device is asked for media, answers, and hears that they aren't wanted any more.
    struct Commands {
        int request = 0, answer = 0, close = 0;
    };
    /// Asks for what the channel shall carry. `close` is what the device hears when the channel closes.
    template <class Wanted, class Answer, class Close>
    int request(const Commands& commands, Wanted wanted, Answer& answer, const Close& close) {
        wanted.setDataChannelId(id_);
        return talkOfMedia([&](Exchange& device) { return requestOver(device, commands, wanted, answer, close); });
    }
    /// Asks for media over a connection that the caller chooses, for media that don't need the channel's number.
    template <class Wanted, class Answer, class Close>
    int requestOver(Exchange& device, const Commands& commands, const Wanted& wanted, Answer& answer, Close close) {
        if (const int result = device.ask(commands.request, wanted, commands.answer, answer)) return result;
        close.setConsumerId(answer.getConsumerId());
        setLastCommand(write(commands.close, close), LastCommand::apart);
        return 0;
    }
    /// What the device hears when the channel closes: over the connection itself, or over another one.
    enum class LastCommand { here, apart };
    void setLastCommand(const std::string& command, LastCommand way);

    // Commands about the stream go over a connection of their own each time, since this one carries media.

    template <class Question, class Answer>
    int ask(int command, const Question& question, int answerCommand, Answer& answer) {
        return talk([&](Exchange& device) { return device.ask(command, question, answerCommand, answer); });
    }
    template <class Content>
    int send(int command, const Content& content) {
        return talk([&](Exchange& device) { return device.send(command, content); });
    }
    /// One that nothing answers.
    int tell(const std::string& command);
    int talk(const std::function<int(Exchange&)>& task);
    /// Talks over a connection to where the device serves data.
    int talkAtDataPort(const std::function<int(DeviceConnection&, Exchange&)>& task);
    template <class Content>
    std::string write(int command, const Content& content) const {
        return writeRecord(command, refer(content));
    }
    std::string writeBytes(int command, std::string_view body) const {
        return buildCommand(command, body, device_.getDeviceID());
    }
    /// Some devices begin to send only when they hear that their answer has come.
    std::string writeAcknowledgement(int answerCommand) const;

    /// Commands over the connection itself, before it carries media or in between.
    Exchange here() const { return exchangeOver(*media_); }
    /// The connection itself; null before open.
    DeviceConnection* media() const { return media_.get(); }

private:
    int connect(Kind kind);
    int talkOfMedia(const std::function<int(Exchange&)>& task);
    std::string writeRecord(int command, ConstRecordRef content) const;
    int findDataPort(DeviceInfoEx& device);
    int talkTo(const DeviceInfoEx& device, const std::function<int(DeviceConnection&)>& task);
    Exchange exchangeOver(DeviceConnection& connection) const;
    static void giveBack(std::span<DataChannel*> channels);

    const DeviceInfoEx device_;
    const int timeoutMs_;
    std::shared_ptr<SecuritySession> session_;
    SecuritySession::Login login_;  // when the channel was opened
    std::unique_ptr<DeviceConnection> media_;
    int id_ = -1;           // by which the device knows the connection
    bool isBrief_ = false;  // one of many alarm connections, which a single device mustn't hold up

    ConnectionsInUse connections_;
    std::atomic<bool> isClosed_{false};
    mutable std::mutex mutex_;  // for a moment
    std::string localIp_;
    bool isOpen_ = false;
    std::string lastCommand_;  // these two are of whoever opens, then of the one that closes
    LastCommand lastWay_ = LastCommand::here;
};

}  // namespace vexcore
