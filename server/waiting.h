#pragma once
// The one list of what waits for a feature that isn't built. Any other request without a row fails the test or story that sends it,
// and tools/unposted-notifications names any other notification that is heard and posted nowhere.
#include "server/handlers.h"

namespace server {

struct Waiting {
    enum Sort {
        request,       // is refused meanwhile
        emptyReply,    // a request that the client sends unasked: it gets an answer with nothing in it
        notification,  // is heard already
    } sort;
    const char* name;
};
std::span<const Waiting> waiting();

Dictionary* answerWithoutRow(const std::string& name);
std::vector<std::string> takeUnknownRequests();  // those since the last time that have neither a row nor a line in the list

}  // namespace server
