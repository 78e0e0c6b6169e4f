/*
 * Brings the answer of a used skill into the client's records and shows the player what came of
 * it. applySkillResult finds the skill's type in the property table, runs the handler of that type
 * and, for some types, passes the same reply on to the tools. Help takes a path of its own,
 * because only it can report that the player has been told.
 */
#include "skillResults.h"
#include "Ext/CCCommonUtils.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/utils/written.h"
#include "controller/city/FunBuildController.h"
#include "controller/city/cityVisit.h"
#include "controller/core/SceneController.h"
#include "controller/items/ToolController.h"
#include "controller/troops/ArmyController.h"
#include "controller/world/WorldController.h"
#include "engine/base/convert.h"
#include "engine/base/find.h"
#include "records/city/notices.h"
#include "records/data.h"
#include "records/fillRecord.h"
#include "records/troops/TroopState.h"

// What has come is the player's at once; the city only shows it.
static void showInCity(const char* notice, const std::string& what) {
    // The lead is stored before goToCity, so it is in place when the visit begins. It copies the
    // text but holds the notice as a bare pointer, so callers must pass a constant that lives on.
    cityVisit().lead = [notice, what](DozizedoScene&) { postNotification(notice, String::create(what)); };
    goToCity();
}

static void harvest(const std::string& skill, const Dictionary&) {
    // The parameter counts hours: a para1 of 2 gives 7200 seconds of output.
    const int seconds = toInt(CCCommonUtils::getPropById(skill, "para1")) * 3600;
    buildings().addOutPut(seconds);
    showInCity(notice::harvestBySkill, std::to_string(seconds));
}

static void buildTraps(const std::string&, const Dictionary& reply) {
    const Dictionary* trap = reply.getDictionary("trap");
    if (!trap) return;
    const std::string id = trap->getString("id");
    const int count = trap->getInt("free");
    // Here "free" is what was added, not the new total. An id without a record changes nothing,
    // yet the city still shows the traps.
    if (ArmyInfo* own = findIn(troopState().fortMap, id)) own->free += count;
    showInCity(notice::fortSkillUsed, fmt::format("{}|{}", id, count));
}

static void takeStamina(const std::string&, const Dictionary& reply) {
    const Dictionary* effects = reply.getDictionary("itemEffectObj");
    if (effects && effects->has("stamina")) world().readStamina(*effects);
}

static void takeArmy(const std::string&, const Dictionary& reply) {
    eachDictionary(reply.getArray("army"), [](const Dictionary& entry) { armies().refreshArmyFreeNum(entry); });
    ::postTroopsChanged();
}

// Soldiers or wounded; what they bring is told.
static bool takeHelp(const Dictionary& reply) {
    if (const Dictionary* gain = reply.getDictionary("itemEffectObj")) {
        data().resourceInfo.setResourceData(gain);
        FunBuildController::setGold(*gain, "gold");
        const auto army = troopState().armyMap.find(gain->getString("armyid"));
        const int came = gain->getInt("armynum"), total = gain->getInt("armytotal");
        // Resources and gold are already stored by now; only the soldiers' part is given up. False
        // leaves the telling to the caller.
        if (army == troopState().armyMap.end() || came <= 0 || total <= 0) return false;
        army->second.free = total;
        // The record takes the total and the city only the newcomers: 50 come with a total of 300,
        // so free becomes 300 and 50 are shown.
        cityVisit().troopCounts[gain->getInt("building")] = came;
        ::postTroopsChanged();
        showSoldiersCame(army->first, came);
        return true;
    }
    const Dictionary* cure = reply.getDictionary("cureEffectObj");
    if (!cure) return false;
    eachDictionary(cure->getArray("hospital"), [](const Dictionary& entry) { armies().refreshTreat(entry); });
    takeArmy("", *cure);
    const int healed = cure->getInt("cure");
    if (healed > 0) CCCommonUtils::flyHint("hospital_icon.png", lang("103677"), lang("131999", written::count(healed)));
    return healed > 0;
}

struct SkillResultRow {
    int type;
    void (*apply)(const std::string& skill, const Dictionary& reply);
};
constexpr SkillResultRow results[] = {
    {10, [](const std::string&, const Dictionary&) { goToWorld(); }},
    {12, harvest},
    {15, buildTraps},
    {16, takeStamina},
    {21, takeStamina},
    {37, takeArmy},
};

bool applySkillResult(const std::string& skill, const Dictionary& reply) {
    constexpr int kStamina = 16, kHelp = 34;
    const int type = toInt(CCCommonUtils::getPropById(skill, "type"));
    if (type == kHelp) return takeHelp(reply);
    if (const auto row = std::ranges::find(results, type, &SkillResultRow::type); row != std::end(results)) row->apply(skill, reply);
    // This comes on top of the row's handler: type 21 runs takeStamina and then this, 22 has no
    // row and gets only this, 37 gets only its row.
    if ((type == kStamina || (type >= 21 && type <= 33)) && reply.has("itemId")) tools().retUseTool(reply, false);
    return false;
}
