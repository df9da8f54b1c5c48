/*
 * Runs the loop of a stream on the worker's thread: connect, pass until a code ends it,
 * disconnect, pause, and again. halt breaks it from outside through stops_ and the two wakers,
 * which cut the pauses short. The thread's callbacks hold a shared pointer, so the object outlives
 * its own loop.
 */
#include "vexcore/live/StreamKeeper.h"

#include <algorithm>

#include "base/thread/WithinMemory.h"
#include "vexcore/Results.h"

namespace vexcore {

int StreamKeeper::start(const std::string& name) {
    const auto self = shared_from_this();
    const auto prepare = [this] {
        stops_ = false;
        end_.reset();
        reconnector_.begin();
        allow(true);
    };
    return worker_.start(name, {prepare, [self] { self->run(); }, [self] { self->halt(); }});
}

void StreamKeeper::halt() {
    // Set before the wakes, since the loop tests it once it is awake and would connect again
    // otherwise.
    stops_ = true;
    end_.wake();
    change_.wake();
    reconnector_.end();  // first, so that the stream's goodbye is the last one
    allow(false);
}

void StreamKeeper::run() {
    begin();
    while (!stops_) {
        change_.reset();
        int result = quenor::withinMemory("a camera's connection", [this] { return connect(); });
        const bool isConnected = result == 0;
        // Result::NothingReceived keeps the loop going after a successful connect, but from
        // connect itself it counts as a failure.
        while (!stops_ && (result == 0 || (isConnected && result == Result::NothingReceived))) {
            result = quenor::withinMemory("a picture", [this] { return pass(); });
        }
        disconnect();
        const std::int64_t pause = stops_ ? never : pauseAfter(isConnected, result);
        if (pause == never) break;
        // After a failed connect the reconnector may lengthen the pause. With a pause of 2 s and a
        // whole of 10 s, the first 2 s pass on end_ and the other 8 s on change_, which tryAnew
        // can cut short.
        const std::int64_t whole = isConnected ? pause : reconnector_.pauseAfter(result, pause);
        end_.sleep(std::min(pause, whole));
        if (whole > pause) change_.sleep(whole - pause);
    }
    reconnector_.end();
}

}  // namespace vexcore
