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

Clip::Clip(int count, const std::string& size) {
    ffmpeg("-f lavfi -i testsrc2=size=" + size + ":rate=25 -frames:v " + std::to_string(count) +
           " -c:v libx264 -preset ultrafast -bf 0 -x264-params aud=1:scenecut=0 -g " +
           std::to_string(keyFrameInterval) + " " + path_);
}

std::vector<std::string> Clip::picturesOf(const std::string& path) {
    const TempFolder folder;
    ffmpeg("-i " + path + " -map 0:v -fps_mode passthrough -f framemd5 " + (folder / "sums"));
    std::istringstream lines(readFile(folder / "sums"));
    std::vector<std::string> sums;
    for (std::string line; std::getline(lines, line);) {
        if (line[0] != '#') sums.push_back(line.substr(line.rfind(',') + 2));
    }
    return sums;
}

std::string readFile(const std::string& path) {
    std::ifstream file(path, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

}  // namespace vexcore
