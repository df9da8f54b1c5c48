#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "vexcore/archive/RecordChoice.h"
#include "vexcore/disks/Disk.h"

namespace vexcore {

// `top` is the folder below the root: "record" or that of pictures.

/// Those that can be read. A place where a disk is missing counts only when recordings lie there: otherwise the disk
/// would look like one without any. Waits for those of which nobody knows yet.
Disks readableOf(const Disks& disks);

/// Whether nothing was ever stored there. Where a disk is missing, nobody knows.
bool isUnused(Disk& disk, const std::string& top = "record");

/// The folders of the cameras that a disk holds recordings of, cleared ones left out. False when the disk can't tell.
bool listSources(Disk& disk, const CameraChoice& cameras, std::vector<std::string>& folders,
                 const std::string& top = "record");

/// The days of one of these folders from one name to another, both included, in their order; an empty end is none.
bool listDays(Disk& disk, const std::string& folder, const std::string& begin, const std::string& end,
              std::vector<std::string>& days, const std::string& top = "record");

/// Visits each day of matching cameras, one camera after the other, until a visit gives false. False when it did, or
/// when something couldn't be listed; the rest is visited nevertheless.
bool forEachDay(Disk& disk, const CameraChoice& cameras, const std::string& begin, const std::string& end,
                const std::function<bool(const RecordDay&)>& visit, const std::string& top = "record");

/// What keeps somebody who has found nothing of some cameras on these days from knowing that there is nothing: a record
/// code, 0 as a rule. A disk that is down isn't waited for again.
int findObstacle(const Disks& disks, const CameraChoice& cameras, const std::string& begin = "",
                 const std::string& end = "");

/// How many recorded files lie in folders of cameras whose names hold a text. Nothing when the disk can't tell.
std::optional<int> countFiles(Disk& disk, const std::string& text = "");

}  // namespace vexcore
