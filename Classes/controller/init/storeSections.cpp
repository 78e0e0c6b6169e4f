/*
 * Fills the store's records from the init reply: prayers, monthly cards, the recharge event, sale
 * packages and their prices. Packages pass through initExchange, which builds the map and then
 * lets chooseOffer raise one of them by its popup value. That choice is remembered in the device's
 * settings, so it can be repeated at later logins. The recharge event and the package choice take
 * their rules from "dataConfig" in the same reply.
 */
#include "Ext/utils/configUtils.h"
#include "Ext/utils/timeUtils.h"
#include "engine/base/convert.h"
#include "engine/base/random.h"
#include "engine/host/settings.h"
#include "records/GlobalData.h"
#include "records/account/AccountStore.h"
#include "records/data.h"
#include "records/items/SacrificeInfo.h"
#include "records/payment/StoreState.h"
#include "sections.h"

void sections::initPray(const InitReply& reply) {
    if (Dictionary* prayers = reply.dict("pray")) sacrificeInfo().parse(*prayers);
}

void sections::initMonthLyCards(const InitReply& reply) {
    // Anything above 1e11 is taken as milliseconds: 1700000000000 becomes 1700000000, while
    // 1700000000 is used as it is. A missing or zero value leaves both times alone.
    if (double tomorrow = reply.data.getDouble("tomorrow"); tomorrow > 0)
        data().tomorrowTime = data().nextDayTime =
            tomorrow > 1e11 ? std::trunc(tomorrow / 1000) : tomorrow;  // some servers send milliseconds
    Array* cards = reply.array("monthLyCards");
    if (!cards) return;
    // An empty list therefore removes all cards, while a reply without the list keeps them.
    storeState().monthCardMap.clear();
    eachDictionary(cards, [](Dictionary& dict) {
        if (dict.getString("itemId").empty()) return;
        auto card = CCSafeObject<MonthCardInfo>::adopt(new MonthCardInfo(dict));
        storeState().monthCardMap[card->itemId] = card;
    });
}

// "all", or servers and ranges of them: "1,3,10-20".
static bool namesServer(std::string_view servers, int id) {
    if (servers == "all") return true;
    for (std::string_view entry : splitText(servers, ",")) {
        // A single number is its own range, since front and back are then the same piece. "10-20"
        // matches 15, and "3" matches only 3.
        auto ends = splitText(entry, "-");
        if (!entry.empty() && id >= toInt(ends.front()) && id <= toInt(ends.back())) return true;
    }
    return false;
}

// The rule has the form "version;servers", and one with fewer than two parts changes nothing.
// Servers "0" or a failed version check closes the event, but a server that is merely not named
// leaves the flag as it was.
void sections::initFreshRecharge(const InitReply& reply) {
    Dictionary* config = reply.dict("dataConfig");
    Dictionary* event = config ? config->getDictionary("recharge_event") : nullptr;
    std::string rule = event ? event->getString("k5") : "";
    auto parts = splitText(rule, ";");  // client version; servers
    if (parts.size() < 2) return;
    if (parts[1] == "0" || !CCCommonUtils::checkVersion(std::string(parts[0]))) data().freshRechargeOpen = false;
    else {
        // The player is read later; at the first login only the reply knows the server.
        Dictionary* user = reply.dict("user");
        int server = player().serverId;
        if (namesServer(parts[1], user ? user->getInt("serverId", server) : server)) data().freshRechargeOpen = true;
    }
}

// One sale package is moved to the front for some logins, and stays there until the next choice.
static void chooseOffer(const Dictionary& rule) {
    UserDefault& settings = UserDefault::getInstance();
    // With every = 5 a new package is drawn at login 1, 5, 10 and so on; at other logins the
    // remembered one is raised again. If that one is no longer in the map, or every is not
    // positive, a new draw follows.
    int every = rule.getInt("k2"), least = rule.getInt("k3"), most = rule.getInt("k4");
    int logins = settings.getIntegerForKey("login_time");
    if (every > 0 && logins % every != 0 && logins != 1)
        if (auto chosen = storeState().goldExchangeMap.find(settings.getStringForKey("randomExchangeId"));
            chosen != storeState().goldExchangeMap.end()) {
            chosen->second->popup = most;
            return;
        }
    // Only unsold, unexpired packages of type "3" qualify, with a popup strictly between the two
    // bounds. One that already stands at the upper bound is not drawn.
    std::vector<GoldExchangeItem*> candidates;
    for (auto& [id, item] : storeState().goldExchangeMap)
        if (item->type == "3" && !item->bought && item->end > data().getWorldTime() && item->popup > least && item->popup < most &&
            item->source->getString("state") != "close")
            candidates.push_back(item);
    // Since the last candidate is excluded, at least two are needed for a draw; with three, the
    // choice is between the first two.
    if (candidates.size() < 2) return;
    GoldExchangeItem& chosen =
        *candidates[randomInt(0, int(candidates.size()) - 2)];  // the last one is never drawn: the shop's own order relies on it
    chosen.popup = most;
    // Saved so that the logins until the next draw find the same package.
    if (canBeKept(chosen.id)) settings.setStringForKey("randomExchangeId", chosen.id);
    settings.flush();
}

constexpr Field<GoldPricesItem> priceFields[] = {SAME_NAMES(GoldPricesItem, id, exchange_id, product_id, VK, QQ, mycard, gash, mol)};

void sections::initExchange(const InitReply& reply) {
    // Packages are taken only while exchangeLoaded is false. The map must be complete before
    // chooseOffer runs, because that searches it for both the remembered package and the
    // candidates.
    if (Array* packages = reply.array("exchange"); packages && !storeState().exchangeLoaded) {
        storeState().goldExchangeMap.clear();
        eachDictionary(packages, [](Dictionary& dict) {
            auto item = CCSafeObject<GoldExchangeItem>::adopt(new GoldExchangeItem(&dict));
            if (item->type != "10") storeState().goldExchangeMap[item->id] = item;  // random offers belong to the scripts
        });
        storeState().exchangeParseTime = data().getWorldTime();
        Dictionary* config = reply.dict("dataConfig");
        Dictionary* rule = config ? config->getDictionary("random_exchange_1") : nullptr;
        if (rule && CCCommonUtils::checkIsOpenByKey("random_exchange")) chooseOffer(*rule);
    }
    // Prices are read only into an empty list, so a later reply neither doubles nor changes them.
    if (storeState().goldPricesList.empty())
        eachDictionary(reply.array("goldprices"),
                       [](Dictionary& dict) { fillRecord(storeState().goldPricesList.emplace_back(), priceFields, dict); });
    if (reply.has("firstPayReward")) storeState().firstPayInfo.parse(reply.data);
}
