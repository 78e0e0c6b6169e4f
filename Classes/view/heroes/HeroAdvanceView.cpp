// A hero's next quality.
#include "Ext/GUI/fireBorder.h"
#include "Ext/GUI/screenOwner.h"
#include "Ext/utils/written.h"
#include "commands/heroes/HeroCommands.h"
#include "controller/items/ToolController.h"
#include "engine/scene/actions.h"
#include "heroTabs.h"
#include "records/tutorial/notices.h"

static int held(int item) { return tools().getToolInfoById(item).getCNT(); }

class HeroPart : public Node, public LayoutView {
public:
    static HeroPart* create(const HeroCost& part) { return make<HeroPart>(part); }
    using Node::init;
    bool init(const HeroCost& part) {
        if (!Node::init() || !load("HeroPart", {itemIcons()})) return false;
        const int count = held(part.item);
        setName(fmt::format("item{}", part.item));
        ItemCell::in(m_goods, Reward::item(part.item, 0), 90, {.gray = count < part.count, .tapped = [this, part] {
                                                                   if (held(part.item) < part.count) openItemSources(part.item, part.count);
                                                                   else
                                                                       showTipAt(m_goods,
                                                                                 90,
                                                                                 std::to_string(part.item),
                                                                                 rewardName(Reward::item(part.item)),
                                                                                 rewardDescription(Reward::item(part.item)));
                                                               }});
        m_add->setVisible(count == 0);
        m_countLabel->setString(fmt::format("{}/{}", count, part.count));
        m_countLabel->setColor(count < part.count ? palette::red : palette::green);
        return true;
    }

private:
    BIND_ALL(m_goods, m_add, m_countLabel);
    CCSafeObject<Node> m_goods, m_add;
    CCSafeObject<CCLabelVQ> m_countLabel;
};

class HeroAdvanceView : public HeroPage {
public:
    static HeroAdvanceView* create() { return make<HeroAdvanceView>(); }
    bool init() override {
        if (!Node::init() || !load("HeroAdvanceView")) return false;
        makeAttributeList(m_attributes, m_propertyNode, 4);
        m_observers.on(notice::toolsChanged, [this] { refresh(); });
        m_observers.on(notice::guideAdvance, [this] { addGuideView(); });
        return true;
    }
    Node* getGuideNode() override { return m_promoteBtn; }

    void refresh() override {
        const HeroInfo* hero = this->hero();
        if (!hero) return;
        const auto [tier, step] = hero->getRealQuality();
        const HeroConfig::Promotion* next = config().promotion(hero->quality);
        m_qualityDes->setString(lang(std::to_string(77775192 + tier)) + (step ? fmt::format(" +{}", step) : ""));
        m_qualityDes->setColor(heroTierColor(tier));
        m_upgradeNode->setVisible(next);
        m_maxQualityNode->setVisible(!next);
        m_desLabel->setString(next ? written::titled(lang("192023"), std::to_string(next->level)) : "");
        m_itemRow->removeAllChildren();
        if (!next) return;
        m_desLabel->setColor(hero->heroLevel < next->level ? palette::red : palette::green);
        const float width = m_itemRow->getContentSize().width / 6;
        for (size_t i = 0; i < next->parts.size() && i < 6; ++i) {
            auto* part = HeroPart::create(next->parts[i]);
            part->setPosition(i * width + (width - 100) / 2, 0);
            m_itemRow->addChild(part);
        }
        showGains(*hero);
    }

private:
    BIND_ALL(m_qualityDes, m_desLabel, m_upgradeNode, m_itemRow, m_skillRow, m_skillNode, m_propertyNode, m_maxQualityNode, m_promoteBtn,
             onAdvanceBtnClicked);

    void showGains(const HeroInfo& hero) {
        std::vector<HeroAttributeLine> lines;
        for (int id : config().attributes) {
            const auto at = [&](int quality) { return config().attribute(id, hero.heroLevel, quality, hero.star); };
            const float full = float(std::max(1, at(config().topQuality)));
            if (lines.size() < 4)
                lines.push_back(
                    {id, at(hero.quality), at(hero.quality + 1) - at(hero.quality), at(hero.quality) / full, at(hero.quality + 1) / full});
        }
        m_attributes.show(lines);
        m_skillNode->removeAllChildren();
        for (auto& [quality, skill] : config().openings)
            if (quality == hero.quality + 1) m_skillNode->addChild(NewHeroSkillCell::create(skill, hero.quality, hero.star, config()));
        m_skillRow->setVisible(m_skillNode->getChildrenCount());
    }

    void onAdvanceBtnClicked() {
        if (Node* finger = findByName("finger")) finger->removeFromParent();
        fireBorder(m_promoteBtn, false);
        tellGuide("NHV_upgradeClick");
        if (!canLearn()) return;
        if (!heroes().checkCanAdvance(m_heroId)) return toast("192024");
        if (std::exchange(m_isAsking, true)) return;
        auto* request = new HeroCommand(HeroCommand::kPromote, m_heroId);
        request->busy(m_promoteBtn)->atEnd(this, [this] { m_isAsking = false; })->sendAndRelease();
    }

    // A hand taps at the button, and fire burns around it.
    void addGuideView() {
        if (hasFireBorder(m_promoteBtn)) return;
        fireBorder(m_promoteBtn);
        Sprite* finger = CCLoadSprite::createSprite("UI_hand.png");
        finger->setName("finger");
        finger->setPosition(m_promoteBtn->getPosition() + Vec2(80, -30));
        finger->runAction(RepeatForever::create(Sequence::create(MoveBy::create(0.5f, {-50, 30}), MoveBy::create(0.5f, {50, -30}))));
        m_promoteBtn->getParent()->addChild(finger, 10);
    }

    CCSafeObject<CCLabelVQ> m_qualityDes, m_desLabel;
    CCSafeObject<Node> m_upgradeNode, m_itemRow, m_skillRow, m_skillNode, m_propertyNode, m_maxQualityNode;
    CCSafeObject<ControlButton> m_promoteBtn;
    ListOf<HeroAttributeRow> m_attributes;
    bool m_isAsking = false;
    Observers m_observers{this};
};

HeroPage* makeHeroAdvanceView() { return HeroAdvanceView::create(); }

// --- the next star

class HeroEvolutionView : public HeroPage {
public:
    static HeroEvolutionView* create() { return make<HeroEvolutionView>(); }
    bool init() override {
        if (!Node::init() || !load("HeroEvolutionView", {itemIcons()})) return false;
        makeAttributeList(m_attributes, m_propertyNode, 4);
        m_observers.on(notice::toolsChanged, [this] { refresh(); });
        return true;
    }
    void refresh() override {
        const HeroInfo* hero = this->hero();
        if (!hero) return;
        const HeroConfig::Evolution* next = hero->star < kTopStar ? config().evolution(hero->star) : nullptr;
        m_evoNode->setVisible(next);
        m_maxHintLab->setVisible(!next);
        if (next) {
            const int count = held(next->shards.item);
            ItemCell::in(m_goods, Reward::item(next->shards.item, 0), 104, {.gray = count < next->shards.count});
            m_numLabel->setString(fmt::format("{}/{}", count, next->shards.count));
            m_numLabel->setColor(count < next->shards.count ? palette::red : palette::green);
            m_conditionLabel2->setString(lang(QJHeroController::getHeroQualityName(next->quality)));
            m_conditionLabel2->setColor(hero->quality < next->quality ? palette::red : palette::green);
        }
        showSkills(m_heroSkillNode, config().skills, config(), hero->quality, hero->star);
        showSkills(m_heroSkillNode2, config().turretSkills, config(), hero->quality, hero->star);
        std::vector<HeroAttributeLine> gains;
        for (int id : config().attributes) {
            const auto at = [&](int star) { return config().attribute(id, std::max(2, hero->heroLevel), hero->quality, star); };
            if (next && at(hero->star + 1) > at(hero->star)) gains.push_back({id, at(hero->star), at(hero->star + 1) - at(hero->star)});
        }
        m_desLabel->setVisible(!gains.empty());
        m_attributes.show(gains);
    }

private:
    BIND_ALL(m_evoNode, m_goods, m_numLabel, m_conditionLabel2, m_maxHintLab, m_heroSkillNode, m_heroSkillNode2, m_desLabel, m_propertyNode,
             m_evolveBtn, onEvolutionBtnClicked, onAddBtnClicked);

    void onEvolutionBtnClicked() {
        if (!canLearn()) return;
        if (!heroes().checkCanEvolution(m_heroId)) return toast("192028");
        if (std::exchange(m_isAsking, true)) return;
        auto* request = new HeroCommand(HeroCommand::kEvolve, m_heroId);
        request->busy(m_evolveBtn)
            ->atEnd(this,
                    [this] {
                        m_isAsking = false;
                        popups().waitForPause();  // the next one costs more
                    })
            ->sendAndRelease();
    }
    void onAddBtnClicked() {
        if (const HeroConfig::Evolution* next = hero() ? config().evolution(hero()->star) : nullptr)
            openItemSources(next->shards.item, next->shards.count);
    }

    CCSafeObject<Node> m_evoNode, m_goods, m_heroSkillNode, m_heroSkillNode2, m_propertyNode;
    ListOf<HeroAttributeRow> m_attributes;
    CCSafeObject<CCLabelVQ> m_desLabel, m_numLabel, m_conditionLabel2, m_maxHintLab;
    CCSafeObject<ControlButton> m_evolveBtn;
    bool m_isAsking = false;
    Observers m_observers{this};
};

HeroPage* makeHeroEvolutionView() { return HeroEvolutionView::create(); }
