// Posts about the game, and its rating.
#include "server/rewards.h"
#include "server/stock.h"
#include "server/wire.h"
#include "social.h"

namespace server {

constexpr int kSilverOfPost = 1000;

static bool takeShare(Player& player) {  // false: the day's are spent
    Dictionary& shares = todays(player, "_shares");
    if (shares.getInt("count") >= switchOf("serverConfig", "feed_maxCount")) return false;
    shares.set("count", shares.getInt("count") + 1);
    give(player, {{Reward::kSilver, 0, kSilverOfPost}});
    return true;
}

static int silverOf(Player& player) { return player.section("resource").getInt("silver"); }

static Dictionary* rewardPost(Call& call) {
    if (!takeShare(call.player)) return refusal("share_enough");
    return wireOf("MONEY", silverOf(call.player));
}

// The game was opened by a friend's post or request: each counts once.
static Dictionary* rewardLink(Call& call) {
    Dictionary& keys = call.player.section("_shareKeys");
    const std::string key = call.params.getString("key").substr(0, 64);
    if (key.empty() || keys.has(key) || !takeShare(call.player)) return Dictionary::create();
    keys.set(key, 1);
    tell(call.player, "push.city.refresh", amounts(call.player));
    return Dictionary::create();
}

static Dictionary* askNoMore(Call& call) {
    call.player.state->set("_neverRate", true);
    return Dictionary::create();
}

static void fillRating(Player& player, double, Dictionary& init) {
    Dictionary* mixed = init.getDictionary("mixedInfo") ? copyOf(*init.getDictionary("mixedInfo")) : Dictionary::create();
    mixed->set("scoreSwitch", int(!player.state->getBool("_neverRate")));
    init.setObject(mixed, "mixedInfo");
}

void addShareRules(Rules& rules) {
    static constexpr HandlerRow handlers[] = {{"feed.reward", rewardPost}, {"feedReward", rewardLink}, {"grade.never.show", askNoMore}};
    rules.add(handlers);
    rules.add(InitRow{fillRating});
    rules.add(WordRow{"rate", ": the server asks for a rating", [](Order& order) -> const char* {
                          tell(order.player, "push.popup.5star", Dictionary::create());
                          return nullptr;
                      }});
}

}  // namespace server
