#include "tests/pelorus/controller/Operations.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <map>

#include "base/Settings.h"
#include "base/text/PasswordField.h"
#include "dictionary/engine/Value.h"
#include "dictionary/engine/XmlForm.h"
#include "pelorus/controller/DeviceSessionCreator.h"
#include "pelorus/controller/DeviceSessionManager.h"
#include "pelorus/domain/DomainFactory.h"
#include "platform/Clock.h"
#include "tests/base/log/DebugLines.h"
#include "tests/pelorus/controller/ScriptedDevice.h"
#include "tests/pelorus/controller/SimulatedDevice.h"

namespace pelorus {
namespace {

using quenor::Field;
using quenor::Form;
using quenor::Kind;

const Field& fieldOf(const Form& form, const std::string& name) {
    for (const Field& field : std::span(form.fields, form.fieldCount)) {
        if (name.empty() || name == field.name) return field;
    }
    if (!form.base) throw std::logic_error(form.className + (" has no " + name));
    return fieldOf(*form.base, name);
}

void* placeOf(const void* record, const Field& field) {
    return const_cast<char*>(static_cast<const char*>(record)) + field.offset;
}

/// Those that have no table of fields.
void fillByHand(void* record, const Form& form, int next) {
    if (&form == &DataBuffer::form) static_cast<DataBuffer*>(record)->setData(std::to_string(next).data(), 2);
    if (&form == &UpdateSoftware::form) static_cast<UpdateSoftware*>(record)->setPercent(next);
    if (&form == &IntelligenceLibInfo::form) static_cast<IntelligenceLibInfo*>(record)->setVersion(next);
}

/// Gives every field a value of its own.
void fill(void* record, const Form& form, int& next) {
    fillByHand(record, form, next);
    if (form.base) fill(record, *form.base, next);
    for (const Field& field : std::span(form.fields, form.fieldCount)) {
        void* place = placeOf(record, field);
        switch (field.kind) {
            case Kind::record:
                fill(place, *field.form, next);
                break;
            case Kind::records:
                fill(field.list->append(place), *field.form, next);
                break;
            case Kind::values:
            case Kind::valueSet:
            case Kind::csv:
                quenor::appendValue(std::to_string(next++ % 100), field, place);
                break;
            case Kind::boolean:
                quenor::textToValue(next < 70 ? "true" : "false", field, place);
                break;
            default:
                quenor::textToValue(std::to_string(next++ % 100), field, place);
        }
    }
}

/// Calls use with each record that a message holds: itself, or the items of a list.
template <class Use>
void forEachRecord(const BaseDomain& message, Use use) {
    const auto* list = dynamic_cast<const DomainContainer*>(&message);
    if (!list) return use(&message, message.getForm());
    for (std::size_t i = 0; i < list->getAccess().size(list->getList()); ++i) {
        use(list->getAccess().at(list->getList(), i), list->getElementForm());
    }
}

/// What a message is and holds, as texts that can be compared and read.
using Content = std::vector<std::string>;

Content contentOf(const BaseDomain& message) {
    const auto* list = dynamic_cast<const DomainContainer*>(&message);
    Content content;
    if (list) content.push_back(std::string("list of ") + list->getElementForm().className);
    forEachRecord(message, [&](const void* record, const Form& form) {
        quenor::XmlTextWriter out;
        out.open(form.className);
        quenor::writeXml(record, form, out);
        out.close();
        content.push_back(out.text());
    });
    if (const auto* bytes = dynamic_cast<const DataBuffer*>(&message)) content.emplace_back(bytes->getData());
    return content;
}

/// A field of a message, or of the first one in a list.
std::string textOf(const BaseDomain& message, const std::string& name) {
    std::string text;
    forEachRecord(message, [&](const void* record, const Form& form) {
        const Field& field = fieldOf(form, name);
        if (text.empty()) text = quenor::valueToText(placeOf(record, field), field);
    });
    return text;
}

std::unique_ptr<BaseDomain> make(const std::string& className, bool list) {
    if (className == "DataBuffer") return std::make_unique<DataBuffer>();
    if (className == "PartitionInfo") return std::make_unique<DomainVectorContainer<PartitionInfo>>();
    for (const DomainType& type : DomainFactory::types()) {
        if (className != type.form->className) continue;
        return list ? std::unique_ptr<BaseDomain>(type.makeList()) : type.make();
    }
    throw std::logic_error("no class " + className);
}

/// A message with all fields filled; a list has two of them.
std::unique_ptr<BaseDomain> makeFilled(const std::string& className, bool list, int seed) {
    auto message = make(className, list);
    if (auto* container = dynamic_cast<DomainContainer*>(message.get())) {
        for (int i = 0; i < 2; ++i) {
            fill(container->getAccess().append(container->getList()), container->getElementForm(), seed);
        }
    } else {
        fill(message.get(), message->getForm(), seed);
    }
    return message;
}

const std::map<std::string, std::vector<std::string>> encipheredFields{
    {"UserParam", {"UserName", "Password"}},
    {"PrivilegeUser", {"UserName", "Password"}},
    {"EtUserName", {"Name"}},
    {"EtChangePasswordReq", {"OldPassword", "NewPassword"}},
    {"PPPoEParam", {"PPPoEUserName", "PPPoEPassword"}},
    {"DDNSParam", {"DDNSAccounts", "DDNSPassword"}},
    {"WifiParam", {"SSID", "Password"}},
    {"FTPParam", {"FTPServerAddr", "FTPUserName", "FTPPassword", "FTPServerWorkPath"}},
    // Of messages that no operation enciphers:
    {"SMTPActionParam", {"SMTPUserName", "SMTPPassword"}},
    {"BackupTask", {"UserName", "PassWord"}},
    {"RecordDirInfo", {"DiskName"}},
    {"User", {"UserName", "Password"}},
    {"DeviceInfo", {"UserID", "Password"}},
    {"DeviceInfoEx", {"UserID", "Password"}},
};

/// Enciphers or deciphers these fields.
void convert(const BaseDomain& message, bool (*how)(const std::string&, std::string&)) {
    forEachRecord(message, [&](const void* record, const Form& form) {
        for (const std::string& name : encipheredFields.at(form.className)) {
            const Field& field = fieldOf(form, name);
            const std::string before = quenor::valueToText(placeOf(record, field), field);
            std::string after;
            EXPECT_TRUE(how(before, after)) << name;
            EXPECT_EQ(before == after, before.empty()) << name;
            quenor::textToValue(after, field, placeOf(record, field));
        }
    });
}

/// One call of an operation: its row, and arguments that differ from one another.
struct Call {
    explicit Call(const OperationRow& itsRow) : row(itsRow) {
        for (const std::string& name : row.arguments) {
            Argument& argument = arguments.emplace_back();
            argument.number = name == "on" ? 1 : 10 + int(arguments.size());
            argument.flag = name != "out";
            argument.text = "text " + std::to_string(argument.number);
            const bool list = name.starts_with('[');
            if (name == "out" && row.backField.empty()) {
                argument.message = makeFilled(row.back.className, row.back.list, 70);
            } else if (std::isupper(name[list])) {
                argument.message = makeFilled(list ? name.substr(1, name.size() - 2) : name, list, 40);
            }
        }
    }

    /// Null for a word that is no argument.
    const Argument* find(const std::string& name) const {
        const auto found = std::ranges::find(row.arguments, name);
        return found == row.arguments.end() ? nullptr : &arguments[std::size_t(found - row.arguments.begin())];
    }

    /// The text of what a row names: a plain argument, a field of a message, or a constant.
    std::string resolve(const std::string& word, Kind kind) const {
        if (const Argument* argument = find(word)) {
            if (kind == Kind::text) return argument->text;
            return kind == Kind::boolean ? (argument->flag ? "true" : "false") : std::to_string(argument->number);
        }
        const std::size_t point = word.find('.');
        if (point == std::string::npos) return word;
        return textOf(*find(word.substr(0, point))->message, word.substr(point + 1));
    }

    /// What the request must carry for an item of the row.
    Content expected(const ExpectedItem& item) const {
        Content content;
        if (const Argument* list = find("[" + item.className + "]")) return contentOf(*list->message);
        if (const Argument* argument = find(item.className)) {
            content = contentOf(*argument->message);
        } else {
            const auto message = make(item.className, false);
            for (const auto& [path, value] : item.fields) {
                const std::size_t point = path.find('.');  // SystemUser.UserName
                const Field* field = &fieldOf(message->getForm(), path.substr(0, point));
                void* place = placeOf(message.get(), *field);
                if (point != std::string::npos) {
                    field = &fieldOf(*field->form, path.substr(point + 1));
                    place = placeOf(place, *field);
                }
                quenor::textToValue(resolve(value, field->kind), *field, place);
            }
            content = contentOf(*message);
        }
        if (item.list) content.insert(content.begin(), "list of " + item.className);
        return content;
    }

    /// What the operation has filled, or left alone.
    Content out() const {
        const Argument* argument = find("out");
        if (!argument) return {};
        if (argument->message) return contentOf(*argument->message);
        return {argument->text, std::to_string(argument->number), argument->flag ? "true" : "false"};
    }

    const OperationRow& row;
    std::vector<Argument> arguments;
};

class OperationsTest : public testing::Test {
protected:
    OperationsTest() {
        quenor::Settings::instance().passwordFieldKey = "0123456789abcdefghijklmnopqrstuvwxyz";
        auto transfer = std::make_unique<ScriptedDevice>();
        device_ = transfer.get();
        clock_.advance(-quenor::Clock::steady());  // too early for heartbeats between the requests that are looked at
        const quenor::SafePointer session(new SDKSession({}, std::move(transfer)));
        EXPECT_TRUE(controller_.attachSession(DeviceSessionManager::getInstance().addSession(session)));
    }
    ~OperationsTest() override { destroyDeviceSession(controller_.getSessionId()); }

    /// The device's answer to a call, with other messages in front; gives what it holds for the caller.
    Content answer(const Call& call, int result = 0) {
        const OperationRow& row = call.row;
        device_->requests.clear();
        device_->answer = {row.answerId, result, {}};
        device_->answer.messages.push_back(std::make_unique<EtSessionId>(5));
        if (row.back.className.empty()) return {};
        auto message = makeFilled(row.back.className, row.back.list || row.first, 20);
        Content content = contentOf(*message);
        if (row.back.enciphered) convert(*message, quenor::encodePasswordField);
        device_->answer.messages.push_back(std::move(message));
        return content;
    }

    template <class Message>
    void answerWith(int commandId, const Message& message) {
        device_->answer = {commandId, 0, {}};
        pushDomain(message, device_->answer.messages);
    }

    /// What the last request carried at its end.
    void expectLast(int commandId, const BaseDomain& message) {
        ASSERT_FALSE(device_->requests.empty());
        EXPECT_EQ(device_->requests.back().commandId, commandId);
        ASSERT_FALSE(device_->requests.back().messages.empty());
        EXPECT_EQ(contentOf(*device_->requests.back().messages.back()), contentOf(message));
    }

    void expectRequest(const Call& call) {
        ASSERT_EQ(device_->requests.size(), 1u);
        const ScriptedDevice::Request& request = device_->requests[0];
        EXPECT_EQ(request.commandId, call.row.commandId);
        ASSERT_EQ(request.messages.size(), call.row.sent.size());
        for (std::size_t i = 0; i < request.messages.size(); ++i) {
            if (call.row.sent[i].enciphered) convert(*request.messages[i], quenor::decodePasswordField);
            EXPECT_EQ(contentOf(*request.messages[i]), call.expected(call.row.sent[i]));
        }
    }

    quenor::ClockShift clock_;
    ScriptedDevice* device_;
    SDK_DeviceController controller_;
};

TEST_F(OperationsTest, SendWhatTheirRowsNameAndFillTheCallersMessage) {
    for (const auto& [name, row, callIt] : operations()) {
        SCOPED_TRACE(name);
        Call call(row);
        const Content content = answer(call);
        const Content before = call.out();
        const bool possible = !row.note.starts_with("always -501");
        EXPECT_EQ(callIt(controller_, call.arguments), possible ? 0 : -501);
        expectRequest(call);
        if (!call.find("out") || !possible) continue;
        EXPECT_NE(call.out(), before);
        if (row.backField.empty()) {
            EXPECT_EQ(call.out(), row.first ? Content{content.at(1)} : content);
        } else {
            EXPECT_THAT(call.out(), testing::Contains(textOf(*device_->answer.messages.back(), row.backField)));
        }
    }
}

TEST_F(OperationsTest, EncipherTheseFieldsAndNoOthers) {
    for (const auto& [className, names] : encipheredFields) {
        SCOPED_TRACE(className);
        const auto message = makeFilled(className, false, 20);
        const Content content = contentOf(*message);
        EXPECT_TRUE(encodeFields(*message));
        convert(*message, quenor::decodePasswordField);
        EXPECT_EQ(contentOf(*message), content);
        EXPECT_TRUE(encodeFields(*message));
        EXPECT_TRUE(decodeFields(*message));
        EXPECT_EQ(contentOf(*message), content);
    }
}

TEST_F(OperationsTest, AskForAllChannelsWithoutOne) {
    for (const auto& [name, row, callIt] : operations()) {
        if (!row.channelMayBeLeftOut) continue;
        SCOPED_TRACE(name);
        Call call(row);
        answer(call);
        EXPECT_EQ(callIt(controller_, std::span(call.arguments).first(call.arguments.size() - 1)), 0);
        call.arguments.back().number = -1;
        expectRequest(call);
    }
}

TEST_F(OperationsTest, LeaveTheCallersMessageWhenTheyFail) {
    SDK_DeviceController unattached;
    for (const auto& [name, row, callIt] : operations()) {
        SCOPED_TRACE(name);
        Call call(row);
        Content before = call.out();
        if (row.note.starts_with("the caller's list is emptied first")) before.resize(1);
        const auto fails = [&](SDK_DeviceController& controller, int result) {
            EXPECT_EQ(callIt(controller, call.arguments), result);
            EXPECT_EQ(call.out(), before) << result;
        };
        fails(unattached, -4);
        answer(call, -77);
        fails(controller_, -77);
        if (!call.find("out") || row.back.className == "EtResult" || row.back.className == "DataBuffer") continue;
        device_->answer = {row.answerId, 0, {}};  // these two stand in every answer
        fails(controller_, -501);
        if (!row.first) continue;
        device_->answer.messages.push_back(make(row.back.className, true));
        fails(controller_, row.whenEmpty);
    }
}

TEST_F(OperationsTest, SendNothingSecretWithoutAKey) {
    const DebugLines lines(1);
    for (const auto& [name, row, callIt] : operations()) {
        const bool sends = std::ranges::any_of(row.sent, &ExpectedItem::enciphered);
        if (!sends && !row.back.enciphered) continue;
        SCOPED_TRACE(name);
        Call call(row);
        const Content before = call.out();
        quenor::Settings::instance().passwordFieldKey = "0123456789abcdefghijklmnopqrstuvwxyz";
        answer(call);
        quenor::Settings::instance().passwordFieldKey.clear();
        EXPECT_EQ(callIt(controller_, call.arguments), sends && !row.note.starts_with("-664") ? -663 : -664);
        EXPECT_EQ(device_->requests.size(), sends ? 0u : 1u);
        EXPECT_EQ(call.out(), before);
    }
    EXPECT_NE(lines.get().find("Settings::passwordFieldKey"), std::string::npos);
}

TEST_F(OperationsTest, TakeTheFirstAnswerOfTheRightClass) {
    const std::vector<DiskParam> first(2);
    answerWith(31049, std::vector<DiskReport>(1));
    pushDomain(DiskParam(), device_->answer.messages);
    pushDomain(first, device_->answer.messages);
    pushDomain(std::vector<DiskParam>(3), device_->answer.messages);
    std::vector<DiskParam> disks;
    EXPECT_EQ(controller_.getAllDiskParam(disks), 0);
    EXPECT_EQ(disks, first);
    std::vector<RaidInfo> raids(1);
    device_->answer.commandId = 43812;
    EXPECT_EQ(controller_.getAllRaidInfo(raids), -501);
    EXPECT_EQ(raids.size(), 1u);
}

TEST_F(OperationsTest, SendListsOfNumbers) {
    EXPECT_EQ(controller_.setAllChannelAccessId({3, 1}), 0);
    expectLast(41253, DomainVectorContainer(std::vector{ChannelId(3), ChannelId(1)}));
    EXPECT_EQ(controller_.setEtHoldTypeList({7, 5}), 0);
    expectLast(18001, EtHoldTypeList({7, 5}));
}

TEST_F(OperationsTest, AppendFileNames) {
    answerWith(41536, std::vector{QNString("a"), QNString("b")});
    std::vector<std::string> names{"before"};
    EXPECT_EQ(controller_.getDirAllFileName("disk", "/x", names), 0);
    EXPECT_EQ(names, (std::vector<std::string>{"before", "a", "b"}));
    expectLast(41535, QNString("/x"));
}

TEST_F(OperationsTest, PreferTheBlindAreaOfTheChannel) {
    const BlindAreaParam first = BlindAreaParam().setChannelId(1).setAreaId(4).setAreaName("first");
    const BlindAreaParam second = BlindAreaParam().setChannelId(2).setAreaId(4).setAreaName("second");
    answerWith(35047, std::vector{BlindAreaParam().setChannelId(2).setAreaId(3), first, second});
    BlindAreaParam area;
    EXPECT_EQ(controller_.getBlindAreaParam(2, 4, area), 0);
    EXPECT_EQ(area, second);
    EXPECT_EQ(controller_.getBlindAreaParam(-1, 4, area), 0);
    EXPECT_EQ(area, first);
    EXPECT_EQ(controller_.getBlindAreaParam(2, 5, area), -513);
    EXPECT_EQ(area, first);
}

TEST_F(OperationsTest, HandRawCommandsToTheSession) {
    answerWith(30004, QNString());
    device_->answer.bytes = "bytes";
    device_->answer.result = 9;
    char buffer[8] = {};
    int length = 0;
    EXPECT_EQ(controller_.executeRawCommand(3, 30003, buffer, sizeof buffer, length), 9);
    EXPECT_EQ(std::string(buffer, std::size_t(length)), "bytes");
    EXPECT_EQ(controller_.readRawCommand(3, 30003, buffer, 2, length), -10);
    EXPECT_EQ(controller_.sendRawCommand(3, 30003, "body", 4), 9);
    EXPECT_EQ(device_->requests.back().bytes, "body");
    EXPECT_EQ(SDK_DeviceController().sendRawCommand(3, 30003, "body", 4), -4);
}

TEST(SDK_DeviceControllerTest, ChangesTheNetworkOfADevice) {
    const SimulatedDevice device;
    int session = 0;
    ASSERT_EQ(createDeviceSession(device.record(), 5000, session), 0);
    SDK_DeviceController controller;
    EXPECT_FALSE(controller.attachSession(session + 1));
    EXPECT_EQ(controller.getSessionId(), -1);
    ASSERT_TRUE(controller.attachSession(session));

    std::vector<HostNetwork> networks;
    ASSERT_EQ(controller.getAllHostNetwork(networks), 0);
    ASSERT_FALSE(networks.empty());
    networks[0].setGateway("127.0.0.9");
    EXPECT_EQ(controller.setAllHostNetwork(networks), 0);
    std::vector<HostNetwork> changed;
    EXPECT_EQ(controller.getAllHostNetwork(changed), 0);
    EXPECT_EQ(changed, networks);
    EXPECT_EQ(destroyDeviceSession(session), 0);
    EXPECT_EQ(controller.getAllHostNetwork(changed), -4);
}

TEST(SDK_DeviceControllerTest, ChecksALoginAndKeepsItsOwn) {
    const SimulatedDevice device;
    int session = 0;
    ASSERT_EQ(createDeviceSession(device.record(), 5000, session), 0);
    SDK_DeviceController controller;
    const User user = User().setUserName("admin").setPassword("secret");
    EXPECT_EQ(controller.checkUserLogin(user), -4);
    ASSERT_TRUE(controller.attachSession(session));
    EXPECT_EQ(controller.checkUserLogin(user), 0);
    EXPECT_EQ(device.count(11003), 1) << "it logs out again";
    EXPECT_EQ(controller.checkUserLogin(User(user).setPassword("wrong")), -502);
    std::vector<HostNetwork> networks;
    EXPECT_EQ(controller.getAllHostNetwork(networks), 0);
    EXPECT_EQ(destroyDeviceSession(session), 0);
}

TEST(DeviceControllerImplTest, TellsOfFailures) {
    const DebugLines lines(1);
    EXPECT_EQ(DeviceControllerImpl().setUpdateSoftware({}), -4);
    std::vector<LiveVideoRate> rates;
    EXPECT_EQ(DeviceControllerImpl().getLiveVideoRate(1, rates), -4);
    EXPECT_NE(lines.get().find(" DeviceControllerImpl::setUpdateSoftware 3933 nRet=-4 Failed\n["), std::string::npos);
    EXPECT_NE(lines.get().find(" DeviceControllerImpl::getLiveVideoRate 4092] nRet=-4 Failed\n"), std::string::npos);
}

}  // namespace
}  // namespace pelorus
