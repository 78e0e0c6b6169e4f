#include "science.h"

namespace server {

extern const std::span<const HandlerRow> scienceHandlers;
extern const std::span<const InitRow> scienceInit;

void addResearchRules(Rules& rules) {
    rules.add(scienceHandlers);
    rules.add(scienceInit);
    rules.add(EffectRow{[](Player& player, int number, double) { return scienceEffect(player, number); }});
}

}  // namespace server
