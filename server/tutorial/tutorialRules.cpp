// What the server knows of the tutorial: whether a lord is led, and how far he has come.
#include "server/alliance/alliance.h"
#include "server/handlers.h"
#include "server/stock.h"
#include "server/wire.h"

namespace server {

// A report grants nothing.
static Dictionary* noteStep(Call& call) {
    noteGuideStep(call);
    call.player.section("_tutorial").set("step", call.params.getString("id").substr(0, 20));
    return Dictionary::create();
}
static Dictionary* tellStep(Call& call) { return wireOf("tutorial", call.player.section("_tutorial").getString("step")); }

// Clients read it among the switches, which are the same for all others.
static void tellWhetherLed(Player& player, double, Dictionary& init) {
    init.getDictionary("dataConfig")->set("guide_switch", player.section("_tutorial").getInt("isLed"));
}

static const char* orderGuide(Order& order) {
    const bool isLed = order.word(0) == "on";
    order.player.section("_tutorial").set("isLed", int(isLed));
    if (isLed) order.player.section("towerdefense").set("isNewState", true);  // and is new again
    return nullptr;
}

void addTutorialRules(Rules& rules) {
    rules.add(HandlerRow{"stat.tt", noteStep});
    rules.add(HandlerRow{"stat.t", tellStep});
    rules.add(InitRow{tellWhetherLed});
    rules.add(WordRow{"guide", "on|off: whether the tutorial leads the player; a login shows it", orderGuide});
}

}  // namespace server
