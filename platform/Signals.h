#pragma once

#include <csignal>

namespace quenor {

/// While it lives, the calling thread takes no signal, except for those that a fault of its own raises; a thread that
/// it starts inherits that. So signals reach the application's threads, which know what to do with them.
class SignalsBlocked {
public:
    SignalsBlocked();
    ~SignalsBlocked();
    SignalsBlocked(const SignalsBlocked&) = delete;
    SignalsBlocked& operator=(const SignalsBlocked&) = delete;

private:
    sigset_t before_;
};

}  // namespace quenor
