#include "vexcore/disks/StorageLog.h"

#include "base/log/LogFileWriter.h"
#include "base/log/LogFolder.h"
#include "vexcore/disks/RemoteName.h"

namespace vexcore {

void StorageLog::write(const std::string& place, const std::string& event) const {
    const std::string line = (place.empty() ? "" : "[" + withoutAccount(place) + "] ") + event;
    quenor::writeFileLog(quenor::logPath(std::string(name) + ".log"), module, line.substr(0, 511), maxSize, copies);
}

}  // namespace vexcore
