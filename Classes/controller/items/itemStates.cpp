// Timed states: shields, boosts, a missile's fallout. The city's skin is one of them (citySkin.cpp).
#include "Ext/CCCommonUtils.h"
#include "Ext/CCDevice.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "ToolController.h"
#include "commands/items/ItemCommands.h"
#include "engine/base/convert.h"
#include "records/GlobalData.h"
#include "records/core/EffectState.h"
#include "records/core/effectIds.h"
#include "records/data.h"
#include "records/fillRecord.h"
#include "records/items/notices.h"
#include <ranges>
#include <set>

static std::string aboutState(int state, const char* key) { return CCCommonUtils::getPropById(std::to_string(state), key); }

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

// A state and the VIP time run out without a word of the server's: windows hear it from here, when its clock has passed the end, too.
void ToolController::watchEnds(float) {
    const double now = data().getWorldTime() - 2, before = std::exchange(m_watchedUntil, now);
    const auto hasEnded = [=](double end) { return end > before && end <= now; };
    if (hasEnded(player().vipEndTime) || std::ranges::any_of(effectState().stateEndTimeMap | std::views::values, hasEnded)) tellOfStates();
}

// Windows take this kind for "any state may have changed".
void ToolController::tellOfStates() { postNotification(notice::statesChanged, Integer::create(ToolInfo::kSkin)); }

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
            stateMap[kind] = {state, ends.getDouble("startTime", GlobalData::shared()->getMarchTime()), end};
        kinds.insert(kind);
    }
    eachDictionary(effects.getArray("status"), replaceEffect);

    if (ends.has(std::to_string(kMissileHit))) effectState().missileHit = true;
    if (kinds.contains(ToolInfo::kShield)) warnBeforeShieldEnds(runningState(ToolInfo::kShield));
    if (kinds.contains(ToolInfo::kSkin)) checkMaincityCustom();
    if (!used) return tellOfStates();
    for (int kind : kinds) postNotification(notice::statesChanged, Integer::create(kind));
}

void ToolController::retStatusItems(const Dictionary& reply) {
    stateMap.clear();
    eachDictionary(reply.getArray("statusItems"), [this](const Dictionary& state) {
        stateMap[state.getInt("type2")] = {state.getInt("stateId"), state.getDouble("startTime"), state.getDouble("endTime")};
    });
    warnBeforeShieldEnds(runningState(ToolInfo::kShield));  // a login elsewhere has dropped the notice
    tellOfStates();
}

const ItemState* ToolController::runningState(int kind) const {
    const auto found = stateMap.find(kind);
    return found != stateMap.end() && (found->second.endTime < 0 || found->second.endTime > GlobalData::shared()->getMarchTime())
               ? &found->second
               : nullptr;
}

std::string ToolController::getStateSpName(int kind) const {
    return stateMap.contains(kind) ? aboutState(stateMap.at(kind).stateId, "icon") + ".png" : "";
}
std::string ToolController::getColorSpName(int kind) const {
    return stateMap.contains(kind) ? CCCommonUtils::getToolBgByColor(toInt(aboutState(stateMap.at(kind).stateId, "color"))) : "";
}
