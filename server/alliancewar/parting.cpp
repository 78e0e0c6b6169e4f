// Who joins an alliance or leaves it, and the marches between him and its members.
#include "territoryStore.h"

namespace server {
namespace {

// From where it stays, or from its way there.
void sendHome(const Id& uuid) {
    March& march = editMarch(uuid);
    if (isUnderway(march)) {
        tellCalledOff(march, *lookAt(march.owner));
        turnRound(march);
    } else if (march.state == kMarchStaying) turnHome(march, Turn::recalled);
}

// A member can't attack his own, so whatever a member sent there was help.
bool isOfAlliance(const Site& site, const Id& alliance) {
    return alliancesAt(site).contains(alliance) || territories::isOwnField(&site, alliance) ||
           (site.type == kTerritoryMineTile && site.subject == alliance);
}

bool isHisAlone(const Site& site, const Id& uid) {
    const std::vector<Id> lords = lordsAt(site);
    return !lords.empty() && std::ranges::count(lords, uid) == ptrdiff_t(lords.size());
}

// His troops leave what is the alliance's, and its help what is his. An attack on him set out before they were allies, and goes on.
void part(Player& lord, const Alliance& alliance) {
    const auto parts = [](const March* march) {
        return march->state != kMarchReturning && !isOneOf(march->method, {kMissileMarch, kGiftMarch});
    };
    for (const March* march : marchesOf(lord.uid)) {
        const Site* site = siteAt(march->target);
        const bool isInRally = !march->team.empty() && march->state == kMarchGoing;
        if (parts(march) && (isInRally || (site && isOfAlliance(*site, alliance.uid)))) sendHome(march->uuid);
    }
    for (const Id& member : alliance.uids())
        for (const March* march : marchesOf(member)) {
            const Site* site = siteAt(march->target);
            if (!parts(march) || !site || !isHisAlone(*site, lord.uid)) continue;
            if (!marchKindOf(march->method)->isHostile) {
                if (isHelp(*march)) tellInVain(*march);
                sendHome(march->uuid);
            } else if (march->team.empty() || march->team == march->uuid) warn(editMarch(march->uuid), lord.uid);
        }
    tellWarCountOf(alliance.uid);
}

// Nobody attacks his new ally: whoever joins calls his own troops back at once. Attacks on him and scouts go on, yet raise no alarm while
// he is an ally.
void meet(Player& lord, const Alliance& alliance) {
    for (const March* march : marchesOf(lord.uid)) {
        const Site* site = march->state == kMarchGoing && march->method != kMissileMarch ? siteAt(march->target) : nullptr;
        if (site && site->type == kCityTile && areAllies(site->subject, lord.uid) && marchKindOf(march->method)->isHostile)
            turnRound(editMarch(march->uuid));
    }
    withdrawWarningsOfFriends(lord.kingdom());
    tellWarCountOf(alliance.uid);
}

}

void addPartingRules(Rules&) { addAllianceRow({.joined = meet, .left = part}); }

}  // namespace server
