#pragma once

#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "vexcore/domain/RecordRef.h"
#include "vexcore/protocol/ConfigureHead.h"

namespace vexcore {

/// Carries commands to a device and its answers back; vexcore/session has the one for connections.
class CommandChannel {
public:
    virtual ~CommandChannel() = default;

    /// Sends a command and waits for its answer, both without the 24 bytes before them. 0 or an error code. An answer that
    /// comes too late serves nobody.
    virtual int exchange(const std::string& command, std::string& answer, int timeoutMs) = 0;
};

/// How a configure command's head travels: 1 as bytes, anything else as XML. Devices call it their kind.
using HeadFormat = std::uint8_t;
inline constexpr HeadFormat binaryHead = 1;
inline constexpr HeadFormat xmlHead = 2;

/// The one way in which a device is asked and told something. Results are 0, an error code of ours, or the code by which the
/// device refuses. What the caller passes for an answer is replaced only on success.
class Exchange {
public:
    /// The parameter's device fields go into every head.
    Exchange(CommandChannel& channel, int timeoutMs, ConfigureParam device)
        : channel_(channel), timeoutMs_(timeoutMs), device_(std::move(device)) {}

    // Parts of a device, by the number of command 401's sub-command.

    template <class Content>
    int get(int subCommand, const ConfigureParam& param, Content& out, HeadFormat format = binaryHead) {
        Content read;
        const int result = getInto(subCommand, param, refer(read), format);
        if (result == 0) out = std::move(read);
        return result;
    }

    /// The first of a list; an empty one leaves the record as it was.
    template <class Record>
    int getOne(int subCommand, const ConfigureParam& param, Record& out, HeadFormat format = binaryHead) {
        std::vector<Record> read;
        const int result = getInto(subCommand, param, refer(read), format);
        if (result == 0 && !read.empty()) out = std::move(read.front());
        return result;
    }

    template <class Content>
    int set(int subCommand, const ConfigureParam& param, const Content& value, HeadFormat format = binaryHead,
            Operator operation = Operator::set) {
        return setFrom(subCommand, param, refer(value), format, operation);
    }

    template <class Record>
    int setOne(int subCommand, const ConfigureParam& param, const Record& value, HeadFormat format = binaryHead,
               Operator operation = Operator::set) {
        const std::vector<Record> values{value};
        return setFrom(subCommand, param, refer(values), format, operation);
    }

    /// Sends a part that a command of its own answers.
    template <class Request, class Content>
    int askPart(int subCommand, const ConfigureParam& param, const Request& value, int answerCommand, Content& out,
                Operator operation = Operator::set) {
        Content read;
        const int result = askPartInto(subCommand, param, refer(value), answerCommand, refer(read), operation);
        if (result == 0) out = std::move(read);
        return result;
    }

    // Commands with a number of their own, with a body or without.

    int send(int command) { return sendFrom(command, {}); }
    template <class Content>
    int send(int command, const Content& request) {
        return sendFrom(command, refer(request));
    }

    /// One that another command answers.
    template <class Content>
    int ask(int command, int answerCommand, Content& out) {
        return askFor(command, {}, answerCommand, out);
    }
    template <class Request, class Content>
    int ask(int command, const Request& request, int answerCommand, Content& out) {
        return askFor(command, refer(request), answerCommand, out);
    }

    // The same with bodies that are no record.

    int sendBytes(int command, std::string_view body, std::uint8_t version = 1);
    int askBytes(int command, std::string_view body, int answerCommand, std::string& out);

private:
    template <class Content>
    int askFor(int command, ConstRecordRef request, int answerCommand, Content& out) {
        Content read;
        const int result = askInto(command, request, answerCommand, refer(read));
        if (result == 0) out = std::move(read);
        return result;
    }

    int getInto(int subCommand, const ConfigureParam& param, RecordRef out, HeadFormat format);
    int setFrom(int subCommand, const ConfigureParam& param, ConstRecordRef value, HeadFormat format, Operator operation);
    int askPartInto(int subCommand, const ConfigureParam& param, ConstRecordRef value, int answerCommand, RecordRef out,
                    Operator operation);
    int sendFrom(int command, ConstRecordRef request);
    int askInto(int command, ConstRecordRef request, int answerCommand, RecordRef out);

    std::string headOf(int subCommand, const ConfigureParam& param, Operator operation, bool asXml) const;

    CommandChannel& channel_;
    const int timeoutMs_;
    const ConfigureParam device_;
};

}  // namespace vexcore
