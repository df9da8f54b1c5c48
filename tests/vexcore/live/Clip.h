#pragma once

#include <string>
#include <vector>

#include "tests/TempFolder.h"

namespace vexcore {

/// Two seconds of moving picture or more, made by ffmpeg, as the simulated device shows them.
class Clip {
public:
    static constexpr int pictures = 50, keyFrameInterval = 10;
    /// So small that a socket has room for three clips: by RTP nothing is lost then, however long a reader stands
    /// still.
    static constexpr const char* forRtp = "96x48";

    enum class Coding { H264, H265 };
    explicit Clip(int count = pictures, const std::string& size = "640x360", Coding coding = Coding::H264);
    const std::string& path() const { return path_; }

    /// What ffmpeg sees in a file: a checksum for each decoded picture.
    static std::vector<std::string> picturesOf(const std::string& path);

private:
    TempFolder folder_;
    const std::string path_;
};

std::string readFile(const std::string& path);

}  // namespace vexcore
