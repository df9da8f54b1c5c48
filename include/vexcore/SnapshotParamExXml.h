#pragma once

#include <string>

#include "vexcore/DomainXmlNode.h"

namespace vexcore {

class SnapshotParamEX;
class SnapshotStorageParam;

/// SnapshotParamEX as XML: the text in which it travels, or an element for a document of the application's own.
class VEXCORE_API SnapshotParamExXml {
public:
    /// False, with nothing changed, for what can't be read. An element without items changes nothing either.
    bool parseXmlString(const std::string& text, SnapshotParamEX& param) const;
    void createXmlString(const SnapshotParamEX& param, std::string& text) const;
    bool parse(const SafePointer<DomainXmlNode>& node, SnapshotParamEX& param) const;
    /// Makes an element, to which the node points then.
    void create(const SnapshotParamEX& param, SafePointer<DomainXmlNode>& node) const;

    // What such an element holds, each by itself.
    bool parseSnapshotStorageParam(const SafePointer<DomainXmlNode>& node, SnapshotStorageParam& param) const;
    void createSnapshotStorageParam(const SnapshotStorageParam& param, SafePointer<DomainXmlNode>& node) const;
};

}  // namespace vexcore
