// How this feature plugs in: what the server tells, its windows, and the ways that lead to them.
#include "Ext/JsonConverters.h"
#include "controller/Features.h"
#include "controller/city/FunBuildController.h"
#include "controller/items/ToolController.h"
#include "controller/payment/paymentResult.h"
#include "engine/scene/scheduler.h"
#include "heroParts.h"
#include "records/heroes/notices.h"
#include "view/dailyrewards/dailyrewards.h"
#include "view/hud/hudIcons.h"
#include "view/store/store.h"

void registerHeroData();
PopupBaseView* openInvestment(const Dictionary& state);
PopupBaseView* openRecruitCommander();
PopupBaseView* openHeroGift(const std::string& packageId, const std::string& heroId, const Rewards& came);
PopupBaseView* openHeroPopup();
PopupBaseView* openUseExp(const std::string& heroId);

static PopupBaseView* openStake(const char* state) { return openInvestment(*CCJSONConverter::sharedConverter()->dictionaryFrom(state)); }

constexpr const char* kHeroes = "server hero 240040 8 2 1; server hero 240049 5 0; server item 210032 40; server item 210034 3";

constexpr WindowRow heroWindows[] = {
    {"HeroAdvanceItemsAchieveView", [] { return openItemSources(itemIds::kWornBlade, 3); }},
    {"HeroAdvanceItemsAchieveView.shard", [] { return openSourcesOf("240031"); }},
    {"HeroAdvanceItemsAchieveView.stars", [] { return openSourcesOf("240036"); }},
    {"HeroAdvanceItemsAchieveView.store", [] { return openSourcesOf("240037"); }},
    {"HeroListPopupView", openHeroList, kHeroes},
    {"HeroMessageView", [] { return openHeroStory("240040"); }},
    {"HeroPopupView", openHeroPopup},
    {"HeroUpgradeView", [] { return openHeroUpgrade("240040", true); }, kHeroes},
    {"InvestmentPopUpView", [] { return openStake(R"({"popup": 0, "para1": "0;24000|3;24000|2;12000|1;6000|5;50"})"); }},
    {"InvestmentPopUpView.ready",
     [] { return openStake(R"({"popup": 2, "resourceType": 3, "investVal": 24000, "gainsVal": 72000, "rate": 3})"); }},
    {"NewHeroPopupView", [] { return openHero("240040"); }, kHeroes},
    {"NewHeroPopupView.advance", [] { return openHero("240049", HeroTab::advance); }, kHeroes},
    {"NewHeroPopupView.evolution", [] { return openHero("240040", HeroTab::evolution); }, kHeroes},
    {"NewHeroPopupView.property", [] { return openHero("240040", HeroTab::property); }, kHeroes},
    {"RecruitCommanderView", openRecruitCommander},
    {"ShowHeroGiftDetailView", [] { return openHeroGift("9131", "240039", {}); }},
    {"ShowHeroGiftDetailView.again", [] { return openHeroGift("9131", "240039", {Reward::item(heroConfig("240039").shards.item, 30)}); }},
    {"StationedView", [] { return openStationed(buildingIds::kWall); }},
    {"TDUnlockNewCardView", [] { return openNewHeroCard("240036"); }},
    {"UseExpView", [] { return openUseExp(kLordHero); }},
    {"UseSkillPopUpView", openUseSkill},
};

// Scripts may post it too, with anything or nothing.
static std::string heroOf(Ref* posted) {
    const auto* heroId = dynamic_cast<String*>(posted);
    return heroId ? heroId->str() : "";
}

// Of several that come at once only the last is announced, when the reply that brought them has been shown.
static void announceHero(Ref* posted) {
    static auto* herald = new Ref;  // until the process ends
    Scheduler::getInstance().schedule(herald, "new hero", [heroId = heroOf(posted)](float) { openNewHeroCard(heroId); }, 0, 0, 0.5f);
}

static Node* makeSaleIcon() {
    Node* icon = makeCaptionIcon("hero sale", "M_RecruitCommanderIcon", "hero_sale");
    ParticleController::burst(icon, "zhaomuUI_", 2, Vec2(icon->getContentSize()) / 2, 1, false);
    return icon;
}

constexpr NoticeRow heroNews[] = {
    {notice::heroPromoted, [](Ref* posted) { openHeroUpgrade(heroOf(posted), true); }},
    {notice::heroToAnnounce, announceHero},
};

void registerHeroes() {
    registerHeroData();
    features::add(heroWindows);
    features::add(heroNews);
    paymentHooks().openHeroGift = [](const std::string& package, const std::string& hero, const Rewards& came) {
        openHeroGift(package, hero, came);
    };

    constexpr int kExpItems = 14;
    addHudIcon(hudIconType::kHeroSale, {.make = makeSaleIcon, .tap = [] { openHeroList(); }});
    addItemWay({.type = ToolInfo::kResource, .type2 = kExpItems, .use = [](int) { openHeroList(); }});
}
