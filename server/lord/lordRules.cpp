#include "commander.h"

namespace server {

extern const std::span<const HandlerRow> commanderHandlers;
extern const std::span<const InitRow> commanderInit;

void addLordRules(Rules& rules) {
    rules.add(commanderHandlers);
    rules.add(commanderInit);
}

}  // namespace server
