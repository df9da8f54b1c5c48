#include "vexcore/RemoteYRBProtocolConfigure.h"
#include "dictionary/engine/XmlForm.h"
#include "vexcore/AlcatelSIPParam.h"
#include "vexcore/CWMPParam.h"
#include "vexcore/Results.h"
#include "vexcore/Ruzo3RParam.h"
#include "vexcore/Viss2XParam.h"
#include "vexcore/configure/FieldCodec.h"
#include "vexcore/configure/RemoteXmlFile.h"

namespace vexcore {
namespace {

using Node = quenor::SafePointer<quenor::DomainXmlNode>;

constexpr const char* fileName = "ThirdProtocolConfigure.xml";
constexpr const char* rootName = "ThirdProtocolConfigure";

/// Attributes that are enciphered in the file.
constexpr const char* enciphered[] = {"ACSUserName", "ACSPassword", "CPEUserName", "CPEPassword"};

/// Replaces them in place. False when one can't be.
bool recode(quenor::XmlElement element, bool (*code)(const std::string&, std::string&)) {
    for (const char* name : enciphered) {
        const quenor::XmlAttribute attribute = element.attribute(name);
        std::string text;
        if (!attribute) continue;
        if (!code(attribute.value(), text)) return false;
        element.setAttribute(name, text);
    }
    return true;
}

template <class Record>
int save(const DeviceInfoEx& device, const Record& record) {
    RemoteXmlFile file(device);
    int result = file.open(fileName, RemoteXmlFile::toChange);
    if (result == Result::NoSuchFile) result = file.open(fileName, RemoteXmlFile::toReplace);
    if (result != 0) return result;
    Node root, protocol;
    if (!file.getConfigNode(root)) root = Node(new quenor::DomainXmlNode(rootName));
    const std::string name = Record::form.name;
    if (!root->getChild(name, protocol)) protocol = Node(new quenor::DomainXmlNode(name));
    quenor::XmlTreeWriter out(protocol->getElement());
    quenor::writeXml(&record, Record::form, out);
    if (!recode(protocol->getElement(), encodeText)) return Result::NoRoom;
    root->removeChildren(name);
    root->addChild(protocol);
    file.setConfigNode(root);
    return file.close();
}

/// What the file doesn't have stays as it was.
template <class Record>
int load(const DeviceInfoEx& device, Record& record) {
    RemoteXmlFile file(device);
    const int result = file.open(fileName, RemoteXmlFile::toRead);
    if (result != 0) return result == Result::NoSuchFile ? Result::NotConfigured : result;
    Node root, protocol;
    if (!file.getConfigNode(root)) return Result::NotConfigured;
    if (!root->getChild(Record::form.name, protocol)) return 0;
    Record read = record;
    if (!recode(protocol->getElement(), decodeText) || !quenor::readXml(protocol->getElement(), Record::form, &read)) {
        return Result::DeviceFailed;
    }
    record = read;
    return 0;
}

}  // namespace

int RemoteYRBProtocolConfigure::setCWMPParam(const CWMPParam& param) { return save(device_, param); }
int RemoteYRBProtocolConfigure::getCWMPParam(CWMPParam& param) { return load(device_, param); }
int RemoteYRBProtocolConfigure::setAlcatelSIPParam(const AlcatelSIPParam& param) { return save(device_, param); }
int RemoteYRBProtocolConfigure::getAlcatelSIPParam(AlcatelSIPParam& param) { return load(device_, param); }
int RemoteYRBProtocolConfigure::setRuzo3RParam(const Ruzo3RParam& param) { return save(device_, param); }
int RemoteYRBProtocolConfigure::getRuzo3RParam(Ruzo3RParam& param) { return load(device_, param); }
int RemoteYRBProtocolConfigure::setViss2XParam(const Viss2XParam& param) { return save(device_, param); }
int RemoteYRBProtocolConfigure::getViss2XParam(Viss2XParam& param) { return load(device_, param); }

}  // namespace vexcore
