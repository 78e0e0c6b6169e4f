// What a hero's arrival and his promotion are celebrated with, and his story.
#include "Ext/shorthands.h"
#include "engine/scene/actions.h"
#include "heroParts.h"
#include "records/data.h"
#include "scene/stages/StageScene.h"
#include "scene/stages/TDDozizedoScene.h"

// --- a promotion

class HeroUpgradeView : public PopupBaseView {
public:
    static HeroUpgradeView* create(const std::string& heroId, bool promoted) { return make<HeroUpgradeView>(heroId, promoted); }
    using PopupBaseView::init;
    bool init(const std::string& heroId, bool promoted) {
        const HeroInfo* hero = ownHero(heroId);
        if (!hero || !load("HeroUpgradeView", {general(100)})) return false;
        const HeroConfig& config = heroConfig(heroId);
        const int quality = std::min(hero->quality, kTopQuality), tier = hero->getRealQuality().tier;
        CCLoadSprite::setTexture(m_upSpr, promoted ? "upgrade_01.png" : "shengji_01.png");
        m_nameLabel->setString(lang(config.name));
        m_nameLabel->setColor(heroTierColor(tier));
        icon(m_heroPic, config.pic + ".png", 92);
        m_heroPic->addChild(CCCommonUtils::setSpriteMaxSize(CCLoadSprite::createSprite(QJHeroController::getHeroQuality(tier)), 102, true));
        std::vector<HeroAttributeLine> lines;
        for (int id : config.attributes) {
            const int now = config.attribute(id, hero->heroLevel, quality, hero->star),
                      before = promoted ? config.attribute(id, hero->heroLevel, quality - 1, hero->star)
                                        : config.attribute(id, hero->heroLevel - 1, quality, hero->star);
            if (now > before) lines.push_back({id, before, now - before});
        }
        m_list.make(m_rewardlist, {m_rewardlist->getContentSize().width, 44});
        m_list.show(lines);
        m_unlockSkillNode->setVisible(false);
        for (auto& [opening, skill] : config.openings)
            if (promoted && opening == hero->quality) {
                m_unlockSkillNode->setVisible(true);
                icon(m_picNode, CCCommonUtils::getIcon(skill), 82);
                m_skill_lv->setString(std::to_string(hero->getSkillLevel(skill)));
                m_skill_Des->setString(lang("192089", lang(CCCommonUtils::getPropById(skill, "name"))));
            }
        setModelLayerTouchCallback([this](Touch* touch) {
            if (touch->isTap()) closeSelf();  // else it scrolls the list
        });
        return true;
    }

private:
    BIND_ALL(m_upSpr, m_nameLabel, m_heroPic, m_rewardlist, m_unlockSkillNode, m_picNode, m_skill_lv, m_skill_Des);
    CCSafeObject<Sprite> m_upSpr;
    CCSafeObject<Node> m_heroPic, m_rewardlist, m_unlockSkillNode, m_picNode;
    CCSafeObject<CCLabelVQ> m_nameLabel, m_skill_lv, m_skill_Des;
    ListOf<HeroAttributeRow> m_list;
};

PopupBaseView* openHeroUpgrade(const std::string& heroId, bool promoted) {
    if (auto* before = dynamic_cast<HeroUpgradeView*>(popups().getCurrentPopupView())) before->closeSelf();
    return asDialog(HeroUpgradeView::create(heroId, promoted));
}

// --- his story

class HeroMessageCell : public LayoutCell<HeroMessageCell> {
public:
    bool init() override { return load("HeroMessageCell"); }
    void setData(const std::string& skill) {
        icon(m_iconNode, CCCommonUtils::getIcon(skill), 76);
        m_nameLabel->setString(lang(CCCommonUtils::getPropById(skill, "name")));
        m_desLabel->setString(skillText(skill, kTopStar));
        const auto levels =
            CCCommonUtils::splitString(CCCommonUtils::getPropById(fmt::format("{}{:02}", skill, kTopStar + 1), "des_para"), ";");
        levelLabel->setString(std::to_string(levels.size()));  // the one that is described
    }

private:
    BIND_ALL(m_iconNode, m_nameLabel, m_desLabel, levelLabel);
    CCSafeObject<Node> m_iconNode;
    CCSafeObject<CCLabelVQ> m_nameLabel, m_desLabel, levelLabel;
};

class HeroMessageView : public PopupBaseView {
public:
    static HeroMessageView* create(const std::string& heroId) { return make<HeroMessageView>(heroId); }
    using PopupBaseView::init;
    bool init(const std::string& heroId) {
        const HeroConfig& hero = heroConfig(heroId);
        if (!hero.exists() || !load("HeroMessageView", {general(100)})) return false;
        m_titleLabel->setString(lang(hero.name));
        m_heroTypeLabel->setString(lang(hero.title));
        m_heroDesLabel->setString(lang(hero.description));
        icon(m_heroNode, CCCommonUtils::getHeroBustPicById(heroId), m_heroNode->getContentSize().height);
        constexpr float kRow = 92;
        const float needed = kRow * float(std::max(hero.skills.size(), hero.turretSkills.size()));
        resizeOnPlate(m_plate, m_infoNode, std::min(needed, m_infoNode->getContentSize().height));
        m_list.make(m_infoNode, {m_infoNode->getContentSize().width, kRow});
        m_tabs.use({heroBtn, plantBtn}, [this, hero](int tab) { m_list.show(tab ? hero.turretSkills : hero.skills, false); });
        m_tabs.select(0);
        return true;
    }

private:
    BIND_ALL(m_plate, m_titleLabel, m_heroTypeLabel, m_heroDesLabel, m_heroNode, m_infoNode, heroBtn, plantBtn, onClose);
    void onClose() { closeSelf(); }
    CCSafeObject<CCLabelVQ> m_titleLabel, m_heroTypeLabel, m_heroDesLabel;
    CCSafeObject<Node> m_plate, m_heroNode, m_infoNode;
    CCSafeObject<ControlButton> heroBtn, plantBtn;
    Tabs m_tabs;
    ListOf<HeroMessageCell> m_list;
};

PopupBaseView* openHeroStory(const std::string& heroId) { return asDialog(HeroMessageView::create(heroId)); }

// --- a new one

class TDUnlockNewCardView : public PopupBaseView {
public:
    static TDUnlockNewCardView* create(const std::string& heroId) { return make<TDUnlockNewCardView>(heroId); }
    using PopupBaseView::init;
    bool init(const std::string& heroId) {
        const HeroConfig& hero = heroConfig(heroId);
        if (!hero.exists() || !load("UnlockNewCard", {general(100), common(36), dozizedo(28)})) return false;
        icon(m_iconNode, CCCommonUtils::getHeroBustPicById(heroId), 276);
        icon(m_picPlantNode, jobPicture(hero), 45);
        m_nameLabel->setString(lang(hero.name));
        const HeroInfo* own = ownHero(heroId);
        showStars(m_starNode, own ? own->star : 0);
        m_cardSunNum->setString(std::to_string(TowerBattle::kPrices[0]));
        m_desLabel->setString(lang("stage_kind_about_" + std::to_string(std::clamp(jobOf(hero), 1, 4))));
        ParticleController::burst(m_card, "tdunlockcard", 4, Vec2(m_card->getContentSize()) / 2, -1);
        TapArea::over(m_card, [this, heroId] {
            if (demonstration()) return joinDemonstration();
            closeSelf();
            openHeroStory(heroId);
        });
        return true;
    }
    bool onBackKey() override {
        onNextBtnClicked();
        return true;
    }

private:
    BIND_ALL(m_card, m_iconNode, m_picPlantNode, m_nameLabel, m_starNode, m_cardSunNum, m_desLabel, onNextBtnClicked);

    static TDDozizedoScene* demonstration() {
        StageScene* scene = StageScene::getInstance();
        return scene && scene->battle() && scene->battle()->stage().id == kDemoStage ? scene->battle() : nullptr;
    }
    // The card goes down to the others, and the battle on.
    void joinDemonstration() {
        if (std::exchange(m_joins, true)) return;
        const Vec2 below(m_card->getPositionX(), 60 - window().height / 2);
        m_card->runAction(
            Sequence::create(Spawn::create(MoveTo::create(0.6f, below), ScaleTo::create(0.6f, 0.3f)), CallAction::create([this] {
                                 closeSelf();
                                 if (TDDozizedoScene* battle = demonstration()) battle->heroJoined();
                             })));
    }
    void onNextBtnClicked() {
        // A newcomer's first battle isn't over: it goes on with this hero.
        if (demonstration()) return joinDemonstration();
        closeSelf();
    }
    bool m_joins = false;
    CCSafeObject<Node> m_card, m_iconNode, m_picPlantNode, m_starNode;
    CCSafeObject<CCLabelVQ> m_nameLabel, m_cardSunNum, m_desLabel;
};

PopupBaseView* openNewHeroCard(const std::string& heroId) { return asDialog(TDUnlockNewCardView::create(heroId)); }
