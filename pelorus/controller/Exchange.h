#pragma once

#include <initializer_list>
#include <memory>
#include <optional>
#include <vector>

#include "base/Results.h"
#include "pelorus/controller/SDKSession.h"
#include "pelorus/domain/DomainContainer.h"

namespace pelorus {

/// Puts a copy of a message, or of a list of messages, at the end of a command's body.
template <class Message>
void pushDomain(const Message& message, BodyList& body) {
    body.push_back(std::make_unique<Message>(message));
}
template <class Record>
void pushDomain(const std::vector<Record>& items, BodyList& body) {
    body.push_back(std::make_unique<DomainVectorContainer<Record>>(items));
}

/// Copies the first message, or list, of this type out of a body. False, and no change, when there is none.
template <class Message>
bool popDomain(const BodyList& body, Message& out) {
    const auto* found = findDomain<Message>(body);
    if (found) out = *found;
    return found != nullptr;
}
template <class Record>
bool popDomain(const BodyList& body, std::vector<Record>& out) {
    const auto* found = findDomain<DomainVectorContainer<Record>>(body);
    if (found) out = found->getItems();
    return found != nullptr;
}

/// A message, or a list of them, on its way into a request. It looks at the original, so it is for one expression only.
class RequestItem {
public:
    // Implicit, so that a request reads as the list of what it carries.
    template <class Message>
    RequestItem(const Message& message) : RequestItem(&message) {}
    /// Empty when secrets could not be enciphered; there is no request then.
    template <class Message>
    RequestItem(const std::optional<Message>& message) : RequestItem(message ? &*message : nullptr) {}

    bool pushTo(BodyList& body) const {
        if (message_) push_(message_, body);
        return message_ != nullptr;
    }

private:
    template <class Message>
    explicit RequestItem(const Message* message)
        : message_(message),
          push_([](const void* item, BodyList& body) { pushDomain(*static_cast<const Message*>(item), body); }) {}

    const void* message_;
    void (*push_)(const void* message, BodyList& body);
};

using RequestItems = std::initializer_list<RequestItem>;

/// Sends a command with these messages and waits for the answer. The result is 0, the device's code, or one of ours: -4
/// without a session, -663 for an item without a message.
int exchange(SDKSession* session, int commandId, RequestItems items, BodyList& reply);

/// An exchange of which only the result counts.
int sendRequest(SDKSession* session, int commandId, RequestItems items);

/// An exchange that fetches a message or a list; -501 when the answer has none. The caller's changes only on success.
template <class Out>
int sendQuery(SDKSession* session, int commandId, RequestItems items, Out& out) {
    BodyList reply;
    if (const int result = exchange(session, commandId, items, reply)) return result;
    return popDomain(reply, out) ? 0 : quenor::Result::UnexpectedResponse;
}

}  // namespace pelorus
