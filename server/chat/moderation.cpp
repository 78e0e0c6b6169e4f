#include "moderation.h"
#include "server/stock.h"

namespace server {

bool isMuted(Player& lord, double now) {
    const double until = lord.state->getDouble("_mutedUntil");
    return until < 0 || until > now;
}

void mute(Player& lord, double until) { lord.state->set("_mutedUntil", until); }

bool hasBlocked(Player& lord, const Id& otherUid) {
    Array* blocked = lord.state->getArray("chatShield");
    return blocked && std::ranges::any_of(rows(*blocked), [&](Dictionary* entry) { return entry->getString("other") == otherUid; });
}

static Dictionary* blockLord(Call& call) {
    Player* other = lookAt(call.params.getString("uid"));
    if (!other || other->uid == call.player.uid) return refusal("2210004");
    Array& blocked = call.player.list("chatShield");
    Dictionary* entry = Dictionary::create();
    entry->set("uuid", call.player.uid + "-" + other->uid);
    entry->set("other", other->uid);
    entry->set("name", other->name());
    entry->set("pic", other->section("user").getString("pic"));
    if (!hasBlocked(call.player, other->uid)) {
        if (int(blocked.count()) >= switchOf("chatShieldMax")) return refusal("2210005");
        blocked.addObject(copyOf(*entry));
    }
    Dictionary* reply = Dictionary::create();
    reply->setObject(Array::create({entry}), "chatShield");
    return reply;
}

void addModerationRules(Rules& rules) { rules.add(HandlerRow{"chat.lock", blockLord}); }

}  // namespace server
