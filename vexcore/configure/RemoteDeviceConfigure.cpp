#include "vexcore/RemoteDeviceConfigure.h"
#include "base/text/Numbers.h"
#include "base/xml/XmlDocument.h"
#include "vexcore/Results.h"
#include "vexcore/session/DeviceCall.h"

namespace vexcore {
namespace {

/// The sub-command that a document names, or an error code.
int findSubCommand(const std::string& text) {
    if (text.empty()) return Result::NullPointer;
    quenor::XmlDocument document;
    if (!document.parse(text) || document.root().name() != "DeviceConfigure") return Result::InvalidParameter;
    const quenor::XmlElement command = document.root().child("CommandID");
    if (!command || command.attribute("PrimaryCommandID").value() != std::to_string(configureCommandId))
        return Result::InvalidParameter;
    const int number = quenor::leadingInt(command.attribute("SubCommandID").value());
    return number > 0 && number <= 0xFFFF ? number : Result::InvalidParameter;
}

}  // namespace

int RemoteDeviceConfigure::setDeviceConfigure(const std::string& document) {
    const int subCommand = findSubCommand(document);
    return subCommand < 0 ? subCommand : device().setText(subCommand, {}, document);
}

int RemoteDeviceConfigure::getDeviceConfigure(const std::string& question, std::string& answer) {
    const int subCommand = findSubCommand(question);
    return subCommand < 0 ? subCommand : device().getText(subCommand, {}, answer, question);
}

}  // namespace vexcore
