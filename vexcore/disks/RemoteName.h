#pragma once

#include <string>

namespace vexcore {

/// How applications name a folder on another computer, account and all: "user(password)@ftp://server/folder" for an FTP
/// server, "user(password)@//server/share" for a share. In the user's name "*" stands before "(", "*" and "@".
struct RemoteName {
    std::string user;
    std::string password;
    std::string server;  // with ":" and the port, if it has one
    std::string folder;  // begins with a slash, or is empty
    bool isFtp = false;

    /// False for a text of another form; backslashes count as slashes.
    bool parse(const std::string& text);
    std::string toString() const;
    bool operator==(const RemoteName&) const = default;
};

/// The name of a disk, folder or file as logs, messages and threads may show it: without user and password.
std::string withoutAccount(const std::string& name);

}  // namespace vexcore
