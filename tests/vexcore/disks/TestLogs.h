#pragma once

#include <fstream>
#include <sstream>
#include <string>

#include "base/Settings.h"
#include "tests/TempFolder.h"

/// Gives the logs of one test a folder of their own. It has to be there before what writes them, and to outlive it.
class TestLogs {
public:
    TestLogs() { quenor::Settings::instance().logFolder = folder_.path(); }
    ~TestLogs() { quenor::Settings::instance().logFolder.clear(); }

    std::string read(const std::string& name) const {
        std::ostringstream text;
        text << std::ifstream(folder_ / (name + ".log")).rdbuf();
        return text.str();
    }

private:
    const TempFolder folder_;
};
