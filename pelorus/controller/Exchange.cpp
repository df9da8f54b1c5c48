#include "pelorus/controller/Exchange.h"

#include "base/Results.h"

namespace pelorus {

int exchange(SDKSession* session, int commandId, RequestItems items, BodyList& reply) {
    if (!session) return quenor::Result::NullPointer;
    BodyList request;
    for (const RequestItem& item : items) {
        if (!item.pushTo(request)) return quenor::Result::CannotEncipher;
    }
    return session->execute(commandId, request, reply);
}

int sendRequest(SDKSession* session, int commandId, RequestItems items) {
    BodyList reply;
    return exchange(session, commandId, items, reply);
}

}  // namespace pelorus
