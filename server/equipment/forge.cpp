// Forging, scrapping and merging.
#include "engine/base/convert.h"
#include "engine/base/random.h"
#include "equipment.h"
#include "equipmentStore.h"
#include "records/equipment/forging.h"
#include "server/city/city.h"
#include "server/deeds.h"
#include "server/queue/queues.h"
#include "server/stock.h"

namespace server {
using enum EquipmentMethod;

static int qualityOf(int item) { return configRecord(std::to_string(item))->getInt("color"); }
bool isMaterial(int item) { return configRecord(std::to_string(item))->getInt("type") == 7; }
static int seriesOf(int item) { return configRecord(std::to_string(item))->getInt("seriesId"); }

static std::vector<float> decline() {
    std::vector<float> steps;
    const std::string text = switches().getString("equip_attenuate");
    for (std::string_view piece : splitText(text, "|")) steps.push_back(float(toDouble(piece)));
    if (!steps.empty()) steps.erase(steps.begin());
    return steps;
}

static int drawQuality(const std::vector<int>& materials) {
    std::vector<int> qualities;
    for (int item : materials) qualities.push_back(qualityOf(item));
    const auto chances = forging::chances(qualities, decline());
    int left = randomInt(0, 999), quality = 0;
    while (quality + 1 < forging::kQualities && left >= chances[quality]) left -= chances[quality++];
    return quality + 1;
}

// The lowest quality's id of what a recipe makes is its series.
static int kindOf(int recipe) {
    const Dictionary& record = *configRecord(std::to_string(recipe));
    return record.has("comsumeTimeSec") ? record.getInt("seriesId") : 0;
}

static Dictionary* startForging(Call& call) {
    Player& player = call.player;
    const bool isInstant = EquipmentMethod(call.params.getInt("method")) == forgeNow;
    const int armory = highestLevel(player, kArmory), series = kindOf(call.params.getInt("makeId"));
    if (!series || !armory) return refusal(kOddRequest);
    Dictionary* queue = freeQueue(player, kForging, call.now);
    if (!queue) return refusal(isOver(*queueAtWork(player, kForging), call.now) ? "equip_collect_first" : "77100031");

    const std::vector<int> needed = Kind(series).materials();
    const Array* chosen = call.params.getArray("mataerialIds");
    if (!chosen || chosen->count() != needed.size()) return refusal("77100068");
    Price price;
    std::vector<int> materials;
    for (size_t place = 0; place < needed.size(); ++place) {
        const int item = chosen->getInt(place);
        if (seriesOf(item) != needed[place] || !isMaterial(item)) return refusal("77100068");
        materials.push_back(item);
        ++price.items[item];
    }
    const std::map<int, int> taken = price.items;
    for (auto [item, count] : taken)
        if (itemCount(player, item) < count) return refusal("77100025");
    const Kind lowest(series);
    const int oil = lowest.recipe.getInt("resourceId");
    price.items[oil] += lowest.recipe.getInt("resourceNum");
    const Dictionary& level = *configRecord(std::to_string(kArmory + armory));
    const int seconds = forging::seconds(lowest.recipe.getInt("comsumeTimeSec"), level.getInt("para1"));
    if (itemCount(player, oil) < price.items[oil]) return refusal("102198");
    if (const char* why = charge(player, price, false, isInstant ? goldForTime(seconds) : 0)) return refusal(why);

    const Kind kind(series + drawQuality(materials) - 1);
    Dictionary* reply = Dictionary::create();
    reply->setObject(countsOf(player, taken), "material");
    reply->setObject(addItem(player, oil, 0), "costItem");
    if (isInstant) {
        reply->set("gold", goldOf(player));
        reply->setObject(copyOf(*addPiece(player, kind, drawValues(kind))), "equip");
        happened(player, {.kind = Deed::forged, .id = kind.series, .level = kind.quality});
        return reply;
    }
    Dictionary* job = Dictionary::create();
    job->set("itemId", series);
    job->set("kind", kind.id);
    job->setObject(drawValues(kind), "values");
    job->setObject(price.toRecord(), "paid");
    begin(*queue, call.now, seconds, job);
    reply->setObject(queueInfo(player, *queue), "queue");
    return reply;
}

Dictionary* pieceInWork(Player&, const Dictionary& job) {  // not what will come of it
    Dictionary* made = Dictionary::create();
    made->set("itemId", job.getInt("itemId"));
    return made;
}

static Dictionary* collect(Call& call) {
    Player& player = call.player;
    Dictionary* queue = queueOfUuid(player, call.params.getString("quuid"));
    if (!queue || queue->getInt("type") != kForging || !queue->has("job") || !isOver(*queue, call.now)) return refusal(kOddRequest);
    const CCSafeObject<Dictionary> job = queue->getDictionary("job");
    clear(*queue);
    const Kind kind(job->getInt("kind"));
    Dictionary* reply = Dictionary::create();
    reply->setObject(copyOf(*addPiece(player, kind, job->getArray("values"))), "equip");
    happened(player, {.kind = Deed::forged, .id = kind.series, .level = kind.quality});
    return reply;
}

static Dictionary* scrapPiece(Call& call) {
    Player& player = call.player;
    Dictionary* piece = pieceOf(player, call.params.getString("equipId"));
    if (!piece || piece->getBool("isEquipped")) return refusal(kOddRequest);
    const std::map<int, int> back = Kind(piece->getInt("equipId")).scrap();
    player.list("equipArray").removeObject(piece);
    for (auto [item, count] : back) addItem(player, item, count);
    Dictionary* reply = Dictionary::create();
    reply->setObject(countsOf(player, back), "material");
    return reply;
}

// Four materials, or three gems, become one of the next grade.
static Dictionary* mergeGoods(Call& call) {
    const bool isGem = EquipmentMethod(call.params.getInt("method")) == mergeGems;
    const int item = call.params.getInt(isGem ? "partId" : "materialId"), needed = isGem ? 3 : 4;
    const Dictionary &record = *configRecord(std::to_string(item)), &next = *configRecord(std::to_string(item + 1));
    if (record.getInt("type") != (isGem ? 9 : 7)) return refusal(kOddRequest);
    if (next.getInt("seriesId") != record.getInt("seriesId")) return refusal("77100040");
    const int possible = itemCount(call.player, item) / needed, times = call.params.getInt("isBatch") ? possible : 1;
    if (possible < 1) return refusal("77100038");
    chargeItem(call.player, item, times * needed);
    addItem(call.player, item + 1, times);
    Dictionary* reply = Dictionary::create();
    reply->setObject(countsOf(call.player, {{item, 0}, {item + 1, 0}}), isGem ? "part" : "material");
    return reply;
}

MethodRule forgingRule(EquipmentMethod method) {
    switch (method) {
        case forge:
        case forgeNow: return startForging;
        case collectPiece: return collect;
        case scrap: return scrapPiece;
        case mergeGems:
        case mergeMaterials: return mergeGoods;
        default: return nullptr;
    }
}

}  // namespace server
