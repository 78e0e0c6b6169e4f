#pragma once
// What the equipment's rules share.
#include "records/equipment/equipmentMethods.h"
#include "server/handlers.h"
#include <map>

namespace server {

constexpr int kWearer = 1;  // the lord, whatever hero's window it was done in

struct Kind {  // a kind of equipment in one quality
    explicit Kind(int id);
    const Dictionary& record;
    const Dictionary& recipe;
    int id, quality, position, suit, series, level;

    bool isKnown() const { return quality > 0; }
    std::vector<int> materials() const;  // the series for each place of the forge
    std::map<int, int> scrap() const;    // items and their counts
};

Dictionary* pieceOf(Player& player, const std::string& uuid);  // null: not his
Array* drawValues(const Kind& kind);                           // "attrList"
Dictionary* addPiece(Player& player, const Kind& kind, Array* values);
void wornChanged(Player& player);                                  // before a reply that names "equipPower"
Array* countsOf(Player& player, const std::map<int, int>& items);  // [{"itemId", "count"}], as held now

using MethodRule = Dictionary* (*)(Call& call);  // null: the method is none of this file's
MethodRule forgingRule(EquipmentMethod method);
MethodRule materialRule(EquipmentMethod method);
MethodRule wearingRule(EquipmentMethod method);

int materialPlaces(Player& player);  // orders that he may have at a time
Dictionary* createTool(Call& call);  // an order without a set

}  // namespace server
