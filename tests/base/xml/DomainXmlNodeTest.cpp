/*
 * Checks a node of an XML tree through its text form: nodes are parsed or built, changed, and
 * printed again for comparison. Properties go in and out as typed values, with a result that tells
 * whether the name was there. Children are handed out as nodes of their own, so changing one does
 * not touch the tree it came from. A parse that fails leaves the caller's node as it was, while an
 * empty node pointer given as an argument raises an exception.
 */
#include "base/xml/DomainXmlNode.h"

#include <gtest/gtest.h>

#include "base/thread/QNRuntimeError.h"

using namespace quenor;

namespace {

using Node = SafePointer<DomainXmlNode>;

Node parse(const std::string& text) {
    Node node;
    // The failing text is printed, but the test goes on with whatever the node holds then.
    EXPECT_TRUE(xmlStringToNode(text, node)) << text;
    return node;
}

std::string print(const Node& node) {
    std::string text;
    EXPECT_TRUE(xmlNodeToString(node, text));
    return text;
}

}  // namespace

TEST(DomainXmlNode, KeepsEachKindOfProperty) {
    const Node node(new DomainXmlNode("Root"));
    node->setProperty("Int", -5);
    // Setting a name again replaces its value and keeps its place: Int is still printed first, now
    // with -6.
    node->setProperty("Int", -6);
    node->setProperty("Big", std::uint64_t{18446744073709551615u});
    node->setProperty("Float", 0.5f);
    // Fractions are written with six decimals. 0.5 and 2.25 are exact in binary and in that form,
    // so they can be compared for equality after reading.
    node->setProperty("Double", 2.25);
    node->setProperty("Bool", true);
    node->setProperty("Text", "a<b & 'c' 中");
    EXPECT_EQ(print(node),
              "<Root Int=\"-6\" Big=\"18446744073709551615\" Float=\"0.500000\" Double=\"2.250000\" Bool=\"true\" "
              "Text=\"a&lt;b &amp; &apos;c&apos; 中\" />\n");

    const Node copy = parse(print(node));
    int number = 0;
    std::uint64_t big = 0;
    float fraction = 0;
    double precise = 0;
    bool flag = false;
    std::string text;
    // The chain stops at the first property that is not found, and the later variables then keep
    // their starting values.
    EXPECT_TRUE(copy->getProperty("Int", number) && copy->getProperty("Big", big) &&
                copy->getProperty("Float", fraction) && copy->getProperty("Double", precise) &&
                copy->getProperty("Bool", flag) && copy->getProperty("Text", text));
    EXPECT_EQ(number, -6);
    EXPECT_EQ(big, 18446744073709551615u);
    EXPECT_EQ(fraction, 0.5f);
    EXPECT_EQ(precise, 2.25);
    EXPECT_TRUE(flag);
    EXPECT_EQ(text, "a<b & 'c' 中");
}

TEST(DomainXmlNode, LeavesValuesThatCannotBeRead) {
    const Node node = parse("<Root A='abc' B='TRUE' C='-.5'/>");
    int number = 7;
    std::uint64_t big = 7;
    float fraction = 7;
    double precise = 7;
    bool flag = false;
    for (const char* name : {"A", "Missing"}) {
        // "A" exists but holds no number, "Missing" does not exist. The result tells only whether
        // the property is there, not whether its value could be read.
        const bool there = name[0] == 'A';
        EXPECT_EQ(node->getProperty(name, big), there);
        EXPECT_EQ(node->getProperty(name, fraction), there);
        EXPECT_EQ(node->getProperty(name, precise), there);
        EXPECT_EQ(node->getProperty(name, flag), there);
        EXPECT_EQ(node->getProperty(name, number), there);
        EXPECT_EQ(number, 0);  // the one kind that is always written
        // Set back so that the second round shows the zero being written for the missing name too.
        number = 7;
    }
    EXPECT_EQ(big, 7u);
    EXPECT_EQ(fraction, 7);
    EXPECT_EQ(precise, 7);
    EXPECT_FALSE(flag);
    EXPECT_TRUE(node->getProperty("B", flag));
    EXPECT_TRUE(flag);
    EXPECT_TRUE(node->getProperty("C", fraction));
    EXPECT_EQ(fraction, -0.5);
}

TEST(DomainXmlNode, HandsChildrenOutAsCopies) {
    const Node node = parse("<Root><Item A='1'><Sub/></Item><Other/><Item A='2'/></Root>");
    const std::string before = print(node);
    std::vector<Node> items;
    EXPECT_TRUE(node->getChildren("Item", items));
    // The list is extended and not replaced: two nodes by name, then all three children, make
    // five. Index 3 is therefore the second of all children, which is "Other".
    EXPECT_TRUE(node->getChildren(items));
    EXPECT_FALSE(node->getChildren("None", items));
    ASSERT_EQ(items.size(), 5u);
    EXPECT_EQ(print(items[0]), "<Item A=\"1\">\n\t<Sub />\n</Item>\n");
    EXPECT_EQ(print(items[1]), "<Item A=\"2\" />\n");
    EXPECT_EQ(print(items[3]), "<Other />\n");

    Node child;
    // Only direct children are searched; "Sub" stands one level deeper.
    EXPECT_FALSE(node->getChild("Sub", child));
    EXPECT_TRUE(node->getChild("Item", child));
    child->setProperty("A", 3);
    // The child was changed to 3, yet the parent prints as before, with 1.
    EXPECT_EQ(print(node), before);
    node->clearChildren();
    node->addChild(child);
    // The child brings its own children along when it is added, here "Sub", and is indented to its
    // new depth.
    EXPECT_EQ(print(node), "<Root>\n\t<Item A=\"3\">\n\t\t<Sub />\n\t</Item>\n</Root>\n");
    std::string name;
    EXPECT_TRUE(DomainXmlNode(*child).getName(name));
    EXPECT_EQ(name, "Item");
}

TEST(DomainXmlNode, TakesNoPlaceAmongSafePointers) {
    std::string text = "<Root>";
    for (int i = 0; i < 100'000; ++i) text += "<a/>";
    std::vector<Node> children;
    // The root is a temporary that is gone after this statement. The children in the list must
    // outlive it, as the last one is printed at the end.
    EXPECT_TRUE(parse(text + "</Root>")->getChildren(children));
    EXPECT_EQ(children.size(), 100'000u);
    // A pointer to another type still has to work while 100,000 nodes are held.
    const SafePointer<int> other(new int(7));
    EXPECT_EQ(*other, 7);
    EXPECT_EQ(print(children.back()), "<a />\n");
}

TEST(DomainXmlNode, RemovesChildrenByName) {
    const Node node = parse("<Root><Item/><Other/><Item/></Root>");
    // Removing a name that does not occur counts as success while the node has children. Once it
    // has none, the same kind of call returns false, as the last check shows.
    EXPECT_TRUE(node->removeChildren("None"));
    EXPECT_TRUE(node->removeChildren("Item"));
    EXPECT_EQ(print(node), "<Root>\n\t<Other />\n</Root>\n");
    node->clearChildren();
    EXPECT_FALSE(node->removeChildren("Item"));
}

TEST(DomainXmlNode, ComesFromTheTopOfAText) {
    Node node(new DomainXmlNode("Before"));
    const std::string text = "<?xml version='1.0'?><!-- --><First/><Second><Third/></Second>";
    for (const char* broken : {"", "plain", "<Root>", "<Root A='1></Root>"}) {
        // A refused text must leave "Before" in the node. That is checked once after the loop and
        // holds for all calls up to there.
        EXPECT_FALSE(xmlStringToNode(broken, node)) << broken;
        EXPECT_FALSE(xmlStringToChildNode(broken, "Root", node)) << broken;
    }
    // Only elements at the top of the text are searched by name, and "Third" lies inside "Second".
    EXPECT_FALSE(xmlStringToChildNode(text, "Third", node));
    EXPECT_EQ(print(node), "<Before />\n");
    EXPECT_TRUE(xmlStringToChildNode(text, "Second", node));
    EXPECT_EQ(print(node), "<Second>\n\t<Third />\n</Second>\n");
    // Without a name the first element at the top is taken, past the declaration and the comment.
    EXPECT_TRUE(xmlStringToNode(text, node));
    EXPECT_EQ(print(node), "<First />\n");
}

TEST(DomainXmlNode, ReportsEmptyNodes) {
    std::string text;
    DomainXmlNode node("Root");
    EXPECT_THROW(node.addChild(Node()), QNRuntimeError);
    EXPECT_THROW(xmlNodeToString(Node(), text), QNRuntimeError);
}
