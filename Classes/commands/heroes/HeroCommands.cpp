#include "HeroCommands.h"
#include "Ext/CCCommonUtils.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/tell.h"
#include "controller/city/FunBuildController.h"
#include "controller/exploration/PrisonController.h"
#include "controller/heroes/QJHeroController.h"
#include "controller/items/ToolController.h"
#include "controller/lord/GeneralManager.h"
#include "engine/base/convert.h"
#include "engine/base/find.h"
#include "records/data.h"
#include "records/exploration/notices.h"
#include "records/fillRecord.h"
#include "records/heroes/notices.h"
#include "records/lord/GeneralState.h"
#include "records/lord/SkillCDInfo.h"
#include "records/lord/notices.h"
#include "records/troops/TroopState.h"
#include "records/troops/notices.h"

HeroCommand::HeroCommand(Type type, const std::string& heroId, const std::string& targetUid)
    : CommandBase("user.hero"), m_type(type), m_heroId(heroId) {
    putParam("heroId", heroId);
    putParam("type", std::to_string(type));
    if (type != kUseSkill && type != kSaveTree && type != kResetTree && type != kRecruit && type != kUseGift)
        putParam("targetUid", targetUid.empty() ? player().uid : targetUid);
}

HeroCommand* HeroCommand::useSkill(const std::string& heroId, const std::string& skillId) {
    auto* command = new HeroCommand(kUseSkill, heroId);
    command->putParam("skillId", command->m_skill = skillId);
    return command;
}

HeroCommand* HeroCommand::recruit(const std::string& heroId, const std::string& shard) {
    auto* command = new HeroCommand(kRecruit, heroId);
    command->putParam("heroGoodsId", shard);
    return command;
}

// In the hero's record, and while he is in play also in the lord's place.
static void keepLevel(const std::string& heroId, const std::string& ability, const std::string& skillId, int level) {
    HeroInfo* hero = heroes().getHeroInfoById(heroKey(player().uid, heroId));
    if (!hero) return;
    if (auto* tree = findIn(hero->abilityTrees, ability))
        if (GeneralSkillInfo* skill = objectIn(*tree, skillId)) skill->level = level;
    GeneralInfo* lord = hero->isPlayed ? lordGeneral() : nullptr;
    if (GeneralSkillInfo* skill = lord ? lord->getSkill(ability, skillId) : nullptr) skill->level = level;
    generals().resetGeneralSkillEffectValue();
}

HeroCommand* HeroCommand::saveTree(const std::string& heroId, const std::string& ability, Dictionary* points, const std::string& changed,
                                   int before) {
    auto* command = new HeroCommand(kSaveTree, heroId);
    command->putParam("abilityId", command->m_ability = ability);
    command->putParam("skill", points);
    command->m_changed = changed;
    command->m_before = before;
    keepLevel(heroId, ability, changed, points->getInt(changed));
    return command;
}

HeroCommand* HeroCommand::resetTree(const std::string& heroId, const std::string& itemUuid) {
    auto* command = new HeroCommand(kResetTree, heroId);
    if (!itemUuid.empty()) command->putParam("itemUUid", command->m_itemUuid = itemUuid);
    return command;
}

// --- what a reply does

static HeroInfo* heroOf(const Dictionary& reply) {
    return heroes().getHeroInfoById(heroKey(reply.getString("heroUid"), reply.getString("heroId")));
}
static void removeHeroOf(const Dictionary& reply) {
    heroState().heroMap.erase(heroKey(reply.getString("heroUid"), reply.getString("heroId")));
}
static void takeAmounts(const Dictionary& reply) {  // only those that are there
    FunBuildController::setGold(reply, "gold");
    data().resourceInfo.setResourceData(&reply);
}
static void takeItems(const Dictionary& reply) {
    const auto take = [](const Dictionary& item) { tools().addTool(item.getInt("itemId"), item.getInt("count")); };
    eachDictionary(reply.getArray("costItemArray"), take);
    if (const Dictionary* item = reply.getDictionary("item")) take(*item);
}

static void takeUsedSkill(const Dictionary& reply, const std::string& heroId, const std::string& skill) {
    if (const Dictionary* hero = reply.getDictionary("hero"))
        eachDictionary(hero->getArray("heroSkills"), [](const Dictionary& entry) {
            if (entry.getInt("isNitiative") > 0) keepSkillCooldown(entry);
        });
    const Dictionary* gain = reply.getDictionary("skillData");
    if (!gain) return;
    if (gain->has("armyId") && gain->has("free"))
        if (const auto army = troopState().armyMap.find(gain->getString("armyId")); army != troopState().armyMap.end()) {
            army->second.free = gain->getInt("free");
            postNotification(notice::troopsShownChanged);
        }
    if (const Dictionary* runs = gain->getDictionary("effective")) heroState().skillEffects[heroId][toInt(skill)].parse(*runs);
}

static void takePlayedHero(const Dictionary& reply) {
    keepHeroes(reply.getArray("userList"));
    if (auto& generals = generalState().generalMap; !generals.empty())
        QJHeroController::refreshMap(generals.begin()->second.abilitySkills, heroes().getIsPlayedHeroInfo().abilityTrees);
    generals().resetGeneralSkillEffectValue();
    if (reply.has("equipPower")) player().equipPower = reply.getDouble("equipPower");
    postNotification(notice::buildingHeroChanged);
}

static void takeTree(const Dictionary& reply) {
    eachDictionary(reply.getArray("userList"), [](const Dictionary& entry) {
        HeroInfo* hero = heroes().getHeroInfoById(entry.getString("heroUid") + entry.getString("heroId"));
        if (hero && hero->isOwn() && !entry.getString("heroId").empty()) hero->updateEffectMap(entry);
    });
}

struct HeroReplyRow {
    int type;
    void (*apply)(const Dictionary& reply);
};
constexpr HeroReplyRow heroReplies[] = {
    {HeroCommand::kRelease, removeHeroOf},
    {HeroCommand::kExecute,
     [](const Dictionary& reply) {
         removeHeroOf(reply);
         eachDictionary(reply.getArray("effectArr"), [](const Dictionary& effect) { prison().initData(effect); });
     }},
    {HeroCommand::kClone,
     [](const Dictionary& reply) {
         if (HeroInfo* hero = heroOf(reply)) {
             hero->revivalCD = reply.getDouble("revivalCD");
             hero->revivalTime = reply.getDouble("revivalTime");
             hero->setHeroState(HeroStateType(reply.getInt("heroState")));
         }
         takeAmounts(reply);
     }},
    {HeroCommand::kReviveNow, takeAmounts},
    {HeroCommand::kLash,
     [](const Dictionary& reply) {
         HeroInfo* hero = heroOf(reply);
         if (!hero) return;
         hero->thrashTime = reply.getDouble("thrashTime");
         hero->thrashNum = reply.getInt("thrashNum");
     }},
    {HeroCommand::kRename,
     [](const Dictionary& reply) {
         if (HeroInfo* hero = heroOf(reply)) hero->name = reply.getString("nickName");
     }},
    {HeroCommand::kCloneNow, takeAmounts},
    {HeroCommand::kExchangeHeroes, [](const Dictionary& reply) { keepHeroes(reply.getArray("userList")); }},
    {HeroCommand::kPlay, takePlayedHero},
    {HeroCommand::kSaveTree, takeTree},
    {HeroCommand::kResetTree,
     [](const Dictionary& reply) {
         keepHeroes(reply.getArray("userList"));
         FunBuildController::setGold(reply, "gold");
     }},
    {HeroCommand::kPromote,
     [](const Dictionary& reply) {
         takeItems(reply);
         postNotification(notice::heroesChanged);
         postNotification(notice::heroPromoted, String::create(reply.getString("heroId")));
     }},
    {HeroCommand::kEvolve,
     [](const Dictionary& reply) {
         toast("192029");
         takeItems(reply);
         postNotification(notice::heroesChanged);
     }},
    {HeroCommand::kUseGift, takeItems},
};

void HeroCommand::onReply(const Dictionary& params) {
    const auto rowOf = [](int type) { return std::ranges::find(heroReplies, type, &HeroReplyRow::type); };
    const int type = params.getInt("type", m_type);
    auto row = rowOf(type);
    if (row == std::end(heroReplies)) row = rowOf(m_type);
    if (row != std::end(heroReplies)) row->apply(params);
    if (type == kUseSkill) takeUsedSkill(params, m_heroId, m_skill);
    if (type == kSaveTree) postNotification(notice::skillsSaved, String::create(m_changed));
    if (type == kResetTree && !m_itemUuid.empty()) tools().takeLocally(itemIds::kFreshStart, 1);

    Dictionary* done = Dictionary::create();
    done->set("m_heroId", m_heroId);
    postNotification("msg.recruit.hero.success", done);
    postNotification(notice::heroTips);
}

void HeroCommand::undo() {
    if (m_type == kSaveTree) {
        keepLevel(m_heroId, m_ability, m_changed, m_before);
        postNotification(notice::heroSkillsRefused, String::create(fmt::format("{}|{}|{}", m_ability, m_changed, m_before)));
        postNotification(notice::skillsRefused, String::create(m_changed));
    }
    postNotification(notice::heroTips);
}

// --- a prisoner's name

ChangeHeroName::ChangeHeroName(const std::string& targetUid, const std::string& heroId, const std::string& newName)
    : CommandBase("user.hero") {
    putParam("targetUid", targetUid);
    putParam("heroId", heroId);
    putParam("type", std::to_string(HeroCommand::kRename));
    putParam("newName", newName);
}

void ChangeHeroName::onReply(const Dictionary& params) {
    HeroInfo* hero = heroOf(params);
    if (!hero || params.getInt("type") != HeroCommand::kRename) return;
    FunBuildController::setGold(params, "gold");
    hero->name = params.getString("nickName");
    toast("105227");
    postNotification(notice::captiveRenamed);
}

// --- posts

StationHeroCMD::StationHeroCMD(const std::string& buildingUuid, const std::string& heroId) : CommandBase("building.appointhero") {
    putParam("buildingUUID", buildingUuid);
    putParam("heroId", toInt(heroId));
}
void StationHeroCMD::onReply(const Dictionary& params) { buildings().resetBuildHeroDate(params); }

CancelHeroCMD::CancelHeroCMD(const std::string& buildingUuid) : CommandBase("building.cancelappointhero") {
    putParam("buildingUUID", buildingUuid);
}
void CancelHeroCMD::onReply(const Dictionary& params) { buildings().resetBuildHeroDate(params); }
