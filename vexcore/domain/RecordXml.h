#pragma once

#include <string>
#include <utility>
#include <vector>

#include "base/xml/DomainXmlNode.h"
#include "dictionary/engine/XmlForm.h"

namespace vexcore {

// A record, or a list of them, as XML text: one element that bears its name. A text without such an element, or with
// one that can't be read, gives false and leaves the record as it was.

template <class Record>
std::string createXmlString(const Record& record) {
    quenor::XmlTextWriter out(quenor::XmlTextWriter::Texts::asTheyAre);
    out.open(Record::form.name);
    quenor::writeXml(&record, Record::form, out);
    out.close();
    return out.text();
}

template <class Record>
std::string createXmlString(const std::vector<Record>& records) {
    quenor::XmlTextWriter out(quenor::XmlTextWriter::Texts::asTheyAre);
    out.open(Record::form.listName);
    quenor::writeXmlList(&records, quenor::listAccess<Record>, Record::form, out);
    out.close();
    return out.text();
}

template <class Record>
bool parseXmlString(const std::string& text, Record& record) {
    quenor::SafePointer<quenor::DomainXmlNode> node;
    Record read;
    if (!quenor::xmlStringToChildNode(text, Record::form.name, node)) return false;
    if (!quenor::readXml(node->getElement(), Record::form, &read)) return false;
    record = std::move(read);
    return true;
}

template <class Record>
bool parseXmlString(const std::string& text, std::vector<Record>& records) {
    quenor::SafePointer<quenor::DomainXmlNode> node;
    std::vector<Record> read;
    if (!quenor::xmlStringToChildNode(text, Record::form.listName, node)) return false;
    if (!quenor::readXmlList(node->getElement(), quenor::listAccess<Record>, Record::form, &read)) return false;
    records = std::move(read);
    return true;
}

}  // namespace vexcore
