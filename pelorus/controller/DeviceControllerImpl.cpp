#include "pelorus/controller/DeviceControllerImpl.h"

#include "base/Results.h"
#include "base/log/DebugPrinter.h"
#include "pelorus/messages/EtOperatorType.h"

namespace pelorus {

int DeviceControllerImpl::executeRawCommand(int value, int command, void* buffer, int capacity, int& length) {
    return getSession() ? getSession()->executeBinary(value, command, buffer, capacity, length)
                        : quenor::Result::NullPointer;
}
int DeviceControllerImpl::readRawCommand(int value, int command, void* buffer, int capacity, int& length) {
    return executeRawCommand(value, command, buffer, capacity, length);
}
int DeviceControllerImpl::sendRawCommand(int value, int command, const void* body, int length) {
    return getSession() ? getSession()->executeBinary(value, command, body, length) : quenor::Result::NullPointer;
}

EtOperatorType DeviceControllerImpl::operation(int type) { return EtOperatorType().setOperatorType(type); }

int DeviceControllerImpl::traced(int result, const char* format, const char* name, int number) {
    if (result != 0) quenor::DebugPrinter::print(1, format, __FILE__, name, number, result);
    return result;
}

}  // namespace pelorus
