#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "pelorus/controller/BinCommandParser.h"
#include "pelorus/controller/SDKCommandParser.h"
#include "pelorus/controller/Transfers.h"
#include "pelorus/messages/EtResult.h"

namespace pelorus {

/// A device in memory: it keeps what it was asked and answers at once.
class ScriptedDevice : public ITransfer {
public:
    struct Request {
        int commandId;
        BodyList messages;
        std::string bytes;  ///< of a raw command
    };
    /// What the answers to come carry.
    struct Answer {
        int commandId = 10000;
        int result = 0;
        BodyList messages;
        std::string bytes = {};  ///< of a raw command
    };

    ScriptedDevice() : ITransfer(quenor::IPVersion::v4, quenor::SocketType::stream) {}

    std::vector<Request> requests;
    Answer answer;

    int sendCommand(std::string_view packet, const quenor::Endpoint&, int) override {
        Request request;
        BinCommandParam raw;
        if (head_.read(packet) && head_.commandType == 3) {
            BinCommandParser::parseCommand(packet, head_, raw);
        } else if (!SDKCommandParser::parseCommand(packet, head_, request.messages)) {
            return -402;
        }
        request.bytes = raw.data;
        request.commandId = int(head_.commandId);
        requests.push_back(std::move(request));
        return 0;
    }

    int receiveCommand(std::string& packet, int, quenor::Endpoint&) override {
        head_.commandId = std::uint32_t(answer.commandId);
        if (head_.commandType == 3) {
            packet = BinCommandParser::createCommand(head_, {answer.result, answer.bytes});
            return 0;
        }
        answer.messages.push_back(std::make_unique<EtResult>(answer.result));
        const bool packed = SDKCommandParser::createCommand(head_, answer.messages, packet);
        answer.messages.pop_back();
        return packed ? 0 : -213;
    }

private:
    SDKCommandHeadInfo head_;
};

}  // namespace pelorus
