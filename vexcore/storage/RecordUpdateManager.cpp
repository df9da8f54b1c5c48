#include "vexcore/storage/RecordUpdateManager.h"

#include <algorithm>
#include <iterator>

#include "vexcore/storage/RecordWriter.h"

namespace vexcore {

RecordUpdateManager& RecordUpdateManager::getInstance() {
    static auto& manager = *new RecordUpdateManager;  // never destroyed: cameras are recorded until the very end
    return manager;
}

void RecordUpdateManager::addWriter(const std::shared_ptr<RecordWriter>& writer, const std::string& diskName) {
    const std::lock_guard guard(mutex_);
    writers_.emplace_back(diskName, writer);
}

void RecordUpdateManager::removeWriter(const std::shared_ptr<RecordWriter>& writer) {
    const std::lock_guard guard(mutex_);
    std::erase_if(writers_, [&](const auto& known) { return known.second == writer; });
}

RecordUpdateManager::Writers RecordUpdateManager::writersOn(const std::string& diskName) const {
    const std::lock_guard guard(mutex_);
    Writers found;
    std::copy_if(writers_.begin(), writers_.end(), std::back_inserter(found),
                 [&](const auto& known) { return known.first.find(diskName) != std::string::npos; });
    return found;
}

void RecordUpdateManager::setUpdateFlagOnDisk(const std::string& diskName) const {
    for (const auto& [disk, writer] : writersOn(diskName)) writer->setUpdateFlag();
}

void RecordUpdateManager::closeWritersOnDisk(const std::string& diskName) const {
    for (const auto& [disk, writer] : writersOn(diskName)) writer->close();
}

}  // namespace vexcore
