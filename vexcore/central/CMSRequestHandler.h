#pragma once

#include <atomic>
#include <string>

#include "base/net/QNSocket.h"
#include "base/thread/ListenerSlot.h"
#include "vexcore/IHeartbeatListener.h"
#include "vexcore/IRegisterListener.h"
#include "vexcore/protocol/CommandDatagram.h"

namespace vexcore {

/// What a device has sent to the central service, and the way back.
struct CMSRequest {
    CommandDatagram datagram;
    quenor::Endpoint sender;
    quenor::QNSocket& socket;

    int answer(int command, std::string_view body) const;
    /// The general answer: the command is refused for that reason.
    int refuse(int command, int code) const;
};

/// Handles one kind of command: asks the application's listener and answers the device.
class CMSRequestHandler {
public:
    virtual ~CMSRequestHandler() = default;

    /// 0, Result::OtherCommand for a command of another kind, or why it failed.
    virtual int handle(const CMSRequest& request) = 0;

    /// Seconds; 0 for the usual ones.
    void setHeartbeatInterval(int seconds) { heartbeatInterval_ = seconds; }

protected:
    int intervalOr(int usual) const { return heartbeatInterval_ > 0 ? heartbeatInterval_.load() : usual; }

private:
    std::atomic<int> heartbeatInterval_{0};
};

class CMSRegisterHandler : public CMSRequestHandler {
public:
    int handle(const CMSRequest& request) override;
    void setListener(IRegisterListener* listener) { listener_.set(listener); }

private:
    quenor::ListenerSlot<IRegisterListener> listener_;
};

class CMSHeartbeatHandler : public CMSRequestHandler {
public:
    int handle(const CMSRequest& request) override;
    void setListener(IHeartbeatListener* listener) { listener_.set(listener); }

private:
    quenor::ListenerSlot<IHeartbeatListener> listener_;
};

}  // namespace vexcore
