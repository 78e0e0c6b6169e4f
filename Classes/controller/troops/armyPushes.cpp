// The server's news of generals and heroes, as far as they change what GlobalData keeps.
#include "Ext/CCCommonUtils.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/GUI/FlyHint.h"
#include "controller/Features.h"
#include "controller/net/PushBase.h"
#include "controller/items/ToolController.h"
#include "records/GlobalData.h"
#include "records/data.h"
#include "records/heroes/HeroState.h"
#include "records/lord/GeneralState.h"
#include "records/troops/TroopState.h"

static void hint(const std::string& text) { CCCommonUtils::flyHint("", "", text); }

// The entries of a list that name a record of the table; others are passed over.
template <class Table, class Visit> static void eachKnown(const Array* list, const char* key, Table& table, Visit visit) {
    eachDictionary(list, [&](const Dictionary& entry) {
        if (auto known = table.find(entry.getString(key)); known != table.end()) visit(known->second, entry);
    });
}

// --- heroes

static std::string heroKey(const std::string& owner, const std::string& id) {
    return owner + (id.empty() ? "240030" : id);
}  // no id: the lord
static std::string heroKey(const Dictionary& hero) { return heroKey(hero.getString("heroUid"), hero.getString("heroId")); }
static void keepHero(const Dictionary& hero) { heroState().heroMap[heroKey(hero)].update(hero); }

static auto findHero(const std::string& id) {
    return std::ranges::find_if(heroState().heroMap, [&](auto& entry) { return entry.second.heroId == id; });
}

template <bool isNew> static void onHeroes(Dictionary* params) {
    const Array* heroes = params->getArray("userList");
    eachDictionary(heroes, keepHero);
    if (isNew && heroes && heroes->count()) postNotification("get_new_hero");
    const Dictionary* item = params->getDictionary("item");  // that was used for it
    if (item && isNew) ToolController::getInstance()->addTool(item->getInt("itemId"), item->getInt("count"));
    else if (item) ToolController::getInstance()->retUseTool(*item);
}

static void onHeroesRemoved(Dictionary* params) {
    const Array* ids = params->getArray("removeHeroId");
    for (size_t i = 0; ids && i < ids->count(); ++i)
        if (auto hero = findHero(ids->getString(i)); hero != heroState().heroMap.end()) heroState().heroMap.erase(hero);
}

static void onHeroState(Dictionary* params) {
    eachDictionary(params->getArray("captureHero"), keepHero);
    if (const Dictionary* hero = params->getDictionary("hero")) keepHero(*hero);
    postNotification("msg_leader_state_changed");
}

static void onExecuted(Dictionary* params) {
    onHeroState(params);
    if (const Dictionary* hero = params->getDictionary("hero")) hint(lang("78000168", hero->getString("name")));
}

static void onOwnExecuted(Dictionary* params) {
    onHeroState(params);
    if (const Dictionary* hero = params->getDictionary("hero")) hint(lang("78000166", hero->getString("ownerName")));
}

static void onPrisonersGone(Dictionary* params) {
    const Array *owners = params->getArray("userUids"), *ids = params->getArray("heroIds");
    for (size_t i = 0; owners && i < owners->count(); ++i)
        heroState().heroMap.erase(heroKey(owners->getString(i), ids ? ids->getString(i) : ""));
    postNotification("msg_prison_state_changed");
}

static void onCloned(Dictionary* params) {
    const Dictionary* hero = params->getDictionary("hero");
    if (!hero) return;
    heroState().heroMap.erase(heroKey(*hero));
    hint(lang("78000265", hero->getString("name")));
}

static void onRevived(Dictionary* params) {
    if (const Dictionary* hero = params->getDictionary("hero")) hint(lang("78000255", hero->getString("name")));
}

static void onRenamed(Dictionary* params) {
    if (!storeValue(data().playerInfo->name, params->objectForKey("heroName"))) return;
    data().playerInfo->nickName = data().playerInfo->name;
    hint(lang("78000157", params->getString("ownerName"), data().playerInfo->name));
}

static void onGenerals(Dictionary* params) {
    eachKnown(params->getArray("general"), "uuid", generalState().generalMap, [](GeneralInfo& general, const Dictionary& entry) {
        general.level = entry.getInt("level");
        general.exp = entry.getInt("exp");
    });
}

constexpr PushRow pushes[] = {
    {"genInfo.push", withParams<onGenerals>},
    {"push.edit.hero", withParams<onHeroes<false>>},
    {"push.leader.autofree", withParams<onPrisonersGone>},
    {"push.leader.capture", withParams<onHeroState>},
    {"push.leader.clone", withParams<onCloned>},
    {"push.leader.free", withParams<onHeroState>},
    {"push.leader.kill", withParams<onExecuted>},
    {"push.leader.killed", withParams<onOwnExecuted>},
    {"push.leader.revival", withParams<onRevived>},
    {"push.leader.tatto", withParams<onRenamed>},
    {"push.new.hero", withParams<onHeroes<true>>},
    {"stageStrength.removeHero", withParams<onHeroesRemoved>},
    {"tavern.push", [](Dictionary*) {}},
};

void registerArmyPushes() { features::add(pushes); }
