/*
 * Writes records as texts for scripts. An offer becomes one row of values that are told apart by
 * position alone, while a hire shop and a kind of soldier become JSON objects with named entries.
 * The JSON ones are put together from nested maps and turned into text in the last step.
 */
#include "scriptTexts.h"
#include "Ext/LocalController.h"
#include "Ext/utils/configUtils.h"
#include "Ext/utils/textUtils.h"
#include "engine/base/convert.h"
#include "engine/host/json.h"
#include "records/payment/StoreInfo.h"
#include "records/troops/ArmyInfo.h"
#include "records/troops/HireArmyShop.h"
#include <fmt/format.h>

static Value mapOf(std::initializer_list<std::pair<const char*, Value>> entries) {
    Value map = Value::map();
    for (auto& [key, value] : entries) map.set(key, value);
    return map;
}

std::string toString(const GoldExchangeItem& o) {
    // The first part is written only if there are at least two: "7,8" gives 7, while "7" alone
    // leaves the place empty but still there.
    const auto drawn = splitText(o.random_item, ",");
    // Format and arguments must keep the same order and number, as a value put in the middle would
    // shift all that follow. {:d} writes a bool as 1 or 0 instead of true or false, and {:.0f}
    // writes the price without decimals, 19.6 as 20.
    return fmt::format("{},{},{},{},{},{},{},{},{},{},{},{},{},{},{:d},{},{:.0f},{:d},{},{},{},{},{},{},{},{},{},{},{},",
                       o.id,
                       o.type,
                       o.gold(),
                       o.dollar,
                       o.name_doller,
                       o.gift,
                       o.item,
                       o.percent,
                       o.oldPrice,
                       o.name,
                       o.product_id,
                       o.start,
                       o.end,
                       o.time,
                       o.bought,
                       o.popup,
                       o.price,
                       o.saleBought,
                       o.popup_image,
                       o.equipment,
                       o.condition_popup,
                       o.is_show,
                       o.description,
                       o.platform,
                       o.show_type,
                       o.amount,
                       o.random_show,
                       drawn.size() > 1 ? drawn[0] : "",
                       o.giftData);
}

std::string toJson(const HireArmyShop& shop) {
    // Filled before it goes into the outer map, so that the map takes the finished list.
    Value offers = Value::list();
    for (const HireArmyShopItem& item : shop.items)
        offers.add(mapOf({{"configId", item.configId}, {"armyId", item.armyId}, {"num", item.num}, {"state", int(item.state)}}));
    return mapOf({{"items", offers},
                  {"refreshTimes", shop.refreshTimes},
                  {"refreshGold", shop.refreshGold},
                  {"gridNum", shop.gridNum},
                  {"nextFreeReFresh", shop.nextFreeReFresh}})
        .toJson();
}

// "level" and "armyLevel" carry the same number. The weight comes from the caller, not from the
// record. The five keys copied at the end go out as texts, even where the configuration holds a
// number.
std::string toJson(const ArmyInfo& a, int weight) {
    // The id as a plain number in text form: it finds the configuration and builds names such as
    // "ico107_small.png" for 107, while "armyId" goes out as the record has it.
    const std::string id = std::to_string(toInt(a.armyId));
    const CCSafeObject<Dictionary> config = LocalController::shared()->getObjectByKey(id);
    // clang-format off
    Value all = mapOf({
        {"range", a.range},   {"armyId", a.armyId},   {"healSilver", a.healSilver}, {"healRes", a.healRes}, {"healTime", a.healTime},
        {"time", a.time},     {"free", a.free},       {"upkeep", a.upkeep},         {"defen", a.defen},     {"move", a.move},
        {"attack", a.attack}, {"defence", a.defence}, {"pve", a.pve},               {"wood", a.wood},       {"food", a.food},
        {"silver", a.silver}, {"iron", a.iron},       {"stone", a.stone},           {"level", a.armyLevel}, {"armyLevel", a.armyLevel},
        {"load", a.load},     {"power", a.power},     {"speed", a.speed},           {"item", a.item},       {"finishTime", a.finishTime},
        {"train", a.train},   {"isArmy", a.isArmy},   {"march", a.march},           {"health", a.health},   {"unlockLevel", a.unlockLevel},
        {"weight", weight},   {"realItemId", id},     {"name", CCCommonUtils::getNameById(id)},
        {"icon", config->getString("icon") + ".png"},     {"headIcon", "ico" + id + "_small.png"},
        {"des", lang(config->getString("description"))},
    });
    // clang-format on
    for (const char* key : {"buildId", "featureicon", "skill_type2", "featuredescription", "arm"}) all.set(key, config->getString(key));
    return all.toJson();
}
