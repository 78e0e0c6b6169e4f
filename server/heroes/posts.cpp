// Heroes posted in buildings: one in each, and each in one. A march or a prison doesn't take the post away.
#include "engine/base/convert.h"
#include "heroRules.h"
#include "server/city/city.h"
#include "server/stock.h"
#include "server/wire.h"

namespace server {

static int levelOfPost(const Dictionary& building) { return configRecord(building.getString("itemId"))->getInt("is_stationed"); }

static bool hasPost(Player& lord, const Dictionary& building) {
    const int from = levelOfPost(building);
    return from > 0 && building.getInt("level") >= from && highestLevel(lord, kHeadquarters) >= switchOf("heroEntry");
}

static Dictionary* tellPosts(Player& lord, const std::vector<Dictionary*>& changed) {
    Array* buildings = Array::create();
    for (const Dictionary* building : changed) buildings->addObject(buildingInfo(lord, *building));
    return wireOf("buildings", buildings);
}

void leavePost(Player& lord, int hero) {
    for (Dictionary* building : rows(lord.list("building")))
        if (building->getInt("heroId") == hero) building->set("heroId", 0);
}

static Dictionary* appoint(Call& call) {
    Player& lord = call.player;
    Dictionary* building = buildingOfUuid(lord, call.params.getString("buildingUUID"));
    const int hero = call.params.getInt("heroId");
    if (!building || !heroOf(lord, hero) || !hasPost(lord, *building)) return refusal(kOddRequest);
    std::vector<Dictionary*> changed{building};
    for (Dictionary* other : rows(lord.list("building")))
        if (other != building && other->getInt("heroId") == hero) changed.push_back(other);
    leavePost(lord, hero);
    building->set("heroId", hero);
    return tellPosts(lord, changed);
}

static Dictionary* recall(Call& call) {
    Dictionary* building = buildingOfUuid(call.player, call.params.getString("buildingUUID"));
    if (!building || building->getInt("heroId") == 0) return refusal(kOddRequest);
    building->set("heroId", 0);
    return tellPosts(call.player, {building});
}

int postedHero(const Player& lord, int buildingType) {
    for (const Dictionary* building : rows(lord.list("building")))
        if (const Dictionary* hero = building->getInt("itemId") == buildingType ? heroOf(lord, building->getInt("heroId")) : nullptr)
            if (hero->getInt("heroState") == kHeroFree) return hero->getInt("heroId");
    return 0;
}

void addPostRules(Rules& rules) {
    rules.add(HandlerRow{"building.appointhero", appoint});
    rules.add(HandlerRow{"building.cancelappointhero", recall});
}

}  // namespace server
