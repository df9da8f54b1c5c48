#pragma once

#include <stdlib.h>
#include <unistd.h>

#include <filesystem>
#include <mutex>
#include <set>
#include <stdexcept>
#include <string>
#include <system_error>

/// A folder of its own for one test, gone with everything in it afterwards, also when the test ends its program.
class TempFolder {
public:
    TempFolder() : path_(std::filesystem::temp_directory_path() / "vex-test-XXXXXX") {
        if (mkdtemp(path_.data()) == nullptr) throw std::runtime_error("no temporary folder");
        const std::lock_guard guard(present_.mutex);
        present_.paths.insert(path_);
    }
    ~TempFolder() {
        remove(path_);
        const std::lock_guard guard(present_.mutex);
        present_.paths.erase(path_);
    }
    TempFolder(const TempFolder&) = delete;
    TempFolder& operator=(const TempFolder&) = delete;

    const std::string& path() const { return path_; }
    std::string operator/(const std::string& name) const { return path_ + "/" + name; }

private:
    static void remove(const std::string& path) {
        // Threads that nobody waits for, as their disk may hang, may still make or delete something there.
        std::error_code error;
        do std::filesystem::remove_all(path, error);
        while (error == std::errc::no_such_file_or_directory || error == std::errc::directory_not_empty);
    }

    /// Older than whatever a test uses, so it ends after all that.
    struct Present {
        Present() : owner(getpid()) {}
        ~Present() {
            if (getpid() != owner) return;  // a child has these folders from its parent
            for (const std::string& path : paths) remove(path);
        }
        const pid_t owner;
        std::mutex mutex;
        std::set<std::string> paths;
    };
    static inline Present present_;

    std::string path_;
};
