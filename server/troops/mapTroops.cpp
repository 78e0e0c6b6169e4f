// Where the troops meet the map without a march of their own: a game master's demo battle, and the sample's reinforcements.
#include "records/core/staff.h"
#include "records/heroes/HeroConfig.h"
#include "server/marches/march.h"
#include "server/reports/reports.h"
#include "units.h"

namespace server {

static Dictionary* demoBattle(Call& call) {
    Player& player = call.player;
    if (player.gmFlag() != staff::kGameMaster) return refusal(kOddRequest);
    const Troops troops = troopsOf(call.params.getDictionary("soldiers"));
    if (const char* why = checkMarch(player, troops)) return refusal(why);
    const Site* site = siteAt({player.kingdom(), call.params.getInt("point")});
    if (!site) return refusal("demo_no_enemy");

    Battle setup{.attackers = {{player.uid, troops, {call.params.getInt("heroId"), 1}}}, .isDemo = true};
    if (site->type == kCityTile) setup.city = site->subject;
    for (const March* march : guardsOf(*site)) setup.defenders.push_back({march->owner, march->troops, march->hero});
    if (isOneOf(site->type, {kMonsterTile, kBossTile, kVirtualPlayerTile})) {
        setup.defenders.push_back({"", troopsAt(*site), {}, site->subject});
        setup.breaksOff = site->type != kVirtualPlayerTile;
    }
    if (setup.city == player.uid || (setup.city.empty() && setup.defenders.empty())) return refusal("demo_no_enemy");
    const BattleOutcome outcome = battle(setup);
    reportBattle(outcome, {.place = site->place, .tile = site->type, .subject = site->subject, .isDemo = true});
    Dictionary* reply = Dictionary::create();
    reply->set("report", outcome.document);
    return reply;
}

void giveSampleReinforcements(Player& player, int level) {
    constexpr int kFromLevel = 6;
    const Troops gifts[] = {{{"107001", 300}, {"107201", 200}, {"107202", 120}}, {{"107100", 250}, {"107300", 150}}};
    std::vector<const Player*> senders = lookAtAll(player.kingdom());
    std::erase_if(senders, [&](const Player* other) { return !other->isNeighbour() || !cityOf(*other).index; });
    std::ranges::stable_partition(senders, [&](const Player* other) { return areAllies(other->uid, player.uid); });
    for (size_t i = 0; level >= kFromLevel && i < std::min(std::size(gifts), senders.size()); ++i) {
        Player& sender = lord(senders[i]->uid);
        March planned{
            .owner = sender.uid, .method = kReinforceMarch, .home = cityOf(sender), .target = cityOf(player), .targetType = kCityTile};
        planned.subject = player.uid;
        planned.troops = gifts[i];
        if (i == 0) planned.hero = {heroIds::kCommander, level};
        planned.way = wayOf(planned, sender);
        for (auto& [id, count] : planned.troops) addCount(sender, kAway, id, count);
        March& march = launch(planned);
        cancel("march." + march.uuid);  // it is there already
        stayAt(march, *editSite(planned.target));
    }
}

void addDemoBattleRules(Rules& rules) { rules.add(HandlerRow{"world.demo.battle", demoBattle}); }

}  // namespace server
