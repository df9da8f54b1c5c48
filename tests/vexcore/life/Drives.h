#pragma once

#include <algorithm>
#include <cstdint>
#include <string>

#include "tests/vexcore/life/Machine.h"
#include "tests/vexcore/life/Throughput.h"
#include "vexcore/disks/Disk.h"

namespace life {

/// A small disk of the machine, a file system in memory. What goes wrong with it, the recorder meets at each touch.
struct Drive {
    enum Trouble {
        None,
        Slow,      // each access takes a while
        ReadOnly,  // nothing can be changed
        Gone,      // nothing can be read either
        Hangs,     // nobody gets an answer
        TakenOut,  // nothing is mounted at its place
        Breaks,    // transfers, in its place on a server
    };
    static constexpr int ServerPort = 2121;

    char root[200] = "";
    bool isForBackups = false;
    bool isServer = false;  // which the recorder reaches by FTP
    int files = 0;          // that recordings may take
    Trouble trouble = None;
    std::int64_t delay = 0;
    std::int64_t pace = 0;     // how long a write takes at most while nothing is wrong
    std::int64_t changed = 0;  // its trouble, or its settings
    std::int64_t nextChange = 0;
    bool isFull = false;  // of what others have put there
    Throughput throughput;

    /// The recorder's for it.
    std::string name() const;
    vexcore::DiskKind kind() const { return isServer ? vexcore::DiskKind::Ftp : vexcore::DiskKind::Local; }
    std::string path(const std::string& name) const { return std::string(root) + "/" + name; }
    /// Others fill it, or take their files away again.
    void fillUp();
    void makeRoom();
};

struct Drives {
    static constexpr int Most = 4;
    Drive all[Most];
    int count = 0;
    int mostFiles = 30;            // on one of them
    int yields = 4;                // one of so many touches lets another thread run
    std::int64_t lastArrival = 0;  // of something that a backup disk had
    Drive* begin() { return all; }
    Drive* end() { return all + count; }
    /// Whether something has happened to one of them since then, or transfers still break, so that nobody knows what he
    /// finds.
    bool haveChanged(std::int64_t since) {
        return std::any_of(begin(), end(), [&](const Drive& drive) {
            return drive.changed >= since || drive.trouble == Drive::Breaks;
        });
    }
};
extern Drives* drives;

/// Mounts one more disk of that size in a folder.
Drive& addDrive(const std::string& folder, std::int64_t size);
void removeDrives();
void beginTrouble(Drive& drive, Drive::Trouble trouble, std::int64_t delay = 0);
void endTrouble(Drive& drive);
const char* nameOf(Drive::Trouble trouble);

}  // namespace life
