#pragma once

namespace vexcore {

/// Part of the library's face for applications that name it. It holds nothing and does nothing.
class TimeStructHelper {
public:
    void iniii() {}
};

}  // namespace vexcore
