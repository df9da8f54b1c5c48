#pragma once

#include <atomic>
#include <cstdint>
#include <functional>
#include <memory>
#include <mutex>
#include <span>
#include <string>
#include <string_view>

#include "vexcore/protocol/CommandChannel.h"
#include "vexcore/protocol/Timeouts.h"
#include "vexcore/session/CommandLink.h"
#include "vexcore/session/SecuritySession.h"

namespace vexcore {

/// A connection to a device over which commands go. Any thread may use it; exchanges take turns. A connection on which
/// an answer is still owed is given up, and the next exchange begins with a fresh one: no late answer serves another
/// question. A command is sent again only when it never left, or when the device refused it for want of a login.
class DeviceConnection : public CommandChannel {
public:
    /// Without a session the device takes only what needs no login.
    explicit DeviceConnection(const DeviceInfoEx& device, std::shared_ptr<SecuritySession> session = {});
    /// For what is said about the login itself.
    DeviceConnection(const DeviceInfoEx& device, std::uint16_t sessionId);
    ~DeviceConnection() override { close(); }

    /// Connects and asks how the device wants to be talked to; over TLS, if it says so.
    int open(int timeoutMs = Timeouts::connect);
    /// Opens a connection over which the account's name and password go.
    int openForLogin();
    int exchange(const std::string& command, const AnswerTaker& take, int timeoutMs) override;
    /// Whether only short answers are taken, as long as the device hasn't shown yet that it is what it says.
    void setBrief(bool on);
    /// From now on there is no other connection behind this one, as the device knows it by what was opened over it:
    /// once it can't be used any more, exchanges give Result::ConnectionLost.
    void neverReconnect() { mayReconnect_ = false; }
    /// What is said here is about that connection, which the device knows by a number. Once it has ended, exchanges
    /// give Result::ConnectionLost, since somebody else may have the number by then.
    void speakOf(DeviceConnection& numbered) { subject_ = &numbered; }
    /// Ends what other threads wait for, at once and for good. Later exchanges give Result::NotOpen.
    void close();
    /// The same, but what is said between exchanges goes on until close().
    void retire();
    /// Closes after a last command, which the device hears only if nobody waits for it.
    void close(const std::string& lastCommand);

    // What somebody else has to say to the device may go over this connection, too. Result::NotOpen while it is in use.

    int sayBetween(const std::function<int(CommandChannel&)>& say);
    /// A command that nothing should answer.
    int tellBetween(const std::string& command);

    /// Sends a command that nothing answers, or that media answer, and bare bytes behind it.
    int tell(const std::string& command, std::string_view behind = {});
    /// Sends a command that media answer, between exchanges: nothing of an earlier answer comes before the media, and
    /// no other exchange begins before `receive` returns.
    int startMedia(
        const std::string& command, const std::function<int()>& receive = [] { return 0; });

    // After the last exchange a connection can carry media, bare. One thread may then receive while others send.

    /// Fills all of it; each piece may take the whole time-out.
    int receiveAll(std::span<char> room, int timeoutMs);
    /// What follows travels in the clear.
    void leaveTls();
    /// How many bytes there were, as soon as there are any; Result::NothingReceived for none in time, or a code that
    /// ends the connection.
    int receiveMedia(std::span<char> room, int timeoutMs);
    /// Sends as much as there is room for, in time, and leaves the rest, which must go before anything else. 0 or why
    /// nothing can be sent any more. What the device said before it left may still be received then.
    int sendRest(std::string& unsent, int timeoutMs = 0);
    /// A command that the device sends in between; Result::NothingReceived without one.
    int hear(std::string& command, int timeoutMs = 0);
    /// Whether such a command has come, in part at least, that is too long to be heard without a time-out.
    bool hasLongPart() const { return link_->hasLongPart(); }
    /// Whether the device has ended it, before it carries media. What has come that nobody asked for is passed over; a
    /// device that floods it is as good as gone.
    bool hasEnded();
    /// The bytes of a command that answers the one heard last, for sendRest.
    std::string writeReply(const std::string& command);
    /// For a failure after which nobody can tell where the next bytes begin. Gives the result that the caller gets.
    int giveUp(int result);
    /// For whoever waits on the socket itself; -1 without one.
    int getSocketHandle();
    bool setReceiveBuffer(int bytes);
    bool setSendBuffer(int bytes);
    bool setLossTimeout(int milliseconds);

    /// The login that it uses; null without one.
    const std::shared_ptr<SecuritySession>& getSession() const { return session_; }
    /// Of this computer; empty while there is no connection.
    std::string getLocalIp();
    /// Where the device was reached.
    quenor::Endpoint getPeer();

    /// The session id in the head of the last answer.
    std::uint16_t getAnsweredSessionId() const { return link_->getAnsweredSessionId(); }

private:
    int connect();
    int prepare();
    int secureLogin(bool isNew);
    int askForLogin();
    int explain(int result);
    int begin(const std::string& command);
    int use(const std::function<int()>& send);
    bool isIdle();
    bool servesMedia() const;
    DeviceInfoEx getAccount() const;
    bool lacksTls();
    template <class Result, class... Words>
    Result ofSocket(Result (quenor::QNSocket::*operation)(Words...), Words... words);

    const DeviceInfoEx device_;
    const std::shared_ptr<SecuritySession> session_;
    const std::uint16_t sessionId_ = 0;  // without one
    int connectTimeoutMs_ = Timeouts::connect;

    std::mutex turn_;  // held for an exchange; close() doesn't need it
    std::atomic<bool> isUsable_{false};
    std::atomic<bool> mayReconnect_{true};
    DeviceConnection* subject_ = nullptr;
    bool asksForMode_ = true;
    bool isBrief_ = false;

    std::mutex linkMutex_;  // between close() and the making of the link
    std::unique_ptr<CommandLink> link_;
    std::atomic<bool> isClosed_{false};
    SecuritySession::User user_{isClosed_, [this] { return askForLogin(); }};
};

}  // namespace vexcore
