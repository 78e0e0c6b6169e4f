// The places in its rallies and buildings that an alliance's members share.
#include "server/mail/mail.h"
#include "warStore.h"

namespace server {

static long long soldiersIn(const March* march) { return sizeOf(march->troops); }

bool hasPlace(const std::vector<const March*>& there, int places, long long soldiers) {
    constexpr int kManyMore = 10;
    return std::ranges::count_if(there, [&](const March* march) { return soldiersIn(march) * kManyMore > soldiers; }) < places;
}

const March* whoMakesWay(const std::vector<const March*>& there, int places) {
    return int(there.size()) < places || there.empty() ? nullptr : *std::ranges::min_element(there, {}, soldiersIn);
}

void makeWay(const March& few, const Player& forWhom) {
    sendMoreOf(few.owner,
               {.title = "place_given_title", .contents = mailText("place_given", {forWhom.name()}), .causer = forWhom.uid},
               turnTime());
    sendHome(few.uuid);
}

void sendHome(const Id& uuid) {
    March& march = editMarch(uuid);
    tellCalledOff(march, *lookAt(march.owner));
    if (isUnderway(march)) turnRound(march);
    else if (march.state == kMarchStaying) turnHome(march, Turn::recalled);
}

}  // namespace server
