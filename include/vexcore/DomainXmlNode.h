#pragma once

#include "base/xml/DomainXmlNode.h"
#include "vexcore/SafePointer.h"

namespace vexcore {

using quenor::DomainXmlNode;
using quenor::xmlNodeToString;
using quenor::xmlStringToChildNode;
using quenor::xmlStringToNode;

}  // namespace vexcore
