#pragma once

#include <cstdint>
#include <optional>
#include <string>

namespace vexcore {

// Where recordings lie below the root of a disk, and how their files are named:
//     record/dev1_10.0.0.5_3/2024-01-31/dev1_10.0.0.5_3_20240131235959.ts
// Pictures lie in "snapshot" instead of "record", in the same manner.
// Device ids come from devices and file names from shares, so each name is looked at before it becomes part of a path.
// Times are seconds since 1970 on the recorder's clock on the wall.

/// One camera of a device. Its address is part of the names, so after a change it has a second folder.
struct RecordSource {
    std::string deviceId;
    std::string deviceIp;
    int camera = 0;

    /// Whether it is the same camera, wherever it has moved.
    bool isSameCamera(const RecordSource& other) const { return deviceId == other.deviceId && camera == other.camera; }
    auto operator<=>(const RecordSource&) const = default;
};

/// Whether a text can be a part of a file's name that stays in its folder.
bool isNamePart(const std::string& text);

/// Empty when a part of it can't be in a name. Colons of an address become hyphens.
std::string sourceFolderName(const RecordSource& source);
/// Reads a name from its end, as device ids may hold "_". Folders that were cleared, "..._3_move", give nothing.
std::optional<RecordSource> parseSourceFolder(const std::string& name);
/// Reads the name of a folder that was cleared. When another one waits to be emptied, it ends in "_move_move".
std::optional<RecordSource> parseClearedFolder(const std::string& name);

/// As in "2024-01-31". Times end in 2106.
std::string dayName(std::int64_t time);
/// The time when that day began.
std::optional<std::int64_t> parseDayName(const std::string& name);

/// What the name of a recording says. Files that were made beforehand have a number, which their names keep.
struct RecordFileName {
    RecordSource source;
    std::int64_t beginTime = 0;
    int number = -1;
};
/// As in "dev1_10.0.0.5_3_20240131235959.ts", or "00007-dev1_..." with a number.
std::string recordFileName(const std::string& sourceFolder, std::int64_t beginTime, int number = -1);
/// A digit may follow the ".ts", where a name was taken. The folder that a file lies in tells ids that begin like a
/// number, "12345-gate", from numbers.
std::optional<RecordFileName> parseRecordFileName(const std::string& name, const std::string& sourceFolder = "");

/// The three kinds of index that a day may have.
enum class IndexKind { Main = 0, Backup = 1, Repaired = 3 };
inline constexpr IndexKind AllIndexes[] = {IndexKind::Main, IndexKind::Repaired, IndexKind::Backup};

/// A camera's day on one disk.
struct RecordDay {
    std::string root;
    std::string source;  // the folder's name
    std::string day;
    std::string top = "record";

    std::string folder() const { return sourceFolder() + "/" + day; }
    std::string sourceFolder() const { return recordFolder(root, top) + "/" + source; }
    std::string file(const std::string& name) const { return folder() + "/" + name; }
    std::string index(IndexKind kind = IndexKind::Main) const;
    /// There while anything of the day is locked. On a disk without indexes it names these recordings, one a line;
    /// where it is empty, all of them are.
    std::string lockMark() const { return file("record.lock"); }

    static std::string recordFolder(const std::string& root, const std::string& top = "record") {
        return root + (root.ends_with('/') ? "" : "/") + top;
    }
    auto operator<=>(const RecordDay&) const = default;
};

/// Whether a name is one of a recording, with a number behind its end or without.
bool isRecordFile(const std::string& name);

}  // namespace vexcore
