#pragma once

#include "tests/vexcore/life/Drives.h"

namespace life {

/// A simulated FTP server, whose files lie on one of the drives. What is wrong with that drive, its clients meet.
/// Servers differ in what they know and say.
struct FtpServer {
    const Drive* drive = nullptr;  // null where a life has no server
    bool listsAsDos = false;       // not as Unix
    bool tellsSizes = true;        // when asked for a single file
    bool removesFull = false;      // folders with all that they hold
    int mostConnections = 0;
    int fullCode = 0;         // what it says when nothing fits any more
    bool hasRefused = false;  // something that was recorded; the recorder may keep to less room for a day
};
extern FtpServer* ftpServer;

/// Has that drive belong to a server of some kind.
void buildFtpServer(Drive& drive);
/// Starts it, or ends it when it is to be off.
void followFtpServer();

}  // namespace life
