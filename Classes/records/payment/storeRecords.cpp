#include "Ext/utils/dailyReset.h"
#include "Ext/utils/days.h"
#include "StoreState.h"
#include "engine/base/convert.h"
#include "engine/base/find.h"
#include "records/GlobalData.h"
#include "records/core/EffectState.h"
#include "records/core/effectIds.h"
#include "records/data.h"

// --- packages

using G = GoldExchangeItem;
static double isNotEmpty(const ValueObject& value) { return !value.getText().empty(); }

constexpr Field<G> packageFields[] = {
    SAME_NAMES(G, id, type, gold_doller, dollar, name_doller, gift, item, percent),
    {"price", &G::oldPrice},
    {"price", &G::price, [](const ValueObject& value) { return double(value.intValue()); }},
    SAME_NAMES(G, popup_image, name, product_id),
    {"condition-popup", &G::condition_popup},
    {"start", &G::start, [](const ValueObject& seconds) { return double(GlobalData::shared()->changeTime(seconds.doubleValue())); }},
    {"end", &G::end, [](const ValueObject& seconds) { return double(GlobalData::shared()->changeTime(seconds.doubleValue())); }},
    SAME_NAMES(G, time, bought, popup),
    {"send_mail", &G::send_mail, isNotEmpty},
    SAME_NAMES(G, md5_v3, equipment, show_type, is_show, description, platform, amount, random_item, random_show, isBig),
};

GoldExchangeItem::GoldExchangeItem(Dictionary* dict) : source(dict) {
    if (!dict) return;
    fillRecord(*this, packageFields, *dict);
    if (type == "3" && !dict->has("time")) time = 1;
    if (Array* gifts = dict->getArray("giftData"))
        for (auto& gift : *gifts)
            if (auto* text = dynamic_cast<String*>(gift.get())) giftData += text->str() + "|";
}

bool GoldExchangeItem::hasEnded() const { return end > 0 && end <= GlobalData::shared()->getWorldTime(); }

int GoldExchangeItem::secondsLeft(int period) const {
    const int left = std::max(0, end - GlobalData::shared()->getWorldTime());
    return period > 1 ? left % period : left;
}

int goldFactor() {
    const EffectState& states = effectState();
    if (!states.statusEffectMap.contains(effectIds::kGoldFactor) || !states.isRunning(stateIds::kDoubleGold)) return 1;
    for (const stateEffect& effect : states.statusEffectMap.at(effectIds::kGoldFactor))
        if (effect.stateId == stateIds::kDoubleGold) return std::max(1, effect.effVal / 100);
    return 1;
}

int GoldExchangeItem::gold() const { return toInt(gold_doller) * (type == "3" ? goldFactor() : 1); }

int GoldExchangeItem::redPacketGold() const {
    const auto parts = splitText(show_type, ";");
    return parts.size() == 2 && parts[0] == "12" ? toInt(parts[1]) : 0;
}

std::string GoldExchangeItem::toJson() const {
    constexpr size_t kLongest = 1023;
    return fmt::format(R"({{id="{}", type="{}", gold_doller="{}", dollar="{}", name_doller="{}", gift="{}", item="{}", percent="{}", )"
                       R"(oldprice="{}", popup_image="{}", name="{}", product_id="{}", start={}, end={}, time={}, popup={}, )"
                       R"(condition-popup={}, price={:.3f}, is_show={}, des="{}", platform="{}"}})",
                       id,
                       type,
                       gold_doller,
                       dollar,
                       name_doller,
                       gift,
                       item,
                       percent,
                       oldPrice,
                       popup_image,
                       name,
                       product_id,
                       start,
                       end,
                       time,
                       popup,
                       condition_popup,
                       price,
                       is_show,
                       description,
                       platform)
        .substr(0, kLongest);
}

GoldExchangeItem* StoreState::find(const std::string& id) const { return objectIn(goldExchangeMap, id); }

GoldExchangeItem* StoreState::onSale(const std::string& id) const {
    GoldExchangeItem* package = find(id);
    return package && !package->isSoldOut() && !package->hasEnded() ? package : nullptr;
}

void StoreState::keep(Dictionary& package) {
    goldExchangeMap[package.getString("id")] = CCSafeObject<GoldExchangeItem>::adopt(new GoldExchangeItem(&package));
}

void FirstPayInfo::parse(const Dictionary& dict) { reward = dict.getArray("firstPayReward"); }

// --- month cards

using M = MonthCardInfo;
constexpr Field<M> cardFields[] = {
    {"itemId", &M::itemId},
    {"times", &M::times},
    {"available", &M::buy},
    {"count", &M::count},
    {"reward", &M::reward},
    {"end", &M::endTime, [](const ValueObject& ms) { return ms.doubleValue() / 1000; }},
};

void MonthCardInfo::setServerInfo(const Dictionary& dict) {
    resetCard();
    fillRecord(*this, cardFields, dict);
    storeValue(accepted, dict.objectForKey("accepted"));
    storeValue(canTimes, dict.objectForKey("canTimes"));
    // The supply card: nothing more is sent with it.
    if (itemId == "9006") return;
    storeValue(totalTime, dict.objectForKey("totalTime"));
    storeValue(totalExp, dict.objectForKey("totalExp"));
    storeValue(player().monthCardBrand, dict.objectForKey("brand"));
    storeValue(player().monthCardBubble, dict.objectForKey("bubble"));
    if (!canReward()) player().monthCardBrand = player().monthCardBubble = 0;

    showMap.clear();
    dayRewards.clear();
    firstItemIds.clear();
    for (int day = 1; day <= 8; ++day)
        if (Array* rewards = dict.getArray(std::to_string(day))) dayRewards[day] = rewards;
    int place = 0;
    std::string types = dict.getString("showList"), items = dict.getString("item_first");
    if (!types.empty())
        for (std::string_view type : splitText(types, ",")) showMap[toInt(type)] = ++place;
    if (!items.empty())
        for (std::string_view item : splitText(items, "|")) firstItemIds.emplace_back(item);
}

void MonthCardInfo::buyCard() {
    if (std::exchange(buy, true)) return;
    times = canTimes = 0;
    accepted = false;
}

int MonthCardInfo::newDays() const { return countedUpTo > 0 ? dayOf(nextDailyReset() - countedUpTo) : 0; }

int MonthCardInfo::getCanTimes() const { return canReward() ? std::min(canTimes + newDays(), count - times) : canTimes; }

bool MonthCardInfo::addTime() {
    resetCard();
    canTimes = std::max(0, canTimes - 1);
    ++times;
    accepted = canReward();
    if (!accepted) {
        buy = false;
        times = 0;
    }
    return accepted;
}

bool MonthCardInfo::resetCard() {
    canTimes = getCanTimes();
    accepted = hasTakenToday();
    countedUpTo = nextDailyReset();
    return canReward();
}

Array* MonthCardInfo::getReward(int showType) const { return dayRewards.contains(showType) ? dayRewards.at(showType).get() : nullptr; }

std::vector<int> MonthCardInfo::getShowList() const {
    constexpr int kNeedsSwitch = 7;  // the place, not the type
    std::map<int, int> byPlace;
    for (auto [type, place] : showMap)
        if (place > 0 && (place != kNeedsSwitch || GlobalData::shared()->monthlyCardSwitch)) byPlace[place] = type;
    std::vector<int> types;
    for (auto [place, type] : byPlace) types.push_back(type);
    return types;
}

std::vector<GoldExchangeItem*> StoreState::getGoldExchangeDataByType(int a, int b) const {
    std::string wanted = fmt::format("{};{}", a, b);
    std::vector<GoldExchangeItem*> found;
    for (auto& [id, item] : goldExchangeMap)
        for (std::string_view type : splitText(item->show_type, "|"))
            if (type == wanted) {
                found.push_back(item);
                break;
            }
    return found;
}
