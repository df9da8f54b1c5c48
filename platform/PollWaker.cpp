#include "platform/PollWaker.h"

#include <sys/eventfd.h>
#include <unistd.h>

#include <cerrno>
#include <system_error>

namespace quenor {

PollWaker::PollWaker() {
    if (!open()) throw std::system_error(errno, std::generic_category(), "eventfd");
}

PollWaker::~PollWaker() {
    if (handle_ >= 0) ::close(handle_);
}

bool PollWaker::open() {
    if (handle_ < 0) handle_ = eventfd(0, EFD_NONBLOCK | EFD_CLOEXEC);
    return handle_ >= 0;
}

void PollWaker::wake() { eventfd_write(handle_, 1); }

void PollWaker::reset() {
    eventfd_t count;
    eventfd_read(handle_, &count);
}

}  // namespace quenor
