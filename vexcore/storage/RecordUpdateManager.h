#pragma once

#include <memory>
#include <mutex>
#include <string>
#include <utility>
#include <vector>

namespace vexcore {

class RecordWriter;

/// All files that this process is recording into. Whoever has something to do with a whole disk reaches them here, as
/// before it is unmounted or formatted.
class RecordUpdateManager {
public:
    static RecordUpdateManager& getInstance();

    /// The disk has the name that the application gave it.
    void addWriter(const std::shared_ptr<RecordWriter>& writer, const std::string& diskName);
    void removeWriter(const std::shared_ptr<RecordWriter>& writer);

    // For all disks whose names contain a text. Nobody here calls them.

    /// From now on, what is recorded there is safe as soon as it is written.
    void setUpdateFlagOnDisk(const std::string& diskName) const;
    /// May take long: closes the files. Their cameras go on in others, on the same disk too while it takes recordings.
    void closeWritersOnDisk(const std::string& diskName) const;

private:
    using Writers = std::vector<std::pair<std::string, std::shared_ptr<RecordWriter>>>;
    Writers writersOn(const std::string& diskName) const;

    mutable std::mutex mutex_;  // for moments
    Writers writers_;           // with the names of their disks
};

}  // namespace vexcore
