// Heroes that are sold: the gallery, and what a pack with one has brought.
#include "Ext/utils/written.h"
#include "controller/items/ToolController.h"
#include "heroParts.h"
#include "records/data.h"
#include "records/payment/StoreState.h"
#include "scene/cropscene/DozizedoScene.h"
#include "scene/cropscene/special/SpeBuild.h"
#include "view/items/itemWindows.h"
#include "view/payment/paymentWindows.h"
#include "view/quests/quests.h"
#include "view/store/offerViews.h"
#include "view/store/store.h"

std::string packOf(const std::string& hero) {
    std::string pack;  // the last one
    for (auto& [id, item] : storeState().goldExchangeMap) {
        const std::string heroes = item->show_type + "|" + (item->source ? item->source->getString("random_hero") : "");
        if (heroes.find(hero) != std::string::npos && !item->isSoldOut() && !item->hasEnded() && item->popup_image != "close") pack = id;
    }
    return pack;
}

class RecruitCommanderView : public PopupBaseView {
public:
    static RecruitCommanderView* create() { return make<RecruitCommanderView>(); }
    bool init() override {
        std::vector<std::string> ids;
        for (const std::string& id : heroes().getRecruitAndNotRecruitIdList().others)
            if (heroConfig(id).isOnSale) ids.insert(ids.begin(), id);
        if (ids.empty() || !load("RecruitCommanderView", {common(27), general(100), itemIcons()})) return false;
        m_ids = ids;
        m_carousel = HeroCarousel::ofAll(m_bustPic, m_previousBtn, m_nextBtn, ids);
        m_carousel->turned = [this] { showHero(); };
        m_observers.on(notice::toolsChanged, [this] { showHero(); });
        return true;
    }
    void onShown() override {
        setTitleName(lang("200534"));
        showHero();
    }

private:
    BIND_ALL(m_bustPic, m_nameLable, m_LevelLabel, m_nextBtn, m_previousBtn, m_pageNode, m_lable2, m_heroSkillNode, m_packageNode,
             m_cardIcon, m_progressBar, m_lable4, m_StoreBtn, onNext, onPrevious, onButtonStore);
    void onNext() { m_carousel->turn(1); }
    void onPrevious() { m_carousel->turn(-1); }

    void showHero() {
        const std::string id = m_carousel->heroId();
        const HeroConfig& hero = heroConfig(id);
        m_nameLable->setString(lang(hero.name));
        const auto least = heroState().heroTemplateMap.find(id);
        m_LevelLabel->setString(written::level(least == heroState().heroTemplateMap.end() ? 1 : std::max(1, toInt(least->second))));
        m_lable2->setString(lang(hero.description));
        showSkills(m_heroSkillNode, hero.skills, hero, kTopQuality, 0);
        icon(m_cardIcon, CCCommonUtils::getIcon(std::to_string(hero.shards.item)), 54);
        const int held = tools().getToolInfoById(hero.shards.item).getCNT();
        const bool isGift = hero.way == HeroConfig::kByGift, isComplete = !isGift && held >= hero.shards.count;
        m_progressBar->setScaleX(isGift ? 0 : shareOf(held, hero.shards.count));
        m_lable4->setString(isGift ? lang(giftOf(hero)) : isComplete ? lang("200537") : fmt::format("{}/{}", held, hero.shards.count));
        m_StoreBtn->setEnabled(!isComplete);
        showPack(id);
        showDots();
    }

    void showDots() {
        constexpr float kStep = 30;
        m_pageNode->removeAllChildren();
        for (size_t i = 0; i < m_ids.size(); ++i) {
            Sprite* dot = CCLoadSprite::createSprite(m_ids[i] == m_carousel->heroId() ? "icon_page_select.png" : "icon_page_bg.png");
            dot->setPositionX((i - (m_ids.size() - 1) / 2.f) * kStep);
            m_pageNode->addChild(CCCommonUtils::setSpriteMaxSize(dot, 18, true));
        }
    }

    // The pack that holds him for certain, if one is sold: only "show_type" has "1;" before him.
    void showPack(const std::string& hero) {
        m_packageNode->removeAllChildren();
        if (data().isCafebazaar()) return;
        const std::string pack = packOf("1;" + hero);
        Node* box = pack.empty() ? nullptr : makeOfferBox(kPackageBox, pack);
        if (!box) return;
        box->setPosition(Vec2(m_packageNode->getContentSize()) / 2);
        m_packageNode->addChild(box);
        TapArea::over(m_packageNode, [pack] { openOffer(kAnyOffer, pack); });
    }

    void onButtonStore() { openCards(m_carousel->heroId()); }

    std::vector<std::string> m_ids;
    HeroCarousel* m_carousel = nullptr;
    CCSafeObject<Node> m_bustPic, m_pageNode, m_heroSkillNode, m_packageNode, m_cardIcon, m_progressBar;
    CCSafeObject<CCLabelVQ> m_nameLable, m_LevelLabel, m_lable2, m_lable4;
    CCSafeObject<ControlButton> m_nextBtn, m_previousBtn, m_StoreBtn;
    Observers m_observers{this};
};

PopupBaseView* openRecruitCommander() { return asPanel(RecruitCommanderView::create()); }

// --- a pack's contents

class ShowHeroGiftDetailView : public PopupBaseView {
public:
    static ShowHeroGiftDetailView* create(const std::string& packageId, const std::string& heroId, const Rewards& came) {
        return make<ShowHeroGiftDetailView>(packageId, heroId, came);
    }
    using PopupBaseView::init;
    bool init(const std::string& packageId, const std::string& heroId, const Rewards& came) {
        const auto package = storeState().goldExchangeMap.find(packageId);
        const HeroConfig& hero = heroConfig(heroId);
        if (package == storeState().goldExchangeMap.end() || !hero.exists()) return false;
        Rewards rewards = itemRewardsOf(package->second->item);
        for (Reward piece : itemRewardsOf(package->second->equipment)) rewards.push_back({Reward::kEquip, piece.id, piece.count});
        if (rewards.empty() || !load("GoldExchangeHeroView1", {general(100), itemIcons(), equipIcons()})) return false;
        icon(m_heroNode, CCCommonUtils::getHeroBustPicById(heroId), 280);
        m_nameLabel->setString(lang(hero.name));
        if (const auto shards = std::ranges::find(came, hero.shards.item, &Reward::id); shards != came.end())
            m_lblDes->setString(lang("hero_drawn_again", shards->count));
        showSkills(m_skillRow, {hero.skills.begin(), hero.skills.begin() + std::min<size_t>(2, hero.skills.size())}, hero, kTopQuality, 0);
        m_list.make(m_infoList, {m_infoList->getContentSize().width, 72}, nullptr, {.plate = m_plate});
        m_list.show(rewards);
        return true;
    }

private:
    BIND_ALL(m_plate, m_heroNode, m_nameLabel, m_lblDes, m_skillRow, m_infoList, onClickViewBtn, onCloseBtnClick);
    void onCloseBtnClick() { closeSelf(); }
    void onClickViewBtn() {
        leadInCity([](DozizedoScene& city) { city.onMoveToSpeBuildAndPlay(specialIds::kHeroHall, false); });
    }
    CCSafeObject<Node> m_plate, m_heroNode, m_skillRow, m_infoList;
    CCSafeObject<CCLabelVQ> m_nameLabel, m_lblDes;
    ListOf<RewardRow> m_list;
};

PopupBaseView* openHeroGift(const std::string& packageId, const std::string& heroId, const Rewards& came) {
    PopupBaseView* view = asDialog(ShowHeroGiftDetailView::create(packageId, heroId, came));
    return view ? view : openPurchaseRewards(packageId);
}
