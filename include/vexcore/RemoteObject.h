#pragma once

#include <cstdint>
#include <memory>
#include <string>

#include "platform/Export.h"
#include "vexcore/DeviceInfoEx.h"
#include "vexcore/Results.h"

namespace vexcore {

class DeviceCall;
class DeviceConnection;

/// What all objects that talk to one device have in common: whose device it is, and a connection to it. Results are 0
/// or a negative code, whose text ErrorInfoHelper knows.
///
/// A copy and an object that borrows (setTransfer) use the connection of the one that opened it. When that one closes,
/// or ends, it is closed for all, and their calls give -503 (NotOpen). Any thread may close; whoever waits for the
/// device then returns. An open object that is moved stays open in its new place.
class VEXCORE_API RemoteObject {
public:
    /// Logs in, unless another object already has, and connects. -505 (Busy) when it is open. It stays open when the
    /// device restarts or the network breaks: once the device is back, the next call connects again.
    int open();
    void close();

    /// Count from the next open on. The name is spelled as applications know it.
    void setDeivceInfo(const DeviceInfo& device);
    void setDeivceInfo(const DeviceInfoEx& device);

    /// Borrows the connection of another object.
    void setTransfer(const RemoteObject& owner);
    /// How long an answer is waited for, in milliseconds.
    void setTimeout(int milliseconds);
    /// Makes no difference: commands travel over TCP.
    void setTransferProtocol(int /*protocol*/) {}

protected:
    /// Devices of other kinds than a camera read the heads of some commands as XML.
    static constexpr std::uint8_t cameraKind = 1, recorderKind = 2, ownKind = 0;
    void setKind(std::uint8_t kind);

    RemoteObject();
    explicit RemoteObject(const DeviceInfo& device, int resultWhenClosed = Result::NotOpen);
    explicit RemoteObject(const DeviceInfoEx& device, int resultWhenClosed = Result::NotOpen);
    RemoteObject(const RemoteObject& other);
    RemoteObject(RemoteObject&& other) noexcept;
    RemoteObject& operator=(const RemoteObject& other);
    ~RemoteObject();

    /// For what heads travel in one form to all devices; otherwise with the kind that the operation was given.
    DeviceCall device(std::uint8_t kind = cameraKind) const;
    /// For what is no exchange of commands; null when it isn't open.
    std::shared_ptr<DeviceConnection> connection() const;
    int getTimeout() const;
    /// For what devices tell without a login: a connection of its own, and no name in the heads.
    DeviceCall anybodysCall(std::uint8_t kind) const;
    /// Closes after a last command, whose answer nobody waits for.
    void close(const std::string& lastCommand);
    /// Of this computer, as the device sees it; empty when there is no connection.
    std::string getLocalIp() const;
    DeviceInfoEx getDeviceInfo() const;
    bool isOpen() const;

private:
    struct State;
    std::unique_ptr<State> state_;
};

}  // namespace vexcore
