#include <gtest/gtest.h>

#include "vexcore/DetectionAreaV2.h"
#include "vexcore/PolygonArea.h"
#include "vexcore/domain/RecordXml.h"

namespace vexcore {
namespace {

TEST(PolygonArea, HoldsItsCornersAsChildren) {
    PolygonArea region;
    region.addPoint(1.5f, 2.5f);
    region.addPoint(QNPoint(3, 4));
    const std::string text =
        "<PolygonArealist>\n"
        "\t<QNPoint AttrXval=\"1.500000\" AttrYval=\"2.500000\" />\n"
        "\t<QNPoint AttrXval=\"3.000000\" AttrYval=\"4.000000\" />\n"
        "</PolygonArealist>\n";
    EXPECT_EQ(createXmlString(region), text);
    PolygonArea read;
    EXPECT_TRUE(parseXmlString(text, read));
    EXPECT_EQ(read, region);
    region.addPoint(region.getVecPoints().front());
    EXPECT_EQ(region.getVecPoints().back(), QNPoint(1.5f, 2.5f));
}

TEST(DetectionAreaV2, CarriesItsMapInBase64) {
    DetectionAreaV2 area;
    area.setWidthCellNumber(8);
    area.setHighCellNumber(3);
    const std::string empty = "<DetectionAreaV2 WidthCellNumber=\"8\" HighCellNumber=\"3\" />\n";
    EXPECT_EQ(createXmlString(area), empty);
    EXPECT_EQ(area.setData("\1\2\3", 3), 0);
    const std::string text =
        "<DetectionAreaV2 WidthCellNumber=\"8\" HighCellNumber=\"3\" Data=\"AQID\" DataLength=\"4\" />\n";
    EXPECT_EQ(createXmlString(area), text);
    DetectionAreaV2 read;
    EXPECT_TRUE(parseXmlString(text, read));
    EXPECT_EQ(read, area);

    EXPECT_EQ(area.setData(nullptr, 5), -4);
    EXPECT_EQ(area.setData("x", -1), -4);
    EXPECT_EQ(read, area);
    EXPECT_EQ(area.setData(area.getData() + 1, 2), 0);
    EXPECT_EQ(std::string(area.getData(), 2), "\2\3");
    EXPECT_EQ(area.setData("", 0), 0);
    EXPECT_EQ(area.getData(), nullptr);
}

TEST(DetectionAreaV2, ChecksWhatADeviceSaysOfItsMap) {
    struct {
        const char* attributes;
        bool isRead;
        int bytes;
    } const cases[] = {
        {"Data='AQID' DataLength='4'", true, 3},     {"Data='AQID' DataLength='2000000000'", true, 3},
        {"Data='AQIDBAUG' DataLength='4'", true, 3}, {"Data='AQID'", true, 0},
        {"Data='AQID' DataLength='-1'", false, 0},   {"Data='AQ!D' DataLength='4'", false, 0},
    };
    for (const auto& [attributes, isRead, bytes] : cases) {
        DetectionAreaV2 area;
        EXPECT_EQ(parseXmlString("<DetectionAreaV2 " + std::string(attributes) + " />", area), isRead) << attributes;
        EXPECT_EQ(area.getDataLength(), bytes) << attributes;
    }
}

}  // namespace
}  // namespace vexcore
