#include "server/handlers.h"

namespace server {

extern const std::span<const HandlerRow> itemHandlers;
extern const std::span<const StartRow> itemStart;

void addItemRules(Rules& rules) {
    rules.add(itemHandlers);
    rules.add(itemStart);
}

}  // namespace server
