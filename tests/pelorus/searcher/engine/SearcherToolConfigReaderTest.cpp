#include "pelorus/searcher/engine/SearcherToolConfigReader.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>

#include "base/Settings.h"
#include "tests/TempFolder.h"

namespace pelorus {
namespace {

class SearcherToolConfigReaderTest : public testing::Test {
protected:
    SearcherToolConfigReader read(const std::string& text) {
        std::ofstream(folder_ / "test.ini") << text;
        return SearcherToolConfigReader(folder_ / "test.ini");
    }

    const TempFolder folder_;
};

}  // namespace

TEST_F(SearcherToolConfigReaderTest, ChoosesTheTextsOfTheLanguage) {
    const std::string texts = "[UI_1]\nlabel_DeviceIP=Device IP:\n[UI_2]\nlabel_DeviceIP=设备 IP:\n";
    EXPECT_EQ(read(texts).readUIText("label_DeviceIP"), "Device IP:");
    EXPECT_EQ(read(texts + "[LANGUAGE]\nlanguage=2\n").readUIText("LABEL_DEVICEIP"), "设备 IP:");
}

TEST_F(SearcherToolConfigReaderTest, AMissingTextIsThatOfTheInstalledFile) {
    EXPECT_EQ(read("[LANGUAGE]\nlanguage=2\n").readUIText("label_DeviceIP"), "设备 IP(&I):");
    EXPECT_EQ(read("[LANGUAGE]\nlanguage=3\n").readUIText("label_DeviceIP"), "Device &IP:");
    EXPECT_EQ(read("[UI_1]\nlabel_DeviceIP=\n").readUIText("label_DeviceIP"), "") << "somebody wants it so";

    const SearcherToolConfigReader missing(folder_ / "missing.ini");
    EXPECT_FALSE(missing.isReadable());
    EXPECT_EQ(missing.readUIText("label_DeviceIP"), "Device &IP:");
    for (const std::string& useless : {std::string(), std::string(4096, '\0'), std::string("\x89PNG\r\n\x1a\n")}) {
        const auto config = read(useless);
        EXPECT_TRUE(config.isReadable() && config.isEmpty());
        EXPECT_EQ(config.readUIText("label_DeviceIP"), "Device &IP:");
    }
}

TEST_F(SearcherToolConfigReaderTest, ReadsTheProposedValues) {
    const auto config = read(
        "[DEFAULT]\nSubnetMask=255.0.0.0\nGateway=10.0.0.1\nPrimaryDNSIp=10.0.0.2\n"
        "SpareDNSIp=10.0.0.3\nUserName=guard\nPassword=x y\nCipherKey=0123\n");
    EXPECT_EQ(config.readSubnetMask(), "255.0.0.0");
    EXPECT_EQ(config.readGateway(), "10.0.0.1");
    EXPECT_EQ(config.readPrimaryDNSIp(), "10.0.0.2");
    EXPECT_EQ(config.readSpareDNSIp(), "10.0.0.3");
    EXPECT_EQ(config.readUserName(), "guard");
    EXPECT_EQ(config.readPassword(), "x y");
    EXPECT_EQ(config.readCipherKey(), "0123");
    EXPECT_EQ(SearcherToolConfigReader(folder_ / "missing.ini").readUserName(), "");
}

TEST_F(SearcherToolConfigReaderTest, ShowsALogoOnlyWhenTheFileSaysTrue) {
    EXPECT_TRUE(read("[LOGO]\nisSupport=TRUE\n").readLogoSupport());
    for (const char* text : {"", "[LOGO]\nisSupport=false\n", "[LOGO]\nisSupport=yes\n"}) {
        EXPECT_FALSE(read(text).readLogoSupport()) << text;
    }
}

TEST_F(SearcherToolConfigReaderTest, AnOwnFileCountsWhenTheProgramsCannotBeWritten) {
    std::filesystem::create_directories(folder_ / "program/config");
    std::filesystem::create_directories(folder_ / "home/pelorus");
    const std::string shipped = folder_ / "program/config/SearcherToolConfig.ini";
    const std::string own = folder_ / "home/pelorus/SearcherToolConfig.ini";
    quenor::Settings::instance().programFolder = folder_ / "program";
    setenv("XDG_CONFIG_HOME", (folder_ / "home").c_str(), 1);

    EXPECT_EQ(SearcherToolConfigReader::getConfigFilePath(), shipped);
    std::ofstream(own) << "\n";
    EXPECT_EQ(SearcherToolConfigReader::getConfigFilePath(), own);
    std::ofstream(shipped) << "\n";
    EXPECT_EQ(SearcherToolConfigReader::getConfigFilePath(), shipped);

    unsetenv("XDG_CONFIG_HOME");
    quenor::Settings::instance().programFolder.clear();
}

}  // namespace pelorus
