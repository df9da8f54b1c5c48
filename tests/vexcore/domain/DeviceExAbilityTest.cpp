/*
 * Checks that the abilities of a device survive reading and writing, and how much a device may
 * leave out of them. The first test reads a whole tree from a file, writes it back, and then walks
 * down from cameras to streams to encoders, where a find method returns whether it found something
 * and fills its last argument. The second wraps small fragments in a root element and compares the
 * result with a table.
 */
#include "vexcore/DeviceExAbility.h"

#include <gtest/gtest.h>

#include <fstream>
#include <iterator>
#include <string>

#include "tests/TestFolder.h"
#include "vexcore/domain/RecordXml.h"

namespace vexcore {
namespace {

VideoResolution picture(int width, int height, const char* name) {
    VideoResolution made;
    made.setVideoWidth(width);
    made.setVideoHeight(height);
    made.setResolutionName(name);
    return made;
}

/// Every leaf of the file has a value that its neighbours don't have.
TEST(DeviceExAbility, HoldsTheWholeTreeOfADevice) {
    std::ifstream file(testFolder() + "/vexcore/domain/abilities.xml");
    const std::string text(std::istreambuf_iterator<char>(file), {});
    DeviceExAbility ability;
    ASSERT_TRUE(parseXmlString(text, ability));
    // The file has to be exactly what createXmlString writes, white space included. Formatting it
    // by hand breaks this line even when the values stay the same.
    EXPECT_EQ(createXmlString(ability), text);

    const VideoExAbility& video = ability.getVideoExAbility();
    CameraExAbility camera;
    ASSERT_TRUE(video.findCameraExAbility(1, camera));
    EXPECT_EQ(camera.getMaxVideoResolution(), picture(1920, 1080, "1080P"));
    EXPECT_EQ(camera.getSourceResolutionList(), std::vector{picture(1280, 720, "720P")});
    EXPECT_EQ(camera.getVideoResolutionList(), (std::vector{picture(704, 576, "D1"), picture(352, 288, "CIF")}));
    EXPECT_EQ(camera.getBlindAbility().getBlindArea(), 50);
    AVStreamAbility stream;
    StreamEncodeAbility encoder;
    // The order matters: the encoder is looked up in the stream that the first call has just
    // filled.
    ASSERT_TRUE(camera.findAVStreamAbility(2, stream) && stream.findStreamEncodeAbility(4, encoder));
    EXPECT_EQ(encoder.getVideoResolutionList(), std::vector{picture(640, 480, "VGA")});
    EXPECT_EQ(stream.getAVStreamAttributeAbility().getFrameSkipIntervalList(), (std::vector{8, 9}));
    const ROIAbility& regions = stream.getROIAbility();
    EXPECT_EQ(regions.getLevelQPMap(), (std::map<int, int>{{1, 30}, {2, 28}}));
    int levels = 0;
    // Asks for the map anew on each turn. That works as long as the getter returns a reference,
    // because iterators of two copies may not be compared.
    for (auto level = regions.getLevelQPMap().begin(); level != regions.getLevelQPMap().end(); ++level) ++levels;
    EXPECT_EQ(levels, 2);
    VideoEncoderAbility limits;
    VideoResolutionAbility atVga;
    ASSERT_TRUE(video.findVideoEncoderAbility(4, limits));
    // Width and height decide, the name doesn't: 640 x 480 is found under "any name", but 640 x
    // 360 is not found as "VGA".
    ASSERT_TRUE(limits.findVideoResolutionAbility(picture(640, 480, "any name"), atVga));
    EXPECT_FALSE(limits.findVideoResolutionAbility(picture(640, 360, "VGA"), atVga));
    // Comes after a search that failed with the same target, so a failed search has to leave the
    // earlier result in place.
    EXPECT_EQ(atVga.getBitRateTypeList(), (std::vector{1, 2}));
    EXPECT_TRUE(video.getVideoOutAbility().getVideoOutConfigurable());
    EXPECT_TRUE(ability.getAudioExAbility().getAudioOutFlag() && !ability.getAudioExAbility().getAudioInFlag());
    EXPECT_TRUE(ability.getPIRAlarmAbility().getPIRAlarmSupportFlag());
    EXPECT_STREQ(ability.getNetworkAbility().getNetworkCardAdilityList().at(0).getDescription(), "Wired");
    FileSystemAbility disk;
    // The bool tells whether the ability was found: 2 is in the file, 3 is not.
    EXPECT_TRUE(ability.getFileSystemAbility(2, disk) && !ability.getFileSystemAbility(3, disk));
}

TEST(DeviceExAbility, ForgivesADeviceOnlyItsWorkingModesAndLanguages) {
    // An absent part leaves its list empty, while an empty part gives one default entry, VedioMode
    // or English. A mode without a name gets VedioMode as well. A network or PIR part with missing
    // content makes the whole text fail.
    const struct {
        const char* parts;
        bool isRead;
        // The name of the first entry, or "" where the list is empty.
        const char* mode;
        const char* language;
    } cases[] = {
        {"", true, "", ""},
        {"<LanguageAbility/><WorkingModeAbility/>", true, "VedioMode", "English"},
        {"<WorkingModeAbility><WorkingModeList/></WorkingModeAbility>", true, "VedioMode", ""},
        {"<WorkingModeAbility><WorkingModeList><WorkingMode ModeID='2'/></WorkingModeList></WorkingModeAbility>", true,
         "VedioMode", ""},
        {"<LanguageAbility><LanguageTypeList><LanguageType LanguageID='2' LanguageName='Deutsch'/></LanguageTypeList>"
         "</LanguageAbility>",
         true, "", "Deutsch"},
        {"<LanguageAbility><LanguageTypeList><Language LanguageID='2' LanguageName='Deutsch'/></LanguageTypeList>"
         "</LanguageAbility>",
         true, "", "Deutsch"},
        {"<NetworkAbility/>", false, "", ""},
        {"<NetworkAbility><NetworkAbilityList><NetworkCardAbility NetWorkCardId='1' NetWorkCardName='eth0'/>"
         "</NetworkAbilityList></NetworkAbility>",
         false, "", ""},
        {"<PIRAlarmAbility><PIRAlarmAbilityItem/></PIRAlarmAbility>", false, "", ""},
    };
    for (const auto& [parts, isRead, mode, language] : cases) {
        DeviceExAbility ability;
        EXPECT_EQ(parseXmlString("<DeviceExAbility>" + std::string(parts) + "</DeviceExAbility>", ability), isRead)
            << parts;
        // The lists are checked after a failed read too, and have to be empty then.
        const auto& modes = ability.getWorkingModeAbility().getWorkingModeList();
        const auto& languages = ability.getLanguageAbility().getLanguageTypeList();
        EXPECT_STREQ(modes.empty() ? "" : modes[0].getModeName(), mode) << parts;
        EXPECT_STREQ(languages.empty() ? "" : languages[0].getLanguageName(), language) << parts;
    }
}

}  // namespace
}  // namespace vexcore
