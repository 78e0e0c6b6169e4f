// Using an item: the checks before it, and what the answer does.
#include "Ext/CCCommonUtils.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/GUI/FlyHint.h"
#include "Ext/GUI/YesNoDialog.h"
#include "Ext/LocalController.h"
#include "Ext/tell.h"
#include "Ext/utils/written.h"
#include "ToolController.h"
#include "commands/items/ItemCommands.h"
#include "controller/chat/ChatServiceNative.h"
#include "controller/city/FunBuildController.h"
#include "controller/exploration/PrisonController.h"
#include "controller/queue/QueueController.h"
#include "controller/world/WorldController.h"
#include "engine/base/convert.h"
#include "engine/base/find.h"
#include "itemEffects.h"
#include "itemHooks.h"
#include "records/GlobalData.h"
#include "records/city/notices.h"
#include "records/core/EffectState.h"
#include "records/core/notices.h"
#include "records/data.h"
#include "records/heroes/HeroState.h"
#include "records/items/SacrificeInfo.h"
#include "records/items/notices.h"
#include "records/lord/SkillCDInfo.h"
#include "records/lord/notices.h"
#include "records/lottery/notices.h"
#include "records/marches/MissileState.h"
#include "records/stages/notices.h"
#include "records/store/VipUtil.h"
#include "records/store/notices.h"
#include "records/troops/TroopState.h"
#include "records/troops/notices.h"

ItemHooks& itemHooks() {
    static ItemHooks hooks;
    return hooks;
}

void showChest(const Dictionary& effects) {
    Dictionary* reply = Dictionary::create();
    reply->setObject(const_cast<Dictionary*>(&effects), "itemEffectObj");
    itemHooks().openChest(*reply, false);
}

static FlyHint* hintAbout(const ToolInfo& tool, const std::string& title, const std::string& text) {
    return CCCommonUtils::flyHintWithDefault(CCCommonUtils::getIcon(std::to_string(tool.itemId)), title, text, 1);
}

// --- before

bool ToolController::mayUse(const ToolInfo& tool, bool isHeld) {
    constexpr int kStone = 1, kIron = 2, kStamina = 13;
    const bool isPack = isHeld && tool.type == ToolInfo::kResource;
    const int opens = isPack && tool.type2 == kIron    ? buildings().getIronOpenLv()
                      : isPack && tool.type2 == kStone ? buildings().getStoneOpenLv()
                                                       : 0;
    std::string why;
    if (isProtectTool(tool.itemId) && QueueController::checkMarchStatus()) why = lang("101439");
    else if (buildings().getMainCityLv() < tool.lvLimit) why = lang("104917", tool.lvLimit, tool.getName());
    else if (tool.type == ToolInfo::kResource && tool.type2 == kStamina &&
             world().stamina.points >= GlobalData::shared()->worldConfig.maxStamina)
        why = lang("103746");
    else if (buildings().getMainCityLv() < opens) why = lang("104917", opens, tool.getName());
    else return true;
    CCCommonUtils::flyHint("", "", why, 2);
    return false;
}

CommandBase* ToolController::useTool(int id, int count, bool send, bool skipStateCheck, const std::string& heroId,
                                     const std::string& prtUid) {
    constexpr int kForHeroes = 14;  // "type2"
    constexpr int kUsedSilently[] = {200016, 200020, 200042, itemIds::kChip, itemIds::kBlueprint, 200956};
    ToolInfo& tool = getToolInfoById(id);
    if (count < 1 || tool.CNT < count || !mayUse(tool, true)) return nullptr;
    if (send) {
        if (tool.startsState() && !skipStateCheck) {
            useItemId = id;
            if (checkUseStateTool(id, [] { getInstance()->onOkUse(); })) return nullptr;
        }
        const bool isForHero = tool.type == ToolInfo::kResource && tool.type2 == kForHeroes;
        return (new ToolUseCommand(tool.uuid, count, isForHero ? heroId : "", isForHero ? "" : prtUid))->sendAndRelease();
    }
    tool.setCNT(tool.CNT - count);
    markIfNew(tool, tool.CNT);
    if (!std::ranges::count(kUsedSilently, id)) hintAbout(tool, lang("104908"), lang("104909", tool.getName()));
    postNotification(notice::toolsChanged);
    postNotification(notice::toolUseEnded, Integer::create(id));
    return nullptr;
}

void ToolController::onOkUse() { (new ToolUseCommand(getToolInfoById(useItemId).uuid, 1))->sendAndRelease(); }

CommandBase* ToolController::buyAndUseTool(int id, int count) {
    return count > 0 && mayBuyAndUse(id) ? (new ToolBuyAndUseCommand(id, count))->sendAndRelease() : nullptr;
}

// The states of a group exclude each other. Of "overlap" 0 the higher "group" is the stronger; of 2, those of one "subgroup" agree.
bool ToolController::checkUseStateTool(int id, Callback onConfirm) {
    constexpr int kByStrength = 0, kBySubgroup = 2, kResourceShield = 18;
    const ToolInfo& tool = getToolInfoById(id);
    auto about = [](int state, const char* key) { return toInt(CCCommonUtils::getPropById(std::to_string(state), key)); };
    const int state = tool.getStateId(), overlap = about(state, "overlap"), strength = about(state, "group");
    const auto group = statusGroupMap.find(strength / 100);
    if (state <= 0 || (overlap != kByStrength && overlap != kBySubgroup) || group == statusGroupMap.end()) return false;
    const GlobalData& data = *GlobalData::shared();
    const auto rival = std::ranges::find_if(group->second, [&](int other) {
        const auto end = effectState().stateEndTimeMap.find(other);
        return end != effectState().stateEndTimeMap.end() && end->second > data.getWorldTime();
    });
    if (rival == group->second.end()) return false;

    // More of the same makes it last longer.
    const char* question = *rival == state ? "effect_lengthens" : "101432";
    if (overlap == kBySubgroup) {
        if (about(*rival, "subgroup") == about(state, "subgroup")) return false;
        if (tool.type != ToolInfo::kCostlyState || tool.type2 != kResourceShield) question = "101463";
    } else if (about(*rival, "group") <= 0) return false;
    else if (strength < about(*rival, "group")) {
        YesNoDialog::showYesDialog(lang("101433"));
        return true;
    }
    YesNoDialog::show(lang(question), CallFunc::create(std::move(onConfirm)));
    return true;
}

// The card goes when the server has agreed.
static CommandBase* changeByCard(const char* name, int card, const char* key, std::string PlayerInfo::* member, const std::string& value) {
    auto* request = new ToolCommand(name);
    const bool isName = member == &PlayerInfo::name;
    request->with(key, value)->then([=](const Dictionary& reply) {
        player().*member = value;
        for (auto [field, number] : {std::pair("picVer", &PlayerInfo::picVer), {"gold", &PlayerInfo::gold}})
            storeValue(player().*number, reply.objectForKey(field));
        if (isName) {
            player().nickName = value;
            ++player().chNameCount;
        }
        ChatServiceNative::setPlayerInfo();
        if (tools().isHaveToolByID(card)) tools().useTool(card, 1, false);
        if (isName) toast("105227");
        postNotification(notice::resourcesChanged);
        postNotification(isName ? notice::lordRenamed : notice::portraitChanged);
    });
    if (member == &PlayerInfo::name) request->putParam("goodsUid", tools().getToolInfoById(card).uuid);
    return request->sendAndRelease();
}

CommandBase* ToolController::useItemChnageName(int id, const std::string& name) {
    return changeByCard("user.modify.nickName", id, "nickName", &PlayerInfo::name, name);
}
CommandBase* ToolController::useItemChnagePic(int id, const std::string& pic) {
    return changeByCard("pic.change", id, "pic", &PlayerInfo::pic, pic);
}

const PropGuideInfo* ToolController::getGuidePropInfoById(int id) {
    if (m_guideProps.empty())
        for (auto& [key, entry] : *LocalController::shared()->getGroupByKey("item_use_guide", kXmlPlayerGuide)) {
            const Dictionary& record = *CCCommonUtils::castDict(entry);
            m_guideProps[record.getInt("item")].fill(record);
        }
    return findIn(m_guideProps, id);
}

bool ToolController::isNewVersionGoods(const std::string& version) {
    if (version.empty()) return false;
    auto numbers = [](const std::string& text) {
        std::vector<int> all;
        for (std::string_view part : splitText(text, ".")) all.push_back(toInt(part));
        return all;
    };
    const auto needed = numbers(version), own = numbers(GlobalData::shared()->versionName);
    if (needed.size() != own.size()) return true;
    if (own >= needed) return false;
    YesNoDialog::showYesDialog(lang("104956"));
    return true;
}

// --- after

static bool opensLikeChest(const ToolInfo& tool) {
    const bool isRandomPack = tool.type == ToolInfo::kPack && tool.paraMap.contains(4) && !tool.paraMap.at(4).empty();
    return tool.type == ToolInfo::kChest || tool.type == ToolInfo::kKeyChest || isRandomPack;
}

static void showUseHint(const ToolInfo& tool, int used, bool wanted) {
    constexpr float kBelowPrizes = 64;                               // which stand in the middle of the screen
    constexpr int kPractice = 7, kForHeroes = 14;                    // "type2"
    constexpr int kOwnHint = 15, kWithoutHint = 33, kMissiles = 35;  // "type"
    constexpr std::pair<int, const char*> supplies[] = {
        {200815, "170063"},
        {200816, "170064"},
        {200817, "170065"},
        {200818, "170066"},
    };
    const std::string name = tool.getName() + (used > 1 ? " " + written::times(used) : "");
    if (tool.type == ToolInfo::kResource) {
        for (auto [item, key] : supplies)
            if (item == tool.itemId) return void(hintAbout(tool, "", lang(key, used)));
        if (tool.type2 == kPractice) postNotification(notice::practiceTip);
        else if (tool.type2 != kForHeroes) hintAbout(tool, "", lang("104913", name));
    } else if (wanted && tool.type != ToolInfo::kChest && tool.type != kWithoutHint && tool.type != kMissiles) {
        FlyHint* hint = hintAbout(tool, lang("104908"), tool.type == kOwnHint ? lang("79011020") : lang("104909", name));
        if (hint && opensLikeChest(tool)) hint->setPositionY(kBelowPrizes);
    }
}

static void readMissiles(const ToolInfo& tool, const Dictionary& effects) {
    constexpr int kMissiles = 35;
    std::string gained;
    eachDictionary(effects.getArray("missileArr"), [&](const Dictionary& entry) {
        const std::string id = entry.getString("id");
        auto& missiles = missileState().missileMap;
        if (const auto missile = missiles.find(id); missile != missiles.end()) missile->second.num = entry.getInt("remain");
        const std::string name = lang(LocalController::shared()->getProperty(id, "name", kXmlMissile));
        gained += (gained.empty() ? "" : ",") + name + " " + written::times(entry.getInt("count"));
    });
    if (tool.type == kMissiles) toastText(lang("109575") + gained);
}

static void readStageStrength(const ToolInfo&, const Dictionary& effects) {
    GlobalData::shared()->stageStrength = effects.getInt("stageStrength");
    GlobalData::shared()->lastStageStrengthTime = effects.getDouble("lastStageStrengthTime");
    postNotification(notice::lineEnergyChanged);
}

static void readVip(const ToolInfo&, const Dictionary& effects) {
    const Dictionary* vip = effects.getDictionary("vip");
    if (!vip) return;
    VipUtil::read(*vip);
    player().updateVipEffect(false);
    ChatServiceNative::setPlayerInfo();
    postNotification(notice::vipChanged);
}

static void readPrayers(const ToolInfo&, const Dictionary& effects) {
    sacrificeInfo().setPrayCountFromItem(effects.getInt("freeFromItem"));
}

static void readSoldiers(const ToolInfo&, const Dictionary& effects) {
    auto& armies = troopState().armyMap;
    const auto army = armies.find(effects.getString("armyId"));
    if (army == armies.end() || !effects.has("free")) return;
    army->second.free = effects.getInt("free");
    postNotification(notice::troopsShownChanged);
}

static void readCooldowns(const ToolInfo&, const Dictionary& effects) {
    for (const char* skills : {"clearAbilityCDSkills", "clearHeroCDSkills"}) eachDictionary(effects.getArray(skills), keepSkillCooldown);
}

static std::vector<UseEffectRow>& useEffects() {
    static std::vector<UseEffectRow> rows = {
        {"missileArr", readMissiles},
        {"stamina", [](const ToolInfo&, const Dictionary& effects) { world().readStamina(effects); }},
        {"stageStrength", readStageStrength},
        {"remainGold", [](const ToolInfo&, const Dictionary& effects) { FunBuildController::setGold(effects, "remainGold"); }},
        {"vip", readVip},
        {"freeFromItem", readPrayers},
        {"armyId", readSoldiers},
        {"clearAbilityCDSkills", readCooldowns},
        {"clearHeroCDSkills", readCooldowns},
    };
    return rows;
}
void addUseEffects(std::span<const UseEffectRow> rows) { useEffects().insert(useEffects().end(), rows.begin(), rows.end()); }

void ToolController::retUseTool(const Dictionary& reply, bool showHint) {
    const int id = reply.getInt("itemId");
    if (!m_tools.contains(id)) return postNotification(notice::toolRefused);
    const ToolInfo& tool = m_tools.at(id);
    const Dictionary& effects = *CCCommonUtils::castDict(reply.objectForKey("itemEffectObj"));
    const int used = tool.CNT - reply.getInt("count");
    addTool(id, reply.getInt("count"));
    eachDictionary(effects.getArray("extra"), [this](const Dictionary& key) { addTool(key.getInt("itemId"), key.getInt("count")); });
    // Behind a shield the heroes of other lords go free.
    if (isProtectTool(id) && used > 0) PrisonController::releaseAll();
    showUseHint(tool, used, showHint);

    if (opensLikeChest(tool)) itemHooks().openChest(reply, id == itemIds::kWelcomeCrate);
    if (id >= itemIds::kFirstBuilder && id <= itemIds::kLastBuilder) queues().openQueue(effects);
    if (tool.startsState() || effects.has("effectState") || effects.has("status") || effects.has("oldStatus")) applyStates(effects, &tool);
    for (const UseEffectRow& row : useEffects())
        if (effects.has(row.key)) row.apply(tool, effects);
    if (tool.startsState() && tool.type2 == ToolInfo::kSkin) postNotification(notice::avatarPieceUsed, String::create(std::to_string(id)));
    postNotification(notice::toolUseEnded, Integer::create(id));
}
