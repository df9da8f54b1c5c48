#pragma once

#include <memory>

#include "platform/Export.h"
#include "vexcore/IHeartbeatListener.h"
#include "vexcore/IRegisterListener.h"

namespace vexcore {

class InetAddr;

/// Where devices register by themselves and then tell regularly that they live.
///
/// The listeners belong to the application. They are called one after the other on a thread of their own and may call
/// anything here, close() too. While one takes its time, 1000 requests wait. When a listener has been replaced, none of
/// its calls is running any more.
class VEXCORE_API CMSService {
public:
    CMSService();
    ~CMSService();
    CMSService(const CMSService&) = delete;
    CMSService& operator=(const CMSService&) = delete;

    /// Where open() listens. "0.0.0.0" is every IPv4 address of this computer, "::" every IPv6 one.
    void setListenAddr(const InetAddr& address);
    /// How often devices shall tell that they live, in seconds.
    void setHeartbeatInterval(int seconds);
    /// Without one, every device is refused.
    void setRegisterListener(IRegisterListener* listener);
    void setHeartbeatListener(IHeartbeatListener* listener);

    /// 0, -11 (RunsAlready) when it is open, -202 (CannotMakeSocket) when the system has no descriptor to give, -203
    /// (CannotBind) when it can't listen there, or another code.
    int open();
    void close();

private:
    struct State;
    const std::shared_ptr<State> state_;
};

}  // namespace vexcore
