/*
 * Builds an item from its configuration, then lays the server's count, uuid and parameters over
 * it. The parameters are texts cut into maps numbered from 1, and what they mean depends on the
 * item's type: names, states and recipes are all read from them. The rest hands items on as JSON
 * or a dictionary, and reads rewards and shop rows.
 */
#include "ToolInfo.h"
#include "Ext/utils/formatUtils.h"
#include "Ext/utils/textUtils.h"
#include "Ext/utils/written.h"
#include "engine/base/convert.h"
#include "engine/host/json.h"
#include "records/fillRecord.h"

using T = ToolInfo;
constexpr Field<T> configFields[] = {
    {"id", &T::itemId},
    SAME_NAMES(T, icon, description, page),
    {"order_num", &T::orderNum},
    SAME_NAMES(T, type, type2, use, color, price, lv),
    {"lv_limit", &T::lvLimit},
    {"is_show", &T::isShow},
    SAME_NAMES(T, denyBuy, para, para1, extra, version, name, para2, para3, para4, onsale, sales, useall, value, seriesId, pages, pagehot),
    {"price_all", &T::priceAll},
    {"price_hot", &T::priceHot},
    {"condition", &T::condition},
    {"showInShop", &T::showInShop, isOne},
    {"store_order", &T::storeOrder},
    {"alliance_order", &T::allianceOrder},
};

// "a;b" becomes {1: a, 2: b}. An empty text gives an empty map, not one blank part.
static std::map<int, std::string> numbered(const std::string& text, const char* separator = ";") {
    std::map<int, std::string> parts;
    if (!text.empty())
        for (auto part : splitText(text, separator)) parts[int(parts.size()) + 1] = part;
    return parts;
}

// The maps are cut from members that the table fills, so fillRecord has to come first. "make"
// needs at least three parts; with fewer it keeps its -1s.
ToolInfo::ToolInfo(const Dictionary& config) {
    fillRecord(*this, configFields, config);
    paraMap = numbered(para);
    para1Map = numbered(para1);
    extraMap = numbered(extra, "|");
    notGift = config.getInt("is_gift") != 1;
    if (auto parts = numbered(config.getString("make"), "|"); parts.size() >= 3) make = {toInt(parts[1]), toInt(parts[2]), toInt(parts[3])};
}

void ToolInfo::SetInfoFromServer(const Dictionary& dict, bool) {
    // The server still counts the speed-ups in waiting, so they are taken off: 10 sent with 3
    // waiting leaves a CNT of 7.
    setTotal(dict.getInt("count"));
    storeValue(uuid, dict.objectForKey("uuid"));
    storeValue(use, dict.objectForKey("use"));
    storeValue(vanishTime, dict.objectForKey("vanishTime"));
    if (!dict.has("para1")) return;  // the configuration's stay
    paraMap.clear();
    // The server's para1 goes to paraMap[1], not to the member para1 or to para1Map. Reading ends
    // at the first gap: with para1, para2 and para4 sent, only two are kept.
    for (int n = 1; dict.has("para" + std::to_string(n)); ++n) paraMap[n] = dict.getString("para" + std::to_string(n));
}

std::string ToolInfo::getName() const {
    // Only a para made wholly of digits is an amount to put into the name; "1000;5" isn't, and the
    // name is then shown without one.
    bool numeric = !para.empty() && std::all_of(para.begin(), para.end(), [](char c) { return c >= '0' && c <= '9'; });
    return type == kResource && numeric ? lang(name, written::count(toLong(para))) : lang(name);
}
int ToolInfo::getStateId() const {
    // Mind the two sources: a skin has its state in the member para1, other states in paraMap[1].
    // Costly ones have it in paraMap[4].
    if (type == kState) return type2 == kSkin ? toInt(para1) : getPara(1);
    return type == kCostlyState ? getPara(4) : 0;
}
std::string ToolInfo::getNameWithoutLv() const { return type == kGift || type == kPart ? lang(name) : getName(); }

int ToolInfo::getPara(int number) const {
    auto found = paraMap.find(number);
    return found == paraMap.end() ? 0 : toInt(found->second);
}

// Parts 1 to 3 of paraMap hold targets, materials and counts, with a backslash between targets and
// a semicolon between the materials of one. Targets 11\12, materials 21;22\23 and counts 2;3\1
// append the lines (11, 21, 2), (11, 22, 3) and (12, 23, 1).
bool ToolInfo::getComposeInfo(std::vector<std::string>& targets, std::vector<std::string>& materials,
                              std::vector<std::string>& counts) const {
    using CCCommonUtils::splitString;
    auto pieces = [this](int number) { return splitString(paraMap.contains(number) ? paraMap.at(number) : "", "\\"); };
    const auto made = pieces(1), needed = pieces(2), howMany = pieces(3);
    if (made.empty() || needed.size() != made.size() || howMany.size() != made.size()) return false;
    for (size_t i = 0; i < made.size(); ++i) {
        const auto ids = splitString(needed[i], ";"), numbers = splitString(howMany[i], ";");
        // A target whose materials and counts don't pair up is left out, so the three lists stay
        // equally long. The result can be true with nothing appended.
        if (ids.size() != numbers.size()) continue;
        targets.insert(targets.end(), ids.size(), made[i]);
        materials.insert(materials.end(), ids.begin(), ids.end());
        counts.insert(counts.end(), numbers.begin(), numbers.end());
    }
    return true;
}

std::vector<ToolInfo::Recipe> ToolInfo::getRecipes() const {
    std::vector<std::string> targets, materials, counts;
    std::vector<Recipe> recipes;
    // The result isn't needed: on false the lists are still empty, and so are the recipes.
    getComposeInfo(targets, materials, counts);
    for (size_t i = 0; i < targets.size(); ++i) {
        // One recipe for each line, not for each target: target 11 with two materials gives two
        // recipes.
        Recipe& recipe = recipes.emplace_back(Recipe{toInt(targets[i]), {}});
        const auto ids = CCCommonUtils::splitString(materials[i], "|;"), numbers = CCCommonUtils::splitString(counts[i], "|;");
        for (size_t j = 0; j < ids.size(); ++j) recipe.materials.emplace_back(toInt(ids[j]), j < numbers.size() ? toInt(numbers[j]) : 0);
    }
    return recipes;
}

std::string ToolInfo::toJson() const {
    Value json;
    json.set("itemId", itemId);
    json.set("icon", icon);
    json.set("cnt", CNT);
    // Scripts get priceHot under the key "price", not the member price.
    json.set("price", priceHot);
    return json.toJson();
}

// Numbers go in as texts, and the name as its text key, not translated.
Dictionary* ToolInfo::toDic() const {
    Dictionary* dict = Dictionary::create();
    dict->set("itemId", std::to_string(itemId));
    dict->set("cnt", std::to_string(CNT));
    dict->set("name", name);
    dict->set("des", description);
    return dict;
}

ToolRewardInfo::ToolRewardInfo(const Dictionary& reward) : type(reward.getInt("type")) {
    // For type 7 "value" is a dictionary with id and num, for the others the number itself. If the
    // dictionary is missing, id and num stay 0.
    if (type != 7) num = reward.getInt("value");
    else if (const Dictionary* item = reward.getDictionary("value")) {
        id = item->getInt("id");
        num = item->getInt("num");
    }
}

void ShopItemInfo::parse(const Dictionary& dict) {
    using S = ShopItemInfo;
    static constexpr Field<S> fields[] = {
        SAME_NAMES(S, itemId, effect1, bought, star, value1),
        {"price_sell", &S::priceSell},
        {"price_buy", &S::priceBuy},
    };
    fillRecord(*this, fields, dict);
}
