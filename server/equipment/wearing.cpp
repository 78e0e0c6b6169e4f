// Putting on and taking off.
#include "equipment.h"
#include "equipmentStore.h"
#include "records/equipment/forging.h"
#include "server/lord/commander.h"
#include "server/stock.h"

namespace server {
using enum EquipmentMethod;

constexpr const char *kTooLow = "77100063", *kSameSeries = "77100069";
constexpr size_t kAccessories = 3;

static std::vector<Dictionary*> wornAt(Player& player, int position) {
    std::vector<Dictionary*> worn;
    for (Dictionary* piece : rows(player.list("equipArray")))
        if (piece->getBool("isEquipped") && Kind(piece->getInt("equipId")).position == position) worn.push_back(piece);
    return worn;
}

static void setWorn(Dictionary& piece, bool isWorn) {
    piece.set("isEquipped", isWorn);
    piece.set("heroId", isWorn ? kWearer : 0);
}

static Dictionary* withPower(Player& player, Dictionary* reply) {
    wornChanged(player);
    tellPower(player, player.pushes);
    reply->set("equipPower", equipmentPower(player));
    return reply;
}

static bool mayWear(Player& player, const Kind& kind) { return player.section("user").getInt("level") >= kind.level; }

static Dictionary* putOn(Call& call) {
    Player& player = call.player;
    Dictionary* piece = pieceOf(player, call.params.getString("equipId"));
    if (!piece || piece->getBool("isEquipped")) return refusal(kOddRequest);
    const Kind kind(piece->getInt("equipId"));
    if (!mayWear(player, kind)) return refusal(kTooLow);

    const std::string oldId = call.params.getString("oldEquipId");
    Dictionary* old = oldId.empty() ? nullptr : pieceOf(player, oldId);
    if (!oldId.empty() && (!old || !old->getBool("isEquipped") || Kind(old->getInt("equipId")).position != kind.position))
        return refusal(kOddRequest);
    if (old) setWorn(*old, false);
    const auto worn = wornAt(player, kind.position);
    if (worn.size() >= (kind.position == forging::kFirstAccessory ? kAccessories : 1)) return refusal(kOddRequest);
    for (Dictionary* other : worn)
        if (Kind(other->getInt("equipId")).series == kind.series) return refusal(kSameSeries);
    setWorn(*piece, true);
    Dictionary* reply = Dictionary::create();
    reply->setObject(copyOf(*piece), "equip");
    return withPower(player, reply);
}

static Dictionary* takeOffPiece(Call& call) {
    Dictionary* piece = pieceOf(call.player, call.params.getString("equipId"));
    if (!piece || !piece->getBool("isEquipped")) return refusal(kOddRequest);
    setWorn(*piece, false);
    return withPower(call.player, Dictionary::create());
}

// The best wearable piece of each of the set's groups; what is in their way comes off, of accessories first that of other sets.
static Dictionary* changeSet(Call& call) {
    Player& player = call.player;
    const int suit = call.params.getInt("suitId");
    const bool isDressing = EquipmentMethod(call.params.getInt("method")) == wearSet;
    if (configRecord(std::to_string(suit))->getInt("new") != 1) return refusal(kOddRequest);
    std::map<int, Dictionary*> best;  // by series
    std::vector<Dictionary*> before;
    for (Dictionary* piece : rows(player.list("equipArray"))) {
        if (piece->getBool("isEquipped")) before.push_back(piece);
        const Kind kind(piece->getInt("equipId"));
        if (kind.suit != suit || !mayWear(player, kind)) continue;
        Dictionary*& chosen = best[kind.series];
        const auto rank = [](const Dictionary& each) { return std::pair(each.getInt("equipId"), each.getBool("isEquipped")); };
        if (!chosen || rank(*piece) > rank(*chosen)) chosen = piece;
    }
    if (isDressing && best.empty()) return refusal("equip_none_fits");

    for (Dictionary* piece : before)
        if (Kind(piece->getInt("equipId")).suit == suit) setWorn(*piece, false);
    for (auto& [series, piece] : best) {
        if (!isDressing) break;
        const Kind kind(piece->getInt("equipId"));
        for (auto worn = wornAt(player, kind.position); worn.size() >= (kind.position == forging::kFirstAccessory ? kAccessories : 1);
             worn = wornAt(player, kind.position)) {
            const auto other = std::ranges::find_if(worn, [&](Dictionary* each) { return Kind(each->getInt("equipId")).suit != suit; });
            // A set has no more accessories than there are places.
            if (other == worn.end()) break;
            setWorn(**other, false);
        }
        setWorn(*piece, true);
    }
    Dictionary* reply = Dictionary::create();
    Array *off = Array::create(), *on = Array::create();
    for (Dictionary* piece : before)
        if (!piece->getBool("isEquipped")) off->addObject(copyOf(*piece));
    for (Dictionary* piece : rows(player.list("equipArray")))
        if (piece->getBool("isEquipped")) on->addObject(copyOf(*piece));
    reply->setObject(off, "undress");
    reply->setObject(on, "dress");
    return withPower(player, reply);
}

MethodRule wearingRule(EquipmentMethod method) {
    switch (method) {
        case wear: return putOn;
        case takeOff: return takeOffPiece;
        case wearSet:
        case takeOffSet: return changeSet;
        default: return nullptr;
    }
}

}  // namespace server
