#include "pelorus/controller/ICommandBodyParser.h"

#include "pelorus/controller/BinaryBodyParsers.h"
#include "pelorus/controller/SDKNormalXmlBodyParser.h"

namespace pelorus {

std::unique_ptr<ICommandBodyParser> createBodyParser(int commandId) {
    switch (commandId) {
        case 14006:
            return std::make_unique<PTZOperationBodyParser>();
        case 15020:
            return std::make_unique<FileReadDataCommandBodyParser>();
        case 31026:
        case 32743:
            return std::make_unique<RemoteSnapshotRespBodyParser>();
        case 33019:
            return std::make_unique<COMWriteDataCommandBodyParser>();
        default:
            return std::make_unique<SDKNormalXmlBodyParser>();
    }
}

bool hasXmlBody(int commandId) {
    return dynamic_cast<const SDKNormalXmlBodyParser*>(createBodyParser(commandId).get()) != nullptr;
}

}  // namespace pelorus
