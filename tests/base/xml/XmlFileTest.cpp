/*
 * Checks loading XML from a file into a document and saving it again, in a folder made for the
 * test. One document serves for both directions, so a save writes what the last load left in it.
 * Failures are provoked by missing paths, a full disk and unusable content.
 */
#include "base/xml/XmlFile.h"

#include <gtest/gtest.h>

#include <fstream>

#include "base/Settings.h"
#include "platform/DiskFault.h"
#include "tests/TempFolder.h"

namespace quenor {
namespace {

class XmlFileTest : public testing::Test {
protected:
    // The stream is a temporary, so the file is closed and complete when the function returns.
    void write(const std::string& text) const { std::ofstream(path_, std::ios::binary) << text; }
    std::string read() const {
        std::ifstream file(path_, std::ios::binary);
        return {std::istreambuf_iterator<char>(file), {}};
    }

    // Must stay declared before the path, which is built from it.
    const TempFolder folder_;
    const std::string path_ = folder_ / "settings.xml";
    XmlDocument document_;
};

TEST_F(XmlFileTest, ReadsFilesOfAnySystemAndWritesThemBack) {
    for (const std::string end : {"\n", "\r\n", "\r"}) {
        write("\xEF\xBB\xBF<?xml version=\"1.0\"?>" + end + "<r a=\"one" + end + "two\">" + end + "<b/></r>" + end);
        ASSERT_TRUE(loadXmlFile(path_, document_));
        // Every kind of line end arrives as a single \n, also inside a value.
        EXPECT_EQ(document_.root().attribute("a").value(), "one\ntwo");
    }
    // The line end in the value is written as a character number, so it survives the next load.
    // The declaration is not written.
    const std::string text = "<r a=\"one&#x0A;two\">\n\t<b />\n</r>\n";
    ASSERT_TRUE(saveXmlFile(path_, document_));
    EXPECT_EQ(read(), text);
    ASSERT_TRUE(saveXmlFile(path_, document_, true));
    EXPECT_EQ(read(), "\xEF\xBB\xBF" + text);
}

TEST_F(XmlFileTest, TellsWhatFailed) {
    write("<r/>");
    ASSERT_TRUE(loadXmlFile(path_, document_));
    EXPECT_FALSE(saveXmlFile(folder_ / "missing/file", document_));
    {
        const DiskFault full(folder_ / "", DiskFault::Full);
        EXPECT_FALSE(saveXmlFile(path_, document_));
    }
    EXPECT_FALSE(loadXmlFile(folder_ / "missing", document_));
    // A failed load empties the document, and an empty document cannot be saved, so the next save
    // fails although its path is good.
    EXPECT_FALSE(document_.root());
    EXPECT_FALSE(saveXmlFile(path_, document_));
    for (const std::string& text : {std::string(), std::string("<r>"), std::string(Settings().xmlBytes + 1, ' ')}) {
        write(text);
        // Only the size is printed, as one of the texts is over 8 MiB long.
        EXPECT_FALSE(loadXmlFile(path_, document_)) << text.size();
    }
}

}  // namespace
}  // namespace quenor
