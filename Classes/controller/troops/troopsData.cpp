// What the server tells of the troops unasked: at login, and by pushes.
#include "ArmyController.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "TroopsController.h"
#include "controller/Features.h"
#include "records/core/notices.h"
#include "records/data.h"
#include "records/heroes/HeroState.h"
#include "records/troops/RefitState.h"
#include "records/troops/notices.h"

// One notice follows after both lists, not one for each entry, so listeners see the finished
// counts. The leader's state is refreshed even when neither list came.
static void onTroopCounts(Dictionary* params) {
    eachDictionary(params->getArray("soldiers"), [](const Dictionary& entry) { armies().refreshArmyFreeNum(entry); });
    eachDictionary(params->getArray("fort"), [](const Dictionary& entry) { armies().refreshFortFreeNum(entry); });
    if (params->has("soldiers") || params->has("fort")) postTroopsChanged();
    armies().refreshLeaderState(*params);
}

static void onSoldiersGiven(Dictionary* params) {
    eachDictionary(params->getArray("soldiers"), [](const Dictionary& entry) {
        // A type the player doesn't have yet has no record to refresh, so it is opened from the
        // same entry.
        if (armies().getArmyInfo(entry.getString("id"))) armies().refreshArmyFreeNum(entry);
        else armies().openUnit(entry, true);
        postTroopsChanged();
        showSoldiersCame(entry.getString("id"), entry.getInt("add"));
    });
}

// Both lists go through getUnit, which finds soldiers and fort units alike; an id it doesn't know
// is passed over. No notice is posted here.
static void onUnitValues(Dictionary* params) {
    for (const char* list : {"army", "fort"})
        eachDictionary(params->getArray(list), [](const Dictionary& entry) {
            if (ArmyInfo* unit = armies().getUnit(entry.getString("id"))) unit->setArmyInfo(entry);
        });
}

static void onWounded(Dictionary* params) {
    eachDictionary(params->getArray("hospital"), [](const Dictionary& entry) { armies().refreshTreatDeadNum(entry); });
    postNotification(notice::armyChanged);
}

static void onFoodEaten(Dictionary* params) {
    if (storeValue(data().resourceInfo.food, params->objectForKey("food"))) postNotification(notice::resourcesChanged);
}

// The template makes two plain functions out of one, which the table below can name separately for
// soldiers and for the fort.
template <bool isArmy> static void onUnitOpened(Dictionary* params) { armies().openUnit(*params, isArmy); }
static void onDefenders(Dictionary* params) { marchTroops().pushDefenceData(*params); }

constexpr PushRow troopPushes[] = {
    {"army.food", onFoodEaten},
    {"army.info", onTroopCounts},
    {"army.info.airborne.add", onSoldiersGiven},
    {"army.open", onUnitOpened<true>},
    {"army.up", onUnitValues},
    {"defence.push", onDefenders},
    {"fort.open", onUnitOpened<false>},
    {"hospital.receive", onWounded},
    {"push.pcounter", [] {}},
};

static void readWall(Ref*, Dictionary* init) {
    const Dictionary* wall = init->getDictionary("wall");
    if (!wall) return;
    // The type comes before the list, because initDefenceData fills the automatic list only while
    // autoDefenceType is 1. If the section has no type, the present one stays.
    marchTroops().autoDefenceType = wall->getInt("autoType", marchTroops().autoDefenceType);
    // Asked with has, so a section without the key keeps the posted defenders instead of clearing
    // them.
    if (wall->has("defense")) marchTroops().initDefenceData(wall->getDictionary("defense"));
}

static void readTreatmentEnd(Ref*, Dictionary* init) {
    // Reset first, so that an end from an earlier login doesn't remain when no entry has one.
    armies().treatFinishTime = 0;
    eachDictionary(init->getArray("hospital"), [](const Dictionary& entry) {
        // The server counts in milliseconds and the records in seconds: 90000 becomes 90.
        if (entry.has("finish")) armies().setTreatFinishTime(entry.getDouble("finish") / 1000);
    });
}

// The formations row hands over all of init, because initFormatData reads the list of formations
// beside the count.
constexpr InitRow troopSections[] = {
    {20, "troopTranList", [](Ref*, Dictionary* init) { refits().initTransfromInfo(init->getArray("troopTranList")); }},
    {22, "wall", readWall},
    {33, "army", [](Ref*, Dictionary*) { armies().noteUnlockLevels(); }},
    {33, "hospital", readTreatmentEnd},
    {52, "army_formation_max_count", [](Ref*, Dictionary* init) { marchTroops().initFormatData(*init); }},
};

void registerTroopData() {
    features::add(troopPushes);
    features::add(troopSections);
}
