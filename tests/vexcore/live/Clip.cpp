/*
 * Makes a test film with ffmpeg and reads files back, either as raw bytes or as one checksum for
 * each decoded picture. Bytes serve where a stream must arrive unchanged, checksums where its
 * pictures were packed into another container.
 */
#include "tests/vexcore/live/Clip.h"

#include <gtest/gtest.h>

#include <fstream>
#include <iterator>
#include <sstream>

#include "platform/Process.h"

namespace vexcore {
namespace {

void ffmpeg(const std::string& arguments) {
    const std::string command = "ffmpeg -nostdin -v fatal -y " + arguments;
    EXPECT_EQ(quenor::runProgram("sh", {"-c", command}), 0) << command;
}

}  // namespace

Clip::Clip(int count, const std::string& size, Coding coding)
    : path_(folder_ / (coding == Coding::H264 ? "clip.h264" : "clip.h265")) {
    // Without scene cuts key frames fall at the fixed interval alone: of 50 pictures, numbers 0,
    // 10, 20, 30 and 40.
    const char* encoder = coding == Coding::H264 ? "libx264 -x264-params aud=1:scenecut=0"
                                                 : "libx265 -x265-params aud=1:scenecut=0:open-gop=0:log-level=none";
    ffmpeg("-f lavfi -i testsrc2=size=" + size + ":rate=25 -frames:v " + std::to_string(count) + " -c:v " + encoder +
           " -preset ultrafast -bf 0 -g " + std::to_string(keyFrameInterval) + " " + path_);
}

std::vector<std::string> Clip::picturesOf(const std::string& path) {
    const TempFolder folder;
    ffmpeg("-i " + path + " -map 0:v -fps_mode passthrough -f framemd5 " + (folder / "sums"));
    std::istringstream lines(readFile(folder / "sums"));
    std::vector<std::string> sums;
    for (std::string line; std::getline(lines, line);) {
        // Header lines begin with '#'. In the others the checksum follows the last comma and a
        // blank, hence the 2.
        if (line[0] != '#') sums.push_back(line.substr(line.rfind(',') + 2));
    }
    return sums;
}

std::string readFile(const std::string& path) {
    std::ifstream file(path, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

}  // namespace vexcore
