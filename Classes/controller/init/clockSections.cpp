/*
 * Fills the world clock, the settings for translation, and the effects and states that act on the
 * player. The init sections replace what they find, but only when their part of the reply has
 * come, so partial replies leave the rest alone. worldEffectPush changes the same two maps piece
 * by piece: one lists effects by number, the other holds the end of each state by its id.
 */
#include "controller/items/ToolController.h"
#include "engine/base/convert.h"
#include "records/GlobalData.h"
#include "records/core/EffectState.h"
#include "records/data.h"
#include "records/fillRecord.h"
#include "sections.h"

void sections::initTime(const InitReply& reply) {
    // The names are swapped: "db_timezone_offset" carries the UTC seconds and "db_utc_timestamp" the zone's hours.
    if (reply.has("db_timezone_offset") && reply.has("db_utc_timestamp"))
        data().setWorldTime(reply.data.getInt("db_timezone_offset"), reply.data.getInt("db_utc_timestamp"));
    // The two hours are taken together or not at all, so they cannot come from different replies.
    if (reply.has("dayblock") && reply.has("nightblock")) {
        data().dayBlock = reply.data.getInt("dayblock");
        data().nightBlock = reply.data.getInt("nightblock");
    }
    data().timeStampMap[0] = {0, 2147483646};
}

void sections::initEffect(const InitReply& reply) {
    // A missing section keeps the old effects, while an empty one clears them.
    if (!reply.has("effect")) return;
    effectState().effectMap.clear();
    if (Dictionary* effects = reply.dict("effect"))
        for (auto& [number, value] : *effects)
            if (auto* object = dynamic_cast<ValueObject*>(value))
                effectState().effectMap[toInt(number.view())] += float(object->doubleValue());
}

void sections::initTranslation(const InitReply& reply) {
    storeValue(data().translationOn, reply.data.objectForKey("translation"));
    // The value is stored even if the key is missing, so a partial reply without it could
    // overwrite the player's setting.
    if (!reply.partial) data().mailTranslationOn = reply.data.getBool("mail_translation");
}

void sections::initGaid(const InitReply& reply) { storeValue(data().gaid, reply.data.objectForKey("gaid")); }

// Seconds of a state's end; 0 and less carry a meaning (-1: without end) and stay as sent.
static double stateEnd(double milliseconds) { return milliseconds > 0 ? data().changeTime(std::trunc(milliseconds / 1000)) : milliseconds; }

void sections::initEffectState(const InitReply& reply) {
    Dictionary* states = reply.dict("effectState");
    if (!states) return;
    // Without this reset the end of an old shield could stay when the reply names none.
    player().protectEndTime = 0;
    for (const char* shield : {"500000", "500001", "500002", "500003", "500004", "500009"})  // the last one counts
        storeValue(player().protectEndTime, states->objectForKey(shield));
    // Kept as sent, while the map below goes through stateEnd, where 5500 milliseconds are cut to
    // 5 seconds before changeTime.
    player().extraStateEndTime = states->getDouble("501051");
    effectState().stateEndTimeMap.clear();
    for (auto& [id, end] : *states)
        if (auto* object = dynamic_cast<ValueObject*>(end))
            effectState().stateEndTimeMap[toInt(id.view())] = stateEnd(object->doubleValue());
}

// Several states may share an effect number, so each is appended. The entry is returned because
// the push needs its stateId.
static stateEffect addStatus(const Dictionary& entry) {
    stateEffect effect{entry.getInt("effVal"), entry.getInt("effNum"), entry.getInt("stateId")};
    effectState().statusEffectMap[effect.effNum].push_back(effect);
    return effect;
}

void sections::initStatus(const InitReply& reply) {
    if (!reply.array("status")) return;
    effectState().statusEffectMap.clear();
    eachDictionary(reply.array("status"), [](Dictionary& entry) { addStatus(entry); });
}

// Ended effects go first and new ones come after, so an effect named in both lists survives with
// its new state.
void worldEffectPush(Dictionary* params) {
    if (Array* ended = params->getArray("clear"))
        for (size_t i = 0; i < ended->count(); ++i) {
            auto effects = effectState().statusEffectMap.find(ended->getInt(i));
            if (effects == effectState().statusEffectMap.end()) continue;
            // The ends are kept by state id, which only these entries know, so they must go before
            // the entries do.
            for (auto& effect : effects->second) effectState().stateEndTimeMap.erase(effect.stateId);
            effectState().statusEffectMap.erase(effects);
        }
    eachDictionary(params->getArray("status"), [](Dictionary& entry) {
        constexpr int kWithoutEnd = 500526;
        int id = addStatus(entry).stateId;
        // The state without end gets -1 whatever "endTime" says.
        effectState().stateEndTimeMap[id] = id == kWithoutEnd ? -1 : stateEnd(entry.getDouble("endTime"));
    });
    ToolController::tellOfStates();
}
