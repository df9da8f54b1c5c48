#include "tests/TestFolder.h"

std::string testFolder() { return TEST_FOLDER; }
