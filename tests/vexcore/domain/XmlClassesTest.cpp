/*
 * Checks the classes that turn one kind of configuration record each into XML and back, as text
 * and as a tree of DomainXmlNode. expectToTravel() sends a whole record both ways and expects the
 * same text from either path. expectToStand() does so for the parts of a record, whose methods are
 * handed in as member pointers. Lists of ProtocolConfigParam have a form and rules of their own
 * and are tested apart.
 */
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

// Xml can't be deduced and is named by the caller, while Record follows from the argument. Record
// needs a default constructor and ==.
template <class Xml, class Record>
void expectToTravel(const std::string& name, const Record& record) {
    std::string text;
    Xml().createXmlString(record, text);
    Record read;
    EXPECT_TRUE(Xml().parseXmlString(text, read)) << text;
    EXPECT_EQ(read, record);
    // An element without content is read successfully but sets nothing, so the record still equals
    // the original two lines below. These classes fill in what they find and don't reset the rest.
    EXPECT_TRUE(Xml().parseXmlString("<" + name + "/>", read));
    // The element has to be the root; it isn't searched for inside another one.
    EXPECT_FALSE(Xml().parseXmlString("<Other>" + text + "</Other>", read));
    EXPECT_EQ(read, record);

    // An empty pointer makes parse() fail, while create() takes the same pointer and puts a new
    // node into it.
    SafePointer<DomainXmlNode> node;
    EXPECT_FALSE(Xml().parse(node, read));
    Xml().create(record, node);
    std::string same;
    EXPECT_TRUE(xmlNodeToString(node, same));
    EXPECT_EQ(same, text);
    // Emptied first, since the record already holds the right values and a parse() that did
    // nothing would go unnoticed.
    read = {};
    EXPECT_TRUE(Xml().parse(node, read));
    EXPECT_EQ(read, record);
}

// The member pointers fix the signatures: both methods are const, and create() hands the node out
// through its second parameter. Part is deduced from the pointers and the sample.
template <class Xml, class Part>
void expectToStand(bool (Xml::*parse)(const SafePointer<DomainXmlNode>&, Part&) const,
                   void (Xml::*create)(const Part&, SafePointer<DomainXmlNode>&) const, const std::string& name,
                   const Part& part) {
    SafePointer<DomainXmlNode> node;
    (Xml().*create)(part, node);
    std::string found;
    EXPECT_TRUE(node->getName(found));
    EXPECT_EQ(found, name);
    Part read;
    EXPECT_TRUE((Xml().*parse)(node, read));
    EXPECT_EQ(read, part);
    // A part is stricter than a whole record: a node with the right name but no content fails, and
    // what was read before stays.
    EXPECT_FALSE((Xml().*parse)(SafePointer<DomainXmlNode>(new DomainXmlNode(name)), read)) << "it lacks all";
    EXPECT_EQ(read, part);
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
    // Two entries of default values show that the number of entries survives even where they hold
    // nothing special.
    traffic.setSnapshotTriggerParameterList(std::vector<SnapshotTriggerParameter>(2));
    expectToTravel<TrafficSnapshotPolicyXml>("TrafficSnapshotPolicy", traffic);
    ProtocolConfigAbility ability;
    ability.setProtocolTypeList(std::vector<ProtocolType>(2));
    expectToTravel<ProtocolConfigAbilityXml>("ProtocolConfigAbility", ability);
    expectToTravel<ProtocolConfigParamXml>("ProtocolConfigParam", protocol("Onvif", true));
}

TEST(XmlClasses, ReadAndWriteTheirPartsAlone) {
    SnapshotTriggerParameter trigger;
    trigger.setCameraId(3);
    trigger.setAlarmInIdList({1, 2});
    expectToStand(&TrafficSnapshotPolicyXml::parseSnapshotTriggerParameter,
                  &TrafficSnapshotPolicyXml::createSnapshotTriggerParameter, "SnapshotTriggerParameter", trigger);
    SnapshotStorageParam server;
    server.setServerAddress(std::string("ftp://10.0.0.7"));
    expectToStand(&SnapshotParamExXml::parseSnapshotStorageParam, &SnapshotParamExXml::createSnapshotStorageParam,
                  "SnapshotStorageParam", server);
    ProtocolInfo version;
    version.setProtocolVersion("2.0");
    expectToStand(&ProtocolConfigAbilityXml::parseProtocolInfo, &ProtocolConfigAbilityXml::createProtocolInfo,
                  "ProtocolInfo", version);
    ProtocolType type;
    type.setProtocolName("Onvif");
    // The type holds a version inside it, so this part is checked together with one nested level.
    type.setProtocolInfoList({version});
    expectToStand(&ProtocolConfigAbilityXml::parseProtocolType, &ProtocolConfigAbilityXml::createProtocolType,
                  "ProtocolType", type);
    expectToStand(&ProtocolConfigParamXml::parseProtocolConfigParamItem,
                  &ProtocolConfigParamXml::createProtocolConfigParamItem, "ProtocolConfigParamItem",
                  protocol("Onvif", true).getProtocolConfigParam());
}

TEST(ProtocolConfigParamXml, HasAnotherFormForLists) {
    const std::vector params{protocol("Onvif", true), protocol("SIP", false)};
    std::string text;
    EXPECT_TRUE(ProtocolConfigParamXml().createXmlString(params, text));
    // In a list, name, version and flag are attributes of each ProtocolConfigParam itself, with no
    // separate element for the item.
    EXPECT_EQ(text,
              "<ProtocolConfigParamList>\n"
              "\t<ProtocolConfigParam ProtocolName=\"Onvif\" ProtocolVersion=\"2.0\" EnableFlag=\"true\" />\n"
              "\t<ProtocolConfigParam ProtocolName=\"SIP\" ProtocolVersion=\"2.0\" EnableFlag=\"false\" />\n"
              "</ProtocolConfigParamList>\n");
    // Here the caller makes the list node and the method hangs the entries into it, which is why
    // an empty pointer fails.
    const SafePointer<DomainXmlNode> node(new DomainXmlNode("ProtocolConfigParamList"));
    EXPECT_TRUE(ProtocolConfigParamXml().createDomainXmlNode(params, node));
    std::string same;
    EXPECT_TRUE(xmlNodeToString(node, same));
    EXPECT_EQ(same, text);
    EXPECT_FALSE(ProtocolConfigParamXml().createDomainXmlNode(params, {}));

    // Reading a list appends: the entry "old" stays in front of the two that arrive.
    std::vector<ProtocolConfigParam> read{protocol("old", true)};
    EXPECT_TRUE(ProtocolConfigParamXml().parseXmlString(text, read));
    EXPECT_EQ(read, (std::vector{protocol("old", true), params[0], params[1]}));
    // An entry without attributes is accepted, but a list without entries isn't, and neither is a
    // flag written as 1. Failed readings add nothing, so the size goes from 3 to 4 with the first
    // case alone.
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
