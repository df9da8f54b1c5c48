#include "vexcore/protocol/ConfigureHead.h"

#include <algorithm>

#include "base/text/Numbers.h"
#include "base/xml/DomainXmlNode.h"
#include "base/xml/XmlWriter.h"
#include "dictionary/engine/ByteFields.h"
#include "vexcore/Results.h"

namespace vexcore {
namespace {

constexpr std::size_t idWidth = 32;
constexpr std::size_t bufWidth = 8;

/// The numbers of both forms, in their order.
struct Number {
    const char* name;
    std::int32_t ConfigureParam::*member;
};
constexpr Number numbers[] = {
    {"DeviceType", &ConfigureParam::deviceType},
    {"CameraId", &ConfigureParam::cameraId},
    {"ComId", &ConfigureParam::comId},
    {"AlarmInId", &ConfigureParam::alarmInId},
    {"AlarmOutId", &ConfigureParam::alarmOutId},
    {"IPProtoVer", &ConfigureParam::ipProtoVer},
    {"ImageFormatId", &ConfigureParam::imageFormatId},
};

std::string writeXml(const ConfigureHead& head) {
    const ConfigureParam& param = head.param;
    quenor::XmlTextWriter out(quenor::XmlTextWriter::Texts::asTheyAre);
    out.open("ConfigureCommand");
    out.attribute("OperatorType", std::to_string(head.operatorType));
    out.attribute("ConfigType", std::to_string(head.subCommandId));  // named so, though it is the sub-command
    out.open("DeviceParam");
    out.attribute("DeviceId", std::string_view(param.deviceId).substr(0, idWidth));
    out.attribute("RequestDeviceId", std::string_view(param.requestDeviceId).substr(0, idWidth));
    for (const auto& [name, member] : numbers) out.attribute(name, std::to_string(param.*member));
    for (std::size_t i = 0; i < param.reserveBuf.size(); ++i) {
        const std::string_view bytes = std::string_view(param.reserveBuf[i]).substr(0, bufWidth);
        const std::string name = "ReserveBuf" + std::to_string(i + 1);
        out.attribute(name, bytes.substr(0, bytes.find('\0')));
        out.attribute(name + "Len", std::to_string(bytes.size()));
    }
    for (std::size_t i = 0; i < param.reserveValue.size(); ++i) {
        out.attribute("ReserveValue" + std::to_string(i + 1), std::to_string(param.reserveValue[i]));
    }
    out.close();
    out.close();
    return out.text() + '\0';
}

std::string writeBinary(const ConfigureHead& head) {
    const ConfigureParam& param = head.param;
    quenor::ByteWriter out;
    out.writeText(param.deviceId, idWidth);
    for (const auto& [name, member] : numbers) out.write(param.*member);
    for (const std::string& bytes : param.reserveBuf) {
        out.write(static_cast<std::int32_t>(std::min(bytes.size(), bufWidth))).writeText(bytes, bufWidth);
    }
    for (const std::int32_t value : param.reserveValue) out.write(value);
    out.write(head.operatorType).write(head.subCommandId);
    return out.bytes();
}

/// Peers print it in their own way, so its length is that of the text that came.
int readXml(std::string_view bytes, ConfigureHead& head, std::size_t& taken) {
    const std::size_t end = bytes.find('\0');
    quenor::SafePointer<quenor::DomainXmlNode> command;
    if (end == std::string_view::npos ||
        !quenor::xmlStringToChildNode(std::string(bytes.substr(0, end)), "ConfigureCommand", command)) {
        return Result::DamagedCommandHead;
    }
    int value = 0;
    if (command->getProperty("OperatorType", value)) head.operatorType = static_cast<std::uint8_t>(value);
    if (command->getProperty("ConfigType", value)) head.subCommandId = static_cast<std::uint16_t>(value);
    taken = end + 1;
    return 0;
}

int readBinary(std::string_view bytes, ConfigureHead& head, std::size_t& taken) {
    quenor::ByteReader in(bytes);
    ConfigureParam& param = head.param;
    if (!in.readText(idWidth, param.deviceId)) return Result::DamagedCommandHead;
    for (const auto& [name, member] : numbers) {
        if (!in.read(param.*member)) return Result::DamagedCommandHead;
    }
    for (std::string& buffer : param.reserveBuf) {
        std::int32_t length = 0;
        if (!in.read(length) || !in.readBytes(bufWidth, buffer)) return Result::DamagedCommandHead;
        if (length < 0) return Result::DamagedCommandBody;
        buffer.resize(std::min(buffer.size(), static_cast<std::size_t>(length)));
    }
    for (std::int32_t& value : param.reserveValue) {
        if (!in.read(value)) return Result::DamagedCommandHead;
    }
    if (!in.read(head.operatorType) || !in.read(head.subCommandId)) return Result::DamagedCommandHead;
    taken = bytes.size() - in.left();
    return 0;
}

}  // namespace

std::string ConfigureHead::write() const { return isXml ? writeXml(*this) : writeBinary(*this); }

int ConfigureHead::read(std::string_view bytes, std::size_t& taken) {
    return isXml ? readXml(bytes, *this, taken) : readBinary(bytes, *this, taken);
}

}  // namespace vexcore
