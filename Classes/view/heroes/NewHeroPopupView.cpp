// A hero's window: who he is, above one of four pages.
#include "Ext/GUI/screenOwner.h"
#include "Ext/utils/written.h"
#include "heroTabs.h"
#include "records/heroes/notices.h"
#include "records/items/notices.h"
#include "view/equipment/equipment.h"
#include "view/stages/defence.h"

class HeroPropertyView : public HeroPage {
public:
    static HeroPropertyView* create() { return make<HeroPropertyView>(); }
    bool init() override {
        if (!Node::init() || !load("HeroPropertyView")) return false;
        constexpr int kRows = 8, kLeastHeight = 40;  // on a short screen they stand side by side
        const int columns = m_propertyInfoList->getContentSize().height < kRows * kLeastHeight ? 2 : 1;
        makeAttributeList(m_attributes, m_propertyInfoList, kRows / columns, columns);
        return true;
    }
    void refresh() override {
        const HeroInfo* hero = this->hero();
        if (!hero) return;
        showSkills(m_heroSkillNode, config().skills, config(), hero->quality, hero->star);
        showSkills(m_heroSkillNode2, config().turretSkills, config(), hero->quality, hero->star);
        m_attributes.show(attributesOf(*hero));
        m_equipAllNode->setVisible(hero->isAvailable());
        showOutfit(m_equipAllNode, hero->getHeroState() == HERO_MARCH);
    }

private:
    BIND_ALL(m_heroSkillNode, m_heroSkillNode2, m_propertyInfoList, m_equipAllNode);

    CCSafeObject<Node> m_heroSkillNode, m_heroSkillNode2, m_propertyInfoList, m_equipAllNode;
    ListOf<HeroAttributeRow> m_attributes;
};

class NewHeroPopupView : public PopupBaseView, public GuidedHeroWindow {
public:
    static NewHeroPopupView* create(const std::string& heroId, HeroTab tab) { return make<NewHeroPopupView>(heroId, tab); }
    using PopupBaseView::init;
    bool init(const std::string& heroId, HeroTab tab) {
        if (!ownHero(heroId) || !load("NewHeroView", {common(13), general(100), itemIcons()})) return false;
        m_tabs.use({m_propertyBtn, m_upLevelBtn, m_advanceBtn, m_evolutionBtn}, [this](int tab) { showPage(tab); });
        m_tabs.setGuard([this](int tab) {
            const bool isAway = tab > 0 && hero() && hero()->getHeroState() == HERO_CAPTURED;
            if (isAway) toast("200606");
            return !isAway;
        });
        const std::pair<Node*, bool (QJHeroController::*)(const std::string&) const> tips[] = {
            {m_tipLevelUpNode, &QJHeroController::checkCanLevelUp},
            {m_tipAdvanceNode, &QJHeroController::checkCanAdvance},
            {m_tipEvolutionNode, &QJHeroController::checkCanEvolution}};
        for (auto [node, check] : tips)
            Badge::on(
                node,
                [this, check] { return int(m_carousel && (heroes().*check)(m_carousel->heroId())); },
                {notice::heroTips, notice::heroesChanged, notice::heroShown, notice::toolsChanged},
                Badge::dot);
        m_carousel = HeroCarousel::in(m_bustPic, chooseHeroLeftBtn, chooseHeroRightBtn, heroId);
        m_carousel->turned = [this] { heroTurned(); };
        closeWithout([this] { return hero(); });
        m_observers.on(notice::heroesChanged, [this] { refresh(); });
        m_observers.on(notice::openHeroAdvance, [this] { m_tabs.select(int(HeroTab::advance)); });
        m_tabs.select(hero()->getHeroState() == HERO_CAPTURED ? int(HeroTab::property) : int(tab));
        return true;
    }
    void onEnter() override {
        PopupBaseView::onEnter();
        pauseDefence(true);
    }
    void onExit() override {
        pauseDefence(false);
        PopupBaseView::onExit();
    }
    void onShown() override {
        showTitle();
        refresh();
    }
    bool onBackKey() override {
        tellGuide("NHV_back");
        return false;
    }

    Node* getGuideNode(const std::string& name) override {
        if (name == "levelup") return m_upLevelBtn;
        if (name == "evolve") return m_evolutionBtn;
        if (name == "upgrade") return m_advanceBtn;
        return name == "upClick" || name == "upgradeClick" ? m_page->getGuideNode() : nullptr;
    }

private:
    BIND_ALL(m_bustPic, m_prisonNode, m_heroNameLabel, m_heroTitleLabel, m_qualityIcon, m_qualityNum, m_heroLevelLabel, m_starNode,
             m_plantJobBtn, chooseHeroLeftBtn, chooseHeroRightBtn, m_pageNode, m_propertyBtn, m_upLevelBtn, m_advanceBtn, m_evolutionBtn,
             m_tipLevelUpNode, m_tipAdvanceNode, m_tipEvolutionNode, onPlantJobBtnClicked, onChooseHeroLeft, onChooseHeroRight);

    const HeroInfo* hero() const { return ownHero(m_carousel->heroId()); }

    void showTitle() {
        constexpr const char* titles[] = {"77100070", "102203", "192020", "192026"};
        setTitleName(lang(titles[m_tabs.selected()]));
    }
    void showPage(int tab) {
        constexpr HeroPage* (*pages[])() = {makeHeroPropertyView, makeHeroUpLevelView, makeHeroAdvanceView, makeHeroEvolutionView};
        m_pageNode->removeAllChildren();
        m_pageNode->addChild(m_page = pages[tab]());
        m_page->setHero(m_carousel->heroId());
        showTitle();
        constexpr const char* steps[] = {"", "NHV_levelup", "NHV_upgrade", ""};
        if (*steps[tab]) tellGuide(steps[tab]);
    }

    void heroTurned() {
        if (hero() && hero()->getHeroState() == HERO_CAPTURED && m_tabs.selected() > 0) {
            m_tabs.select(0);
            return refresh();
        }
        if (m_page) m_page->setHero(m_carousel->heroId());
        showHero();
    }
    void refresh() {
        // He went while the window was open.
        if (!hero()) return;
        showHero();
        m_page->refresh();
    }

    void showHero() {
        const HeroInfo* hero = this->hero();
        if (!hero) return;
        const HeroConfig& config = heroConfig(hero->heroId);
        const auto [tier, step] = hero->getRealQuality();
        m_heroNameLabel->setString(lang(config.name));
        m_heroNameLabel->setColor(heroTierColor(tier));
        m_heroTitleLabel->setString(lang(config.title));
        m_heroLevelLabel->setString(written::level(hero->heroLevel));
        CCLoadSprite::setTexture(m_qualityIcon, fmt::format("Icon_jx_{}.png", tier + 1));
        m_qualityNum->setString(step ? fmt::format("+{}", step) : "");
        showStars(m_starNode, hero->star, 32);
        m_starNode->setVisible(hero->getHeroState() != HERO_CAPTURED);  // the captor's panel covers them
        CCCommonUtils::setButtonSprite(m_plantJobBtn, jobPicture(config).c_str());
        m_prisonNode->removeAllChildren();
        if (hero->getHeroState() == HERO_CAPTURED) CaptorPanel::in(m_prisonNode, *hero);
    }

    void onPlantJobBtnClicked() {
        const int job = jobOf(heroConfig(m_carousel->heroId()));
        if (job >= 1 && job <= 4) toast(std::to_string(192079 + job));
    }
    void turnBy(const Ref* arrow) { m_carousel->turn(arrow == chooseHeroRightBtn.get() ? 1 : -1); }
    void onChooseHeroLeft(Ref* arrow) { turnBy(arrow); }  // the arrow decides, whichever of the two it names
    void onChooseHeroRight(Ref* arrow) { turnBy(arrow); }

    CCSafeObject<Node> m_bustPic, m_prisonNode, m_starNode, m_pageNode, m_tipLevelUpNode, m_tipAdvanceNode, m_tipEvolutionNode;
    CCSafeObject<CCLabelVQ> m_heroNameLabel, m_heroTitleLabel, m_qualityNum, m_heroLevelLabel;
    CCSafeObject<Sprite> m_qualityIcon;
    CCSafeObject<ControlButton> m_plantJobBtn, chooseHeroLeftBtn, chooseHeroRightBtn, m_propertyBtn, m_upLevelBtn, m_advanceBtn,
        m_evolutionBtn;
    HeroCarousel* m_carousel = nullptr;
    CCSafeObject<HeroPage> m_page;
    Tabs m_tabs;
    Observers m_observers{this};
};

HeroPage* makeHeroPropertyView() { return HeroPropertyView::create(); }
PopupBaseView* openHero(const std::string& heroId, HeroTab tab) { return asPanel(NewHeroPopupView::create(heroId, tab)); }
Node* heroGuideNode(PopupBaseView* window, const std::string& name) {
    auto* guided = dynamic_cast<GuidedHeroWindow*>(window);
    return guided ? guided->getGuideNode(name) : nullptr;
}
