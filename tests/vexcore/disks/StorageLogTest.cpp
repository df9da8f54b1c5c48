#include "vexcore/disks/StorageLog.h"

#include <gmock/gmock.h>

#include <fstream>
#include <sstream>

#include "base/Settings.h"
#include "tests/TempFolder.h"

using namespace vexcore;

TEST(StorageLog, KeepsEachSubjectInItsFileAndAccountsOut) {
    const TempFolder folder;
    quenor::Settings::instance().logFolder = folder / "";
    CleanSpaceLog.write("gate(secret)@ftp://10.0.0.1/record/a.ts", "deleted");
    QueryLog.write("", "query failed nRet:-708");
    quenor::Settings::instance().logFolder.clear();
    const auto read = [&](const char* name) {
        std::ostringstream text;
        text << std::ifstream(folder / name).rdbuf();
        return text.str();
    };
    EXPECT_THAT(read("cleanSpace.log"), testing::EndsWith(",[cleanSpace] [ftp://10.0.0.1/record/a.ts] deleted\n"));
    EXPECT_THAT(read("recordquery.log"), testing::EndsWith(",[RecordRetirever] query failed nRet:-708\n"));
}
