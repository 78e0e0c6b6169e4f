// Timed states (shields, boosts, a missile's fallout), and the city's skin, which is one of them.
#include "Ext/CCCommonUtils.h"
#include "Ext/CCDevice.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/LocalController.h"
#include "ToolController.h"
#include "commands/items/ItemCommands.h"
#include "controller/download/DynamicResourceController.h"
#include "engine/base/convert.h"
#include "engine/scene/scheduler.h"
#include "records/GlobalData.h"
#include "records/core/EffectState.h"
#include "records/core/effectIds.h"
#include <set>

static std::string aboutState(int state, const char* key) { return CCCommonUtils::getPropById(std::to_string(state), key); }
static double serverMilliseconds() { return GlobalData::shared()->getExactTimeStamp() * 1000; }

static void warnBeforeShieldEnds(const ItemState* shield) {
    constexpr int kNotice = 20160428, kAhead = 1800;
    const int left = shield ? int(shield->endTime / 1000) - GlobalData::shared()->getTimeStamp() : 0;
    CCDevice::cancelNotice(kNotice);
    if (left > kAhead) CCDevice::pushNotice(kNotice, left - kAhead, lang("106016"), "0", "28");
}

static void replaceEffect(const Dictionary& entry) {
    const stateEffect effect{entry.getInt("effVal"), entry.getInt("effNum"), entry.getInt("stateId")};
    std::vector<stateEffect>& known = effectState().statusEffectMap[effect.effNum];
    std::erase_if(known, [&](const stateEffect& old) { return old.stateId == effect.stateId; });
    known.push_back(effect);
}

void ToolController::applyStates(const Dictionary& effects, const ToolInfo* used) {
    constexpr int kAfterMove = 500009, kMissileHit = 500901, kEndlessColor = 5;
    GlobalData& data = *GlobalData::shared();
    const bool byItem = used && used->startsState();
    std::set<int> kinds;
    if (byItem) kinds.insert(used->type2);

    if (const auto old = effectState().stateEndTimeMap.find(effects.getInt("oldStatus")); old != effectState().stateEndTimeMap.end()) {
        old->second = 0;
        if (old->first >= stateIds::kFirstShield && old->first <= kAfterMove) data.playerInfo->protectEndTime = 0;
        std::erase_if(stateMap, [&](auto& entry) { return entry.second.stateId == old->first; });
        kinds.insert(toInt(aboutState(old->first, "type2")));
    }
    const Dictionary& ends = *CCCommonUtils::castDict(effects.objectForKey("effectState"));
    for (const std::string& key : ends.allKeys()) {
        const int state = toInt(key);
        if (state <= 0) continue;  // "startTime"
        double end = ends.getDouble(key);
        if (state >= stateIds::kFirstShield && state <= stateIds::kNewcomersShield) data.playerInfo->protectEndTime = end;
        if (state == kAfterMove) data.playerInfo->protectEndTime = 0;
        if (used && used->color == kEndlessColor) {
            data.playerInfo->seeUserEquip += ";" + key;
            end = -1;
        }
        effectState().stateEndTimeMap[state] = end < 0 ? -1 : data.changeTime(std::trunc(end / 1000));
        const int kind = byItem ? used->type2 : toInt(aboutState(state, "type2"));
        // The end of one state says nothing of another of its kind.
        if (end != 0 || (stateMap.contains(kind) && stateMap[kind].stateId == state))
            stateMap[kind] = {state, ends.getDouble("startTime", serverMilliseconds()), end};
        kinds.insert(kind);
    }
    eachDictionary(effects.getArray("status"), replaceEffect);

    if (ends.has(std::to_string(kMissileHit))) effectState().missileHit = true;
    if (kinds.contains(ToolInfo::kShield)) warnBeforeShieldEnds(runningState(ToolInfo::kShield));
    if (kinds.contains(ToolInfo::kSkin)) checkMaincityCustom();
    if (!used) kinds.insert(ToolInfo::kSkin);  // windows take this kind for "any state may have changed"
    for (int kind : kinds) postNotification("msg.item.status.time.change", Integer::create(kind));
}

void ToolController::retStatusItems(const Dictionary& reply) {
    stateMap.clear();
    eachDictionary(reply.getArray("statusItems"), [this](const Dictionary& state) {
        stateMap[state.getInt("type2")] = {state.getInt("stateId"), state.getDouble("startTime"), state.getDouble("endTime")};
    });
}

const ItemState* ToolController::runningState(int kind) const {
    const auto found = stateMap.find(kind);
    return found != stateMap.end() && (found->second.endTime < 0 || found->second.endTime > serverMilliseconds()) ? &found->second
                                                                                                                  : nullptr;
}

std::string ToolController::getStateSpName(int kind) const {
    return stateMap.contains(kind) ? aboutState(stateMap.at(kind).stateId, "icon") + ".png" : "";
}
std::string ToolController::getColorSpName(int kind) const {
    return stateMap.contains(kind) ? CCCommonUtils::getToolBgByColor(toInt(aboutState(stateMap.at(kind).stateId, "color"))) : "";
}

// --- the skin

static DynamicResourceController& artPacks() { return *DynamicResourceController::getInstance(); }
static bool hasCityArt(const ToolCustomSkin& skin) {
    return skin.hasInner() && artPacks().checkMainCityResource(skin.effectartInner, skin.md5Inner, true);
}

void ToolController::readSkins() {
    for (auto& [id, entry] : *LocalController::shared()->getGroupByKey("status")) {
        const Dictionary& state = *CCCommonUtils::castDict(entry);
        ToolCustomSkin skin;
        skin.fill(state);
        if (state.getInt("type2") == ToolInfo::kSkin && (skin.hasInner() || skin.hasOuter() || skin.hasSoldier()))
            customSkinMap[state.getInt("id")] = skin;
    }
}

void ToolController::checkMaincityCustom() {
    const GlobalData& data = *GlobalData::shared();
    Scheduler::getInstance().unschedule(this, "skin's end");
    m_maincitySkin.clear();
    m_skinReady = false;
    mainCityConfig.clear();
    for (auto [state, end] : effectState().stateEndTimeMap) {
        const auto found = customSkinMap.find(state);
        const double left = end - data.getWorldTime();
        if (found == customSkinMap.end() || (end >= 0 && left <= 0)) continue;
        const ToolCustomSkin& skin = found->second;
        if (!skin.hasInner() && !skin.hasOuter()) continue;
        customSkinState = state;
        m_maincitySkin = skin.hasInner() ? skin.effectartInner : skin.effectartOuter;
        if (end >= 0) {
            Scheduler::getInstance().unschedule(this, "skin's end");
            Scheduler::getInstance().schedule(this, "skin's end", [this](float) { resetMaincityCustom(); }, 0, 0, float(left));
        }
        if (hasCityArt(skin)) return wearSkin();
        if (!skin.hasInner()) continue;
        CCSafeNotificationCenter::getInstance()->addObserver(this, &ToolController::setMaincityCustom, "msg.dynamic.download.finish");
        break;
    }
    postNotification("msg.maincity.custom");
}

void ToolController::setMaincityCustom(Ref* pack) {
    auto* name = dynamic_cast<String*>(pack);
    if (name && !m_maincitySkin.empty() && name->str() == m_maincitySkin) wearSkin();
}

void ToolController::wearSkin() {
    CCSafeNotificationCenter::getInstance()->removeObserver(this, "msg.dynamic.download.finish");
    artPacks().initMainCityConfig(m_maincitySkin, mainCityConfig);
    m_skinReady = true;
    postNotification("msg.maincity.custom");
    postNotification("MSG_SKIN_CONFIG_INIT");
}

void ToolController::resetMaincityCustom(float) {
    Scheduler::getInstance().unschedule(this, "skin's end");
    m_maincitySkin.clear();
    m_skinReady = false;
    mainCityConfig.clear();
    postNotification("msg.maincity.custom");
}

void ToolController::cancelCustomSkin() {
    const GlobalData& data = *GlobalData::shared();
    for (auto [state, end] : effectState().stateEndTimeMap)
        if (customSkinMap.contains(state) && (end < 0 || end > data.getWorldTime())) {
            resetMaincityCustom();
            return (new CancelStatusItemCommand(state))->sendAndRelease();
        }
}

bool ToolController::downloadCustomSkin() {
    bool hasAll = true;
    for (auto& [state, skin] : customSkinMap) {
        hasAll &= hasCityArt(skin);
        if (skin.hasOuter()) artPacks().checkMainCityResourceNimb(skin.effectartOuter, skin.md5Outer);
        if (skin.hasSoldier()) artPacks().checkMainCityResource(skin.effectartSoldier, skin.md5Soldier, true);
    }
    return hasAll;
}

std::string ToolController::skinOfGoods(int itemId) {
    const auto skin = customSkinMap.find(toInt(getToolInfoById(itemId).para1));
    return skin != customSkinMap.end() && hasCityArt(skin->second) ? skin->second.effectartInner : "";
}

bool ToolController::haveSkin() { return !GlobalData::shared()->playerInfo->seeUserEquip.empty(); }
void ToolController::useSkin(const std::string& id) { (new SkinUseCommand(id))->sendAndRelease(); }

bool ToolController::initCustomCastleEffectData(const std::string& skin) {
    const auto [entry, isNew] = castleEffectConfigMap.try_emplace(skin);
    if (isNew) artPacks().initMainCityConfig(skin, entry->second);
    return isNew;
}
