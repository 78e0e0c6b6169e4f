// The server's news of generals and of heroes taken prisoner, as far as they change what GlobalData keeps.
#include "Ext/CCCommonUtils.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/tell.h"
#include "controller/Features.h"
#include "controller/exploration/PrisonController.h"
#include "controller/items/ToolController.h"
#include "controller/lord/GeneralManager.h"
#include "records/GlobalData.h"
#include "records/data.h"
#include "records/exploration/notices.h"
#include "records/heroes/HeroState.h"
#include "records/lord/notices.h"
#include "records/troops/TroopState.h"

static void hint(const std::string& text) { toastText(text); }

// --- heroes

static std::string heroKey(const Dictionary& hero) { return heroKey(hero.getString("heroUid"), hero.getString("heroId")); }
static std::string nameOf(const Dictionary& hero) { return nameOfHero(hero.getString("heroId"), hero.getString("name")); }
// Takes a list, a single hero or both, and posts both notices in any case. The two execution
// handlers run it first, so the records are up to date before their hint appears.
static void onHeroState(Dictionary* params) {
    keepHeroes(params->getArray("captureHero"));
    if (const Dictionary* hero = params->getDictionary("hero")) keepHero(*hero);
    postNotification(notice::lordStateChanged);
    postNotification(notice::prisonChanged);
}

static void onExecuted(Dictionary* params) {
    onHeroState(params);
    if (const Dictionary* hero = params->getDictionary("hero")) hint(lang("78000168", nameOf(*hero)));
}

// Unlike onExecuted, which names the hero, this hint names the owner given in the push.
static void onOwnExecuted(Dictionary* params) {
    onHeroState(params);
    if (const Dictionary* hero = params->getDictionary("hero")) hint(lang("78000166", hero->getString("ownerName")));
}

// The two arrays belong together by position: the first owner goes with the first hero id. Without
// ids the key is built with an empty one, and without owners nothing is erased, though the notice
// still goes out.
static void onPrisonersGone(Dictionary* params) {
    const Array *owners = params->getArray("userUids"), *ids = params->getArray("heroIds");
    for (size_t i = 0; owners && i < owners->count(); ++i)
        heroState().heroMap.erase(heroKey(owners->getString(i), ids ? ids->getString(i) : ""));
    postNotification(notice::prisonChanged);
}

static void onCloned(Dictionary* params) {
    const Dictionary* hero = params->getDictionary("hero");
    if (!hero) return;
    // Erasing the record leaves `hero` usable for the hint below, since it points into the push
    // and not into heroMap.
    heroState().heroMap.erase(heroKey(*hero));
    postNotification(notice::prisonChanged);
    hint(lang("78000265", nameOf(*hero)));
}

static void onRevived(Dictionary* params) {
    if (const Dictionary* hero = params->getDictionary("hero")) hint(lang("78000255", nameOf(*hero)));
}

static void onRenamed(Dictionary* params) {
    // The name must be stored before the rest, because the nickname and the hint are both taken
    // from player().name.
    if (!storeValue(player().name, params->objectForKey("heroName"))) return;
    player().nickName = player().name;
    postNotification(notice::lordRenamed);
    hint(lang("78000157", params->getString("ownerName"), player().name));
}

static void onGenerals(Dictionary* params) { generals().updateGenerals(params->getArray("general")); }

// Capture and release share a handler, as the hero's own data in the push tells his new state.
constexpr PushRow pushes[] = {
    {"genInfo.push", onGenerals},
    {"push.leader.autofree", onPrisonersGone},
    {"push.leader.capture", onHeroState},
    {"push.leader.clone", onCloned},
    {"push.leader.free", onHeroState},
    {"push.leader.kill", onExecuted},
    {"push.leader.killed", onOwnExecuted},
    {"push.leader.revival", onRevived},
    {"push.leader.tatto", onRenamed},
};

// The handlers are static, so this table is how the rest of the program reaches them.
void registerArmyPushes() { features::add(pushes); }
