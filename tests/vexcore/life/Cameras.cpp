#include "tests/vexcore/life/Cameras.h"

#include <algorithm>
#include <cstdio>
#include <string_view>

#include "tests/vexcore/life/Clocks.h"
#include "vexcore/AVData.h"
#include "vexcore/EncoderType.h"

namespace life {

using vexcore::AVData;

namespace {

Picture& addPicture(Camera& camera) {
    Picture& picture = camera.pictures[camera.count];
    if (camera.count >= Camera::MostPictures) fail("the life is too long for its ledger");
    picture.sent = camera.nextPicture;
    fileByClocks(camera, picture);
    picture.isKey = camera.count % camera.keyInterval == 0;
    ++camera.count;
    camera.nextPicture += camera.interval;
    return picture;
}

}  // namespace

void sendPicture(Camera& camera, vexcore::RecordedCamera& recorded) {
    const int number = camera.count;
    const std::int64_t begin = machine->steady;
    Picture& picture = addPicture(camera);
    camera.needsKey &= !picture.isKey;
    picture.isLost = camera.needsKey;
    picture.isDue = !picture.isLost && camera.isRecorded() && picture.sent >= camera.dueFrom;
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
    frame.setTimeStamp(picture.shown);
    frame.setData(bytes.data(), static_cast<int>(bytes.size()));
    const int result = recorded.push(frame);
    if (machine->steady - begin > Second / 10) fail("a camera has to wait until its picture is taken");
    if (result == vexcore::TSFrameQueue::Taken) return;
    if (picture.isDue) fail(std::string("a picture of ") + camera.device + " is refused, as others wait for the disk");
    picture.isLost = camera.needsKey = true;
}

void skipPictures(Camera& camera) {
    while (camera.nextPicture < machine->steady) addPicture(camera).isLost = true;
    camera.needsKey = true;
}

int numberOf(const Camera& camera, vexcore::Bytes picture) {
    const std::string_view text(reinterpret_cast<const char*>(picture.data()),
                                std::min<std::size_t>(picture.size(), 40));
    const std::string mark = std::string("<") + camera.device + " ";
    return text.starts_with(mark) ? std::atoi(text.data() + mark.size()) : -1;
}

}  // namespace life
