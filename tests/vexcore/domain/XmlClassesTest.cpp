#include <gtest/gtest.h>

#include "vexcore/ProtocolConfigAbility.h"
#include "vexcore/ProtocolConfigAbilityXml.h"
#include "vexcore/ProtocolConfigParam.h"
#include "vexcore/ProtocolConfigParamXml.h"
#include "vexcore/SnapshotParamEX.h"
#include "vexcore/SnapshotParamExXml.h"
#include "vexcore/TrafficSnapshotPolicy.h"
#include "vexcore/TrafficSnapshotPolicyXml.h"

namespace vexcore {
namespace {

template <class Xml, class Record>
void expectToTravel(const std::string& name, const Record& record) {
    std::string text;
    Xml().createXmlString(record, text);
    Record read;
    EXPECT_TRUE(Xml().parseXmlString(text, read)) << text;
    EXPECT_EQ(read, record);
    EXPECT_TRUE(Xml().parseXmlString("<" + name + "/>", read));
    EXPECT_FALSE(Xml().parseXmlString("<Other>" + text + "</Other>", read));
    EXPECT_EQ(read, record);
}

ProtocolConfigParam protocol(const char* name, bool isOn) {
    ProtocolConfigParamItem item;
    item.setProtocolName(name);
    item.setProtocolVersion("2.0");
    item.setEnableFlag(isOn);
    ProtocolConfigParam param;
    param.setProtocolConfigParam(item);
    return param;
}

TEST(XmlClasses, ReadWhatTheyWrite) {
    SnapshotStorageParam server;
    server.setServerAddress(std::string("ftp://10.0.0.7"));
    SnapshotParamEX storage;
    storage.setSnapshotStorageParamList({server});
    expectToTravel<SnapshotParamExXml>("SnapshotParamEX", storage);
    TrafficSnapshotPolicy traffic;
    traffic.setSnapshotTriggerParameterList(std::vector<SnapshotTriggerParameter>(2));
    expectToTravel<TrafficSnapshotPolicyXml>("TrafficSnapshotPolicy", traffic);
    ProtocolConfigAbility ability;
    ability.setProtocolTypeList(std::vector<ProtocolType>(2));
    expectToTravel<ProtocolConfigAbilityXml>("ProtocolConfigAbility", ability);
    expectToTravel<ProtocolConfigParamXml>("ProtocolConfigParam", protocol("Onvif", true));
}

TEST(ProtocolConfigParamXml, HasAnotherFormForLists) {
    const std::vector params{protocol("Onvif", true), protocol("SIP", false)};
    std::string text;
    EXPECT_TRUE(ProtocolConfigParamXml().createXmlString(params, text));
    EXPECT_EQ(text,
              "<ProtocolConfigParamList>\n"
              "\t<ProtocolConfigParam ProtocolName=\"Onvif\" ProtocolVersion=\"2.0\" EnableFlag=\"true\" />\n"
              "\t<ProtocolConfigParam ProtocolName=\"SIP\" ProtocolVersion=\"2.0\" EnableFlag=\"false\" />\n"
              "</ProtocolConfigParamList>\n");
    std::vector<ProtocolConfigParam> read{protocol("old", true)};
    EXPECT_TRUE(ProtocolConfigParamXml().parseXmlString(text, read));
    EXPECT_EQ(read, (std::vector{protocol("old", true), params[0], params[1]}));
    const struct {
        const char* items;
        bool isRead;
    } cases[] = {{"<ProtocolConfigParam/>", true}, {"", false}, {"<ProtocolConfigParam EnableFlag='1'/>", false}};
    for (const auto& [items, isRead] : cases) {
        const std::string list = std::string("<ProtocolConfigParamList>") + items + "</ProtocolConfigParamList>";
        EXPECT_EQ(ProtocolConfigParamXml().parseXmlString(list, read), isRead) << items;
    }
    EXPECT_EQ(read.size(), 4u);
}

}  // namespace
}  // namespace vexcore
