#pragma once

#include "vexcore/RemoteObject.h"
#include "vexcore/messages/WebParam.h"
#include "vexcore/session/DeviceCall.h"

namespace vexcore {

/// An object with the smallest question there is.
class Asker : public RemoteObject {
public:
    explicit Asker(const DeviceInfoEx& device) : RemoteObject(device) {}
    int ask(int& port) {
        WebParam answer;
        const int result = device().get(80, {}, answer);
        if (result == 0) port = answer.getWebServerPort();
        return result;
    }
    int ask() {
        int port = 0;
        return ask(port);
    }
};

}  // namespace vexcore
