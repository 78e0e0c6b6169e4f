#include "commander.h"

namespace server {

extern const std::span<const HandlerRow> commanderHandlers;
extern const std::span<const InitRow> commanderInit;

// The commander of a grown city has grown with it: buildings wait for his level too.
static void giveSampleLevel(Player& player, int level, double) { player.section("user").set("level", level); }

void addLordRules(Rules& rules) {
    rules.add(commanderHandlers);
    rules.add(commanderInit);
    rules.add(SampleRow{giveSampleLevel});
}

}  // namespace server
