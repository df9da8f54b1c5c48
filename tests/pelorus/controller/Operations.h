#pragma once

#include <memory>
#include <span>
#include <stdexcept>
#include <string>
#include <tuple>
#include <type_traits>
#include <utility>
#include <vector>

#include "pelorus/controller/SDK_DeviceController.h"
#include "pelorus/messages/Messages.h"
#include "tests/pelorus/controller/OperationRow.h"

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

/// Calls an operation by its name, so that arguments that may be left out can be.
template <class... Parameters, class Named>
int call(SDK_DeviceController& device, int (DeviceControllerImpl::*)(Parameters...), Named named,
         std::span<Argument> arguments) {
    using Values = std::tuple<std::remove_cvref_t<Parameters>...>;
    const auto callWith = [&]<std::size_t... i>(std::index_sequence<i...>)->int {
        if constexpr (std::is_invocable_v<Named, SDK_DeviceController&, std::tuple_element_t<i, Values>&...>) {
            return named(device, valueOf<std::tuple_element_t<i, Values>>(arguments[i])...);
        }
        throw std::logic_error("an argument can't be left out");
    };
    constexpr std::size_t count = sizeof...(Parameters);
    if (arguments.size() == count) return callWith(std::make_index_sequence<count>());
    if (arguments.size() + 1 == count) return callWith(std::make_index_sequence<(count ? count - 1 : 0)>());
    throw std::logic_error("number of arguments");
}

struct Operation {
    const char* name;
    OperationRow row;
    int (*call)(SDK_DeviceController&, std::span<Argument>);
};

/// All but the few that OperationsTest.cpp tests on their own.
std::span<const Operation> operations();

}  // namespace pelorus
