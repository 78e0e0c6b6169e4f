#pragma once
// The sections of the init reply. An absent section, or one of the wrong kind, is skipped.
#include "engine/base/values.h"

struct InitReply {
    Dictionary& data;
    bool partial = false;  // one of several replies: what it lacks stays as it is

    bool has(std::string_view key) const { return data.has(key); }
    Dictionary* dict(std::string_view key) const { return data.getDictionary(key); }
    Array* array(std::string_view key) const { return data.getArray(key); }
};

namespace initSections {
// clock and effects
void time(const InitReply& reply);
void effect(const InitReply& reply);
void translation(const InitReply& reply);
void gaid(const InitReply& reply);
void effectState(const InitReply& reply);
void status(const InitReply& reply);

// configuration
void config(const InitReply& reply);
void playerGuide(const InitReply& reply);

// player and city
void playerInfo(const InitReply& reply);
void alliance(const InitReply& reply);
void lord(const InitReply& reply);
void vipStore(const InitReply& reply);
void mixedInfo(const InitReply& reply);
void resource(const InitReply& reply);
void facilities(const InitReply& reply);
void debuff(const InitReply& reply);
void mailCount(const InitReply& reply);
void pushSetting(const InitReply& reply);
void fbShare(const InitReply& reply);
void chatShield(const InitReply& reply);
void serverStopTime(const InitReply& reply);

// troops
void army(const InitReply& reply);
void fort(const InitReply& reply);
void treat(const InitReply& reply);
void missile(const InitReply& reply);
void train(const InitReply& reply);
void userHeroes(const InitReply& reply);
void hireArmyShop(const InitReply& reply);

// world and tower defence
void world(const InitReply& reply);
void territoryStatus(const InitReply& reply);
void stages(const InitReply& reply);
void towerDefense(const InitReply& reply);

// store
void pray(const InitReply& reply);
void monthCards(const InitReply& reply);
void freshRecharge(const InitReply& reply);
void exchange(const InitReply& reply);
}

void worldEffectPush(Dictionary* params);  // "world.effect.push": states that begin or end
