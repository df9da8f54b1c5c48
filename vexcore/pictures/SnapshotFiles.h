#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "vexcore/archive/RecordNames.h"
#include "vexcore/disks/Disk.h"

namespace vexcore {

// Files of pictures on a disk: "snapshot/dev1_10.0.0.5_3/2024-01-31/dev1_10.0.0.5_3_20240131235959.mjpeg", and those
// that wait to be used again in "snapshot/useableDir".

constexpr char SnapshotTop[] = "snapshot";
std::string snapshotPool(const std::string& root);

/// With a number behind its end where the name is taken.
std::string snapshotFileName(const std::string& sourceFolder, std::int64_t beginTime, int number);
/// When a file began, by its name; nothing for a name of another form.
std::optional<std::int64_t> snapshotFileTime(const std::string& name, const std::string& sourceFolder);

/// The names of a folder's picture files. False when it can't be listed.
bool listSnapshotFiles(Disk& disk, const std::string& folder, std::vector<std::string>& names);

/// Gives a file back with all its pictures, and removes folders that hold nothing more. False while somebody writes or
/// reads it.
bool recycleSnapshots(const std::shared_ptr<Disk>& disk, const RecordDay& day, const std::string& fileName);

}  // namespace vexcore
