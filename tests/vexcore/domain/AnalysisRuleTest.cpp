/*
 * Checks how rules for video analysis, and the abilities a device reports for them, are written as
 * XML and read back. twoRegions and twoRegionsXml describe one rule twice, as an object and as
 * text, and are compared in both directions. The other tests read short texts with parts left out
 * or too many, and pin down which gaps are errors, which get defaults and what is dropped.
 */
#include <gtest/gtest.h>

#include "vexcore/CameraMovedParam.h"
#include "vexcore/IntelligenceAnalyseAbility.h"
#include "vexcore/MultiTripWireParam.h"
#include "vexcore/PerimeterParam.h"
#include "vexcore/domain/RecordXml.h"

namespace vexcore {
namespace {

PerimeterParam twoRegions() {
    PerimeterParam rule;
    rule.setDeviceID("camera-7");
    rule.setCameraID(1);
    rule.setEnable(true);
    rule.setAlarmInterval(10);
    AlarmOutAction siren;
    siren.setAlarmOutId(2);
    siren.setAlarmOutFlag(1);
    rule.setAlarmOutActionList({siren});
    rule.setIsGetDetail(true);

    std::vector<PerimeterRegionParam> regions(2);
    PolygonArea yard;
    // These fractions are exact in binary, so six decimals in the text bring back equal floats.
    yard.addPoint(1.5f, 2.5f);
    yard.addPoint(3, 4);
    yard.addPoint(0, 4.25f);
    regions[0].setRegion(yard);
    regions[0].setSensitivity(5);
    DetectionAreaV2 grid;
    grid.setWidthCellNumber(8);
    grid.setHighCellNumber(3);
    // Written as base64: F0 0F AA splits into the six-bit values 60, 0, 62 and 42, which are 8, A,
    // + and q. DataLength in the text is 4, the length of "8A+q", not the three bytes given here.
    grid.setData("\xF0\x0F\xAA", 3);
    regions[0].setDetectionAreaV2(grid);
    // The second region has a single point and no grid. Its grid element is still written, with
    // two zeros and without Data and DataLength.
    PolygonArea gate;
    gate.addPoint(100, 200);
    regions[1].setRegion(gate);
    regions[1].setTargetTypeConstrain(false);
    // Lies below the smallest size, which stays at 1000. Both numbers travel as they are, and the
    // region isn't refused.
    regions[1].setMaxTargetSize(90);
    rule.setPerimeterRegionParamList(regions);
    return rule;
}

// Compared as a whole, so tabs, the order of attributes and the last line break count too.
const std::string twoRegionsXml = R"(<PerimeterParam IsGetDetail="true">
	<IntelligeBaseParam DeviceId="camera-7" CameraId="1" Enable="true" AlarmInterval="10">
		<AlarmOutActionList>
			<AlarmOutAction DeviceId="" AlarmOutId="2" AlarmOutFlag="1" EventTypeId="0" />
		</AlarmOutActionList>
		<AlarmPTZActionList />
		<AlarmRecordActionList />
		<AlarmOverlayActionList />
		<ScheduleTimeParam DeviceId="" CameraId="0">
			<ScheduleWeekList />
			<ScheduleTimeSegmentList />
		</ScheduleTimeParam>
	</IntelligeBaseParam>
	<RegionList>
		<Region TargetTypeConstrain="true" TargetType="1" TargetSizeConstrain="false" MinTargetSize="1000" MaxTargetSize="100000" Sensitivity="5">
			<PolygonArealist>
				<QNPoint AttrXval="1.500000" AttrYval="2.500000" />
				<QNPoint AttrXval="3.000000" AttrYval="4.000000" />
				<QNPoint AttrXval="0.000000" AttrYval="4.250000" />
			</PolygonArealist>
			<DetectionAreaV2 WidthCellNumber="8" HighCellNumber="3" Data="8A+q" DataLength="4" />
		</Region>
		<Region TargetTypeConstrain="false" TargetType="1" TargetSizeConstrain="false" MinTargetSize="1000" MaxTargetSize="90" Sensitivity="1">
			<PolygonArealist>
				<QNPoint AttrXval="100.000000" AttrYval="200.000000" />
			</PolygonArealist>
			<DetectionAreaV2 WidthCellNumber="0" HighCellNumber="0" />
		</Region>
	</RegionList>
</PerimeterParam>
)";

TEST(AnalysisRule, TravelsWithAGridAndTwoPolygons) {
    EXPECT_EQ(createXmlString(twoRegions()), twoRegionsXml);
    PerimeterParam read;
    EXPECT_TRUE(parseXmlString(twoRegionsXml, read));
    EXPECT_EQ(read, twoRegions());

    PerimeterParam other = read;
    std::vector<PerimeterRegionParam> regions = other.getPerimeterRegionParamList();
    DetectionAreaV2 grid = regions[0].getDetectionAreaV2();
    // Differs from the first grid in one bit of its last byte, so equality has to reach down to
    // the data of a region.
    grid.setData("\xF0\x0F\xAB", 3);
    regions[0].setDetectionAreaV2(grid);
    other.setPerimeterRegionParamList(regions);
    EXPECT_FALSE(read == other);
    // Goes back to an equal rule first, so that the flag is the one difference left.
    other = read;
    other.setEnable(false);  // a rule's common part counts too
    EXPECT_FALSE(read == other);
}

// The element with the common part has to be there, though one attribute in it is enough for a
// CameraMovedParam. For a PerimeterParam an empty one doesn't do when the detail flag and the list
// of regions are missing as well.
TEST(AnalysisRule, NeedsItsCommonPartButNotAllOfIt) {
    CameraMovedParam rule;
    EXPECT_FALSE(parseXmlString("<CameraMovedParam />", rule));
    EXPECT_TRUE(parseXmlString("<CameraMovedParam><IntelligeBaseParam DeviceId='a'/></CameraMovedParam>", rule));
    EXPECT_STREQ(rule.getDeviceID(), "a");
    PerimeterParam perimeter;
    EXPECT_FALSE(parseXmlString("<PerimeterParam><IntelligeBaseParam /></PerimeterParam>", perimeter));
}

TEST(AnalysisRule, HasTwoLinesWhateverADeviceSends) {
    LineCross line;
    line.setLineCrossEndY(4.5f);
    MultiTripWireRegionParam region;
    region.setTripWireLine2(line);
    EXPECT_EQ(region.getTripWireLine1(), LineCross());
    EXPECT_EQ(region.getTripWireLine2(), line);
    const std::string begin = "<MultiTripWireRegionParam><LineList>", end = "</LineList></MultiTripWireRegionParam>";
    // The region is used again in each round, so reading has to reset what a text doesn't name:
    // with no line both become defaults, with one the second does, and of three the last is
    // dropped.
    for (const int lines : {0, 1, 3}) {
        std::string text = begin;
        for (int i = 0; i < lines; ++i) text += "<LineCross LineCrossEndY='4.5'/>";
        EXPECT_TRUE(parseXmlString(text + end, region));
        EXPECT_EQ(region.getTripWireLine1(), lines > 0 ? line : LineCross());
        EXPECT_EQ(region.getTripWireLine2(), lines > 1 ? line : LineCross());
        // Sets a line from a reference or copy taken out of the same region, after which the
        // region must still write no third line.
        region.setTripWireLine1(region.getTripWireLine2());
        const std::string written = createXmlString(region);
        // Looks for a third line behind the second. When a find fails, npos + 1 is 0 and the next
        // one starts over, so a text with a single line fails here too; two lines pass.
        EXPECT_EQ(written.find("<LineCross", written.find("<LineCross", written.find("<LineCross") + 1) + 1),
                  std::string::npos);
    }
}

TEST(MultiTripWireRegionParam, HasItsTwoLinesAlsoWhenItWasMoved) {
    MultiTripWireRegionParam region;
    const MultiTripWireRegionParam moved = std::move(region);
    // The source of a move still has to accept a second line. Lines kept in a std::vector would be
    // gone after its move, so such a class would have to bring them back.
    EXPECT_TRUE(region.setTripWireLine2(moved.getTripWireLine1()));
    EXPECT_EQ(createXmlString(region), createXmlString(moved));
}

TEST(AnalysisAbility, IsDisabledWhereADeviceSaysNothing) {
    IntelligenceAnalyseAbility ability;
    // An empty Version is not enough. The text below has a number there, and '7a' is read as 7, up
    // to the first character that isn't a digit.
    EXPECT_FALSE(parseXmlString("<IntelligenceAnalyseAbility><Version /></IntelligenceAnalyseAbility>", ability));
    EXPECT_TRUE(
        parseXmlString("<IntelligenceAnalyseAbility><Version value='7a'/><LIBCommon><LIB ID='3'/></LIBCommon>"
                       "<Functions><Perimeter enable='TRUE' LibId='2'><MinTargetSize unit='elevenchars'/>"
                       "</Perimeter></Functions></IntelligenceAnalyseAbility>",
                       ability));
    EXPECT_EQ(ability.getVersion(), 7);
    ASSERT_EQ(ability.getLibCommonAbilityList().size(), 1u);
    EXPECT_EQ(ability.getLibCommonAbilityList()[0].getResolutionWidth(), 320);
    EXPECT_TRUE(ability.getPerimeterAbility().getEnable());
    EXPECT_EQ(ability.getPerimeterAbility().getLibId(), 2);
    // The unit has eleven characters and is dropped whole, not cut, while the rest of the text is
    // still read.
    EXPECT_STREQ(ability.getPerimeterAbility().getMinTargetSizeUnit(), "");
    // The text doesn't mention loitering at all. Such an ability reads as disabled, with -1 for
    // its library.
    EXPECT_FALSE(ability.getLoiterAbility().getEnable());
    EXPECT_EQ(ability.getLoiterAbility().getLibId(), -1);
}

}  // namespace
}  // namespace vexcore
