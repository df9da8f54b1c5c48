#pragma once

#include <cstdint>
#include <string>

namespace vexcore {

/// A log about one subject of recording, searching and disks, in a file of its own.
struct StorageLog {
    const char* name;    // of the file
    const char* module;  // as entries name it
    std::int64_t maxSize;
    int copies;

    /// A line for one event. `place` is the camera, disk or file that it is about; an account in its name stays out.
    void write(const std::string& place, const std::string& event) const;
};

inline constexpr StorageLog PolicyLog{"RecordPolicy", "RecordPolicyManager", 1 << 20, 2},  // who is recorded, and how
    QueryLog{"recordquery", "RecordRetirever", 51'200, 3},                         // searches and playback that failed
    IndexReadingLog{"parserIndexLog", "RecordIndexFileParserEx", 10'240, 3},       // that failed or took long
    RecordReadingLog{"RecordFileReader", "RecordFileReaderWithIndex", 51'200, 1},  // the same for recordings
    SegmentLog{"recordsegment", "SegmentInfoManager", 1 << 20, 2},                 // what was read ahead for searches
    CleanSpaceLog{"cleanSpace", "cleanSpace", 1 << 20, 2},     // recordings that had to go, why, and lack of room
    WriteErrorLog{"recordError", "RecordWriter", 1 << 20, 2},  // writes that failed or took long
    IndexWritingLog{"writeIndex", "writeIndex", 102'400, 1},   // indexes that couldn't be written
    WriteSpeedLog{"WriteSpeed", "WriteSpeed", 10'240, 3},      // of each directory, every ten minutes
    SlowDiskLog{"RecordDirState", "RecordDirStateManager", 10'240, 2},  // directories that are too slow to be used
    DirectoryLog{"recordDir", "recordDir", 51'200, 3},                  // whether they work
    DiskErrorLog{"IOError", "IOError", 1 << 20, 3},                     // why disks failed
    DiskMarkLog{"UIDiskState", "DiskStateCheckThread", 10'240, 3};      // marks that can't be made or taken away

}  // namespace vexcore
