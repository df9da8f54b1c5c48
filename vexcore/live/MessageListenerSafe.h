#pragma once

#include "base/thread/ListenerSlot.h"
#include "vexcore/RemoteCamera3.h"
#include "vexcore/Results.h"

namespace vexcore {

/// Passes messages on to a listener that can be taken away while they come.
class MessageListenerSafe : public IMessageListener {
public:
    void setListener(IMessageListener* listener) { listener_.set(listener); }

    /// What the listener answers; Result::NullPointer without one or without an id.
    int onMessage(const char* deviceId, int cameraId, int code) override {
        int result = Result::NullPointer;
        if (deviceId == nullptr) return result;
        listener_.call([&](IMessageListener& listener) { result = listener.onMessage(deviceId, cameraId, code); });
        return result;
    }

private:
    quenor::ListenerSlot<IMessageListener> listener_;
};

}  // namespace vexcore
