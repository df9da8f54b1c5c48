#pragma once

#include <string>
#include <utility>

#include "vexcore/domain/RecordRef.h"

namespace vexcore {

// A record, or a list of them, as XML text: one element that bears its name. Texts travel as the application gives
// them; the command that carries them tells the character set.

std::string recordToXml(ConstRecordRef record);

/// Reads the first element of that name at the top of a text into a fresh record. False when there is none or when it
/// can't be read; the record is then half filled and of no use.
bool recordFromXml(const std::string& text, RecordRef record);

template <class Content>
std::string createXmlString(const Content& content) {
    return recordToXml(refer(content));
}

/// What can't be read leaves the content as it was.
template <class Content>
bool parseXmlString(const std::string& text, Content& content) {
    Content read;
    if (!recordFromXml(text, refer(read))) return false;
    content = std::move(read);
    return true;
}

}  // namespace vexcore
