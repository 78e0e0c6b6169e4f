#pragma once
// What using an item does, by its kind. A feature adds the kinds that are its own, where it adds its rules:
//
//     static const char* addStamina(ItemUse& use) { ... use.effects.set("stamina", ...); return nullptr; }
//     addItemKind({3, 13, addStamina});
#include "records/core/Reward.h"
#include "server/handlers.h"

namespace server {

struct ItemUse {
    Call& call;              // its parameters may have "heroId" or "prtUid"
    Player& player;          // the items are taken from him already
    const Dictionary& item;  // its record
    int count;
    Dictionary& effects;  // the reply's "itemEffectObj"

    int amount(const char* key = "para") const;  // that figure of the record, times the count
};

struct ItemKind {
    static constexpr int kAny = -1;
    int type, type2;
    const char* (*use)(ItemUse& use);  // null, or the key of why not: then all is taken back
    int firstId = 0, lastId = INT_MAX;
};
void addItemKind(const ItemKind& kind);  // of those that fit an item, the one added last counts

// What `count` chests hold: all of "contents" (else "para"), and "draws" of "draw", whose entries have a weight as their third part.
Rewards drawContents(const Dictionary& chest, int count);
void tellItem(Player& lord, int item);  // pushes how many he has

}  // namespace server
