#include "vexcore/archive/StorageParams.h"

#include "base/log/DebugPrinter.h"
#include "base/text/Numbers.h"
#include "base/text/Strings.h"
#include "platform/StdioFile.h"

namespace vexcore {
namespace {

constexpr struct {
    const char* key;
    const char* shown;
    std::atomic<int> StorageParams::*value;
} Keys[] = {
    {"StorageThreadMaxManagerNumber", "Storage_Thread_Max_Manager_Number", &StorageParams::servicesPerThread},
    {"StorageThreadRunTimeInterval", "Storage_Thread_Run_Time_Interval", &StorageParams::threadInterval},
    {"RecordFileUsePercent", "Record_File_Use_Percent", &StorageParams::fileUsePercent},
    {"RecordFileUseMode", "Record_File_Use_Mode", &StorageParams::fileUseMode},
    {"IndexReadTimeout", "Index_Read_Timeout", &StorageParams::indexReadTimeout},
    {"RecordReadTimeout", "Record_Read_Timeout", &StorageParams::recordReadTimeout},
    {"TSPrintInterval", "TSFrameQueue_Print_Interval", &StorageParams::printInterval},
    {"DualDiskStoragePolicy", "Dual_Disk_Storage_Policy", &StorageParams::dualDiskStoragePolicy},
    {"DiskReferenceCountLimit", "Disk_Reference_Count_Limit", &StorageParams::diskReferenceCountLimit},
};

}  // namespace

bool StorageParams::load(const std::string& path) {
    quenor::StdioFile file;
    if (!file.open(path.c_str(), quenor::StdioFile::OpenRead)) return false;
    std::string text;
    for (const std::string& line : file.readLines()) text += line + "\n";
    for (const auto& [key, shown, value] : Keys) {
        const std::string found = quenor::getKeyValue(text, key);
        if (!found.empty()) this->*value = quenor::leadingInt(found);
        quenor::DebugPrinter::print(3, "%s:%d \n", shown, (this->*value).load());
    }
    return true;
}

StorageParams& StorageParams::instance() {
    static StorageParams params;
    static const bool isLoaded = params.load();
    static_cast<void>(isLoaded);
    return params;
}

}  // namespace vexcore
