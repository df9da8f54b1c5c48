#pragma once

#include <concepts>
#include <type_traits>
#include <utility>

#include "base/thread/SafePointer.h"

namespace quenor {

template <class R>
class function_obj_base {
public:
    virtual ~function_obj_base() = default;
    virtual R invoke() = 0;
};

template <class R, class F>
class function_obj : public function_obj_base<R> {
public:
    explicit function_obj(F callable) : callable_(std::move(callable)) {}
    R invoke() override { return callable_(); }

private:
    F callable_;
};

/// A member function together with its object.
template <class R, class T>
class bind_funcobj0 {
public:
    bind_funcobj0(R (T::*member)(), T* object) : member_(member), object_(object) {}
    R operator()() const { return (object_->*member_)(); }

private:
    R (T::*member_)();
    T* object_;
};

/// Anything that can be called without arguments. Copies share the one callable object.
template <class R>
class function {
public:
    template <class F>
    requires(!std::same_as<F, function> && std::is_invocable_r_v<R, F&>) function(F callable)
        : callable_(new function_obj<R, F>(std::move(callable))) {}

    template <class T>
    function(R (T::*member)(), T* object) : function(bind_funcobj0<R, T>(member, object)) {}

    R operator()() const { return callable_->invoke(); }

private:
    SafePointer<function_obj_base<R>> callable_;
};

}  // namespace quenor
