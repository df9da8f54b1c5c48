/*
 * Checks that XML with other element names, gaps, long texts or unusual truth values is still
 * understood. Many tests go through readAndWritten, which reads a text into a type and writes it
 * again, so two spellings mean the same when their output is equal. Tables hold such functions for
 * several types, and one loop applies the same rules to them.
 */
#include <gtest/gtest.h>

#include "vexcore/AVStreamParam.h"
#include "vexcore/DeviceExAbility.h"
#include "vexcore/IPCNetworkCardAbility.h"
#include "vexcore/LoiterParam.h"
#include "vexcore/MonitorAbility.h"
#include "vexcore/MulticastParam.h"
#include "vexcore/PerimeterParam.h"
#include "vexcore/PixelToRealSize.h"
#include "vexcore/ROIAbility.h"
#include "vexcore/SVCStreamParam.h"
#include "vexcore/SignalBadParam.h"
#include "vexcore/TimeZoneAbility.h"
#include "vexcore/TripWireParam.h"
#include "vexcore/VideoLoseDetectionEvent.h"
#include "vexcore/VideoOSDFont.h"
#include "vexcore/WifiParam.h"
#include "vexcore/domain/RecordXml.h"

// What devices and older programs write otherwise than the kit does.

namespace vexcore {
namespace {

const std::string ruleBegin = "<LoiterParam IsGetDetail='true'><IntelligeBaseParam/><RegionList>";
const std::string ruleEnd = "</RegionList></LoiterParam>";

// Each instance has the same signature whatever Content is, so the tables can hold it as a plain
// function pointer. A text that can't be read fails the test but still gives the output of what
// content holds.
template <class Content>
std::string readAndWritten(const std::string& text) {
    Content content;
    EXPECT_TRUE(parseXmlString(text, content)) << text;
    return createXmlString(content);
}

TEST(ForeignXml, NamesTheItemsOfAListOtherwise) {
    const struct {
        std::string (*read)(const std::string& text);
        std::string begin, item, end;
    } cases[] = {
        {readAndWritten<LoiterParam>, ruleBegin, "Region MinTime='7'", ruleEnd},
        {readAndWritten<PolygonArea>, "<PolygonArealist>", "QNPoint AttrXval='1'", "</PolygonArealist>"},
        {readAndWritten<LanguageAbility>, "<LanguageAbility><LanguageTypeList>",
         "LanguageType LanguageID='2' LanguageName='Deutsch'", "</LanguageTypeList></LanguageAbility>"},
        {readAndWritten<MonitorAbility>, "<MonitorAbility monitorId='1'>",
         "MonitorResolution monitorResolutionId='1' monitorType='2' monitorResolutionName='VGA'", "</MonitorAbility>"},
        {readAndWritten<TimeZoneAbility>, "<TimeZoneAbility>", "TimeZoneType TimeZoneId='3' Name='here'",
         "</TimeZoneAbility>"},
        {readAndWritten<ROIAbility>, "<ROIAbility>", "LevelQPMap Level='1' QP='30'", "</ROIAbility>"},
        {readAndWritten<FileSystemAbility>, "<FileSystemAbility>", "FileSystem FileSystemType='1'",
         "</FileSystemAbility>"},
        {readAndWritten<VideoResolutionAbility>, "<VideoResolutionAbility><BitRateTypeList>", "BitRateType value='2'",
         "</BitRateTypeList></VideoResolutionAbility>"},
        {readAndWritten<std::vector<MulticastParam>>, "<MulticastParamConfig>",
         "MulticastParam EnableFlag='true' Port='5' Interval='1' IP='239.0.0.1' IPProtoVer='1'",
         "</MulticastParamConfig>"},
        {readAndWritten<std::vector<VideoLoseDetectionEvent>>, "<VideoLoseDetectionEventList>",
         "VideoLoseDetectionEvent CameraId='4'", "</VideoLoseDetectionEventList>"},
    };
    for (const auto& [read, begin, item, end] : cases) {
        // Replaces the name before the first space and keeps the attributes: "Region MinTime='7'"
        // becomes "<Other MinTime='7'/>". An item in the table therefore needs at least one
        // attribute.
        const std::string usual = "<" + item + "/>", other = "<Other" + item.substr(item.find(' ')) + "/>";
        const std::string expected = read(begin + usual + usual + end);
        // Makes sure that the items leave a trace in the output. Without it the comparisons below
        // could succeed with two empty lists.
        EXPECT_NE(expected, read(begin + end));
        // With no item of the usual name, elements of another name count if they have an attribute
        // that the items have.
        EXPECT_EQ(read(begin + other + other + end), expected);
        // What stands beside items, or has nothing that they have, is none.
        EXPECT_EQ(read(begin + usual + other + usual + end), expected);
        EXPECT_EQ(read(begin + "<Comment text='none'/>" + end), read(begin + end));
    }
}

// A list of file systems accepts items under other names, but an element known as something else
// is not one of them.
TEST(ForeignXml, NeverTakesAnAttributeOfADiskForAFileSystem) {
    FileSystemAbility disk;
    EXPECT_TRUE(parseXmlString("<FileSystemAbility><DiskAttribute DiskAttributeType='3'/></FileSystemAbility>", disk));
    EXPECT_TRUE(disk.getFileSystemList().empty());
    ASSERT_EQ(disk.getDiskAttributeList().size(), 1u);
    EXPECT_EQ(disk.getDiskAttributeList()[0].getDiskAttribute(), 3);
}

TEST(ForeignXml, NamesTheNumbersOfAListOtherwise) {
    AVStreamAttributeAbility ability;
    EXPECT_TRUE(
        parseXmlString("<AVStreamAttributeAbility><SVCStreamIDList><SVCStreamID SVCStreamID='4'/><SVCStreamID/>"
                       "<SVCStreamID value='5'/></SVCStreamIDList><FrameSkipIntervalList><Interval Frames='6'/>"
                       "</FrameSkipIntervalList></AVStreamAttributeAbility>",
                       ability));
    // The empty element in the middle gives no number, not a 0. The others count whether the
    // attribute is SVCStreamID, value or, in the second list, Frames.
    EXPECT_EQ(ability.getSVCStreamIDList(), (std::vector{4, 5}));
    EXPECT_EQ(ability.getFrameSkipIntervalList(), std::vector{6});
}

TEST(ForeignXml, LeavesOutWhatARegionHasInCommonWithTheOneBefore) {
    LoiterParam loiter;
    ASSERT_TRUE(parseXmlString(ruleBegin +
                                   "<Region MinTime='7'><PolygonArealist><QNPoint AttrXval='1' AttrYval='2'/>"
                                   "<QNPoint AttrYval='3'/></PolygonArealist></Region><Region TargetType='4'/>" +
                                   ruleEnd,
                               loiter));
    const auto& regions = loiter.getLoiterRegionParamList();
    ASSERT_EQ(regions.size(), 2u);
    // The second point has no X and takes the 1 of the point before it.
    EXPECT_EQ(regions[0].getRegion().getVecPoints(), (std::vector{QNPoint(1, 2), QNPoint(1, 3)}));
    // The second region names just its type, so the time of 7 comes from the first one.
    EXPECT_EQ(regions[1].getMinTime(), 7);
    EXPECT_EQ(regions[1].getTargetType(), 4);
    EXPECT_TRUE(regions[1].getRegion().getVecPoints().empty()) << "each region has a shape of its own";

    TripWireParam wire;
    ASSERT_TRUE(
        parseXmlString("<TripWireParam IsGetDetail='true'><IntelligeBaseParam/><RegionList>"
                       "<Region><LineCross LineCrossStartX='1' LineCrossEndX='2'/></Region><Region/>"
                       "<Region><LineCross LineCrossEndX='3'/></Region></RegionList></TripWireParam>",
                       wire));
    const auto& lines = wire.getTripWireRegionParamList();
    ASSERT_EQ(lines.size(), 3u);
    // The second region has no line and takes over the whole one before it, 1 to 2.
    EXPECT_EQ(lines[1].getLineCross().getLineCrossEndX(), 2);
    // Once a region has a line of its own, nothing is filled in from before: the start is 0 here,
    // not 1.
    EXPECT_EQ(lines[2].getLineCross().getLineCrossStartX(), 0) << "a line is told whole";
}

/// Without its name, a stream would be written back nameless.
TEST(ForeignXml, HasNamesOfStreamsThatAreTooLong) {
    // The text starts at "Name" so that "Stream" and "SVCStream" can go in front of it. Its value
    // has 35 characters, the 32 of kept and "ame", and the first 32 have to appear in the output.
    const std::string kept(32, 'n'), name = "Name='" + kept + "ame'";
    EXPECT_NE(readAndWritten<AVStreamParam>("<AVStreamParam Stream" + name + "/>").find(kept), std::string::npos);
    EXPECT_NE(readAndWritten<SVCStreamParam>("<SVCStreamParam SourceStreamID='1' SVCStreamID='2' PFrameInterval='3' "
                                             "SVCStream" +
                                             name + "/>")
                  .find(kept),
              std::string::npos);
}

TEST(ForeignXml, HasOtherWordsForTruthValues) {
    const struct {
        std::string (*read)(const std::string& text);
        std::string begin, end;
        // What a word that is neither true nor false counts as. It depends on the type, so a
        // shared parser needs this default from its caller.
        const char* others;
    } cases[] = {
        {readAndWritten<VideoOSDFont>, "<OSDFont InverseFlag='", "'/>", "true"},
        {readAndWritten<IPCNetworkCardAbility>,
         "<IPCNetworkCardAbility NetWorkCardId='1' NetWorkCardName='eth0' Description='' SupportAlarm='", "'/>",
         "true"},
        {readAndWritten<SignalBadParam>, "<SignalBadParam IsGetDetail='", "'><IntelligeBaseParam/></SignalBadParam>",
         "false"},
        {readAndWritten<WifiParam>, "<WifiParam UseDynamicIPFlag='", "'/>", "false"},
    };
    for (const auto& [read, begin, end, others] : cases) {
        // Shows first that the flag reaches the output; otherwise the comparisons below would
        // prove nothing.
        EXPECT_NE(read(begin + "true" + end), read(begin + "false" + end));
        EXPECT_EQ(read(begin + "FALSE" + end), read(begin + "false" + end));
        // Digits have no meaning of their own: "0" counts as true for a VideoOSDFont, and "1" as
        // false for a WifiParam. An empty value is treated like an unknown word.
        for (const char* other : {"yes", "1", "0", ""}) {
            EXPECT_EQ(read(begin + other + end), read(begin + others + end)) << other;
        }
    }
}

}  // namespace
}  // namespace vexcore
