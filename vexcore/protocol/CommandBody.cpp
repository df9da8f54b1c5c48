#include "vexcore/protocol/CommandBody.h"

#include "base/xml/XmlDocument.h"
#include "dictionary/engine/BinaryForm.h"
#include "dictionary/engine/XmlForm.h"
#include "vexcore/Results.h"

namespace vexcore {
namespace {

constexpr std::size_t emptyQuestion = 40;  // zero bytes
constexpr const char* documentName = "DeviceConfigure";

void openDocument(const CommandRow& row, quenor::XmlTextWriter& out) {
    out.open(documentName);
    out.open("CommandID");
    out.attribute("PrimaryCommandID", std::to_string(configureCommandId));
    out.attribute("SubCommandID", std::to_string(row.number));
    out.close();
}

std::string writeXmlBody(ConstRecordRef record, const CommandRow& row) {
    quenor::XmlTextWriter out(quenor::XmlTextWriter::Texts::asTheyAre);
    if (row.isDocument) openDocument(row, out);
    if (!row.isRootless) out.open(record.name());
    if (record.list) {
        quenor::writeXmlList(record.value, *record.list, *record.form, out);
    } else {
        quenor::writeXml(record.value, *record.form, out);
    }
    if (!row.isRootless) out.close();
    if (row.isDocument) out.close();
    return out.text();
}

/// The element that holds a record's fields or a list's items.
quenor::XmlElement findRecord(quenor::XmlElement root, const CommandRow& row, const RecordRef& record) {
    if (record.form->anyRoot) return root;
    if (row.isDocument) {
        return row.isRootless ? root : root.child(record.name());  // some devices name the root in their own way
    }
    while (root && root.name() != record.name()) root = root.next();
    return root;
}

int readXmlBody(std::string_view text, const CommandRow& row, RecordRef record) {
    const int damaged = row.isDocument && !row.isRootless ? Result::WrongCommandBody : Result::DamagedCommandBody;
    quenor::XmlDocument document;
    if (!document.parse(text, quenor::XmlDocument::Origin::answer)) return damaged;
    const quenor::XmlElement element = findRecord(document.root(), row, record);
    const bool read = element && (record.list ? quenor::readXmlList(element, *record.list, *record.form, record.value)
                                              : quenor::readXml(element, *record.form, record.value));
    return read ? 0 : row.isRootless ? Result::WrongFormat : damaged;
}

}  // namespace

bool writeBody(ConstRecordRef record, const CommandRow& row, std::string& body) {
    if (!row.isBinary) {
        body += writeXmlBody(record, row);
        if (row.hasZeroAtEnd) body += '\0';
        return true;
    }
    quenor::ByteWriter out;
    const bool written = record.list ? quenor::writeBinaryList(record.value, *record.list, *record.form, out)
                                     : quenor::writeBinary(record.value, *record.form, out);
    body += out.bytes();
    return written;
}

bool canCarry(ConstRecordRef record, const CommandRow& row) {
    return row.isBinary || (record.list ? quenor::fitsXmlList(record.value, *record.list, *record.form)
                                        : quenor::fitsXml(record.value, *record.form));
}

std::string writeQuestion(const CommandRow& row) {
    if (!row.isDocument) return std::string(emptyQuestion, '\0');
    quenor::XmlTextWriter out(quenor::XmlTextWriter::Texts::asTheyAre);
    openDocument(row, out);
    out.close();
    return out.text() + '\0';
}

int readBody(std::string_view body, const CommandRow& row, RecordRef record) {
    if (!row.isBinary) return readXmlBody(body, row, record);
    quenor::ByteReader in(body);
    const bool read = record.list ? quenor::readBinaryList(in, *record.list, *record.form, record.value)
                                  : quenor::readBinary(in, *record.form, record.value);
    return read ? 0 : Result::DamagedCommandBody;
}

}  // namespace vexcore
