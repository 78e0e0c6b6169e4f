#pragma once
// What the player owns, by id. A part of GlobalData.
// Every return to the foreground reads it anew: look records up again by id, never keep a pointer into these tables.
#include "records/troops/ArmyInfo.h"
#include "records/chat/ChatShieldInfo.h"
#include "records/city/FunBuildInfo.h"
#include "records/events/HalloweenActivityInfo.h"
#include "records/heroes/HeroInfo.h"
#include "records/equipment/MaterialMakeInfo.h"
#include "records/alliancewar/QJMissileInfo.h"
#include "records/queue/QueueInfo.h"
#include "records/research/ScienceInfo.h"
#include "smallRecords.h"

class MailInfo;

struct stateEffect {
    int effVal = 0, effNum = 0, stateId = 0;
};

struct TableState {
    std::map<std::string, ArmyInfo> armyMap, fortMap;
    std::map<std::string, TreatInfo> treatMap;  // by army id
    std::map<std::string, QJMissileInfo> missileMap;
    std::map<std::string, HeroInfo> heroMap;  // owner's uid + hero id
    std::map<std::string, GeneralInfo> generalMap;
    std::map<int, QueueInfo> queueMap;
    std::map<int, FunBuildInfo> buildingMap;   // by building id, and so are the next
    std::map<int, FunBuildInfo> nextLevelMap;  // what a building will be when its running work ends
    std::map<std::string, CCSafeObject<TrainInfo>> trainMap;
    std::map<std::string, CCSafeObject<MailInfo>> mailMap;
    std::map<std::string, CCSafeObject<Ref>> chatRoomMap;
    std::vector<CCSafeObject<PushSettingInfo>> pushSettingList;
    std::map<std::string, CCSafeObject<Dictionary>> fbShareMap;
    ScienceInfo scienceInfo;
    MailCountObj mailCount;
    RankListInfo rankListInfo;
    ChatShieldInfo chatShieldInfo;

    std::map<int, float> effectMap;                           // effect number, value
    std::map<int, std::vector<stateEffect>> statusEffectMap;  // by effect number; counts while the state runs
    std::map<int, double> stateEndTimeMap;                    // state id, world seconds; -1: without end
    std::map<int, int> vipEffectMap;
    std::map<int, CCSafeObject<Dictionary>> vipConfigMap;

    std::map<std::string, std::string> heroTemplateMap;
    std::map<int, std::vector<std::string>> technologyTreeMap;  // effect id, skill ids
    std::map<int, int> technologyTypeMap;                       // effect id, skill type
    std::map<std::string, int> pendingMailSaveMap;
    std::vector<std::string> languageList;
    std::string newHeadPictures;  // names of those that came lately
};
