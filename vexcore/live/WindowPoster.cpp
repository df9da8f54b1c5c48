#include "vexcore/WindowPoster.h"

#include <atomic>

namespace vexcore {
namespace {

std::atomic<WindowPoster::Post> poster{nullptr};

}  // namespace

void WindowPoster::set(Post post) { poster = post; }
void WindowPoster::post(unsigned window, unsigned messageId, int state, const void* parameter) {
    if (const Post post = poster; post && window != 0 && messageId != 0) post(window, messageId, state, parameter);
}

}  // namespace vexcore
