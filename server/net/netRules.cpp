#include "server/handlers.h"

namespace server {

extern const std::span<const HandlerRow> sessionHandlers;
extern const std::span<const StartRow> sessionStart;

void addSessionRules(Rules& rules) {
    rules.add(sessionHandlers);
    rules.add(sessionStart);
}

}  // namespace server
