#include "pelorus/controller/BinaryBodyParsers.h"

#include "dictionary/engine/ByteFields.h"
#include "pelorus/controller/Exchange.h"
#include "pelorus/domain/ComData.h"
#include "pelorus/domain/DataBuffer.h"
#include "pelorus/messages/EtCOMWriteData.h"
#include "pelorus/messages/EtFileDataPack.h"
#include "pelorus/messages/EtPTZOperation.h"
#include "pelorus/messages/EtResult.h"

namespace pelorus {

using quenor::ByteReader;
using quenor::ByteWriter;

namespace {

std::string_view bytesOf(const ByteBlock& block) { return {block.getData(), std::size_t(block.getLength())}; }

template <class Block>
Block blockOf(const std::string& bytes) {
    Block block;
    block.setData(bytes.data(), int(bytes.size()));
    return block;
}

}  // namespace

bool PTZOperationBodyParser::createCommandBody(const BodyList& messages, std::string& body) const {
    const auto* operation = findDomain<EtPTZOperation>(messages);
    if (!operation) return false;
    const auto* result = findDomain<EtResult>(messages);
    body = ByteWriter()
               .write(result ? result->getCode() : 0)
               .write(operation->getCameraId())
               .writeCounted(operation->getPTZOperation())
               .writeCounted(operation->getName())
               .write(operation->getPTZId())
               .bytes();
    return true;
}

bool PTZOperationBodyParser::parseCommandBody(std::string_view body, BodyList& messages) const {
    ByteReader in(body);
    std::int32_t code = 0;
    std::int32_t camera = 0;
    std::int32_t unit = 1;  // it may be missing
    std::string operation;
    std::string name;
    if (!in.read(code) || !in.read(camera) || !in.readCounted(operation) || !in.readCounted(name)) return false;
    if (in.left() > 0 && !in.read(unit)) return false;
    pushDomain(EtPTZOperation()
                   .setCameraId(camera)
                   .setPTZId(unit)
                   .setPTZOperation(operation.c_str())  // up to the first zero byte
                   .setName(name.c_str()),
               messages);
    pushDomain(EtResult(code), messages);
    return true;
}

bool FileReadDataCommandBodyParser::createCommandBody(const BodyList& messages, std::string& body) const {
    const auto* pack = findDomain<EtFileDataPack>(messages);
    const auto* result = findDomain<EtResult>(messages);
    if (!pack || !result) return false;
    const std::string_view data = bytesOf(pack->getData());
    body = ByteWriter()
               .write(std::int32_t(data.size()))
               .write(std::uint8_t(pack->getPackFlag()))
               .write(result->getCode())
               .writeBytes(data)
               .bytes();
    return true;
}

bool FileReadDataCommandBodyParser::parseCommandBody(std::string_view body, BodyList& messages) const {
    ByteReader in(body);
    std::uint32_t length = 0;
    std::uint8_t flag = 0;
    std::int32_t code = 0;
    std::string bytes;
    if (!in.read(length) || !in.read(flag) || !in.read(code) || !in.readBytes(length, bytes)) return false;
    pushDomain(EtFileDataPack().setData(blockOf<DataBuffer>(bytes)).setPackFlag(flag), messages);
    pushDomain(EtResult(code), messages);
    return true;
}

bool COMWriteDataCommandBodyParser::createCommandBody(const BodyList& messages, std::string& body) const {
    const auto* write = findDomain<EtCOMWriteData>(messages);
    if (!write || write->getComData().getLength() == 0) return false;
    body = ByteWriter()
               .writeCounted(bytesOf(write->getComData()))
               .write(write->getComId())
               .write(write->getComType())
               .bytes();
    return true;
}

bool COMWriteDataCommandBodyParser::parseCommandBody(std::string_view body, BodyList& messages) const {
    ByteReader in(body);
    std::string bytes;
    std::int32_t port = 0;
    std::int32_t type = 0;
    if (!in.readCounted(bytes) || bytes.empty() || !in.read(port) || !in.read(type)) return false;
    pushDomain(EtCOMWriteData().setComId(port).setComType(type).setComData(blockOf<ComData>(bytes)), messages);
    return true;
}

bool RemoteSnapshotRespBodyParser::createCommandBody(const BodyList& messages, std::string& body) const {
    const auto* picture = findDomain<DataBuffer>(messages);
    const auto* result = findDomain<EtResult>(messages);
    if (!picture || !result || picture->getLength() == 0) return false;
    body = ByteWriter().write(picture->getLength()).write(result->getCode()).writeBytes(bytesOf(*picture)).bytes();
    return true;
}

// A device that has no picture to give may say why.
bool RemoteSnapshotRespBodyParser::parseCommandBody(std::string_view body, BodyList& messages) const {
    ByteReader in(body);
    std::uint32_t length = 0;
    std::int32_t code = 0;
    std::string bytes;
    if (!in.read(length) || !in.read(code) || !in.readBytes(length, bytes)) return false;
    if (bytes.empty() && code == 0) return false;
    if (!bytes.empty()) pushDomain(blockOf<DataBuffer>(bytes), messages);
    pushDomain(EtResult(code), messages);
    return true;
}

}  // namespace pelorus
