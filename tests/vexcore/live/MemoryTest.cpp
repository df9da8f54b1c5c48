/*
 * Refuses memory at a later point in each round while a camera is opened, read and destroyed, and
 * ends with the first round in which nothing was refused. After each refusal a second camera must
 * work with the same device.
 */
#include <gtest/gtest.h>

#include <memory>
#include <new>

#include "tests/RefusedMemory.h"
#include "tests/vexcore/OlderDevice.h"
#include "tests/vexcore/live/Clip.h"
#include "tests/vexcore/live/ReadAgain.h"
#include "vexcore/AVFrameData.h"
#include "vexcore/RemoteCamera2.h"

namespace vexcore {
namespace {

int readPicture(RemoteCamera2& camera) {
    AVFrameData frame;
    return readNext([&] { return camera.readEx(frame, false, true); });
}

/// Whichever piece of memory is refused, opening ends, and the next one brings pictures.
TEST(Memory, MayRunOutForAMomentWhileACameraIsWatched) {
    const Clip clip;
    const OlderDevice device({"--clip", clip.path(), "--repeats", "1000"});
    bool wasRefused = true;
    for (long after = 0; wasRefused; ++after) {
        SCOPED_TRACE(after);
        // Made before the refusal is armed but destroyed under it, so closing is tried without
        // memory too, and constructing isn't.
        auto unlucky = std::make_unique<RemoteCamera2>(device.account(), 1, 1);
        {
            const quenor::RefusedMemory refused(after);
            try {
                if (unlucky->open() == 0) readPicture(*unlucky);
            } catch (const std::bad_alloc&) {
            }
            unlucky.reset();
            wasRefused = refused.hasHappened();
        }
        RemoteCamera2 camera(device.account(), 1, 1);
        ASSERT_EQ(camera.open(), 0);
        ASSERT_EQ(readPicture(camera), 0);
    }
}

}  // namespace
}  // namespace vexcore
