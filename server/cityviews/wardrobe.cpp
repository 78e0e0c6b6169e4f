#include "wardrobe.h"
#include "engine/base/convert.h"
#include "records/core/effectIds.h"
#include "server/items/items.h"
#include "server/items/states.h"
#include "server/marches/march.h"
#include "server/payment/payment.h"
#include "server/stock.h"

namespace server {

// Ends in UTC milliseconds, by state; -1: for good.
static Dictionary& wardrobe(Player& lord) { return lord.section("_wardrobe"); }
static double endOf(Player& lord, int skin) { return wardrobe(lord).getDouble(std::to_string(skin)); }
static bool isOwned(Player& lord, int skin) {
    const double end = endOf(lord, skin);
    return end < 0 || end > turnTime() * 1000;
}
static const Dictionary& recordOf(int id) { return *configRecord(std::to_string(id)); }
static bool isSkin(const Dictionary& item) { return item.getInt("type") == 4 && item.getInt("type2") == kSkinKind; }

bool ownsForGood(Player& lord, int item) { return isSkin(recordOf(item)) && endOf(lord, recordOf(item).getInt("para1")) < 0; }

static const char* refuseOwnedLook(Player& lord, const Dictionary& package) {
    for (auto [item, count] : pairs(package.getString("item")))
        if (ownsForGood(lord, item)) return "skin_owned";
    return nullptr;
}

static Dictionary* entryOf(int skin, double end, bool isWorn) {
    Dictionary* entry = Dictionary::create();
    entry->set("skinId", skin);
    entry->setObject(number(end), "endTime");
    entry->set("isSelected", int(isWorn));
    return entry;
}

static Array* skinsOf(Player& lord) {
    const int worn = stateOfKind(lord, kSkinKind);
    Array* skins = Array::create({entryOf(stateIds::kPlainCity, kForGood, worn == 0)});
    for (auto& [id, end] : wardrobe(lord))
        if (const int skin = toInt(id.view()); isOwned(lord, skin)) skins->addObject(entryOf(skin, endOf(lord, skin), skin == worn));
    return skins;
}

// Answers what `startState` does, with the wardrobe.
static Dictionary* wear(Player& lord, int skin) {
    const int before = stateOfKind(lord, kSkinKind);
    const auto endInSeconds = [&] { return std::llround(stateEnd(lord, stateOfKind(lord, kSkinKind)) / 1000); };
    const long long endBefore = endInSeconds();
    Dictionary* told = Dictionary::create();
    if (skin != stateIds::kPlainCity) {
        const double end = endOf(lord, skin);
        told = startState(lord, skin, end < 0 ? kForGood : end / 1000 - turnTime(), true);
    } else if (before) {
        dropState(lord, before);
        told->set("oldStatus", std::to_string(before));
    }
    if (stateOfKind(lord, kSkinKind) != before || endInSeconds() != endBefore) tellCityMarks(lord);
    return told;
}

static const char* useSkin(ItemUse& use) {
    const int skin = use.item.getInt("para1");
    const bool isForGood = recordOf(skin).getInt("everlasting") == 1;
    if (!recordOf(skin).has("type2") || endOf(use.player, skin) < 0 || (isForGood && use.count > 1)) return "skin_owned";
    const double now = inMilliseconds(turnTime()), added = use.item.getDouble("seconds") * 1000 * use.count;
    wardrobe(use.player).setObject(number(isForGood ? kForGood : std::max(now, endOf(use.player, skin)) + added), std::to_string(skin));
    for (auto& [key, value] : *wear(use.player, skin)) use.effects.setObject(value, key.view());
    use.effects.setObject(skinsOf(use.player), "skin_array");
    return nullptr;
}

static Dictionary* selectSkin(Call& call) {
    const int skin = call.params.getInt("skinId");
    if (skin != stateIds::kPlainCity && !isOwned(call.player, skin)) return refusal("skin_ended");
    Dictionary* reply = Dictionary::create();
    reply->setObject(wear(call.player, skin), "itemEffectObj");
    reply->setObject(skinsOf(call.player), "skin_array");
    return reply;
}

// Of those for good, by clients that keep no wardrobe.
static Dictionary* wearForGood(Call& call) {
    const int skin = call.params.getInt("id");
    if (endOf(call.player, skin) >= 0) return refusal(kOddRequest);
    call.push("status.push", wear(call.player, skin));
    return Dictionary::create();
}

static void fillInit(Player& lord, double, Dictionary& init) {
    std::string forGood;
    for (auto& [id, end] : wardrobe(lord))
        if (endOf(lord, toInt(id.view())) < 0) forGood += (forGood.empty() ? "" : ";") + std::string(id.view());
    init.setObject(skinsOf(lord), "skin_array");
    Dictionary* mixed = init.getDictionary("mixedInfo") ? copyOf(*init.getDictionary("mixedInfo")) : Dictionary::create();
    mixed->set("seeUserEquip", forGood);
    init.setObject(mixed, "mixedInfo");
}

static const char* orderSkin(Order& order) {
    const int skin = order.number(0), seconds = order.number(1, 3600);
    if (recordOf(skin).getInt("type2") != kSkinKind) return "there is no such skin";
    wardrobe(order.player).setObject(number(seconds < 0 ? kForGood : inMilliseconds(order.now) + seconds * 1000.), std::to_string(skin));
    return nullptr;
}

// One timed look with three days left, and an item of it for one more. Nothing is worn.
static void giveSample(Player& lord, int, double now) {
    const Dictionary& sample = *configRecord("sampleSkin");
    wardrobe(lord).setObject(number(inMilliseconds(now) + 3 * 86400e3), sample.getString("state"));
    addItem(lord, sample.getInt("item"), 1);
}

void addWardrobeRules(Rules& rules) {
    rules.add(HandlerRow{"item.skin.select", selectSkin});
    rules.add(HandlerRow{"skin.use", wearForGood});
    rules.add(InitRow{fillInit});
    rules.add(SampleRow{giveSample});
    rules.add(WordRow{"skin", "STATE SECONDS: puts a look into the wardrobe; -1 is for good", orderSkin});
    addItemKind({4, kSkinKind, useSkin});
    addPackageRow({.refuse = refuseOwnedLook});
}

}  // namespace server
