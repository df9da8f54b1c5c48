#include "vexcore/storage/StorageParams.h"

#include <algorithm>

#include "base/log/StdioFile.h"
#include "base/text/Numbers.h"
#include "base/text/Strings.h"

namespace vexcore {

bool StorageParams::load(const std::string& path) {
    quenor::StdioFile file;
    if (!file.open(path.c_str(), quenor::StdioFile::OpenRead)) return false;
    std::string text;
    for (const std::string& line : file.readLines()) text += line + "\n";
    const auto take = [&text](const char* key, int& value) {
        const std::string found = quenor::getKeyValue(text, key);
        if (!found.empty()) value = quenor::leadingInt(found);
    };
    int useMode = takesRandomFile ? -1 : 1;
    take("StorageThreadMaxManagerNumber", servicesPerThread);
    take("StorageThreadRunTimeInterval", threadInterval);
    take("RecordFileUsePercent", fileUsePercent);
    take("RecordFileUseMode", useMode);
    take("TSPrintInterval", printInterval);
    takesRandomFile = useMode == -1;
    fileUsePercent = std::clamp(fileUsePercent, 1, 100);
    return true;
}

const StorageParams& StorageParams::instance() {
    static const StorageParams params = [] {
        StorageParams loaded;
        loaded.load();
        return loaded;
    }();
    return params;
}

}  // namespace vexcore
