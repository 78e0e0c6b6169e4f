// Records as scripts read them. Names and order are what the servers' scripts rely on.
#include "ArmyInfo.h"
#include "HireArmyShop.h"
#include "StoreInfo.h"
#include "engine/base/convert.h"
#include "engine/host/json.h"
#include "gameHooks.h"
#include <fmt/format.h>

static Value mapOf(std::initializer_list<std::pair<const char*, Value>> entries) {
    Value map = Value::map();
    for (auto& [key, value] : entries) map.set(key, value);
    return map;
}

std::string GoldExchangeItem::toString() const {
    const auto drawn = splitText(random_item, ",");
    return fmt::format("{},{},{},{},{},{},{},{},{},{},{},{},{},{},{:d},{},{:.0f},{:d},{},{},{},{},{},{},{},{},{},{},{},", id, type, gold_doller, dollar,
                       name_doller, gift, item, percent, oldPrice, name, product_id, start, end, time, bought, popup, price, saleBought, popup_image,
                       equipment, condition_popup, is_show, description, platform, show_type, amount, random_show, drawn.size() > 1 ? drawn[0] : "",
                       giftData);
}

std::string HireArmyShop::toJson() const {
    Value offers = Value::list();
    for (const HireArmyShopItem& item : items)
        offers.add(mapOf({{"configId", item.configId}, {"armyId", item.armyId}, {"num", item.num}, {"state", int(item.state)}}));
    return mapOf({{"items", offers}, {"refreshTimes", refreshTimes}, {"refreshGold", refreshGold}, {"gridNum", gridNum},
                  {"nextFreeReFresh", nextFreeReFresh}}).toJson();
}

std::string ArmyInfo::toJson() const {
    const std::string id = std::to_string(toInt(armyId));
    const CCSafeObject<Dictionary> config = gameHooks().configRecord(id);
    Value all = mapOf({
        {"range", range},         {"armyId", armyId},     {"healSilver", healSilver}, {"healRes", healRes}, {"healTime", healTime},
        {"time", time},           {"free", free},         {"upkeep", upkeep},         {"defen", defen},     {"move", move},
        {"attack", attack},       {"defence", defence},   {"pve", pve},               {"wood", wood},       {"food", food},
        {"silver", silver},       {"iron", iron},         {"stone", stone},           {"level", armyLevel}, {"armyLevel", armyLevel},
        {"load", load},           {"power", power},       {"speed", speed},           {"item", item},       {"finishTime", finishTime},
        {"train", train},         {"isArmy", isArmy},     {"march", march},           {"health", health},   {"unlockLevel", unlockLevel},
        {"weight", load},         {"realItemId", id},     {"name", gameHooks().nameOf(id)},
        {"icon", config->getString("icon") + ".png"},     {"headIcon", "ico" + id + "_small.png"},
        {"des", gameHooks().text(config->getString("description"), {})},
    });
    for (const char* key : {"buildId", "featureicon", "skill_type2", "featuredescription", "arm"}) all.set(key, config->getString(key));
    return all.toJson();
}
