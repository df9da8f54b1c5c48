#pragma once

#include <stdlib.h>

#include <filesystem>
#include <stdexcept>
#include <string>
#include <system_error>

/// A folder of its own for one test, gone with everything in it afterwards.
class TempFolder {
public:
    TempFolder() : path_(std::filesystem::temp_directory_path() / "vex-test-XXXXXX") {
        if (mkdtemp(path_.data()) == nullptr) throw std::runtime_error("no temporary folder");
    }
    ~TempFolder() {
        // Threads that nobody waits for, as their disk may hang, may still make or delete something there.
        std::error_code error;
        do std::filesystem::remove_all(path_, error);
        while (error == std::errc::no_such_file_or_directory || error == std::errc::directory_not_empty);
    }
    TempFolder(const TempFolder&) = delete;
    TempFolder& operator=(const TempFolder&) = delete;

    const std::string& path() const { return path_; }
    std::string operator/(const std::string& name) const { return path_ + "/" + name; }

private:
    std::string path_;
};
