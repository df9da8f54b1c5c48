#include "vexcore/protocol/Exchange.h"

#include <gtest/gtest.h>

#include <climits>

#include "base/log/DebugPrinter.h"
#include "dictionary/engine/ByteFields.h"
#include "vexcore/AlarmIOEvent.h"
#include "vexcore/AlarmPTZAction.h"
#include "vexcore/CMSCameraRegisterInfoParam.h"
#include "vexcore/DeviceSecurityParam.h"
#include "vexcore/LogInfo.h"
#include "vexcore/LogRequestParam.h"
#include "vexcore/PTZParam.h"
#include "vexcore/PTZTimer.h"
#include "vexcore/SMTPParam.h"
#include "vexcore/ScanRegistersParam.h"
#include "vexcore/TripWireParam.h"
#include "vexcore/UserDefineParam.h"
#include "vexcore/VideoLoseDetectionEvent.h"
#include "vexcore/messages/ROISetting.h"
#include "vexcore/messages/RecordServiceState.h"
#include "vexcore/messages/StringParam.h"
#include "vexcore/protocol/CommandHead.h"
#include "vexcore/protocol/ResponseCommand.h"

namespace vexcore {
namespace {

/// A device that answers whatever it is asked in the same way.
class Device : public CommandChannel {
public:
    int exchange(const std::string& command, const AnswerTaker& take, int) override {
        asked = command;
        for (const std::string& answer : answers) {
            if (take(answer).isLast) break;
        }
        return 0;
    }

    void refuse(int command, int code) { respond({.command = command, .state = -1, .code = code}); }
    void respond(const ResponseCommand& response) {
        answers = {buildCommand(ResponseCommand::commandId, response.write())};
    }
    void tell(int subCommand, const std::string& text) {
        ConfigureHead head;
        head.subCommandId = static_cast<std::uint16_t>(subCommand);
        answers = {buildCommand(configureCommandId, head.write() + text + '\0')};
    }

    std::vector<std::string> answers;
    std::string asked;
    Exchange call{*this, 0, {}};
};

TEST(Exchange, NoRefusalPassesForASuccess) {
    static std::string told;
    auto& print = quenor::DebugPrintSettings::instance();
    print.setLevel(1);
    print.setSink([](const char* text) { told += text; });
    Device device;
    for (const auto& [code, result] : {std::pair{-505, -505}, {0, -501}, {1, -501}, {INT_MAX, -501}}) {
        device.refuse(601, code);
        EXPECT_EQ(device.call.send(601), result) << code;
    }
    print.setSink(nullptr);
    print.setLevel(0);
    EXPECT_NE(told.find("2147483647"), std::string::npos) << told;
}

TEST(Exchange, RefusalsMayNameTheAnswer) {
    Device device;
    device.refuse(742, -16);
    std::vector<StringParam> days;
    for (const int command : {561, 562}) EXPECT_EQ(device.call.ask(command, days, 742, days), -16) << command;
}

TEST(Exchange, ScannedRegistersMayStandUnderAnyName) {
    Device device;
    ScanRegistersParam registers;
    for (const char* name : {"ScanRegistersParam", "CashRegistersParam"}) {
        const std::string root = name;
        device.tell(107, "<" + root + " EnableFlag='true' OSDTopX='7' OSDTopY='8' OSDDisplayNum='9'><CameraIdList/>" +
                             "<ExternInterface InterfaceType='1'/></" + root + ">");
        registers = {};
        EXPECT_EQ(device.call.get(107, {}, registers), 0) << name;
        EXPECT_EQ(registers.getOSDTopX(), 7) << name;
    }
}

TEST(Exchange, NothingIsAnAnswerWhereAListWasAskedFor) {
    Device device;
    device.respond({.command = configureCommandId});
    std::vector<UserDefineParam> params(1);
    EXPECT_EQ(device.call.select(51, {}, params, params), 0);
    EXPECT_TRUE(params.empty());

    constexpr std::uint32_t begin = 1, end = 3, count = 0;
    device.answers = {buildCommand(403, quenor::ByteWriter().write(begin).write(count).bytes()),
                      buildCommand(403, quenor::ByteWriter().write(end).bytes())};
    std::vector<LogInfo> entries(1);
    EXPECT_EQ(device.call.askForPieces(402, LogRequestParam(), 403, entries), 0);
    EXPECT_TRUE(entries.empty());
}

TEST(Exchange, NobodyGetsTheRecordOfAnother) {
    Device device;
    PTZParam turning;
    turning.setCameraId(1);
    device.tell(8, "<PTZParamList/>");
    EXPECT_EQ(device.call.getOne(8, {.cameraId = 2}, turning), -404);
    EXPECT_EQ(turning.getCameraId(), 1);

    // What nobody has set yet is there all the same, and new.
    PTZTimer timer;
    timer.setCameraId(1);
    timer.setEnableFlag(true);
    device.tell(86, "<PTZTimer/>");
    EXPECT_EQ(device.call.getOne(86, {.cameraId = 2}, timer), 0);
    EXPECT_EQ(timer.getCameraId(), 2);
    EXPECT_FALSE(timer.getEnableFlag());

    CMSCameraRegisterInfoParam registration;
    device.tell(73, "<CameraRegisterInfoParamList/>");
    EXPECT_EQ(device.call.getOne(73, {.cameraId = 2}, registration), 0);
    EXPECT_EQ(registration.getCameraID(), 2);

    AlarmIOEvent event;
    device.tell(3, std::string(3, '\0'));  // no items
    EXPECT_EQ(device.call.getOne(3, {.alarmInId = 4}, event), 0);
    EXPECT_EQ(event.getAlarmInId(), 4);
}

TEST(Exchange, FieldsAreReadWhateverLengthTheirHeadTells) {
    Device device;
    std::vector<AlarmIOEvent> events;
    std::vector<PTZParam> turning;
    const auto tellLonger = [&device](int subCommand, const std::string& text) {
        device.tell(subCommand, text);
        ++device.answers[0][CommandHead::length - 1];
    };
    tellLonger(3, std::string(3, '\0'));
    EXPECT_EQ(device.call.get(3, {}, events), 0);
    tellLonger(8, "<PTZParamList/>");
    EXPECT_EQ(device.call.get(8, {}, turning), -404) << "a text may have been cut";
    std::string text;
    tellLonger(125, "<PIRAlarmEvent/>");
    EXPECT_EQ(device.call.getText(125, {}, text), 0) << "some devices tell another length of these";
}

TEST(Exchange, AnAnswerThatDoesNotSayBelongsToTheQuestion) {
    Device device;
    Exchange call(device, 0, {}, true);
    std::vector<PTZParam> turning;
    const std::string end = "</ConfigureCommand>", list = "<PTZParamList/>";
    for (const auto& [head, result] : {std::pair("<ConfigureCommand>", 0),
                                       {"<ConfigureCommand ConfigType='8'>", 0},
                                       {"<ConfigureCommand ConfigType='9'>", -401}}) {
        device.answers = {buildCommand(configureCommandId, head + end + '\0' + list + '\0')};
        EXPECT_EQ(call.get(8, {}, turning), result) << head;
    }
}

TEST(Exchange, SomeAnswersCountWhateverTheirHeadNames) {
    Device device;
    TripWireParam wire;
    device.tell(204, "<Answer><TripWireParam IsGetDetail=\"true\"><IntelligeBaseParam/></TripWireParam></Answer>");
    EXPECT_EQ(device.call.get(201, {}, wire), 0);
    DeviceSecurityParam security;
    device.tell(114, "<DeviceSecurityParam><CommunicationSecurityParam WebMode='2'/></DeviceSecurityParam>");
    EXPECT_EQ(device.call.get(118, {}, security), 0);
    EXPECT_EQ(security.getCommunicationSecurityParam().getWebMode(), 2);
    device.tell(114, "<IPFilterParam/>");
    EXPECT_EQ(device.call.get(118, {}, security), -404);
    std::string text;
    device.tell(0, "<DeviceConfigure/>");
    EXPECT_EQ(device.call.getText(999, {}, text), 0) << "only the application knows such documents";
}

TEST(Exchange, DocumentsMayHaveAnyRoot) {
    Device device;
    TripWireParam wire;
    device.tell(201, "<Answer><TripWireParam IsGetDetail=\"true\"><IntelligeBaseParam/></TripWireParam></Answer>");
    EXPECT_EQ(device.call.get(201, {}, wire), 0);
    device.tell(201, "<DeviceConfigure/>");
    EXPECT_EQ(device.call.get(201, {}, wire), -405);

    ROISetting regions;
    const std::pair<const char*, int> answers[] = {
        {"<Answer><ROIInfoParamList/></Answer>", 0},  // there are none
        {"<DeviceConfigure><StreamlInfo/></DeviceConfigure>", -7},
        {"<DeviceConfigure", -404},
    };
    for (const auto& [text, result] : answers) {
        device.tell(126, text);
        EXPECT_EQ(device.call.get(126, {}, regions), result) << text;
    }
}

TEST(Exchange, RawBytesTravelWholeOrNotAtAll) {
    const char frame[] = {'\xFF', 1, 0, 4, 32, 0, 37};
    AlarmPTZAction turning;
    turning.setPtzOperationCmd(frame, sizeof frame);
    VideoLoseDetectionEvent asText;
    asText.setAlarmPTZAction({turning});
    AlarmIOEvent asBytes;
    *asBytes.getAlarmPTZAction() = {turning};

    Device device;
    device.respond({.command = configureCommandId});
    EXPECT_EQ(device.call.setOne(89, {}, asText), -8);
    EXPECT_EQ(device.asked, "");
    EXPECT_EQ(device.call.setOne(3, {}, asBytes), 0);
    EXPECT_NE(device.asked.find(std::string(frame, sizeof frame)), std::string::npos);

    turning.setPtzOperationCmd("\1\2\0\0", 4);  // zeros come back by the length beside the text
    asText.setAlarmPTZAction({turning});
    EXPECT_EQ(device.call.setOne(89, {}, asText), 0);
}

TEST(Exchange, NoRecipientIsCut) {
    Device device;
    device.respond({.command = configureCommandId});
    SMTPParam mail;
    *mail.getRecipientEmailAddressList() = {std::string(128, 'a')};
    EXPECT_EQ(device.call.set(48, {}, mail), 0);
    *mail.getRecipientEmailAddressList() = {std::string(129, 'a')};
    EXPECT_EQ(device.call.set(48, {}, mail), -2);
}

TEST(Exchange, AStateMayStandInEitherPlace) {
    Device device;
    for (const char* text : {"<RecordService State='3'/>", "<RecordService><State State='3'/></RecordService>",
                             "<RecordService><State>3</State></RecordService>"}) {
        RecordServiceState service;
        device.answers = {buildCommand(741, text)};
        EXPECT_EQ(device.call.ask(741, 741, service), 0) << text;
        EXPECT_EQ(service.getState(), 3) << text;
    }
}

TEST(Exchange, AnEmptyTextBehindARecordTravelsToo) {
    Device device;
    device.respond({.command = 954});
    EXPECT_EQ(device.call.send(954, std::vector<StringParam>(), std::string()), 0);
    EXPECT_TRUE(device.asked.ends_with(std::string(">\n\0\0", 4))) << device.asked;
}

}  // namespace
}  // namespace vexcore
