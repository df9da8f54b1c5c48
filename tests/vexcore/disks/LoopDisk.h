#pragma once

#include <cstdio>
#include <string>

#include "platform/Process.h"
#include "tests/TempFolder.h"

/// A disk in a file of its own.
class LoopDisk {
public:
    LoopDisk() {
        const std::string image = folder_ / "image", list = folder_ / "name";
        quenor::runProgram("truncate", {"-s", "16M", image});
        quenor::runProgram("sh", {"-c", "losetup -f --show \"$0\" > \"$1\"", image, list});
        if (std::FILE* file = std::fopen(list.c_str(), "r")) {
            char name[64] = "";
            if (std::fscanf(file, "%63s", name) == 1) path = name;
            std::fclose(file);
        }
    }
    ~LoopDisk() {
        if (!path.empty()) quenor::runProgram("losetup", {"-d", path});
    }
    std::string path;  // empty where the system gives none

private:
    const TempFolder folder_;
};
