#pragma once

#include <memory>

#include "platform/Export.h"

namespace vexcore {

class IDeviceSearcherListener;

/// Finds devices by asking every address of some IPv4 ranges, without a login. What is set while it runs counts from
/// the next start.
///
/// The listener is called on a thread of the searcher and may call it back, also to stop or destroy it.
class VEXCORE_API CMSDeviceSearcherEx {
public:
    CMSDeviceSearcherEx();
    ~CMSDeviceSearcherEx();
    CMSDeviceSearcherEx(const CMSDeviceSearcherEx&) = delete;
    CMSDeviceSearcherEx& operator=(const CMSDeviceSearcherEx&) = delete;

    /// False, and no change, when a text is no IPv4 address or the last one lies before the first. An address that is
    /// in several ranges is asked once, and a wide range costs no more memory than a narrow one.
    bool addSearchDeviceIPRange(const char* first, const char* last);
    bool addSearchDeviceIP(const char* address);
    void clearSearchDeviceIP();

    /// The port that is asked, 30001 unless set; found devices are reported with it.
    void setDevicePort(unsigned short port);
    /// How often the ranges are gone through: once unless set, -1 until stop().
    void setSearchCount(int count);
    /// From the end of one search to the start of the next.
    void setSearchInterval(int seconds);
    /// Reports a device again only when something about it has changed.
    void setDeviceFilterFlag(bool onlyNew);
    /// The listener stays yours. Null removes it; when this returns, none of its calls is running, except one that this
    /// comes from.
    void setDeviceSearcherListener(IDeviceSearcherListener* listener);

    /// 0, -11 (RunsAlready) when it runs already, -12 (NoThread) when the system has no thread to give, -202
    /// (CannotMakeSocket) when it has no descriptor.
    int start();
    /// Nothing is reported afterwards. Called by its own listener, it doesn't wait for that call.
    void stop();

private:
    struct State;
    const std::unique_ptr<State> state_;
};

}  // namespace vexcore
