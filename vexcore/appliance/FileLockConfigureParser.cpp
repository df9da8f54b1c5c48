#include "vexcore/appliance/FileLockConfigureParser.h"

#include "base/ProgramDirectory.h"
#include "base/log/LogFileWriter.h"
#include "base/log/LogFolder.h"
#include "base/text/Numbers.h"
#include "base/text/Strings.h"
#include "platform/StdioFile.h"

namespace vexcore {
namespace {

constexpr char Key[] = "FileLockThreshold";

std::string path() { return quenor::getProgramDirectory() + "FileLockConfigure.ini"; }

}  // namespace

bool FileLockConfigureParser::load() {
    quenor::StdioFile file;
    if (!file.open(path().c_str(), quenor::StdioFile::OpenRead)) return false;
    std::string text;
    for (const std::string& line : file.readLines()) text += line + "\n";
    const std::string found = quenor::getKeyValue(text, Key);
    percent_ = found.empty() ? 25 : quenor::leadingInt(found);
    return true;
}

bool FileLockConfigureParser::update(int percent) {
    percent_ = percent;
    std::string text;
    quenor::appendKeyValueLine(text, Key, std::to_string(percent));
    quenor::StdioFile file;
    const bool saved = file.open(path().c_str(), quenor::StdioFile::OpenWrite | quenor::StdioFile::OpenTruncate) &&
                       file.write(text.data(), static_cast<int>(text.size())) > 0;
    if (!saved) return false;
    quenor::writeFileLog(quenor::logPath("fileLockConfigure.log"), "FileLockConfigureParser",
                         "update threshold : " + std::to_string(percent), 5120, 2);
    return true;
}

}  // namespace vexcore
