/*
 * Runs message texts through the readers and writers of the program and compares what comes out.
 * Filled messages from the table of expectations serve as good input; other programs check or
 * rewrite them, and the damage tests cut them short or change bytes in them. The usual path is to
 * make a message by name, read a text into it and write it out again. Where a text is refused, the
 * message must still write what it held before. Smaller tests pin down how single values, lists
 * and missing parts are treated.
 */
#include <gtest/gtest.h>

#include <chrono>
#include <cstdlib>
#include <fstream>
#include <random>
#include <sstream>

#include "tests/TempFolder.h"
#include "tests/TestFolder.h"
#include "tests/base/log/DebugLines.h"
#include "tests/dictionary/Expectations.h"
#include "tests/dictionary/Text.h"

// Answers as other programs write them, damaged ones and hostile ones.

namespace pelorus {
namespace {

using namespace expected;

/// All messages in one body, each filled and as it is made.
Element wholeBody() {
    Element body{"Parameters", {}, {}};
    for (const Message& message : messages()) {
        if (message.nested || message.byNumber) continue;
        // Each message appears twice in a row, filled and then fresh. The test with the other
        // library walks through the elements in this same order.
        body.children.push_back(filled(message, message.name));
        body.children.push_back(fresh(message, message.name));
    }
    return body;
}

/// Writes the whole body into a file of the folder and runs a command on it.
int run(const TempFolder& folder, const std::string& command) {
    // The stream is closed at the end of this statement, so the file is complete before the
    // command opens it.
    std::ofstream(folder / "body.xml") << wholeBody().text();
    // The file becomes the last argument of the command. A command that fails or is not installed
    // gives a result other than 0.
    return std::system((command + " '" + folder / "body.xml" + "'").c_str());
}

// With this option the tool prints no document and only reports errors. The temporary folder lives
// until the whole expression has been evaluated.
TEST(Answers, AreWellFormedForOthers) { EXPECT_EQ(run(TempFolder(), "xmllint --noout"), 0); }

TEST(Answers, MeanTheSameWhenAnotherLibraryWritesThem) {
    for (const std::string shape : {"characters", "quotes"}) {
        const TempFolder folder;
        const std::string foreign = folder / "foreign.xml";
        ASSERT_EQ(run(folder, "python3 '" + testFolder() + "/dictionary/foreign.py' " + shape + " '" + foreign + "'"),
                  0);
        std::stringstream text;
        // The file stream exists until the end of the statement, long enough for its buffer to be
        // copied.
        text << std::ifstream(foreign).rdbuf();
        quenor::XmlDocument document;
        ASSERT_TRUE(document.parse(text.str()));
        quenor::XmlElement element = document.root().firstChild();
        for (const Element& wanted : wholeBody().children) {
            // Ends the test when the rewritten file has too few elements, before the missing one
            // is read.
            ASSERT_TRUE(element);
            const auto domain = make(wanted.name);
            EXPECT_TRUE(xmlNodeToDomain(element, *domain)) << wanted.name;
            // The comparison is made on our own output, so the other library may use different
            // quotes, blanks or escapes.
            EXPECT_EQ(written(*domain, wanted.name), wanted.text());
            element = element.next();
        }
    }
}

/// Messages with every form that a field can take.
const std::vector<std::string> representatives{"HostNetwork",         "DeviceInfoEx",        "PTZOperationInfo",
                                               "PerimeterParam",      "VideoAbility",        "MessageControlUIOperate",
                                               "IntelligenceLibInfo", "RecordPlaybackParam", "DeviceRecordStatReport",
                                               "MotionDetectEvent"};

/// Reads a damaged text into a message that holds something: whatever comes, a refused one leaves it as it was.
void expectUnharmed(const std::string& damaged, BaseDomain& domain) {
    const std::string before = written(domain, "Held");
    // The order matters: the replacement is tried first, and only when it is refused is the
    // message written again and compared. A damaged text that is still readable may change the
    // message.
    EXPECT_TRUE(replace(domain, damaged) || written(domain, "Held") == before) << damaged;
}

TEST(DamagedAnswers, AreRefusedWhereverTheyEnd) {
    for (const std::string& name : representatives) {
        const std::string text = filled(message(name), name).text();
        const auto domain = make(name);
        // The message is filled first, so that a refused text that was partly applied would leave
        // a trace.
        ASSERT_TRUE(read(text, *domain));
        // The text ends with a line end, and without that alone it would still be complete. The
        // longest piece tried therefore also lacks the last bracket.
        for (std::size_t length = 0; length < text.size() - 1; ++length) {
            ASSERT_FALSE(replace(*domain, text.substr(0, length))) << text.substr(0, length);
        }
        // One comparison after the loop is enough, as no refused piece may have changed anything.
        EXPECT_EQ(written(*domain, name), text);
    }
}

TEST(DamagedAnswers, LeaveTheMessageAloneWhenRefused) {
    std::mt19937 random(1);  // the same damages in every run
    for (const std::string& name : representatives) {
        const std::string text = filled(message(name), name).text();
        const auto domain = make(name);
        ASSERT_TRUE(read(text, *domain));
        for (int i = 0; i < 500; ++i) {
            std::string damaged = text;
            // One, two or three bytes are changed in turn; two changes may hit the same place.
            for (int bytes = 1 + i % 3; bytes > 0; --bytes) {
                // The new byte is drawn before the position, as the right side of an assignment is
                // evaluated first. Another order would give other damages from the same seed.
                damaged[random() % damaged.size()] = static_cast<char>(random());
            }
            expectUnharmed(damaged, *domain);
        }
    }
}

TEST(HostileAnswers, AreRefusedQuickly) {
    std::string deep, wide;
    for (int i = 0; i < 100'000; ++i) deep += "<A>";
    for (int i = 0; i < 100'000; ++i) deep += "</A>";
    for (int i = 0; i < 1'000'000; ++i) wide += "<D/>";
    // Started after the long texts are built, so only the reading is timed.
    const auto start = std::chrono::steady_clock::now();
    const auto state = make("DeviceWorkState");
    EXPECT_FALSE(read(deep, *state));
    for (const std::string& items : {deep, wide}) {
        // The same masses are also put inside a list named in the message, so that the refusal
        // doesn't depend on where they stand.
        EXPECT_FALSE(read("<X><DiskStatisticList>" + items + "</DiskStatisticList></X>", *state));
    }
    EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(10));
}

/// What is written after one attribute was read.
std::string after(const std::string& name, const std::string& attributes) {
    const auto domain = make(name);
    EXPECT_TRUE(read("<X " + attributes + "/>", *domain)) << attributes;
    const std::string text = written(*domain, "X");
    // Cuts off "<X " in front, 3 characters, and " />" with the line end behind, 4 more. From <X
    // Id="17" /> remains Id="17". This fits only messages that are written without children.
    return text.substr(3, text.size() - 7);
}

TEST(HostileAnswers, HaveNumbersOfAnySize) {
    const std::string huge = "99999999999999999999999999";
    // Numbers too large for 32 signed bits stop at the nearest limit and do not wrap.
    EXPECT_EQ(after("ChannelId", "Id='" + huge + "'"), "Id=\"2147483647\"");
    EXPECT_EQ(after("ChannelId", "Id='-" + huge + "'"), "Id=\"-2147483648\"");
    // Blanks and a plus sign in front are accepted and what follows the digits is ignored. A text
    // without digits gives 0.
    EXPECT_EQ(after("ChannelId", "Id=' +17 apples'"), "Id=\"17\"");
    EXPECT_EQ(after("ChannelId", "Id='many'"), "Id=\"0\"");
    EXPECT_EQ(after("FilePosition", "Position='" + huge + "'"), "Position=\"9223372036854775807\"");
    EXPECT_EQ(after("FilePosition", "Position='-5'"), "Position=\"-5\"");
    // Unlike the numbers above, this field keeps the low 16 bits: 70000 - 65536 = 4464, and -1
    // becomes 65535.
    EXPECT_EQ(after("WebServerPort", "WebServerPort='70000'"), "WebServerPort=\"4464\"");
    EXPECT_EQ(after("WebServerPort", "WebServerPort='-1'"), "WebServerPort=\"65535\"");
    // The word is recognised in capitals too, but 1 does not count as true.
    EXPECT_EQ(after("QNBool", "Bool='TRUE'"), "Bool=\"true\"");
    EXPECT_EQ(after("QNBool", "Bool='1'"), "Bool=\"false\"");
    // The exponent is read and the percent sign ignored. The status keeps 8 bits: 300 - 256 = 44.
    EXPECT_EQ(after("CpuStatistic", "CpuPercent='2.5e1%' CpuStatus='300'"),
              "CpuPercent=\"25.000000\" CpuStatus=\"44\"");
    // Only the start is compared, since the way this value is spelled is left open.
    EXPECT_EQ(after("CpuStatistic", "CpuPercent='nan'").substr(0, 12), "CpuPercent=\"");
    // The percentage is held between 0 and 100. A flag of 5 falls back to 0, while 4 in the next
    // check is kept.
    EXPECT_EQ(after("UpdateSoftware", "Percent='-3' Flag='5'"), "FilePath=\"\" Percent=\"0\" Status=\"0\" Flag=\"0\"");
    EXPECT_EQ(after("UpdateSoftware", "Percent='101' Flag='4'"),
              "FilePath=\"\" Percent=\"100\" Status=\"0\" Flag=\"4\"");
}

TEST(HostileAnswers, CannotSizeTheMaskOfADetectionArea) {
    const std::string none = "WidthCellNumber=\"0\" HighCellNumber=\"0\" DataLength=\"";
    EXPECT_EQ(after("DetectionAreaV2", "DataLength='0' Data='TWFu'"), none + "0\" Data=\"\"");
    // The data decodes to three bytes. A larger length given with it is cut down to those three,
    // so the huge number in the next check claims no memory, and a length of 0 drops the data.
    EXPECT_EQ(after("DetectionAreaV2", "DataLength='10' Data='TWFu'"), none + "3\" Data=\"TWFu\"");
    EXPECT_EQ(after("DetectionAreaV2", "DataLength='2147483647' Data='TWFu'"), none + "3\" Data=\"TWFu\"");
    const auto area = make("DetectionAreaV2");
    // The question mark is no Base64 character, so the whole answer is refused; a negative length
    // is refused as well.
    EXPECT_FALSE(read("<X DataLength='3' Data='T?Fu'/>", *area));
    EXPECT_FALSE(read("<X DataLength='-2000' Data='TWFu'/>", *area));
}

TEST(Answers, SurviveATextThatIsNoUtf8) {
    // Taken for UTF-8, the last letter would swallow the quote behind it and with it the whole answer.
    const auto network = make("DeviceSummaryInfo");
    ASSERT_TRUE(read("<DeviceSummaryInfo DeviceId='7' DeviceName='caf\xE9' DeviceIP='192.0.2.1'/>", *network));
    const std::string text = written(*network, "X");
    EXPECT_NE(text.find("DeviceId=\"7\""), std::string::npos);
    // The comparison stops before the last letter, whose written form is left open. The address
    // behind it shows that reading went on correctly.
    EXPECT_NE(text.find("DeviceName=\"caf"), std::string::npos);
    EXPECT_NE(text.find("DeviceIP=\"192.0.2.1\""), std::string::npos);
}

TEST(Answers, KeepTheActionsOfAnEventThatLacksSomething) {
    const Element whole = filled(message("TripWireParam"), "TripWireParam");
    const auto domain = make("TripWireParam");
    Element given = whole, wanted = whole;
    for (Element* event : {&given.at("IntelligentEvent"), &wanted.at("IntelligentEvent")}) {
        event->at("PTZActionParamList").children.clear();
    }
    // The text to be read lacks the list altogether, while the wanted one has it empty. A missing
    // list must therefore come out as an empty one, with the rest of the event intact.
    std::erase_if(given.at("IntelligentEvent").children,
                  [](const Element& child) { return child.name == "PTZActionParamList"; });
    ASSERT_TRUE(read(given.text(), *domain));
    EXPECT_EQ(written(*domain, "TripWireParam"), wanted.text());
}

TEST(Answers, TellWhatTheyLackWhenAsked) {
    struct Case {
        std::string name, text, told;
    };
    // Except for the first, each text lacks something. It is accepted all the same, and the last
    // field holds the line expected in the log, or nothing.
    const std::vector<Case> cases = {
        {"ChangePasswordReq", "<X OldPassword='a' NewPassword='b'/>", ""},
        {"ChangePasswordReq", "<X OldPassword='a'/>", "EtChangePasswordReqXml::parseDomainXmlNode get NewPassword"},
        {"ChannelStreamParam", "<X ChannelID='1'><AVStreamParamVec/></X>",
         "ChannelStreamParamXml::parseDomainXmlNode get SVCStreamParamVec"},
        {"BroadcastResp", "<X><HostNetwork/></X>", "EtBroadcastRespXml::parseDomainXmlNode get DeviceSummaryInfo"},
        {"RaidAbility", "<X><RaidLevelList><RaidLevel/></RaidLevelList></X>",
         "RaidAbilityXml::parseDomainXmlNode get RaidLevelList"},
        {"AbnormalSpeedAblity", "<X enable='true' LibId='1'><Region enable='true' edgeNum='4'/></X>",
         "AbnormalSpeedAbilityXml::parseDomainXmlNode get Region/maxRegionNum"},
    };
    for (const Case& given : cases) {
        for (const int level : {2, 3}) {
            // A new message for each level, so nothing is left from the round before.
            const auto domain = make(given.name);
            const DebugLines lines(level);
            EXPECT_TRUE(read(given.text, *domain)) << given.text;
            const std::string told = lines.get();
            // The missing part is reported at level 3 only; at level 2 the log stays empty.
            if (level == 2 || given.told.empty()) {
                EXPECT_EQ(told, "");
            } else {
                // The line end put in front lets the search demand the start of a line, even for
                // the first line of the log.
                EXPECT_NE(("\n" + told).find("\n" + given.told + " failed \n"), std::string::npos) << told;
            }
        }
    }
}

TEST(Answers, TakeEveryChildOfAListForAnItem) {
    const auto list = make("ChannelIdList");
    // The names of the children don't matter: three elements give three items, and the one without
    // a number gets 0. The comment and the loose text between them are skipped.
    ASSERT_TRUE(read("<L><ChannelId Id='1'/><!-- --><EtWhatever Id='2'/>text<X/></L>", *list));
    EXPECT_EQ(written(*list, "L"),
              "<L>\n\t<ChannelId Id=\"1\" />\n\t<ChannelId Id=\"2\" />\n\t<ChannelId Id=\"0\" />\n</L>\n");
}

TEST(Answers, ReplaceAListThatIsPresent) {
    const auto ability = make("RaidAbility");
    // Here, unlike in the list of channels, children without a readable level are dropped. Of five
    // only 5 and 1 remain, in their order.
    ASSERT_TRUE(
        read("<R><RaidLevelList><RaidLevel RaidLevel='5'/><Other Other='6'/><RaidLevel/><RaidLevel RaidLevel='x'/>"
             "<RaidLevel RaidLevel='1'/></RaidLevelList></R>",
             *ability));
    const std::string text = written(*ability, "R");
    EXPECT_NE(text.find("\t<RaidLevelList>\n\t\t<RaidLevel RaidLevel=\"5\" />\n\t\t<RaidLevel RaidLevel=\"1\" "
                        "/>\n\t</RaidLevelList>\n"),
              std::string::npos)
        << text;
    // Read into the same message, which still holds 5 and 1. A list that is present but empty must
    // clear them and not leave them standing.
    ASSERT_TRUE(read("<R><RaidLevelList/></R>", *ability));
    EXPECT_NE(written(*ability, "R").find("<RaidLevelList />"), std::string::npos);
}

}  // namespace
}  // namespace pelorus
