#include "Ext/LocalController.h"
#include "engine/base/find.h"
#include "records/GlobalData.h"
#include "records/data.h"
#include "records/heroes/HeroState.h"
#include "records/lord/SkillCDInfo.h"
#include "records/marches/MissileState.h"
#include "records/troops/HireArmyShop.h"
#include "records/troops/TroopState.h"
#include "sections.h"

// Updates the records in place, for windows show them, and forgets those that the section no longer names.
static void readArmy(Array* list, std::map<std::string, ArmyInfo>& table, bool isArmy) {
    if (!list) return;
    std::set<std::string> named;
    eachDictionary(list, [&](Dictionary& dict) {
        std::string id = dict.getString("id");
        if (id.empty()) return;
        named.insert(id);
        auto [army, fresh] = table.try_emplace(id);
        if (fresh) army->second = ArmyInfo(dict);
        else army->second.setArmyInfo(dict);
        army->second.isArmy = isArmy;
    });
    std::erase_if(table, [&](auto& entry) { return !named.contains(entry.first); });
}

void sections::initArmy(const InitReply& reply) { readArmy(reply.array("army"), troopState().armyMap, true); }
void sections::initFort(const InitReply& reply) { readArmy(reply.array("fort"), troopState().fortMap, false); }

constexpr Field<TreatInfo> treatFields[] = {{"id", &TreatInfo::armyId}, {"dead", &TreatInfo::dead}, {"heal", &TreatInfo::heal}};

void sections::initTreat(const InitReply& reply) {
    if (!reply.array("hospital")) return;
    const auto before = std::exchange(troopState().treatMap, {});
    eachDictionary(reply.array("hospital"), [&](Dictionary& dict) {
        std::string id = dict.getString("id");
        if (id.empty()) return;
        TreatInfo& wounded = troopState().treatMap[id] = {};
        fillRecord(wounded, treatFields, dict);
        // The player may be choosing just now.
        if (const TreatInfo* known = findIn(before, id)) wounded.toHeal = std::min(known->toHeal, wounded.dead);
    });
}

void sections::initMissile(const InitReply& reply) {
    eachDictionary(reply.array("missileList"), [](Dictionary& dict) {
        if (std::string id = dict.getString("id"); !id.empty()) missileState().missileMap[id].setMissileInfo(dict);
    });
}

void sections::initTrain(const InitReply& reply) {
    CCSafeObject<Dictionary> places = LocalController::shared()->getGroupByKey("train");
    for (auto& [id, record] : *places)
        if (auto* dict = dynamic_cast<Dictionary*>(record)) {
            auto place = CCSafeObject<TrainInfo>::adopt(new TrainInfo(*dict));
            troopState().trainMap[place->id] = place;
        }
    eachDictionary(reply.array("train"), [](Dictionary& dict) {
        if (auto place = troopState().trainMap.find(dict.getString("trainId")); place != troopState().trainMap.end())
            place->second->updateTrainInfo(dict);
    });
}

void sections::initUserHeroes(const InitReply& reply) {
    if (!reply.array("userHero")) return;
    heroState().heroMap.clear();
    if (!reply.partial) GlobalData::state<SkillCDState>().skillCDMap.clear();  // theirs come now, the lord's with his trees
    keepHeroes(reply.array("userHero"));
}

void sections::initHireArmyShop(const InitReply& reply) {
    if (Dictionary* shop = reply.dict("hireArmyShop")) hireArmyShop().parseInfo(*shop);
}
