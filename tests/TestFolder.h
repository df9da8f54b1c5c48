#pragma once

#include <string>

/// Where the files of tests/ lie. In a file of its own, since another clone then finds all others compiled.
std::string testFolder();
