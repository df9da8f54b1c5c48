#pragma once

#include <string>

#include "vexcore/DomainXmlNode.h"

namespace vexcore {

class SnapshotTriggerParameter;
class TrafficSnapshotPolicy;

/// TrafficSnapshotPolicy as XML: the text in which it travels, or an element for a document of the application's own.
class VEXCORE_API TrafficSnapshotPolicyXml {
public:
    /// False, with nothing changed, for what can't be read. An element without items changes nothing either.
    bool parseXmlString(const std::string& text, TrafficSnapshotPolicy& param) const;
    void createXmlString(const TrafficSnapshotPolicy& param, std::string& text) const;
    bool parse(const SafePointer<DomainXmlNode>& node, TrafficSnapshotPolicy& param) const;
    /// Makes an element, to which the node points then.
    void create(const TrafficSnapshotPolicy& param, SafePointer<DomainXmlNode>& node) const;

    // What such an element holds, each by itself.
    bool parseSnapshotTriggerParameter(const SafePointer<DomainXmlNode>& node, SnapshotTriggerParameter& param) const;
    void createSnapshotTriggerParameter(const SnapshotTriggerParameter& param, SafePointer<DomainXmlNode>& node) const;
};

}  // namespace vexcore
