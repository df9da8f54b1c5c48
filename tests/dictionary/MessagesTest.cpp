#include <gtest/gtest.h>

#include <algorithm>
#include <memory>
#include <set>

#include "base/xml/MaskSecrets.h"
#include "pelorus/domain/DomainFactory.h"
#include "tests/dictionary/Expectations.h"
#include "tests/dictionary/Text.h"

// Walks over the messages in messages.txt, each compared with its lines there.

namespace pelorus {
namespace {

using namespace expected;

std::vector<const Message*> madeByFactory() {
    std::vector<const Message*> all;
    for (const Message& message : messages()) {
        if (!message.nested) all.push_back(&message);
    }
    return all;
}

std::string className(const std::unique_ptr<BaseDomain>& domain) {
    return domain ? domain->getForm().className : "nothing";
}

std::string elementClassName(const std::unique_ptr<BaseDomain>& domain) {
    const auto* list = dynamic_cast<const DomainContainer*>(domain.get());
    return list ? list->getElementForm().className : "no list";
}

TEST(Messages, AreMadeByTheirNumber) {
    for (const Message* message : madeByFactory()) {
        EXPECT_EQ(className(DomainFactory::createDomain(message->number)), message->className);
        EXPECT_EQ(elementClassName(DomainFactory::createDomainVector(message->number)), message->className);
    }
}

TEST(Messages, AreMadeByTheirName) {
    for (const Message* message : madeByFactory()) {
        if (message->byNumber) {
            EXPECT_NE(className(DomainFactory::create(message->name)), message->className);
            EXPECT_NE(elementClassName(DomainFactory::create(message->listName)), message->className);
        } else {
            EXPECT_EQ(className(DomainFactory::create(message->name)), message->className);
            EXPECT_EQ(elementClassName(DomainFactory::create(message->listName)), message->className);
        }
        std::string name;
        EXPECT_TRUE(DomainFactory::getDomainName(*make(message->number), name));
        EXPECT_EQ(name, message->name);
        EXPECT_TRUE(DomainFactory::getDomainName(*makeList(message->number), name));
        EXPECT_EQ(name, message->name + "List");
    }
}

TEST(Messages, HaveTheirLines) {
    std::set<int> numbers;
    for (const Message* message : madeByFactory()) numbers.insert(message->number);
    for (int number = 0; number < 10'000; ++number) {
        if (const auto domain = DomainFactory::createDomain(number)) {
            EXPECT_TRUE(numbers.contains(number)) << className(domain) << " isn't in messages.txt";
        }
    }
}

TEST(Messages, AreNotMadeWhenUnknown) {
    for (const int number : {-1, 7, 8, 429, 1801, 2036, 5000, 5311, 99999}) {
        EXPECT_EQ(DomainFactory::createDomain(number), nullptr) << number;
        EXPECT_EQ(DomainFactory::createDomainVector(number), nullptr) << number;
    }
    for (const char* name : {"", "hostnetwork", "HostNetwork ", "EtAdapterType", "BlindAreaInfo",
                             "AbnormalSpeedAbility", "PTZNorthList", "PolygonArea", "ListOfNothing"}) {
        EXPECT_EQ(DomainFactory::create(name), nullptr) << name;
    }
}

TEST(Messages, AreWrittenWithTheirDefaults) {
    for (const Message* message : madeByFactory()) {
        EXPECT_EQ(written(*make(message->number), "Fresh"), fresh(*message, "Fresh").text()) << message->className;
    }
}

TEST(Messages, AreReadAndWrittenWithEveryField) {
    for (const Message* message : madeByFactory()) {
        for (int round = 0; round < 8; ++round) {
            const std::string text = filled(*message, message->name, round).text();
            const auto domain = make(message->number);
            EXPECT_TRUE(read(text, *domain)) << text;
            EXPECT_EQ(written(*domain, message->name), text) << message->className;
        }
    }
}

std::string another(const std::string& value) {
    if (value == "true") return "false";
    if (value == "false") return "true";
    if (value.find('.') != std::string::npos) return "7";
    return value.substr(0, value.size() - 1) + (value.ends_with('1') ? '2' : '1');
}

/// Gives the n-th attribute, counted through all elements, another value. False when there are fewer.
bool change(Element& element, std::size_t& n) {
    if (n < element.attributes.size()) {
        element.attributes[n].second = another(element.attributes[n].second);
        return true;
    }
    n -= element.attributes.size();
    return std::any_of(element.children.begin(), element.children.end(),
                       [&](Element& child) { return change(child, n); });
}

TEST(Messages, AreCopiedAndComparedWithEveryField) {
    for (const Message* message : madeByFactory()) {
        const DomainType& type = *std::ranges::find(DomainFactory::types(), message->number,
                                                    [](const DomainType& candidate) { return candidate.form->number; });
        const Element whole = filled(*message, "Message");
        const auto domain = type.make();
        ASSERT_TRUE(read(whole.text(), *domain));
        const auto copy = type.copy(*domain);
        EXPECT_EQ(written(*copy, "Message"), whole.text());
        EXPECT_TRUE(type.equal(*domain, *copy)) << type.form->className;
        for (std::size_t i = 0; i < 100; ++i) {
            Element changed = whole;
            std::size_t n = i;
            if (!change(changed, n)) break;
            const auto other = type.make();
            EXPECT_TRUE(read(changed.text(), *other)) << changed.text();
            EXPECT_EQ(type.equal(*domain, *other), written(*other, "Message") == whole.text()) << changed.text();
        }
    }
}

TEST(Messages, TravelAsLists) {
    for (const Message* message : madeByFactory()) {
        Element list{message->listName, {}, {}};
        for (int round = 0; round < 3; ++round) list.children.push_back(filled(*message, message->itemName, round));
        const auto domain = makeList(message->number);
        EXPECT_TRUE(read(list.text(), *domain)) << list.text();
        EXPECT_EQ(written(*domain, message->listName), list.text()) << message->className;

        const auto empty = makeList(message->number);
        EXPECT_TRUE(read("<Empty/>", *empty));
        EXPECT_EQ(written(*empty, "Empty"), "<Empty />\n") << message->className;
    }
}

bool isRequired(const Message& message, const std::string& name) {
    return std::any_of(message.fields.begin(), message.fields.end(), [&](const Field& field) {
        return field.path.empty() && field.name == name && field.has("required");
    });
}

/// Reads a message that lacks something: refused when that is required, otherwise its value is that of a missing one.
void expectWithout(const Message& message, const std::string& missing, const Element& given, const Element& result) {
    const auto domain = make(message.number);
    const std::string before = written(*domain, given.name);
    const bool required = isRequired(message, missing);
    EXPECT_EQ(replace(*domain, given.text()), !required) << message.className << " without " << missing;
    EXPECT_EQ(written(*domain, given.name), required ? before : result.text())
        << message.className << " without " << missing;
}

TEST(Messages, SayWhatTheyCannotDoWithout) {
    for (const Message* message : madeByFactory()) {
        if (message->className == "DetectionAreaV2") continue;  // its fields depend on one another
        const Element whole = filled(*message, "Partial");
        const Element nothing = readFromNothing(*message, "Partial");
        for (std::size_t i = 0; i < whole.attributes.size(); ++i) {
            Element given = whole, result = whole;
            given.attributes.erase(given.attributes.begin() + static_cast<std::ptrdiff_t>(i));
            result.attributes[i].second = nothing.attributes.at(i).second;
            expectWithout(*message, whole.attributes[i].first, given, result);
        }
        std::set<std::string> names;
        for (const Element& child : whole.children) names.insert(child.name);
        for (const std::string& name : names) {
            const auto isIt = [&](const Element& child) { return child.name == name; };
            Element given = whole, result = whole;
            std::erase_if(given.children, isIt);
            const auto instead = std::find_if(nothing.children.begin(), nothing.children.end(), isIt);
            if (instead == nothing.children.end())
                std::erase_if(result.children, isIt);
            else
                std::replace_if(result.children.begin(), result.children.end(), isIt, *instead);
            expectWithout(*message, name, given, result);
        }
    }
}

TEST(Messages, CannotDoWithoutWhatTheirPartsRequire) {
    for (const Message* whole : madeByFactory()) {
        for (const Field& part : whole->fields) {
            if (part.kind == "values" && part.has("required")) {
                Element given = filled(*whole, "Partial");
                given.at(part.name).children.back().attributes.clear();
                EXPECT_FALSE(read(given.text(), *make(whole->number))) << whole->className << " loses " << part.name;
            }
            if (part.kind != "child" && part.kind != "children") continue;
            for (const Field& field : message(part.names[0]).fields) {
                if (!field.has("required") || !field.isAttribute()) continue;
                Element given = filled(*whole, "Partial");
                Element& child = given.at(part.name);
                Element& holder = part.kind == "child" ? child : child.children.back();
                std::erase_if(holder.attributes, [&](const auto& attribute) { return attribute.first == field.name; });
                EXPECT_FALSE(read(given.text(), *make(whole->number)))
                    << whole->className << " without " << field.name << " in " << part.name;
            }
        }
    }
}

TEST(Messages, KeepTheLowBitsOfNumbersThatAreTooLarge) {
    for (const Message* message : madeByFactory()) {
        const auto domain = make(message->number);
        EXPECT_TRUE(read(filled(*message, "Large", 0, true).text(), *domain));
        EXPECT_EQ(written(*domain, "Large"), filled(*message, "Large").text()) << message->className;
    }
}

TEST(Messages, RefuseTextsThatAreTooLong) {
    for (const Message* message : madeByFactory()) {
        for (const Field& field : message->fields) {
            if (field.kind != "text" || !field.has("max")) continue;
            const std::size_t most = std::stoul(field.word("max", ""));
            for (const std::size_t length : {most, most + 1}) {
                Element given = filled(*message, "Long");
                auto& attributes = given.at(field.path).attributes;
                const auto attribute = std::find_if(attributes.begin(), attributes.end(), [&](const auto& candidate) {
                    return candidate.first == field.name;
                });
                attribute->second.assign(length, 'x');
                const auto domain = make(message->number);
                EXPECT_TRUE(read(given.text(), *domain));
                if (length > most && field.has("if-set"))
                    attributes.erase(attribute);
                else if (length > most)
                    attribute->second.clear();
                EXPECT_EQ(written(*domain, "Long"), given.text()) << message->className << " " << field.name;
            }
        }
    }
}

TEST(Messages, KeepTheirSecretsOutOfATrace) {
    for (const Message& message : messages()) {
        const std::string trace = quenor::maskSecrets(filled(message, "Traced").text(), secretNames());
        for (const Field& field : message.fields) {
            if (!field.has("secret")) continue;
            const std::string& name = field.kind == "map" ? field.names[2] : field.name;
            EXPECT_NE(trace.find(" " + name + "=\"***\""), std::string::npos) << trace;
            EXPECT_EQ(trace.find(" " + name + "=\"\u00e4"), std::string::npos) << trace;
        }
    }
}

}  // namespace
}  // namespace pelorus
