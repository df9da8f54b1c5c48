#include "pelorus/searcher/engine/SearcherToolConfigReader.h"

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <system_error>

#include "base/ProgramDirectory.h"
#include "base/text/Conversion.h"
#include "pelorus/searcher/engine/InstalledConfig.h"

namespace pelorus {
namespace {

constexpr const char* fileName = "SearcherToolConfig.ini";

std::string ownConfigFolder() {
    if (const char* chosen = std::getenv("XDG_CONFIG_HOME"); chosen && *chosen) return chosen;
    const char* home = std::getenv("HOME");
    return std::string(home ? home : "") + "/.config";
}

/// The texts of the installed file: those of its language, else English ones.
std::string installedText(const std::string& section, std::string_view key) {
    static const quenor::IniFile installed = quenor::IniFile::ofText(installedConfig);
    return installed.getText(section, key, installed.getText("UI_1", key));
}

}  // namespace

std::string SearcherToolConfigReader::getConfigFilePath() {
    const std::string shipped = quenor::getProgramDirectory() + "config/" + fileName;
    if (std::fstream(shipped).is_open()) return shipped;  // for reading and writing
    const std::string own = ownConfigFolder() + "/pelorus/" + fileName;
    std::error_code failed;
    return std::filesystem::exists(own, failed) ? own : shipped;
}

SearcherToolConfigReader::SearcherToolConfigReader(const std::string& path) : file_(path) {}

int SearcherToolConfigReader::readLanguage() const { return file_.getInt("LANGUAGE", "language", 1); }

std::string SearcherToolConfigReader::readUIText(std::string_view key) const {
    const std::string section = "UI_" + std::to_string(readLanguage());
    return file_.getText(section, key, installedText(section, key));
}

bool SearcherToolConfigReader::readLogoSupport() const {
    bool supported = false;
    return quenor::stringToBool(file_.getText("LOGO", "isSupport"), supported) && supported;
}

}  // namespace pelorus
