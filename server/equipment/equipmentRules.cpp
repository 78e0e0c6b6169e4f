// The lord's pieces, and what the worn ones give.
#include "engine/base/convert.h"
#include "engine/base/log.h"
#include "engine/base/random.h"
#include "equipment.h"
#include "equipmentStore.h"
#include "records/equipment/EquipmentInfo.h"
#include "records/equipment/forging.h"
#include "server/rewards.h"
#include "server/stock.h"
#include <cmath>
#include <set>

namespace server {

Kind::Kind(int id)
    : record(*configRecord(std::to_string(id))), recipe(*configRecord(record.getString("equipMakeId"))), id(id),
      quality(record.has("equipMakeId") ? record.getInt("color") : 0), position(record.getInt("position")), suit(record.getInt("suitId")),
      series(record.getInt("seriesId")), level(record.getInt("heroLevelLimit", 99)) {}

std::vector<int> Kind::materials() const {
    std::vector<int> series;
    for (int place = 1; recipe.has("materialSeriesId" + std::to_string(place)); ++place)
        series.push_back(recipe.getInt("materialSeriesId" + std::to_string(place)));
    return series;
}

std::map<int, int> Kind::scrap() const {
    std::map<int, int> items;
    for (int series : materials()) ++items[series + quality - 1];
    return items;
}

Dictionary* pieceOf(Player& player, const std::string& uuid) {
    for (Dictionary* piece : rows(player.list("equipArray")))
        if (piece->getString("id") == uuid) return piece;
    return nullptr;
}

// Evenly from each range, to one decimal; plain numbers are whole.
Array* drawValues(const Kind& kind) {
    Array* values = Array::create();
    for (int slot = 1; kind.record.has("effect" + std::to_string(slot)); ++slot) {
        const int effect = kind.record.getInt("effect" + std::to_string(slot));
        const std::string range = kind.record.getString("value" + std::to_string(slot));
        const auto ends = splitText(range, "|");
        const int unit = forging::isPlainNumber(effect) ? 1 : 10;
        const int least = int(std::ceil(toDouble(ends.front()) * unit - 1e-6)), most = int(std::floor(toDouble(ends.back()) * unit + 1e-6));
        Dictionary* value = Dictionary::create();
        value->set("effectId", effect);
        value->set("value", double(randomInt(least, std::max(least, most))) / unit);
        values->addObject(value);
    }
    return values;
}

Dictionary* addPiece(Player& player, const Kind& kind, Array* values) {
    Dictionary& counters = player.section("_equipment");
    const int number = counters.getInt("made") + 1;
    counters.set("made", number);
    Dictionary* piece = Dictionary::create();
    piece->set("id", fmt::format("{}-{:06}", player.uid, number));
    piece->set("equipId", kind.id);
    piece->set("isEquipped", false);
    piece->set("heroId", 0);
    piece->setObject(Array::create(), "partList");
    piece->setObject(values, "attrList");
    player.list("equipArray").addObject(piece);
    return piece;
}

Dictionary* giveEquipment(Player& lord, int kind) {
    const Kind given(kind);
    return given.isKnown() ? addPiece(lord, given, drawValues(given)) : nullptr;
}

// --- what the worn pieces give. Effects are asked for all the time, so their sums are kept.

static void addEffect(Dictionary& sums, int effect, double value) {
    const std::string key = std::to_string(effect);
    sums.set(key, sums.getDouble(key) + value);
}

static void addSuit(Dictionary& sums, int suitId, const std::map<int, int>& byQuality, const std::set<int>& series) {
    const QJEquipSuitInfo suit(configRecord(std::to_string(suitId)));
    for (auto& [effect, bonus] : suit.bonuses)
        if (const float gain = forging::setBonus(bonus.byQuality, bonus.pieces, byQuality)) addEffect(sums, effect, gain);
    if (suit.isNew || series.size() != suit.groups.size()) return;
    for (auto& [slot, effects] : suit.effects)
        if (suit.values.contains(slot)) addEffect(sums, int(effects.front()), suit.values.at(slot));
}

void wornChanged(Player& player) {
    Dictionary* sums = Dictionary::create();
    std::map<int, std::map<int, int>> byQuality;
    std::map<int, std::set<int>> series;
    int power = 0;
    for (Dictionary* piece : rows(player.list("equipArray"))) {
        if (!piece->getBool("isEquipped")) continue;
        const Kind kind(piece->getInt("equipId"));
        power += kind.record.getInt("power");
        for (Dictionary* value : rows(*piece->getArray("attrList"))) addEffect(*sums, value->getInt("effectId"), value->getDouble("value"));
        if (kind.suit) {
            ++byQuality[kind.suit][kind.quality];
            series[kind.suit].insert(kind.series);
        }
    }
    for (auto& [suit, counts] : byQuality) addSuit(*sums, suit, counts, series[suit]);
    player.section("_equipment").setObject(sums, "effects");
    player.section("_equipment").set("power", power);
}

int equipmentPower(const Player& lord) { return lord.section("_equipment").getInt("power"); }

static double wornEffect(const Player& player, int number, double) {
    const Dictionary* sums = player.section("_equipment").getDictionary("effects");
    return sums ? sums->getDouble(std::to_string(number)) : 0;
}

// --- rules

Array* countsOf(Player& player, const std::map<int, int>& items) {
    Array* counts = Array::create();
    for (auto [item, changed] : items) counts->addObject(addItem(player, item, 0));
    return counts;
}

static Dictionary* handleEquipment(Call& call) {
    const auto method = EquipmentMethod(call.params.getInt("method"));
    for (auto ruleOf : {forgingRule, materialRule, wearingRule}) {
        const MethodRule rule = ruleOf(method);
        if (!rule) continue;
        Dictionary* reply = rule(call);
        // So that the client knows whose answer it is.
        reply->set("method", int(method));
        if (const std::string piece = call.params.getString("equipId"); !piece.empty()) reply->set("equipId", piece);
        return reply;
    }
    return refusal(kOddRequest);
}

static void giveReward(Player& lord, const Reward& reward, Array& told) {
    for (long long left = std::min<long long>(reward.count, 100); left > 0; --left) {
        Dictionary* piece = giveEquipment(lord, reward.id);
        if (!piece) return logWarn("server: no equipment {} to give", reward.id);
        told.addObject(rewardEntry(reward.type, copyOf(*piece)));
    }
}

static const char* orderPiece(Order& order) {
    Array* pieces = Array::create();
    for (int left = std::clamp(order.number(1, 1), 1, 500); left > 0; --left) {
        Dictionary* piece = giveEquipment(order.player, order.number(0));
        if (!piece) return "there is no such equipment";
        pieces->addObject(copyOf(*piece));
    }
    Dictionary* params = Dictionary::create();
    params->setObject(pieces, "equipArray");
    tell(order.player, "push.edit.equip", params);
    return nullptr;
}

// Nothing is worn, so that the city's own figures stay what they are.
static void giveSample(Player& player, int level, double) {
    constexpr int kFirstLevel = 12;
    if (level < kFirstLevel) return;
    const auto giveItems = [&](const char* id) {
        for (auto [item, count] : pairs(configRecord(id)->getString("contents"))) addItem(player, item, count);
    };
    giveItems("sampleMaterials");
    for (auto [kind, count] : pairs(configRecord("sampleEquipment")->getString("contents")))
        for (; count > 0; --count) giveEquipment(player, kind);
}

static void fillInit(Player& player, double, Dictionary& init) {
    init.setObject(&player.list("equipArray"), "equipArray");
    init.set("makeMaxNum", switchOf("equip_places", "k2"));
    init.set("unlockCostGold", switches().getString("equip_place_prices"));
    init.set("unlockMaterialNum", materialPlaces(player));
}

void addEquipmentRules(Rules& rules) {
    rules.add(HandlerRow{"user.equip", handleEquipment});
    rules.add(HandlerRow{"create.tool", createTool});
    rules.add(EffectRow{wornEffect});
    rules.add(GiveRow{Reward::kEquip, giveReward});
    rules.add(InitRow{fillInit});
    rules.add(SampleRow{giveSample});
    rules.add(WordRow{"equip", "ID [COUNT]: gives equipment", orderPiece});
}

}  // namespace server
