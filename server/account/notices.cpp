#include "notices.h"
#include "engine/host/json.h"
#include "secrets.h"
#include "server/net/pages.h"
#include "server/stock.h"
#include "server/store.h"

namespace server {

constexpr Kind<std::string> kMaintenance{"maintenance"};  // what players read, "TITLE|TEXT"

// --- banned lords. "_ban" is the end in seconds, below 0 for good.

bool isBanned(const Player& player) {
    const double end = player.state->getDouble("_ban");
    return end < 0 || end > turnTime();
}

std::string banOf(Player& player, const std::string& device) {
    constexpr const char* kForGood = "9223372036854775806";
    if (!isBanned(player)) return "";
    leaveDevice(player, device);
    const double end = player.state->getDouble("_ban");
    const std::string until = end < 0 ? kForGood : fmt::format("{:.0f}", end * 1000);
    return fmt::format("4;{};{};{}", until, player.section("user").getInt("level"), replaceAll(player.name(), ";", ""));
}

static const char* ban(Order& order) {
    if (order.word(0) != "forever" && order.number(0) < 1) return "for how many seconds, or forever?";
    order.player.state->setObject(number(order.word(0) == "forever" ? -1 : std::floor(order.now) + order.number(0)), "_ban");
    return nullptr;
}

// --- the whole server

static std::optional<std::string> tellStatus(const PageQuery&) {
    const std::string* text = read(kMaintenance, "now");
    Value answer = Value::map();
    answer.set("code", text ? 1 : 0);
    if (text) answer.set("message", *text);
    return answer.toJson();
}

static const char* maintain(Order& order) {
    if (order.words.empty()) return "what shall players read? \"off\" ends it";
    if (order.word(0) == "off") erase(kMaintenance, "now");
    else edit(kMaintenance, "now") = order.wordsFrom(0);
    return nullptr;
}

static const char* announceMerger(Order& order) {
    tell(wholeKingdom(order.player.kingdom()), "push.mergeServer.notice", Dictionary::create());
    return nullptr;
}

void addNoticeRules(Rules& rules) {
    static constexpr WordRow words[] = {
        {"ban", "SECONDS|forever: the next login is refused", ban},
        {"maintenance", "TITLE|TEXT, or off: what clients read that can't connect", maintain},
        {"merge-notice", ": the States are about to merge", announceMerger},
    };
    rules.add(words);
    addPage({"/gameservice/probe.php", tellStatus});
}

}  // namespace server
