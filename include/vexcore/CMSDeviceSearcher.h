#pragma once

#include <memory>

#include "platform/Export.h"

namespace vexcore {

class IDeviceSearcherListener;

/// Finds the devices in this computer's networks, also those whose address doesn't fit there: asks their multicast
/// groups through every adapter, at once and then every ten seconds, and reports whoever answers or announces itself,
/// each time. Devices tell of themselves in several forms, none of which holds everything: a report has what all of
/// them said so far.
///
/// The listener is called on a thread of the searcher and may call it back, also to stop or destroy it. Several
/// searchers and online services in one program do no harm to each other.
class VEXCORE_API CMSDeviceSearcher {
public:
    CMSDeviceSearcher();
    ~CMSDeviceSearcher();
    CMSDeviceSearcher(const CMSDeviceSearcher&) = delete;
    CMSDeviceSearcher& operator=(const CMSDeviceSearcher&) = delete;

    /// The listener stays yours. Null removes it; when this returns, none of its calls is running, except one that this
    /// comes from.
    void setDeviceSearcherListener(IDeviceSearcherListener* listener);

    /// 0, -11 (RunsAlready) when it runs already, -12 (NoThread) when the system has no thread to give, -202
    /// (CannotMakeSocket) when it has no descriptor, -203 (CannotBind) when another program keeps the ports 31001 and
    /// 31002 to itself.
    int start();
    /// Nothing is reported afterwards. Called by its own listener, it doesn't wait for that call.
    void stop();

private:
    struct State;
    const std::unique_ptr<State> state_;
};

}  // namespace vexcore
