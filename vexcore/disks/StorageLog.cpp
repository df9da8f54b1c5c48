#include "vexcore/disks/StorageLog.h"

#include <algorithm>

#include "base/log/LogFileWriter.h"
#include "base/log/LogFolder.h"
#include "vexcore/disks/RemoteName.h"

namespace vexcore {

void StorageLog::write(const std::string& place, const std::string& event) const {
    std::string line = (place.empty() ? "" : "[" + withoutAccount(place) + "] ") + event;
    // Servers and devices have a say in it, and each event has one line.
    std::replace_if(
        line.begin(), line.end(), [](unsigned char c) { return c < ' '; }, ' ');
    quenor::writeFileLog(quenor::logPath(std::string(name) + ".log"), module, line.substr(0, 511), maxSize, copies);
}

}  // namespace vexcore
