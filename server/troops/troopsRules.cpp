#include "server/handlers.h"

namespace server {

extern const std::span<const HandlerRow> armyHandlers, hireHandlers, rescueHandlers;
extern const std::span<const StartRow> armyStart;
extern const std::span<const InitRow> armyInit, hireInit, rescueInit;

void addTroopRules(Rules& rules) {
    rules.add(armyHandlers);
    rules.add(hireHandlers);
    rules.add(rescueHandlers);
    rules.add(armyStart);
    rules.add(armyInit);
    rules.add(hireInit);
    rules.add(rescueInit);
}

}  // namespace server
