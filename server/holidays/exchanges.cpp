// What jester tokens and socks buy: five rewards a day, one after the other. And the login rewards of Christmas.
#include "engine/base/convert.h"
#include "holidays.h"
#include "server/events/calendar.h"
#include "server/marches/marchStore.h"
#include "server/rewards.h"

namespace server {
namespace {

struct Exchange {
    const char *state, *group, *event;
    int token;
};
constexpr Exchange kTokens{"_jesterExchange", "jester_exchange", kFoolsExchange, itemIds::kJesterToken},
    kSocks{"_sockExchange", "sock_exchange", kChristmas, itemIds::kSock};

std::vector<const Dictionary*> levelsOf(const Exchange& exchange) {
    std::vector<const Dictionary*> levels;
    const Dictionary& all = *configGroup(exchange.group);
    for (int i = 1; const Dictionary* level = all.getDictionary(fmt::format("{}{}", exchange.group, i)); ++i) levels.push_back(level);
    return levels;
}

int levelReached(Player& lord, const Exchange& exchange) {  // today; 0: none
    const Dictionary& state = lord.section(exchange.state);
    return state.getInt("day") == dayOf(turnTime()) ? state.getInt("level") : 0;
}

Dictionary* describeExchange(Player& lord, const Exchange& exchange) {
    Array* rewards = Array::create();
    int number = 0;
    for (const Dictionary* level : levelsOf(exchange))
        rewards->addObject(wireOf({{"level", ++number},
                                   {"needNum", level->getInt("needNum")},
                                   {"rewardId", level->getString("id")},
                                   {"reward", previewOf(parseRewards(level->getString("rewards")))}}));
    return wireOf({{"refreshTime", inMilliseconds(nextDay(turnTime()))}, {"level", levelReached(lord, exchange)}, {"rewards", rewards}});
}

// The level that the client names is the one that it shows: after midnight an old list is refused, not paid.
Dictionary* trade(Call& call, const Exchange& exchange) {
    const auto levels = levelsOf(exchange);
    const int level = call.params.getInt("level");
    if (!runningEvent(exchange.event)) return refusal("170304");
    if (level != levelReached(call.player, exchange) + 1 || level > int(levels.size())) return refusal("exchange_in_order");
    if (const char* why = chargeItem(call.player, exchange.token, levels[level - 1]->getInt("needNum"))) return refusal(why);
    setAll(call.player.section(exchange.state), {{"day", dayOf(call.now)}, {"level", level}});
    return wireOf({{"level", level},
                   {"reward", give(call.player, parseRewards(levels[level - 1]->getString("rewards")))},
                   {"num", itemCount(call.player, exchange.token)}});
}

constexpr int kJesterList = 5;  // the only type of list
Dictionary* tellTokens(Call& call) {
    if (call.params.getInt("type") != kJesterList) return refusal(kOddRequest);
    return runningEvent(kFoolsExchange) ? wireOf("activity", describeExchange(call.player, kTokens)) : refusal("170304");
}
Dictionary* tradeTokens(Call& call) { return call.params.getInt("type") == kJesterList ? trade(call, kTokens) : refusal(kOddRequest); }

// --- socks, and who has emptied the list lately

struct SockNews {
    std::vector<std::string> lines;
    void fields(auto& field) { field("lines", lines); }
};
constexpr Kind<SockNews> kSockNews{"sockNews"};
constexpr const char* kLatestSocks = "now";
constexpr size_t kKeptNews = 10;

std::string sockHistory() {
    const SockNews* news = read(kSockNews, kLatestSocks);
    return news ? fmt::format("{}", fmt::join(news->lines, "|")) : "";
}

Dictionary* tellSocks(Call& call) { return wireOf({{"sock", describeExchange(call.player, kSocks)}, {"history", sockHistory()}}); }

Dictionary* tradeSocks(Call& call) {
    Dictionary* reply = trade(call, kSocks);
    if (reply->has("errorCode")) return reply;
    if (reply->getInt("level") == int(levelsOf(kSocks).size())) {
        auto& lines = edit(kSockNews, kLatestSocks).lines;
        lines.push_back(call.player.name());
        if (lines.size() > kKeptNews) lines.erase(lines.begin());
        std::vector<Id> others = wholeKingdom(call.player.kingdom()).addresses;
        std::erase(others, call.player.uid);
        tell(others, "push.sock.new", wireOf("msg", call.player.name()));
    }
    return merged(reply, tellSocks(call));
}

// --- Christmas: its times, and fourteen days of presents

Dictionary* tellChristmasTimes(Call&) {
    const auto timesOf = [](const char* event) {
        const EventRun* running = runningEvent(event);
        return running ? *running : nextRun(event);
    };
    const EventRun tree = timesOf(kChristmas), games = timesOf(kWinterGames);
    constexpr double kPreview = 86400;
    const auto time = [](double seconds) { return seconds > 0 ? inMilliseconds(seconds) : 0; };
    return wireOf({{"entireStartPreviewTime", time(tree.start - kPreview)},
                   {"checkInStartTime", time(tree.start)},
                   {"sockStartTime", time(tree.start)},
                   {"snowBallStartPreviewTime", time(games.start - kPreview)},
                   {"snowBallStartTime", time(games.start)},
                   {"snowBallEndTime", time(games.end)},
                   {"sockEndTime", time(tree.end)},
                   {"entireEndPreviewTime", time(tree.end)},
                   {"checkInEndTime", time(tree.end)}});
}

constexpr int kLoginDays = 14;
constexpr const char* kLoginState = "_christmasLogin";
std::string presentOfDay(int day) { return configRecord(fmt::format("christmas_day{}", (day - 1) % 7 + 1))->getString("rewards"); }

Dictionary& loginState(Player& lord) {  // counted anew each Christmas
    Dictionary& state = lord.section(kLoginState);
    if (const EventRun* run = runningEvent(kChristmas); run && state.getDouble("run") != run->start) {
        state.removeAllObjects();
        state.setObject(number(run->start), "run");
    }
    return state;
}

Dictionary* tellLoginDays(Call& call) {
    const Dictionary& state = loginState(call.player);
    Array* days = Array::create();
    for (int day = 1; day <= kLoginDays; ++day)
        days->addObject(wireOf({{"day", day}, {"reward", previewOf(parseRewards(presentOfDay(day), day > 7 ? 2 : 1))}}));
    return wireOf(
        {{"currentDay", state.getInt("claimed")}, {"isValid", int(state.getInt("day") == dayOf(call.now))}, {"loginReward", days}});
}

Dictionary* takeLoginDay(Call& call) {
    if (!runningEvent(kChristmas)) return refusal("170304");
    Dictionary& state = loginState(call.player);
    const int day = state.getInt("claimed") + 1;
    if (state.getInt("day") == dayOf(call.now) || day > kLoginDays) return refusal("133192");
    setAll(state, {{"claimed", day}, {"day", dayOf(call.now)}});
    return wireOf({{"day", day}, {"reward", give(call.player, parseRewards(presentOfDay(day), day > 7 ? 2 : 1))}});
}

constexpr HandlerRow exchangeRequests[] = {
    {"activity.exchange.info", tellTokens},
    {"activity.exchange.reward", tradeTokens},
    {"christmas.exchange", tradeSocks},
    {"christmas.exchange.init", tellSocks},
    {"christmas.tree", tellChristmasTimes},
    {"login14.checkin", takeLoginDay},
    {"login14.info", tellLoginDays},
};

}

void addHolidayExchangeRules(Rules& rules) {
    addTimedEvent({.id = kFoolsExchange});
    rules.add(exchangeRequests);
    rules.add(InitRow{[](Player&, double, Dictionary& init) {
        init.getDictionary("dataConfig")->set("activityOn", int(runningEvent(kFoolsExchange) != nullptr));
    }});
}

}  // namespace server
