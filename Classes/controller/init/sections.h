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

namespace sections {
// clock and effects
void initTime(const InitReply& reply);
void initEffect(const InitReply& reply);
void initTranslation(const InitReply& reply);
void initGaid(const InitReply& reply);
void initEffectState(const InitReply& reply);
void initStatus(const InitReply& reply);

// configuration
void initConfigData(const InitReply& reply);
void initPlayerGuide(const InitReply& reply);

// player and city
void initPlayerInfo(const InitReply& reply);
void initAlliance(const InitReply& reply);
void initLord(const InitReply& reply);
void initVipStoreData(const InitReply& reply);
void initMixInfo(const InitReply& reply);
void initResource(const InitReply& reply);
void initFacilities(const InitReply& reply);
void initDebuff(const InitReply& reply);
void initMailCount(const InitReply& reply);
void initPushSetting(const InitReply& reply);
void initFBShare(const InitReply& reply);
void initChatShield(const InitReply& reply);
void initServerStopTime(const InitReply& reply);

// troops
void initArmy(const InitReply& reply);
void initFort(const InitReply& reply);
void initTreat(const InitReply& reply);
void initMissile(const InitReply& reply);
void initTrain(const InitReply& reply);
void initUserHeroes(const InitReply& reply);
void initHireArmyShop(const InitReply& reply);

// world and tower defence
void initWorld(const InitReply& reply);
void initTerritoryStatus(const InitReply& reply);
void initStateSelectData(const InitReply& reply);
void initQHTDBattleData(const InitReply& reply);

// store
void initPray(const InitReply& reply);
void initMonthLyCards(const InitReply& reply);
void initFreshRecharge(const InitReply& reply);
void initExchange(const InitReply& reply);
}

void worldEffectPush(Dictionary* params);  // "world.effect.push": states that begin or end
