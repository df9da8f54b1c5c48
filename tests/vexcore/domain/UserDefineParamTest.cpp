/*
 * Checks parameters that consist of a type and a list of named values, all as text, and the PTZ
 * records that are carried in them. toUserDefineParam() turns a record into such a parameter, and
 * recordsIn() picks the records of one kind out of a mixed list. Filters are parameters as well:
 * matchUserDefineParam() holds one against a list of them, and removeMatchingUserDefineParams()
 * drops what matches. The helper param() builds both the expected values and the filters.
 */
#include "vexcore/UserDefineParam.h"

#include <gtest/gtest.h>

#include "vexcore/PTZKeeper.h"
#include "vexcore/PTZPreset.h"
#include "vexcore/PTZTourNode.h"
#include "vexcore/PTZTourNodeEx.h"
#include "vexcore/domain/RecordXml.h"
#include "vexcore/domain/UserDefineParamRecords.h"

namespace vexcore {
namespace {

// Items keep the order in which they are listed, which matters where the XML of two parameters is
// compared or a name occurs twice.
UserDefineParam param(const std::string& type, const std::vector<std::pair<std::string, std::string>>& items) {
    UserDefineParam made;
    made.setParamType(type);
    for (const auto& [name, value] : items) {
        UserDefineParamItem item;
        item.setParamItemType(name);
        item.setParamItemValue(value);
        made.addParamItem(item);
    }
    return made;
}

TEST(UserDefineParam, FindsTheFirstValueOfAType) {
    const UserDefineParam tour = param("Tour", {{"TourId", "3"}, {"TourId", "4"}});
    std::string value = "old";
    // Names are compared with their case, and a search without result leaves the caller's value as
    // it was.
    EXPECT_FALSE(tour.findParamItemValue("tourid", value));
    EXPECT_EQ(value, "old");
    EXPECT_TRUE(tour.findParamItemValue("TourId", value));
    EXPECT_EQ(value, "3");
}

TEST(UserDefineParam, HoldsThePTZRecords) {
    PTZPreset preset;
    preset.setCameraId(1);
    preset.setPresetId(-5);
    preset.setPresetName("Door");
    PTZKeeper keeper;
    keeper.setCameraId(1);
    keeper.setKeeperType(2);
    keeper.setKeeperIdFromType(3);
    keeper.setWaitTime(4);
    // Camera and tour are left unset and are still written, as "0", in the expected parameter
    // below.
    PTZTourNodeEx stop;
    stop.setPresetId(7);
    stop.setWaitTime(8);
    stop.setSpeed(9);
    const std::vector<UserDefineParam> expected = {
        param("Preset", {{"CameraId", "1"}, {"PresetId", "-5"}, {"PresetName", "Door"}}),
        param("Keeper", {{"CameraId", "1"}, {"KeeperType", "2"}, {"KeeperId", "3"}, {"KeeperTime", "4"}}),
        param("TourNode",
              {{"CameraId", "0"}, {"TourId", "0"}, {"PresetId", "7"}, {"TourNodeWaitTime", "8"}, {"Speed", "9"}}),
    };
    const std::vector<UserDefineParam> made = {toUserDefineParam(preset), toUserDefineParam(keeper),
                                               toUserDefineParam(stop)};
    EXPECT_EQ(createXmlString(made), createXmlString(expected));
    // Each call sees all three parameters and takes just those of its own type, so one list can
    // carry different records.
    EXPECT_EQ(recordsIn<PTZPreset>(made), std::vector{preset});
    EXPECT_EQ(recordsIn<PTZKeeper>(made), std::vector{keeper});
    EXPECT_EQ(recordsIn<PTZTourNodeEx>(made), std::vector{stop});
    // Both kinds of tour node use the type "TourNode", so the plain one can be read from what the
    // extended one wrote.
    EXPECT_EQ(recordsIn<PTZTourNode>(made).at(0).getWaitTime(), 8);  // passes the speed over
}

TEST(UserDefineParam, PassesFilters) {
    const UserDefineParam preset = param("Preset", {{"CameraId", "3"}, {"PresetId", "5"}});
    // No filters let everything through; otherwise one matching filter is enough. Within a filter,
    // each item it names must agree, so CameraId 3 with PresetId 6 fails although the camera fits.
    // An empty type stands for any type, and "preset" isn't "Preset".
    const struct {
        std::vector<UserDefineParam> filters;
        bool passes;
    } cases[] = {
        {{}, true},
        {{param("Preset", {})}, true},
        {{param("preset", {})}, false},
        {{param("", {{"CameraId", "3"}})}, true},
        {{param("Preset", {{"CameraId", "3"}, {"PresetId", "6"}})}, false},
        {{param("Tour", {}), param("Preset", {{"PresetId", "5"}})}, true},
    };
    for (const auto& [filters, passes] : cases) EXPECT_EQ(matchUserDefineParam(preset, filters), passes);
    // The match occurs first and last, so the removal has to take both and keep the one between.
    std::vector<UserDefineParam> params{preset, param("Tour", {}), preset};
    removeMatchingUserDefineParams(params, {param("Preset", {})});
    EXPECT_EQ(params, std::vector{param("Tour", {})});
}

TEST(UserDefineParam, HoldsRecordsThatOthersWrote) {
    const std::string tooLong(33, 'x');
    PTZPreset preset;
    preset.setCameraId(12);
    // 32 characters, which is what remains of the 33 in the text below.
    preset.setPresetName(tooLong.substr(1).c_str());
    // Three parameters give two records. The first is passed over, as its type differs in case. In
    // the second the name is cut to 32 characters, "Other" is ignored and "12th" counts as 12. The
    // third has no items and gives a record of default values.
    EXPECT_EQ(recordsIn<PTZPreset>({param("preset", {{"CameraId", "12"}}),
                                    param("Preset", {{"PresetName", tooLong}, {"Other", "7"}, {"CameraId", "12th"}}),
                                    param("Preset", {})}),
              (std::vector{preset, PTZPreset()}));
}

}  // namespace
}  // namespace vexcore
