// What every session needs: the init data, the sign of life, and the small questions that clients ask right after a login.
#include "engine/base/convert.h"
#include "server/alliance/alliance.h"
#include "server/lord/skillTrees.h"
#include <cmath>
#include <functional>

namespace server {

static Dictionary* nothing(Call&) { return Dictionary::create(); }
static Dictionary* tellAll(Call& call) {
    tellLeftWords(call.player);
    tellDefenderTrees(call.player);  // no init data have them, and whoever looked at another app has heard no push
    return initData(call.player, call.now);
}

static constexpr HandlerRow handlers[] = {
    {"bind.gaid", nothing},
    {"change.user.parseid", nothing},
    {"feed.record", nothing},
    {"general.def.ch", nothing},
    {"login.dataconfig", nothing},
    {"login.init", tellAll},
    {"login.other", tellAll},  // the sections that a reduced "login.init" leaves out
    {"mine.invite", nothing},
    {"push.record", nothing},
    {"record.fileLog", nothing},
    {"scenes.unlock.city", nothing},
    {"stat.log", nothing},
    {"time.heartbeat.check", nothing, kVisitorsToo},
    {"user.clean.post", nothing},
    {"user.xml.ver.set", nothing},
};

// "wood=20000 food=20000" of a record of the group "start".
static void forEachStart(const char* id, const std::function<void(const std::string& key, int value)>& take) {
    const std::string what = configRecord(id)->getString("what");
    for (std::string_view entry : splitText(what, " ")) {
        const auto parts = splitText(entry, "=");
        if (parts.size() == 2) take(std::string(parts[0]), toInt(parts[1]));
    }
}

static void startPlayer(Player& player, double now) {
    Dictionary& user = player.section("user");
    user.set("uid", player.uid);
    user.set("name", "Commander" + player.uid);
    user.set("level", 1);
    user.set("pic", "g044");
    user.setObject(number(std::floor(now) * 1000), "regTime");
    forEachStart("stock", [&](const std::string& key, int amount) {
        if (key == "gold") user.set("gold", amount);
        else if (key == "stamina") player.section("lord").set("energy", amount);
        else player.section("resource").set(key, amount);
    });
    player.section("currentField").set("blockingId", 0);  // no tutorial
}

void addSessionRules(Rules& rules) {
    rules.add(handlers);
    rules.add(StartRow{startPlayer});
}

}  // namespace server
