#include "vexcore/CMSAlarmCenter2.h"

#include <string>

#include "base/thread/ListenerSlot.h"
#include "vexcore/central/AlarmConnections.h"

namespace vexcore {
namespace {

constexpr std::size_t mostWaiting = 10'000;

struct Listeners {
    quenor::ListenerSlot<IAlarmCenterListener> alarms;
    quenor::ListenerSlot<IAlarmCenter2MessageListener> messages;
};

}  // namespace

int IAlarmCenterListener::onAlarm(const AlarmInfo&) { return 0; }
int IAlarmCenterListener::onAlarmEx(const AlarmInfoEx&) { return 0; }

struct CMSAlarmCenter2::State : AlarmReceiver {
    const std::shared_ptr<Listeners> listeners = std::make_shared<Listeners>();
    Reception reception{"AlarmCenter", mostWaiting};
    AlarmConnections connections{reception, *this};

    void takeAlarm(Device from, const AlarmInfo& alarm) override {
        reception.add([to = listeners, alarm] { to->alarms.call([&](auto& listener) { listener.onAlarm(alarm); }); },
                      from);
    }
    void takeAlarm(Device from, const AlarmInfoEx& alarm) override {
        reception.add([to = listeners, alarm] { to->alarms.call([&](auto& listener) { listener.onAlarmEx(alarm); }); },
                      from);
    }
    void takeState(Device from, const DeviceInfoEx& device, int code) override {
        const auto tell = [to = listeners, device, code] {
            to->messages.call([&](auto& listener) {
                listener.onMessage(device.getDeviceAddr().getIP(), device.getDeviceID(), code);
            });
        };
        reception.add(tell, from);
    }
};

CMSAlarmCenter2::CMSAlarmCenter2() : state_(std::make_shared<State>()) {}
CMSAlarmCenter2::~CMSAlarmCenter2() { close(); }

int CMSAlarmCenter2::addDevice(const DeviceInfoEx& device) { return state_->connections.add(device); }
void CMSAlarmCenter2::removeDevice(const char* deviceId) {
    if (deviceId) state_->connections.remove(deviceId);
}
void CMSAlarmCenter2::removeAllDevices() { state_->connections.removeAll(); }

void CMSAlarmCenter2::setAlarmListener(IAlarmCenterListener* listener) { state_->listeners->alarms.set(listener); }
void CMSAlarmCenter2::setMessageListener(IAlarmCenter2MessageListener* listener) {
    state_->listeners->messages.set(listener);
    if (listener) state_->connections.tellStatesAgain();
}

int CMSAlarmCenter2::open() {
    return state_->reception.open([] { return 0; }, [state = state_] { state->connections.serve(); });
}
void CMSAlarmCenter2::close() { state_->reception.close(); }

}  // namespace vexcore
