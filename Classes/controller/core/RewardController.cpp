#include "RewardController.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/utils/configUtils.h"
#include "Ext/utils/formatUtils.h"
#include "Ext/utils/resourceUtils.h"
#include "Ext/utils/textUtils.h"
#include "Ext/utils/written.h"
#include "controller/items/ToolController.h"
#include "controller/queue/QueueController.h"
#include "engine/base/convert.h"
#include "engine/scene/node.h"
#include "records/GlobalData.h"
#include "records/core/Reward.h"
#include "records/core/gameHooks.h"
#include "records/core/notices.h"
#include "records/data.h"
#include "records/fillRecord.h"

using enum Reward::Type;

struct RewardKind {
    int type;
    const char* key;
    int resource;           // its number among the resources, for name and icon; -1: not one of them
    const char* icon;       // "": the resource's
    const char* otherIcon;  // variant 1; of experience: without an id
    const char* nameKey;
};
constexpr RewardKind kinds[] = {
    {kWood, "wood", 0, "", "", ""},
    {kStone, "stone", 1, "", "", ""},
    {kIron, "iron", 2, "", "", ""},
    {kFood, "food", 3, "", "", ""},
    {kSilver, "silver", 4, "", "", ""},
    {kGold, "gold", -1, "ui_gold.png", "ui_gold_ex.png", "107518"},
    {kExp, "exp", -1, "icon_exp.png", "item505.png", "107509"},
    {kGoods, "goods", -1, "", "", ""},
    {kGeneral, "general", -1, "", "", ""},
    {kPower, "power", -1, "icon_combat.png", "", "107510"},
    {kHonor, "honor", -1, "u_alliance_contributeicon02.png", "", "115810"},
    {kAlliancePoint, "alliance_point", -1, "u_alliance_contributeicon01.png", "", "115815"},
    {kChip, "chip", 6, "", "", ""},
    {kDiamond, "diamond", 7, "item870.png", "", ""},
    {kEquip, "equip", -1, "", "", ""},
    {22, "", -1, "ui_chip.png", "", "190009"},
};
static const RewardKind* kindOf(int type) {
    auto kind = std::find_if(std::begin(kinds), std::end(kinds), [&](auto& row) { return row.type == type; });
    return kind == std::end(kinds) ? nullptr : kind;
}

RewardController* RewardController::getInstance() {
    static RewardController instance;
    return &instance;
}

std::string RewardController::getPicByType(int type, int id, int variant) const {
    const RewardKind* kind = kindOf(type);
    if (!kind) return "";
    if (type == kGoods || type == kGeneral) return CCCommonUtils::getIcon(std::to_string(id));
    if (type == kExp) return id == -1 ? kind->otherIcon : kind->icon;
    if (variant == 1 && (type == kWood || type == kFood)) return CCCommonUtils::getResourceIconByType(type == kWood ? 15 : 16);
    if (variant == 1 && *kind->otherIcon) return kind->otherIcon;
    return kind->resource < 0 || *kind->icon ? kind->icon : CCCommonUtils::getResourceIconByType(kind->resource);
}

std::string RewardController::getNameByType(int type, int id) const {
    const RewardKind* kind = kindOf(type);
    if (!kind) return "";
    if (type == kGoods || type == kEquip || type == kGeneral) return CCCommonUtils::getNameById(std::to_string(id));
    if (kind->resource >= 0) return CCCommonUtils::getResourceNameByType(kind->resource);
    return *kind->nameKey ? lang(kind->nameKey) : "";
}

int RewardController::getTypeByName(const std::string& key) const {
    for (auto& kind : kinds)
        if (!key.empty() && key == kind.key) return kind.type;
    return kSilver;
}

int* RewardController::amount(int type) const {
    ResourceInfo& stock = GlobalData::shared()->resourceInfo;
    switch (type) {
        case kWood: return &stock.wood;
        case kStone: return &stock.stone;
        case kIron: return &stock.iron;
        case kFood: return &stock.food;
        case kSilver: return &stock.silver;
        case kChip: return &stock.chip;
        case kDiamond: return &stock.diamond;
        case kGold: return &player().gold;
        case kExp: return &player().exp;
        default: return nullptr;
    }
}

void RewardController::setTotal(int type, int total) {
    int* stock = amount(type);
    if (!stock) return;
    CCCommonUtils::amountChange(kindOf(type)->key, total);
    *stock = total;
}

// Experience first, then power, then the rest as sent.
static std::vector<Dictionary*> inOrder(const Array* rewards) {
    std::vector<Dictionary*> ordered;
    eachDictionary(rewards, [&](Dictionary& reward) { ordered.push_back(&reward); });
    auto rank = [](Dictionary* reward) {
        int type = reward->getInt("type");
        return type == kExp ? 0 : type == kPower ? 1 : 2;
    };
    std::stable_sort(ordered.begin(), ordered.end(), [&](auto* a, auto* b) { return rank(a) < rank(b); });
    return ordered;
}

static void addEntry(Array* entries, int type, int number, int extra) {
    for (int value : {type, number, extra}) entries->addObject(Integer::create(value));
}

// The line's entry of a reward; nothing for those that aren't shown.
static void describe(const Dictionary& reward, Array* entries, bool withHonours) {
    int type = reward.getInt("type");
    Dictionary* thing = reward.getDictionary("value");
    int id = thing ? thing->getInt("itemId") : 0;
    if (type == kGoods && thing) addEntry(entries, type, id, thing->getInt("count") - tools().getToolInfoById(id).getCNT());
    else if (type == kEquip && thing) addEntry(entries, type, id, 1);
    else if (rewarder().amount(type) || type == kPower || (withHonours && (type == kHonor || type == kAlliancePoint)))
        addEntry(entries, type, reward.getInt("value"), 0);
}

static void apply(const Dictionary& reward) {
    int type = reward.getInt("type");
    if (Dictionary* thing = reward.getDictionary("value")) {
        if (type == kGoods) tools().addTool(thing->getInt("itemId"), thing->getInt("count"), thing->getString("uuid"));
        else if (type == kQueue && thing->has("qid") && thing->has("type")) queues().openQueue(*thing);
    }
    if (!reward.has("total")) return;
    int total = reward.getInt("total");
    if (type == kPower) player().power = reward.getDouble("total");
    else rewarder().setTotal(type, total);
}

std::string RewardController::retReward(Array* rewards, bool lineWanted, bool worldShown) {
    if (!rewards || !rewards->count()) return "";
    Array* entries = Array::create();
    for (Dictionary* reward : inOrder(rewards)) {
        if (lineWanted) describe(*reward, entries, false);
        apply(*reward);
    }
    postNotification(notice::resourcesChanged);
    if (!lineWanted) return "";
    if (worldShown) gameHooks().flyResources(entries);
    return flyReward(entries);
}

Array* RewardController::retRewardArr(Array* rewards) const {
    if (!rewards || !rewards->count()) return nullptr;
    Array* entries = Array::create();
    for (Dictionary* reward : inOrder(rewards)) describe(*reward, entries, true);
    return entries;
}

std::string RewardController::getRewardNameInArrayByIndex(Array* rewards, int index) const {
    Array* entries = retRewardArr(rewards);
    return entries && index >= 0 ? getNameByType(entries->getInt(index * 3), entries->getInt(index * 3 + 1)) : "";
}

int RewardController::getRewardCountInArrayByIndex(Array* rewards, int index) const {
    Array* entries = retRewardArr(rewards);
    if (!entries || index < 0 || size_t(index) * 3 >= entries->count()) return 0;
    int type = entries->getInt(index * 3);
    return type == kGoods ? entries->getInt(index * 3 + 2) : type == kGeneral || type == kEquip ? 1 : entries->getInt(index * 3 + 1);
}

std::string RewardController::flyReward(Array* entries) const {
    std::string line;
    for (size_t i = 0; entries && i + 2 < entries->count(); i += 3) {
        int type = entries->getInt(i), number = entries->getInt(i + 1);
        line += getNameByType(type, number);
        if (type != kGeneral) line += " + " + written::count(type == kGoods || type == kEquip ? entries->getInt(i + 2) : number);
        line += "  ";
    }
    return line;
}

Array* RewardController::getBossReward(const std::string& text) const {
    Array* rewards = Array::create();
    for (std::string_view entry : splitText(text, "|")) {
        auto parts = splitText(entry, ",");
        int type = getTypeByName(std::string(parts[0]));
        if (parts.size() < 3 || type > kPower || type == kGold || type == kGeneral || parts[0] != kindOf(type)->key) continue;
        Dictionary* reward = Dictionary::create();
        reward->set("t", std::to_string(type));
        reward->set("v", std::string(parts[2]));
        reward->set("id", std::string(parts[1]));
        rewards->addObject(reward);
    }
    return rewards;
}

Array* RewardController::getRewardArr(const Dictionary& amounts) const {
    Array* rewards = Array::create();
    for (std::string key : {"exp", "power", "wood", "stone", "iron", "food", "silver", "chip", "diamond", "gold"}) {
        if (!amounts.has(key)) continue;
        Dictionary* reward = Dictionary::create();
        reward->set("type", std::to_string(getTypeByName(key)));
        reward->set("value", amounts.getString(key));
        reward->set("notCollect", std::to_string(amounts.getInt(key + "_not_collected")));
        rewards->addObject(reward);
    }
    return rewards;
}

void RewardController::aniComplete(Node* node) {
    if (node) node->removeFromParent();
}
