#include <gtest/gtest.h>

#include <string>

#include "dictionary/engine/BinaryForm.h"
#include "vexcore/VideoOSDInfo.h"
#include "vexcore/VideoOSDInfoEx.h"
#include "vexcore/domain/RecordXml.h"

namespace vexcore {
namespace {

using namespace std::string_literals;

const std::string gate936 = "\xB4\xF3\xC3\xC5 1";           // in code page 936
const std::string gateUtf8 = "\xE5\xA4\xA7\xE9\x97\xA8 1";  // the same text
const std::string tooLongAsUtf8 = [] {
    std::string text;
    for (int i = 0; i < 128; ++i) text += "\xB4\xF3";
    return text;
}();

OSDInfoEx item(int type, const std::string& text) {
    OSDInfoEx made;
    EXPECT_TRUE(made.setOSDType(type) && made.setOSDEnableFlag(true) && made.setX(12.5) && made.setY(0.25F));
    EXPECT_TRUE(made.setInfo(text.c_str()));
    return made;
}

std::string listWith(const std::string& text) {
    return "<VideoOSDInfoExList>\n"
           "\t<VideoOSDInfoEx CameraId=\"3\">\n"
           "\t\t<OSDInfoList>\n"
           "\t\t\t<OSDInfo OSDType=\"1\" OSDEnableFlag=\"true\" X=\"12.500000\" Y=\"0.250000\" Info=\"" +
           text +
           "\" />\n"
           "\t\t</OSDInfoList>\n"
           "\t</VideoOSDInfoEx>\n"
           "</VideoOSDInfoExList>\n";
}

TEST(VideoOSDInfoEx, TravelsInUtf8WhateverItIsGiven) {
    for (const std::string& text : {gate936, gateUtf8}) {
        VideoOSDInfoEx camera;
        EXPECT_TRUE(camera.setCameraId(3) && camera.setOSDInfoList({item(1, text)}));
        EXPECT_EQ(createXmlString(std::vector{camera}), listWith(gateUtf8));

        std::vector<VideoOSDInfoEx> read;
        EXPECT_TRUE(parseXmlString(listWith(text), read));
        EXPECT_EQ(read, std::vector{camera});
    }
}

TEST(VideoOSDInfoEx, CutsATextThatBecomesTooLongAtAWholeLetter) {
    VideoOSDInfoEx camera;
    camera.setOSDInfoList({item(1, tooLongAsUtf8), item(2, gate936)});
    std::string whole;
    for (int i = 0; i < 85; ++i) whole += "\xE5\xA4\xA7";
    EXPECT_EQ(camera.getOSDInfoList()[0].getInfo(), whole);
    EXPECT_EQ(camera.getOSDInfoList()[1].getInfo(), gateUtf8);
}

TEST(VideoOSDInfoEx, FindsTheFirstTextOfAType) {
    VideoOSDInfoEx camera;
    camera.setOSDInfoList({item(1, "time"), item(2, "first"), item(2, "second")});
    OSDInfoEx found;
    EXPECT_TRUE(camera.findOSDInfo(2, found));
    EXPECT_STREQ(found.getInfo(), "first");
    EXPECT_FALSE(camera.findOSDInfo(3, found));
    EXPECT_STREQ(found.getInfo(), "first");
}

std::string bodyWith(const std::string& text) {
    return "\0\0\0\1"
           "\0\0\0\3"
           "\0\0\0\2"
           "\0\0\0\1"
           "\0\0\0\4"
           "\1"
           "\0\0\0\x0A"
           "\xFF\xFF\xFF\xFF"
           "\0\0\0"s +
           static_cast<char>(text.size()) + text;
}

TEST(VideoOSDInfo, TravelsInUtf8WhateverItIsGiven) {
    for (const std::string& text : {gate936, gateUtf8, std::string()}) {
        const std::string sent = text.empty() ? text : gateUtf8;
        OSDInfo info;
        EXPECT_TRUE(info.setOSDType(4) && info.setOSDEnableFlag(true) && info.setTopX(10) && info.setTopY(-1));
        EXPECT_TRUE(info.setInfo(text.c_str()));
        VideoOSDInfo camera;
        EXPECT_TRUE(camera.setCameraId(3) && camera.setImageFormatId(2));
        camera.getOSDInfoList()->push_back(info);
        quenor::ByteWriter out;
        EXPECT_TRUE(quenor::writeBinary(std::vector{camera}, out));
        EXPECT_EQ(out.bytes(), bodyWith(sent));

        const std::string body = bodyWith(text);
        quenor::ByteReader in(body);
        std::vector<VideoOSDInfo> read;
        EXPECT_TRUE(quenor::readBinary(in, read));
        camera.setOSDInfoList({info});
        EXPECT_EQ(read, std::vector{camera});
        EXPECT_EQ(camera.getOSDInfoList()->front().getInfo(), sent);
    }
}

}  // namespace
}  // namespace vexcore
