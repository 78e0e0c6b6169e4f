// The places in its rallies and buildings that an alliance's members share.
#include "server/mail/mail.h"
#include "warStore.h"

namespace server {

// How many soldiers it takes to have that march's place. A house that has several of them gives one up sooner.
static long long priceOf(const March* march, const std::vector<const March*>& there) {
    constexpr int kManyMore = 10, kTwice = 2;
    const std::string house = houseOf(march->owner);
    const auto isOfHouse = [&](const March* other) { return houseOf(other->owner) == house; };
    return sizeOf(march->troops) * (std::ranges::count_if(there, isOfHouse) > 1 ? kTwice : kManyMore);
}

bool hasPlace(const std::vector<const March*>& there, int places, long long soldiers) {
    return std::ranges::count_if(there, [&](const March* march) { return priceOf(march, there) > soldiers; }) < places;
}

const March* whoMakesWay(const std::vector<const March*>& there, int places) {
    if (int(there.size()) < places || there.empty()) return nullptr;
    return *std::ranges::min_element(there, {}, [&](const March* march) { return priceOf(march, there); });
}

void makeWay(const March& few, const Player& forWhom) {
    sendMoreOf(few.owner,
               {.title = "place_given_title", .contents = mailText("place_given", {forWhom.name()}), .causer = forWhom.uid},
               turnTime());
    sendHome(few.uuid);
}

void sendHome(const Id& uuid) {
    March& march = editMarch(uuid);
    if (isUnderway(march)) {
        tellCalledOff(march, *lookAt(march.owner));
        turnRound(march);
    } else if (march.state == kMarchStaying) turnHome(march, Turn::recalled);
}

}  // namespace server
