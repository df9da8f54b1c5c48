#pragma once

#include "dictionary/engine/Form.h"

namespace quenor {

/// Writes a struct's fields as attributes and children of the open element.
void writeXml(const void* record, const Form& form, XmlWriter& out);

/// Reads them back into a fresh struct. False when something required is missing or a value is damaged; the struct is
/// then half filled and of no use. A missing number is 0, a missing text empty, a missing child leaves its field alone.
bool readXml(XmlElement element, const Form& form, void* record);

/// Writes a list of structs: one child element for each.
void writeXmlList(const void* list, const ListAccess& access, const Form& form, XmlWriter& out);
bool readXmlList(XmlElement element, const ListAccess& access, const Form& form, void* list);

/// False when raw bytes would lose some: as a text they end at the first zero, and only zeros behind it come back.
bool fitsXml(const void* record, const Form& form);
bool fitsXmlList(const void* list, const ListAccess& access, const Form& form);

}  // namespace quenor
