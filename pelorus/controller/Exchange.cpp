#include "pelorus/controller/Exchange.h"

namespace pelorus {

int exchange(SDKSession* session, int commandId, RequestItems items, BodyList& reply) {
    if (!session) return -4;
    BodyList request;
    for (const RequestItem& item : items) {
        if (!item.pushTo(request)) return -663;
    }
    return session->execute(commandId, request, reply);
}

int sendRequest(SDKSession* session, int commandId, RequestItems items) {
    BodyList reply;
    return exchange(session, commandId, items, reply);
}

}  // namespace pelorus
