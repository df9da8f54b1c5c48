#include <gtest/gtest.h>

#include <string>

#include "dictionary/engine/BinaryForm.h"
#include "vexcore/BlindAbilityV2.h"
#include "vexcore/BlindAreaParamV2.h"
#include "vexcore/ImageFormat.h"
#include "vexcore/SVCStreamParam.h"
#include "vexcore/SourceResolution.h"
#include "vexcore/VideoEncodeQuality.h"
#include "vexcore/VideoSystem.h"
#include "vexcore/domain/RecordXml.h"

namespace vexcore {
namespace {

/// Reads a list, and writes it in the same form.
template <class Record>
std::string rewritten(const std::string& text) {
    std::vector<Record> records;
    EXPECT_TRUE(parseXmlString(text, records)) << text;
    return createXmlString(records);
}

TEST(PictureRecords, KeepTheirOddForms) {
    const std::string areas =
        "<BlindAreaParamList>\n"
        "\t<BlindAreaParam AreaId=\"1\" EnableFlag=\"true\" AreaName=\"Window\">\n"
        "\t\t<ColorParam Red=\"10\" Green=\"20\" Blue=\"30\" Alpha=\"40\" />\n"
        "\t\t<AreaParam TopX=\"1.500000\" TopY=\"2.500000\" Width=\"3.500000\" Height=\"4.500000\" />\n"
        "\t</BlindAreaParam>\n"
        "</BlindAreaParamList>\n";
    EXPECT_EQ(rewritten<BlindAreaParamV2>(areas), areas);
    const std::string sizes =
        "<SourceResolutionList>\n"
        "\t<SourceResolution CameraID=\"1\" VideoSystemId=\"1\" VideoSystemName=\"PAL\" Name=\"HD\" Height=\"720\" "
        "Width=\"1280\" />\n"
        "</SourceResolutionList>\n";
    EXPECT_EQ(rewritten<SourceResolution>(sizes), sizes);
    const std::string streams =
        "<version>\n"
        "\t<SVCStreamParam SourceStreamID=\"1\" SVCStreamID=\"2\" PFrameInterval=\"3\" SVCStreamName=\"Thin\" />\n"
        "</version>\n";
    EXPECT_EQ(rewritten<SVCStreamParam>(streams), streams);

    const std::string ability =
        "<BlindAreaAbility>\n"
        "\t<MaxArea maxBlindAreaNum=\"4\" sizeRate=\"25\" />\n"
        "\t<Type>\n\t\t<Type type=\"1\" />\n\t\t<Type type=\"2\" />\n\t</Type>\n"
        "\t<Color>\n\t\t<Color R=\"10\" G=\"20\" B=\"30\" />\n\t</Color>\n"
        "\t<Alpha>\n\t\t<Alpha alpha=\"40\" />\n\t</Alpha>\n"
        "\t<MosaicSize>\n\t\t<MosaicSize width=\"8\" height=\"16\" />\n\t</MosaicSize>\n"
        "</BlindAreaAbility>\n";
    BlindAbilityV2 blind;
    ASSERT_TRUE(parseXmlString(ability, blind));
    EXPECT_EQ(createXmlString(blind), ability);
    EXPECT_EQ(blind.getMosaicParamList().at(0).getHeight(), 16u);
}

TEST(VideoEncodeQuality, SendsPartsOfAPictureASecond) {
    VideoEncodeQuality quality;
    quality.setFrameRate(7.129);
    quenor::ByteWriter out;
    ASSERT_TRUE(writeBinary(quality, out));
    EXPECT_EQ(out.bytes().size(), 40u);
    quenor::ByteReader in(out.bytes());
    ASSERT_TRUE(readBinary(in, quality));
    EXPECT_DOUBLE_EQ(quality.getFrameRate(), 7.12);
}

TEST(AreaParamV2, IsTheSameWithinAMillionth) {
    AreaParamV2 area, near, far;
    near.setTopX(5e-7);
    far.setHeight(2e-6);
    EXPECT_EQ(area, near);
    EXPECT_FALSE(area == far);
}

TEST(ImageFormat, KnowsTheOlderSizes) {
    const struct {
        int width, height, format, system;
        const char* name;
    } sizes[] = {
        {704, 480, 1, 0, "D1"},        {352, 288, 4, 1, "CIF"},      {240, 160, 5, 0, "QCIF"},
        {640, 368, 10, 2, "640*360"},  {640, 360, 14, 2, "640*360"}, {1920, 1080, 13, 2, "1080P(1920*1080)"},
        {1920, 1088, 0, 2, "no name"},
    };
    for (const auto& size : sizes) {
        char name[17] = "no name";
        EXPECT_EQ(VideoSystem::getVideoSystem(size.width, size.height), size.system);
        EXPECT_EQ(ImageFormat::getImageFormat(size.width, size.height), size.format);
        EXPECT_EQ(ImageFormat::getImageFormatName(size.format, name), size.format != 0);
        EXPECT_STREQ(name, size.name);
    }
    char name[17] = "";
    for (const int id : {-1, 3, 15}) EXPECT_FALSE(ImageFormat::getImageFormatName(id, name)) << id;
}

}  // namespace
}  // namespace vexcore
