#include "server/handlers.h"

namespace server {

extern const std::span<const HandlerRow> queueHandlers;
extern const std::span<const SettleRow> queueSettle;
extern const std::span<const StartRow> queueStart;
extern const std::span<const InitRow> queueInit;

void addQueueRules(Rules& rules) {
    rules.add(queueHandlers);
    rules.add(queueSettle);
    rules.add(queueStart);
    rules.add(queueInit);
}

}  // namespace server
