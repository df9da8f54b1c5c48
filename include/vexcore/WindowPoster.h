#pragma once

#include "platform/Export.h"

namespace vexcore {

/// Streams can report to a window of the application, as a message with a number. What a window is only the
/// application's tool kit knows, so the application says how a message gets to one; until then they go nowhere.
class VEXCORE_API WindowPoster {
public:
    /// A Post is called on the stream's thread and must not wait for the window.
    using Post = void (*)(unsigned window, unsigned messageId, int state, const void* parameter);
    /// For all streams; null ends it.
    static void set(Post post);

private:
    friend class AVSession;
    static void post(unsigned window, unsigned messageId, int state, const void* parameter);
};

}  // namespace vexcore
