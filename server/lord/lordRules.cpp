#include "commander.h"
#include "server/stock.h"

namespace server {

extern const std::span<const HandlerRow> commanderHandlers;
extern const std::span<const InitRow> commanderInit;

static Dictionary* changePortrait(Call& call) {
    constexpr int kPortraitCard = 200026;
    constexpr std::string_view portraits[] = {"g044", "g026", "g061", "g062", "g063"};
    const std::string portrait = call.params.getString("pic");
    if (!std::ranges::count(portraits, portrait)) return refusal("E100008");
    if (const char* why = chargeItem(call.player, kPortraitCard, 1)) return refusal(why);
    call.player.section("user").set("pic", portrait);
    return Dictionary::create();
}

// The commander of a grown city has grown with it: buildings wait for his level too.
static void giveSampleLevel(Player& player, int level, double) { player.section("user").set("level", level); }

void addLordRules(Rules& rules) {
    rules.add(HandlerRow{"pic.change", changePortrait});
    rules.add(commanderHandlers);
    rules.add(commanderInit);
    rules.add(SampleRow{giveSampleLevel});
}

}  // namespace server
