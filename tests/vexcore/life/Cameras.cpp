#include "tests/vexcore/life/Cameras.h"

#include <algorithm>
#include <cstdio>
#include <string_view>

#include "platform/Clock.h"
#include "vexcore/AVData.h"
#include "vexcore/EncoderType.h"

namespace life {

using vexcore::AVData;

namespace {

/// What the camera's clock shows, which is always right.
std::int64_t cameraTime() { return quenor::Clock::localWall() - machine->wallAhead + machine->rightAhead; }

Picture& addPicture(Camera& camera, std::int64_t time) {
    Picture& picture = camera.pictures[camera.count];
    if (camera.count >= Camera::MostPictures) fail("the life is too long for its ledger");
    picture = {time, camera.nextPicture, camera.count % camera.keyInterval == 0, false, false};
    ++camera.count;
    camera.nextPicture += Camera::Interval;
    return picture;
}

}  // namespace

void sendPicture(Camera& camera, vexcore::RecordedCamera& recorded) {
    const int number = camera.count;
    const std::int64_t begin = machine->steady;
    Picture& picture = addPicture(camera, cameraTime());
    picture.isDue = camera.isRecorded() && picture.sent >= camera.dueFrom;
    char mark[40];
    const int length = std::snprintf(mark, sizeof mark, "<%s %d>", camera.device, number);
    std::string bytes(picture.isKey ? 4 * camera.pictureSize : camera.pictureSize, 'x');
    bytes.replace(0, length, mark);
    AVData frame;
    frame.setESStreamType(AVData::Video);
    frame.setEncoderType(vexcore::EncoderType::H264);
    frame.setFrameType(picture.isKey ? AVData::IFrame : AVData::PFrame);
    frame.setImageWidth(640);
    frame.setImageHeight(480);
    frame.setSequenceId(number + 1);
    frame.setTimeStamp(picture.time);
    frame.setData(bytes.data(), static_cast<int>(bytes.size()));
    recorded.push(frame);
    if (machine->steady - begin > Second / 10) fail("a camera has to wait until its picture is taken");
}

void skipPictures(Camera& camera) {
    while (camera.nextPicture < machine->steady)
        addPicture(camera, cameraTime() + camera.nextPicture - machine->steady);
    // What builds on a lost picture is of no use.
    camera.dueFrom = std::max(camera.dueFrom, machine->steady + (camera.keyInterval + 1) * Camera::Interval);
}

int numberOf(const Camera& camera, vexcore::Bytes picture) {
    const std::string_view text(reinterpret_cast<const char*>(picture.data()),
                                std::min<std::size_t>(picture.size(), 40));
    const std::string mark = std::string("<") + camera.device + " ";
    return text.starts_with(mark) ? std::atoi(text.data() + mark.size()) : -1;
}

}  // namespace life
