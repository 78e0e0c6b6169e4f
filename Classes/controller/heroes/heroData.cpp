// What the server tells of heroes, and what other features ask about them.
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/utils/utilHooks.h"
#include "QJHeroController.h"
#include "controller/Features.h"
#include "controller/items/ToolController.h"
#include "records/fillRecord.h"
#include "records/heroes/notices.h"

// The flag makes two plain functions out of one reader, as the push table needs. Both hand the
// list to keepHeroes before they post anything, so listeners run after the records have had their
// turn.
template <bool isNew> static void onHeroes(Dictionary* params) {
    const Array* list = params->getArray("userList");
    keepHeroes(list);
    // Only a new hero is announced, and of several only the last: with three entries, index 2. A
    // missing or empty list skips this block, while the tips notice still goes out.
    if (isNew && list && list->count()) {
        const Dictionary* last = list->getDictionary(list->count() - 1);
        const std::string id = last ? last->getString("heroId") : "";
        postNotification(notice::heroToAnnounce, String::create(id.empty() ? kLordHero : id));
        postNotification(notice::heroGained);
    }
    const Dictionary* item = params->getDictionary("item");  // that was used for it
    if (item) tools().retUseTool(*item, !isNew);
    postNotification(notice::heroTips);
}

constexpr PushRow heroPushes[] = {
    {"push.edit.hero", onHeroes<false>},
    {"push.new.hero", onHeroes<true>},
    {"stageStrength.removeHero", [](Dictionary* params) { heroes().removeHero(params->getArray("removeHeroId")); }},
    {"tavern.push", [] {}},
};

void registerHeroData() {
    features::add(heroPushes);
    utilHooks().heroEffect = [](int effect) { return heroes().getEffectValue("", effect); };
}
