// The city's skin: a timed state whose art may still be on its way.
#include "Ext/CCCommonUtils.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/LocalController.h"
#include "ToolController.h"
#include "commands/items/ItemCommands.h"
#include "controller/download/DynamicResourceController.h"
#include "engine/base/convert.h"
#include "engine/scene/scheduler.h"
#include "records/GlobalData.h"
#include "records/city/notices.h"
#include "records/core/EffectState.h"
#include "records/data.h"
#include "records/download/notices.h"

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
        CCSafeNotificationCenter::getInstance()->addObserver(this, &ToolController::setMaincityCustom, notice::artPacksCame);
        break;
    }
    postNotification(notice::skinReady);
}

void ToolController::setMaincityCustom(Ref* pack) {
    auto* name = dynamic_cast<String*>(pack);
    if (name && !m_maincitySkin.empty() && name->str() == m_maincitySkin) wearSkin();
}

void ToolController::wearSkin() {
    CCSafeNotificationCenter::getInstance()->removeObserver(this, notice::artPacksCame);
    artPacks().initMainCityConfig(m_maincitySkin, mainCityConfig);
    m_skinReady = true;
    postNotification(notice::skinReady);
    postNotification(notice::skinsCame);
}

void ToolController::resetMaincityCustom(float) {
    Scheduler::getInstance().unschedule(this, "skin's end");
    m_maincitySkin.clear();
    m_skinReady = false;
    mainCityConfig.clear();
    postNotification(notice::skinReady);
}

void ToolController::cancelCustomSkin() {
    const GlobalData& data = *GlobalData::shared();
    for (auto [state, end] : effectState().stateEndTimeMap)
        if (customSkinMap.contains(state) && (end < 0 || end > data.getWorldTime())) {
            resetMaincityCustom();
            return void((new CancelStatusItemCommand(state))->sendAndRelease());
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

bool ToolController::haveSkin() { return !player().seeUserEquip.empty(); }
void ToolController::useSkin(const std::string& id) { (new SkinUseCommand(id))->sendAndRelease(); }

bool ToolController::initCustomCastleEffectData(const std::string& skin) {
    const auto [entry, isNew] = castleEffectConfigMap.try_emplace(skin);
    if (isNew) artPacks().initMainCityConfig(skin, entry->second);
    return isNew;
}
