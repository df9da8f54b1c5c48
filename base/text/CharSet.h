#pragma once

#include <atomic>

#include "platform/Export.h"

namespace quenor {

/// Says in which character set an application gives and takes texts: 1, the default, is UTF-8, in which devices speak,
/// and 0 is code page 936 (GBK). The older commands tell it to the device.
class VEXCORE_API CharSet {
public:
    static void setCharSet(int type);
    static int getCharSet();

private:
    static std::atomic<int> m_nCharSetType;
};

}  // namespace quenor
