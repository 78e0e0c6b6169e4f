#include "server/handlers.h"

namespace server {

extern const std::span<const HandlerRow> scienceHandlers;
extern const std::span<const InitRow> scienceInit;

void addResearchRules(Rules& rules) {
    rules.add(scienceHandlers);
    rules.add(scienceInit);
}

}  // namespace server
