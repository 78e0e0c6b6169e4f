// Who leaves an alliance, and the marches between him and its members.
#include "territoryStore.h"

namespace server {
namespace {

// A member can't attack his own, so whatever a member sent there was help.
bool isOfAlliance(const Site& site, const Id& alliance) {
    return alliancesAt(site).contains(alliance) || territories::isOwnField(&site, alliance) ||
           (site.type == kTerritoryMineTile && site.subject == alliance);
}

bool isHisAlone(const Site& site, const Id& uid) { return lordsAt(site) == std::vector<Id>{uid}; }

// It set out before they were allies, and turns round only if they still are when it arrives. Else who is attacked would join for a moment.
bool isAttack(const March& march, const Site& site) { return site.type == kCityTile && marchKindOf(march.method)->isHostile; }

void sendBack(const Id& uuid) {
    March& march = editMarch(uuid);
    if (march.state == kMarchStaying) turnHome(march, Turn::recalled);
    else if (march.state == kMarchGoing) turnRound(march);
}

// His troops leave what is the alliance's, and its troops what is his. What he holds together with its members, he leaves to them.
void part(Player& lord, const Alliance& alliance) {
    const auto parts = [](const March* march) {
        return march->state != kMarchReturning && !isOneOf(march->method, {kMissileMarch, kGiftMarch});
    };
    for (const March* march : marchesOf(lord.uid)) {
        const Site* site = siteAt(march->target);
        const bool isInRally = !march->team.empty() && march->state == kMarchGoing;
        if (parts(march) && (isInRally || (site && !isAttack(*march, *site) && isOfAlliance(*site, alliance.uid)))) sendBack(march->uuid);
    }
    for (const Id& member : alliance.uids())
        for (const March* march : marchesOf(member)) {
            const Site* site = siteAt(march->target);
            if (parts(march) && site && !isAttack(*march, *site) && isHisAlone(*site, lord.uid)) sendBack(march->uuid);
        }
    tellWarCountOf(alliance.uid);
}

}

void addPartingRules(Rules&) { addAllianceRow({.left = part}); }

}  // namespace server
