#pragma once

#include <cstdint>
#include <memory>
#include <string>

#include "pelorus/searcher/engine/IDeviceSearcherListener.h"

namespace pelorus {

class CMSDeviceSearcherExImpl;

/// Finds devices by asking every address of some IPv4 ranges, without a login. Set it up while it is stopped.
class CMSDeviceSearcherEx {
public:
    CMSDeviceSearcherEx();
    ~CMSDeviceSearcherEx();
    CMSDeviceSearcherEx(const CMSDeviceSearcherEx&) = delete;
    CMSDeviceSearcherEx& operator=(const CMSDeviceSearcherEx&) = delete;

    /// False, and no change, when a text is no IPv4 address or the end lies before the start. An address that is in
    /// several ranges is asked once.
    bool addSearchDeviceIPRange(const std::string& first, const std::string& last);
    bool addSearchDeviceIP(const std::string& address) { return addSearchDeviceIPRange(address, address); }
    void clearSearchDeviceIP();

    /// The port that is asked; found devices are reported with it.
    void setDevicePort(std::uint16_t port);
    /// How often the ranges are gone through, -1 until stop().
    void setSearchCount(int count);
    /// From the end of one search to the start of the next.
    void setSearchInterval(int seconds);
    /// Reports a device again only when something about it has changed.
    void setDeviceFilterFlag(bool onlyNew);
    /// Must live until stop().
    void setDeviceSearcherListener(IDeviceSearcherListener* listener);

    /// 0, -11 when it runs already, -12 when the system has no thread to give.
    int start();
    /// Returns at once; nothing is reported afterwards.
    void stop();

    /// False again after the last search, when all answers had their time. Any thread may ask.
    bool isRunning() const;
    /// How many addresses the present search, or the last one, has asked, and how many it has to.
    std::uint64_t getProbedCount() const;
    std::uint64_t getAddressCount() const;
    /// Whether any question could leave. Without an address of this computer's own none can.
    bool hasAsked() const;

private:
    const std::unique_ptr<CMSDeviceSearcherExImpl> impl_;
};

}  // namespace pelorus
