/*
 * Supplies the media tests with clips, checksums and independent judgements by running ffmpeg and
 * ffprobe. clip() gives the arguments for a test film, ffmpeg() makes the file, and probe() lists
 * its frames as FrameMarks to compare with our own. forEachPiece() cuts bytes up as a network
 * might.
 */
#include "tests/vexcore/media/Clips.h"

#include <gtest/gtest.h>

#include <cstdio>
#include <fstream>
#include <iterator>
#include <random>
#include <sstream>

#include "platform/Process.h"

namespace vexcore {

// Ends by setting the stream back to decimal, since std::hex would otherwise stick and alter the
// numbers printed next.
void PrintTo(const FrameMark& frame, std::ostream* out) {
    *out << frame.time << ": " << frame.size << (frame.key ? " key " : " ") << std::hex << frame.checksum << std::dec;
}

std::uint32_t adler32(Bytes bytes) {
    std::uint32_t low = 1, high = 0;
    for (const std::uint8_t byte : bytes) {
        // Reducing at every step keeps both sums below 65521, so each fits its 16 bits of the
        // result. The single byte "a" (97) gives 98 for both, thus 0x00620062.
        low = (low + byte) % 65521;
        high = (high + low) % 65521;
    }
    return high << 16 | low;
}

// A file that can't be opened gives an empty string, not an error.
std::string readFile(const std::string& path) {
    std::ifstream file(path, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

void writeFile(const std::string& path, const std::string& bytes) { std::ofstream(path, std::ios::binary) << bytes; }

void ffmpeg(const std::string& arguments) {
    const std::string command = "ffmpeg -nostdin -v fatal -y " + arguments;
    // An ASSERT leaves only this function. The calling test is marked as failed but goes on.
    ASSERT_EQ(quenor::runProgram("sh", {"-c", command}), 0) << command;
}

std::vector<FrameMark> probe(const std::string& path, const std::string& kind) {
    const std::string command =
        "ffprobe -v fatal -select_streams " + kind +
        ":0 -show_entries packet=dts,size,flags,data_hash -show_data_hash adler32 -of default=nk=1:nw=1 '" + path + "'";
    std::FILE* output = popen(command.c_str(), "r");
    std::vector<FrameMark> frames;
    long long time = 0;
    unsigned long size = 0;
    char key = 0;
    unsigned checksum = 0;
    // The first flag is K for a key frame, and the character after it is skipped. Reading stops at
    // the first line that doesn't fit, which the check for the end of the output then reports.
    while (output != nullptr && std::fscanf(output, " %lld %lu %c%*c adler32:%x", &time, &size, &key, &checksum) == 4) {
        frames.push_back({time, size, key == 'K', checksum});
    }
    EXPECT_TRUE(std::feof(output)) << command;
    EXPECT_EQ(pclose(output), 0) << command;
    return frames;
}

// Without B-frames the order of decoding is that of showing. What the caller adds comes last, so
// it can hold further output options and must end with the file's name.
std::string clip(const std::string& more) {
    return "-f lavfi -i testsrc2=size=1280x720:rate=25 -f lavfi -i sine=sample_rate=16000 -t 3 -c:v libx264 "
           "-preset ultrafast -threads 2 -qp 12 -g 20 -bf 0 -c:a mp2 " +
           more;
}

void forEachPiece(const std::string& bytes, std::size_t size, const std::function<void(Bytes)>& use) {
    // The fixed seed gives the same pieces in every run, so a failure can be repeated.
    std::minstd_rand random(7);
    Bytes left = bytesOf(bytes.data(), bytes.size());
    while (!left.empty()) {
        // A random length can be 0, so the callback must bear an empty piece; the loop simply
        // draws again.
        const std::size_t length = std::min(left.size(), size == 0 ? random() % 5000 : size);
        use(left.first(length));
        left = left.subspan(length);
    }
}

}  // namespace vexcore
