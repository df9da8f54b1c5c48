#include "vexcore/RemotePTZ.h"

#include "vexcore/control/PelcoFrame.h"

namespace vexcore {

int RemotePTZ::open() {
    if (const int result = line_.open()) return result;
    constexpr int mode = 1;
    const int result = line_.openCOM(port_, mode);
    if (result != 0) line_.close();
    return result;
}

void RemotePTZ::close() { line_.closeBoth(); }

int RemotePTZ::send(int operation, std::initializer_list<int> values) {
    const auto write = protocol_ == PelcoP ? PelcoFrame::writeP : PelcoFrame::writeD;
    const std::string frame = write(address_, operation, values);
    return line_.write(frame.data(), static_cast<int>(frame.size()));
}

}  // namespace vexcore
