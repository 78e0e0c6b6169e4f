// How this feature plugs in: what the server tells, its windows, and the ways that lead to them.
#include "controller/Features.h"
#include "engine/scene/scheduler.h"
#include "heroParts.h"
#include "scene/cropscene/special/specialHooks.h"
#include "view/hud/hudHooks.h"

void registerHeroData();

constexpr const char* kHeroes = "server hero 240040 8 2 1; server hero 240049 5 0; server item 210032 40; server item 210034 3";

constexpr WindowRow heroWindows[] = {
    {"HeroAdvanceItemsAchieveView", [] { return openItemSources(210201, 3); }},
    {"HeroAdvanceItemsAchieveView.shard", [] { return openSourcesOf("240031"); }},
    {"HeroAdvanceItemsAchieveView.stars", [] { return openSourcesOf("240032"); }},
    {"HeroAdvanceItemsAchieveView.store", [] { return openSourcesOf("240037"); }},
    {"HeroListPopupView", openHeroList, kHeroes},
    {"HeroMessageView", [] { return openHeroStory("240040"); }},
    {"HeroUpgradeView", [] { return openHeroUpgrade("240040", true); }, kHeroes},
    {"NewHeroPopupView", [] { return openHero("240040"); }, kHeroes},
    {"NewHeroPopupView.advance", [] { return openHero("240049", HeroTab::advance); }, kHeroes},
    {"NewHeroPopupView.evolution", [] { return openHero("240040", HeroTab::evolution); }, kHeroes},
    {"NewHeroPopupView.property", [] { return openHero("240040", HeroTab::property); }, kHeroes},
    {"TDUnlockNewCardView", [] { return openNewHeroCard("240036"); }},
};

// Of several that come at once only the last is announced, when the reply that brought them has been shown.
static void announceHero(Ref* herald, const std::string& heroId) {
    Scheduler::getInstance().schedule(herald, "new hero", [heroId](float) { openNewHeroCard(heroId); }, 0, 0, 0.5f);
}

void registerHeroes() {
    registerHeroData();
    features::add(heroWindows);
    hudHooks().openHeroes = openHeroList;
    hudHooks().canImproveHero = [] { return heroes().canImproveAny(); };
    specialHooks().openHeroList = openHeroList;
    specialHooks().randomHeroId = [] {
        const HeroInfo* hero = heroes().getRandomHeroInfo();
        return hero ? hero->heroId : std::string();
    };

    struct Herald : Ref {};
    static auto* herald = new Herald;  // until the process ends
    const auto hear = [](const char* notice, void (*act)(const std::string& heroId)) {
        CCSafeNotificationCenter::getInstance()->add(herald, [act](Ref* id) { act(dynamic_cast<String&>(*id).getCString()); }, notice);
    };
    hear(heroNotices::kToAnnounce, [](const std::string& heroId) { announceHero(herald, heroId); });
    hear(heroNotices::kPromoted, [](const std::string& heroId) { openHeroUpgrade(heroId, true); });
}
