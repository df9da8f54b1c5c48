#include "pelorus/controller/SDKCommandParser.h"

#include <gtest/gtest.h>

#include "pelorus/controller/BinCommandParser.h"
#include "pelorus/controller/ICommandBodyParser.h"
#include "pelorus/messages/EtCOMWriteData.h"
#include "pelorus/messages/EtFileDataPack.h"
#include "pelorus/messages/EtPTZOperation.h"
#include "pelorus/messages/EtResult.h"
#include "pelorus/messages/EtSessionId.h"
#include "tests/pelorus/controller/Bodies.h"

namespace pelorus {
namespace {

using namespace std::string_literals;

template <class Block>
Block blockOf(const std::string& bytes) {
    Block block;
    block.setData(bytes.data(), int(bytes.size()));
    return block;
}

struct Kind {
    std::uint32_t commandId;
    BodyList messages;
    std::string head;  ///< bytes 8 to 23, behind those that all have in common
    std::string body;
};

/// One command for each kind of body.
std::vector<Kind> kinds() {
    std::vector<Kind> all;
    all.push_back({11007, bodyOf(EtSessionId(7)), "\0\0\x2A\xFF\x0A\x0B\x0C\x0D\0\0\0\x6C\0\0\xBB#"s,
                   "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\r\n"
                   "<Parameters Version=\"1\">\n\t<SessionId SessionId=\"7\" />\n</Parameters>\n"});
    all.push_back(
        {14006, bodyOf(EtPTZOperation().setCameraId(2).setPTZId(3).setPTZOperation("Up").setName("first"), EtResult(5)),
         "\0\0\x36\xB6\x0A\x0B\x0C\x0D\0\0\0\x1B\0\0\x99#"s,
         "\0\0\0\x05\0\0\0\x02\0\0\0\x02Up\0\0\0\x05"
         "first\0\0\0\x03"s});
    all.push_back({15020, bodyOf(EtFileDataPack().setData(blockOf<DataBuffer>("xyz")).setPackFlag(1), EtResult(-5)),
                   "\0\0\x3A\xAC\x0A\x0B\x0C\x0D\0\0\0\x0C\0\0\x98#"s, "\0\0\0\x03\x01\xFF\xFF\xFF\xFBxyz"s});
    all.push_back({33019, bodyOf(EtCOMWriteData().setComId(2).setComType(1).setComData(blockOf<ComData>("x"))),
                   "\0\0\x80\xFB\x0A\x0B\x0C\x0D\0\0\0\x0D\0\0\x74#"s, "\0\0\0\x01x\0\0\0\x02\0\0\0\x01"s});
    all.push_back({31026, bodyOf(blockOf<DataBuffer>("xyz"), EtResult(0)),
                   "\0\0\x79\x32\x0A\x0B\x0C\x0D\0\0\0\x0B\0\0\x42#"s, "\0\0\0\x03\0\0\0\0xyz"s});
    return all;
}

TEST(SDKCommandParserTest, PacksEveryKindOfBody) {
    for (const Kind& kind : kinds()) {
        SCOPED_TRACE(kind.commandId);
        const SDKCommandHeadInfo head{.sequence = 0x0102, .commandId = kind.commandId, .sessionId = 0x0A0B0C0D};
        const std::string expected = "\xAF\xAF\0\x01\x01\x02\0\0"s + kind.head + kind.body;
        std::string packet;
        EXPECT_TRUE(SDKCommandParser::createCommand(head, kind.messages, packet));
        EXPECT_EQ(packet, expected);

        SDKCommandHeadInfo readHead;
        BodyList messages;
        ASSERT_TRUE(SDKCommandParser::parseCommand(expected, readHead, messages));
        EXPECT_EQ(messages.size(), kind.messages.size());
        EXPECT_TRUE(SDKCommandParser::createCommand(readHead, messages, packet));
        EXPECT_EQ(packet, expected);
    }
}

TEST(SDKCommandParserTest, RefusesDamage) {
    for (const Kind& kind : kinds()) {
        const auto parser = createBodyParser(int(kind.commandId));
        for (std::size_t length = 0; length < kind.body.size() - 1; ++length) {
            if (kind.commandId == 14006 && length == kind.body.size() - 4)
                continue;  // without its last field it is valid
            BodyList messages;
            EXPECT_FALSE(parser->parseCommandBody(kind.body.substr(0, length), messages))
                << kind.commandId << " " << length;
        }
    }
    std::string packet;
    for (const int command : {14006, 15020, 33019, 31026}) {
        EXPECT_FALSE(SDKCommandParser::createCommand({.commandId = std::uint32_t(command)}, {}, packet)) << command;
    }
}

TEST(SDKCommandParserTest, ReadsWhatMayBeMissing) {
    BodyList operation;
    EXPECT_TRUE(createBodyParser(14006)->parseCommandBody("\0\0\0\0\0\0\0\x02\0\0\0\0\0\0\0\0"s, operation));
    EXPECT_EQ(findDomain<EtPTZOperation>(operation)->getPTZId(), 1);

    BodyList refusal;
    EXPECT_TRUE(createBodyParser(32743)->parseCommandBody("\0\0\0\0\0\0\0\x09"s, refusal));
    ASSERT_EQ(refusal.size(), 1u);
    EXPECT_EQ(findDomain<EtResult>(refusal)->getCode(), 9);
    EXPECT_FALSE(createBodyParser(32743)->parseCommandBody(std::string(8, '\0'), refusal))
        << "success without a picture";

    BodyList known;
    EXPECT_TRUE(
        createBodyParser(10000)->parseCommandBody("<Other><Unheard A=\"1\"/><Result Code=\"3\"/></Other>", known));
    ASSERT_EQ(known.size(), 1u);
    EXPECT_EQ(findDomain<EtResult>(known)->getCode(), 3);
}

TEST(BinCommandParserTest, PacksAValueAndBytes) {
    const std::string expected =
        "\xAF\xAF\0\x03\x01\x02\0\0\0\0\x77\x25\x0A\x0B\x0C\x0D\0\0\0\x07\0\0\x55#\xFF\xFF\xFF\xFExyz"s;
    const SDKCommandHeadInfo head{.sequence = 0x0102, .commandId = 30501, .sessionId = 0x0A0B0C0D};
    EXPECT_EQ(BinCommandParser::createCommand(head, {-2, "xyz"}), expected);

    SDKCommandHeadInfo readHead;
    BinCommandParam param;
    EXPECT_TRUE(BinCommandParser::parseCommand(expected, readHead, param));
    EXPECT_EQ(readHead.commandId, head.commandId);
    EXPECT_EQ(param.value, -2);
    EXPECT_EQ(param.data, "xyz");
    EXPECT_FALSE(BinCommandParser::parseCommand(expected.substr(0, expected.size() - 1), readHead, param));
    const std::string tooShort = SDKCommandHeadInfo{.payloadLength = 3}.toBytes() + "xyz";
    EXPECT_FALSE(BinCommandParser::parseCommand(tooShort, readHead, param));
}

TEST(SDKCommandHeadInfoTest, RefusesEveryDamagedByteThatCounts) {
    const SDKCommandHeadInfo head{1, 2, true, false, 3, 4, 5};
    const std::string bytes = head.toBytes();
    SDKCommandHeadInfo read;
    EXPECT_TRUE(read.read(bytes));
    EXPECT_EQ(read, head);
    EXPECT_FALSE(read.read(bytes.substr(1)));
    for (std::size_t at = 0; at < bytes.size(); ++at) {
        std::string damaged = bytes;
        damaged[at] = char(damaged[at] ^ 1);
        EXPECT_FALSE(read.read(damaged)) << at;
    }
    EXPECT_EQ(read, head);
}

}  // namespace
}  // namespace pelorus
