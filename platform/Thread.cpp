#include "platform/Thread.h"

#include <pthread.h>
#include <unistd.h>

#include <new>
#include <system_error>
#include <utility>

#include "platform/Signals.h"

namespace quenor {

bool Thread::start(const std::string& name, std::function<void()> body) {
    join();
    const SignalsBlocked inherited;
    try {
        thread_ = std::thread([shownName = name.substr(0, 15), work = std::move(body)] {
            pthread_setname_np(pthread_self(), shownName.c_str());
            try {
                work();
            } catch (const std::bad_alloc&) {  // it would end the whole program
            }
        });
    } catch (const std::system_error&) {
        return false;
    } catch (const std::bad_alloc&) {
        return false;
    }
    return true;
}

void Thread::join() {
    if (!thread_.joinable()) return;
    if (thread_.get_id() == std::this_thread::get_id()) {
        thread_.detach();  // the process ends on this very thread, by an exit() in its work
    } else {
        thread_.join();
    }
}

int Thread::currentId() {
    static thread_local const int id = gettid();
    return id;
}

}  // namespace quenor
