#pragma once

#include <memory>
#include <span>
#include <stdexcept>
#include <string>
#include <type_traits>
#include <utility>
#include <vector>

#include "pelorus/controller/SDK_DeviceController.h"
#include "pelorus/messages/Messages.h"

namespace pelorus {

/// An argument of any operation: a message or a list of them, or one of the plain values.
struct Argument {
    std::unique_ptr<BaseDomain> message;
    int number = 0;
    bool flag = false;
    std::string text;
};

template <class Value>
Value& valueOf(Argument& argument) {
    if (&argument.message->getForm() != &Value::form) throw std::logic_error(Value::form.className);
    return static_cast<Value&>(*argument.message);
}
template <class List>
requires std::is_base_of_v<BaseDomain, typename List::value_type> List& valueOf(Argument& argument) {
    auto* list = dynamic_cast<DomainContainer*>(argument.message.get());
    const quenor::Form& form = List::value_type::form;
    if (!list || &list->getElementForm() != &form) throw std::logic_error(form.className);
    return *static_cast<List*>(list->getList());
}
template <>
inline int& valueOf(Argument& argument) {
    return argument.number;
}
template <>
inline bool& valueOf(Argument& argument) {
    return argument.flag;
}
template <>
inline std::string& valueOf(Argument& argument) {
    return argument.text;
}

template <class Controller, class... Parameters>
int call(Controller& controller, int (Controller::*operation)(Parameters...), std::span<Argument> arguments) {
    if (arguments.size() != sizeof...(Parameters)) throw std::logic_error("number of arguments");
    return [&]<std::size_t... i>(std::index_sequence<i...>) {
        return (controller.*operation)(valueOf<std::remove_cvref_t<Parameters>>(arguments[i])...);
    }
    (std::index_sequence_for<Parameters...>());
}

/// An operation under its name in operations.txt.
struct Operation {
    const char* name;
    int (*call)(DeviceControllerImpl&, std::span<Argument>);
    const char* facade;  ///< as in operations.txt
    int (*callFacade)(SDK_DeviceController&, std::span<Argument>) = nullptr;
};

/// Those that send messages and take no lists of plain values.
std::span<const Operation> operations();

}  // namespace pelorus
