// Seven packages, bought in order, one a day, and the ring whose draws they bring. A lord's "_sevenDays" has how many he has "bought",
// on which "day" the last one, his "draws", and the last prize until he has told of it.
#include "dailyRewards.h"
#include "engine/base/convert.h"
#include "server/alliance/alliance.h"
#include "server/items/items.h"
#include "server/items/states.h"
#include "server/payment/payment.h"
#include "server/rewards.h"
#include "server/stock.h"
#include "server/store.h"
#include "server/wire.h"

namespace server {

struct Winners {  // the last ones of a kingdom, the newest first
    std::vector<CCSafeObject<Dictionary>> all;
    void fields(auto& field) { field("all", all); }
};
constexpr Kind<Winners> kWinners{"sevenDayWinners"};
constexpr size_t kWinnersTold = 10;
constexpr int kStateSeconds = 86400;

static Dictionary& sevenDays(Player& lord) { return lord.section("_sevenDays"); }

static std::vector<Dictionary*> packages() {
    std::vector<Dictionary*> all;
    for (auto& [id, record] : *configGroup("seven_day_package")) all.push_back(static_cast<Dictionary*>(record));
    std::ranges::sort(all, {}, [](auto* package) { return package->getInt("stage"); });
    return all;
}

static double secondsToNext(Player& lord) {  // until the current package may be bought
    const Dictionary& state = sevenDays(lord);
    return state.has("day") && state.getInt("day") == rewardDay(lord) ? nextDay(turnTime()) - turnTime() : 0;
}

static const Dictionary* packageNow(Player& lord) {  // null: none can be bought
    const auto all = packages();
    const size_t bought = sevenDays(lord).getInt("bought");
    return bought < all.size() && secondsToNext(lord) <= 0 ? all[bought] : nullptr;
}

// --- the list

static Dictionary* listDays(Call& call) {
    Array *days = Array::create(), *share = Array::create();
    for (const Dictionary* package : packages()) {
        Dictionary* day = wireOf("exchangeid", package->getString("id"));
        for (const char* key : {"id", "stage", "dollar", "price", "product_id", "percent", "gold_doller", "item"})
            day->set(key, package->getString(key));
        days->addObject(day);
    }
    if (const Winners* winners = read(kWinners, std::to_string(call.player.kingdom())))
        for (auto& winner : winners->all) share->addObject(winner.get());
    const Dictionary& state = sevenDays(call.player);
    return wireOf({{"countdown", std::ceil(secondsToNext(call.player))},
                   {"curstage", state.getInt("bought")},
                   {"lotteryNum", state.getInt("draws")},
                   {"share", share},
                   {"datas", days}});
}

// --- buying

static Dictionary* mayBuy(Call& call) { return wireOf("result", packageNow(call.player) != nullptr); }

static Dictionary* findDay(Player&, const std::string& wanted) {
    for (Dictionary* package : packages())
        if (package->getString("id") == wanted || package->getString("product_id") == wanted) return copyOf(*package);
    return nullptr;
}

static bool isDay(const Dictionary& package) { return configGroup("seven_day_package")->has(package.getString("id")); }

static const char* refuseOtherDays(Player& lord, const Dictionary& package) {
    const Dictionary* current = packageNow(lord);
    return isDay(package) && (!current || current->getString("id") != package.getString("id")) ? "88160021" : nullptr;
}

static void addDraws(Player& lord, int count) { sevenDays(lord).set("draws", sevenDays(lord).getInt("draws") + count); }

static void creditDay(Player& lord, const Dictionary& package, Dictionary&) {
    if (!isDay(package)) return;
    Dictionary& state = sevenDays(lord);
    state.set("bought", std::max(state.getInt("bought"), package.getInt("stage")));
    state.set("day", rewardDay(lord));
    addDraws(lord, 1);
}

static const char* useDrawItem(ItemUse& use) {
    addDraws(use.player, use.amount());
    use.effects.set("lotteryNum", sevenDays(use.player).getInt("draws"));
    return nullptr;
}

// --- the ring

static const Dictionary& drawPrize(Player& lord) {
    const Dictionary& prizes = *configGroup("exchange_cycle_lottery");
    Dictionary& state = sevenDays(lord);
    if (const std::string next = state.getString("next"); prizes.has(next)) {  // the driver's choice
        state.removeObjectForKey("next");
        return *prizes.getDictionary(next);
    }
    int whole = 0;
    for (auto& [id, record] : prizes) whole += static_cast<Dictionary*>(record)->getInt("weight");
    int roll = int(drawDice(lord)() % unsigned(whole));
    const Dictionary* drawn = nullptr;
    for (auto& [id, record] : prizes)
        if (!drawn && (roll -= static_cast<Dictionary*>(record)->getInt("weight")) < 0) drawn = static_cast<Dictionary*>(record);
    return *drawn;
}

static Dictionary* draw(Call& call) {
    Dictionary& state = sevenDays(call.player);
    if (state.getInt("draws") < 1) return refusal("79010328");
    const Dictionary& prize = drawPrize(call.player);
    const std::string id = prize.getString("id"), gives = prize.getString("gives");
    if (gives.empty()) return wireOf({{"id", id}, {"canShare", 0}, {"onceMore", 1}});
    state.set("draws", state.getInt("draws") - 1);
    state.set("prize", id);
    Array* rewards = Array::create();
    if (const int status = toInt(gives); gives.find(';') == gives.npos)
        rewards->addObject(wireOf("value", startState(call.player, status, kStateSeconds)));
    else rewards = give(call.player, parseRewards(gives));
    return wireOf({{"id", id}, {"canShare", prize.getInt("rare") ? 3 : 1}, {"reward", rewards}});
}

static Dictionary* tellOfPrize(Call& call) {
    Dictionary& state = sevenDays(call.player);
    const std::string prize = state.getString("prize");
    if (prize.empty() || prize != call.params.getString("id")) return refusal(kOddRequest);
    state.removeObjectForKey("prize");
    Dictionary* winner = wireOf({{"name", call.player.name()}, {"id", prize}});
    if (const Alliance* alliance = allianceOf(call.player)) winner->set("abbr", alliance->tag);
    auto& all = edit(kWinners, std::to_string(call.player.kingdom())).all;
    all.insert(all.begin(), CCSafeObject<Dictionary>(winner));
    if (all.size() > kWinnersTold) all.pop_back();
    tell(wholeKingdom(call.player.kingdom()), "push.exchange.cycle.share", winner);
    return Dictionary::create();
}

// ---

constexpr HandlerRow sevenDayHandlers[] = {
    {"sevenday.buy", mayBuy},
    {"sevenday.info", listDays},
    {"sevenday.info.lottery", draw},
    {"sevenday.share.mes", tellOfPrize},
};

static const char* setSevenDays(Order& order) {
    Dictionary& state = sevenDays(order.player);
    const int day = order.number(0, 1);
    if (day < 1 || day > int(packages().size()) + 1) return "there is no such day";
    state.set("bought", day - 1);
    state.removeObjectForKey("day");
    state.set("draws", order.number(1, state.getInt("draws")));
    if (const std::string prize = order.word(2); !prize.empty()) {
        if (!configGroup("exchange_cycle_lottery")->has(prize)) return "there is no such prize";
        state.set("next", prize);
    }
    return nullptr;
}

void addSevenDayRules(Rules& rules) {
    rules.add(sevenDayHandlers);
    addPackageRow({findDay, refuseOtherDays, creditDay});
    addItemKind({34, ItemKind::kAny, useDrawItem});
    rules.add(WordRow{"sevenday",
                      "DAY [DRAWS [PRIZE]]: which of the seven packages is next, how many draws wait, and what the next one brings",
                      setSevenDays});
    rules.add(SampleRow{[](Player& lord, int, double) {
        sevenDays(lord).set("bought", 2);
        sevenDays(lord).set("draws", 2);
    }});
}

}  // namespace server
