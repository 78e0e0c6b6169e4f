#include "TDStageInfoView.h"
#include "Ext/GUI/ParticleController.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/shorthands.h"
#include "Ext/utils/written.h"
#include "controller/heroes/QJHeroController.h"
#include "controller/stages/TowerBattle.h"
#include "engine/scene/actions.h"
#include "scene/stages/StageScene.h"
#include "scene/stages/TDDozizedoScene.h"
#include "stages.h"

void TDStageInfoCell::setData(const TurretCard& card) {
    icon(m_picNode, heroConfig(card.hero).pic + "_small.png", 80);
    const HeroInfo* hero = heroes().getHeroInfoById(card.hero);
    m_quality->setSpriteFrame(CCLoadSprite::loadResource(
        QJHeroController::getHeroQuality(tierOfQuality(hero ? hero->quality : 0).tier, QJHeroController::Frame::small)));
    m_quality->setScale(92 / m_quality->getContentSize().width);
    for (int star = 1; Sprite * sprite : {m_star1.get(), m_star2.get(), m_star3.get(), m_star4.get(), m_star5.get()})
        sprite->setVisible(star++ <= (hero ? hero->star : 0));
    m_levelLab->setString(lang("stage_level", hero ? hero->heroLevel : 1));
    m_kindSpr->setSpriteFrame(CCLoadSprite::loadResource(fmt::format("td_kind_{}.png", card.kind)));
    m_cardSunNum->setString(std::to_string(TowerBattle::kPrices[0]));
    setName("card" + card.hero);
}

void TDStageInfoCell::setAffordable(bool affordable) {
    if (affordable && m_unSelectCardNode->isVisible())  // it has just become so
        if (Node* sparkle = ParticleController::createParticle("kapaitishi", m_picNode->getPosition())) {
            sparkle->setScale(0.4f);
            addChild(sparkle);
        }
    m_cardSunNum->setColor(affordable ? palette::bone : palette::red);
    m_unSelectCardNode->setVisible(!affordable);
}

static void pulse(Node* node, float scale, float seconds) {
    const float usual = node->getScale();
    node->runAction(RepeatForever::create(Sequence::create(ScaleTo::create(seconds, usual * scale), ScaleTo::create(seconds, usual))));
}

std::string TDStageInfoView::propertyOf(int skill, const char* what) const {
    return CCCommonUtils::getPropById(std::to_string(m_scene->battle().skills()[skill].id), what);
}

bool TDStageInfoView::init(TDDozizedoScene& scene) {
    m_scene = &scene;
    if (!load("TDStageInfoView")) return false;
    for (auto [area, key] : {std::pair(m_sunBg.get(), "190986"), {m_bloodBg.get(), "190987"}, {m_enemyWaveBg.get(), "190988"}})
        TapArea::over(area, [this, key = std::string(key)] { showHintNode(lang(key)); });
    m_cards.make(m_cardNode, {112, 142}, [this](int card) { m_scene->build(m_scene->cards()[card]); }, {.horizontal = true});
    m_hintNode->setVisible(false);
    m_menuNode->setVisible(false);
    for (int skill = 0; ControlButton * button : {m_skillBtn1.get(), m_skillBtn2.get(), m_skillBtn3.get()}) {
        CCCommonUtils::setButtonSprite(button, (propertyOf(skill++, "skill_icon") + ".png").c_str());
        ProgressTimer* cover = m_covers.emplace_back(ProgressTimer::create(CCLoadSprite::createSprite("td_cover.png")));
        cover->setReverseDirection(true);
        cover->setPosition(Vec2(button->getContentSize()) / 2);
        button->addChild(cover);
    }
    const bool isGuide = scene.stage().id == kGuideStage, isDemo = scene.stage().id == kDemoStage;
    m_pauseBtn->setVisible(!isGuide && !isDemo);
    autoFightBtn->setVisible(!isGuide);
    for (Node* part : {m_maxHeroBg.get(), static_cast<Node*>(m_maxHeroLabel.get())}) part->setVisible(!isDemo);
    m_continueBtn->setVisible(false);
    if (isDemo)
        m_continue.once(3, [this] {
            m_continueBtn->setVisible(true);
            m_continueBtn->runAction(RepeatForever::create(Sequence::create(FadeIn::create(0.5f), FadeOut::create(0.5f))));
        });
    for (Node* hint : {m_zombieHint1.get(), m_zombieHint2.get(), m_zombieHint3.get()}) pulse(hint, 1.2f, 0.4f);
    pulse(m_newSkillHintLabel, 1.3f, 0.5f);
    showZombieHints();
    arm(-1);
    refresh();
    return true;
}

void TDStageInfoView::refresh() {
    const TowerBattle& battle = m_scene->battle();
    m_bloodLabel->setString(fmt::format("{}/{}", battle.health(), TowerBattle::kFullHealth));
    m_enemyWaveLabel->setString(fmt::format("{}/{}", battle.wave(), battle.waves()));
    m_maxHeroLabel->setString(lang("30001000", battle.turretCount(), TowerBattle::kMostTurrets));
    m_maxHeroLabel->setColor(battle.turretCount() >= TowerBattle::kMostTurrets ? palette::red : palette::green);
    refreshSkills();
    if (m_shownCharge == battle.charge()) return;
    m_shownCharge = battle.charge();
    m_sunLabel->setString(std::to_string(battle.charge()));
    if (!m_menuNode->isVisible()) return;
    const TowerBattle::Turret& turret = battle.turrets()[m_scene->chosen()];
    if (turret.level > 0)
        m_upgradeBtn->setEnabled(battle.charge() >= TowerBattle::kPrices[std::min(turret.level, TowerBattle::kTopLevel - 1)]);
    for (int i = 0; i < m_cards.count(); ++i)
        if (TDStageInfoCell* cell = m_cards.cellAt(i)) cell->setAffordable(battle.charge() >= TowerBattle::kPrices[0]);
}

void TDStageInfoView::showMenu() {
    const int place = m_scene->chosen();
    if (place < 0 && m_menuNode->isVisible()) popups().waitForPause();  // skills come up there, and cost charge
    m_menuNode->setVisible(place >= 0);
    m_skillNode->setVisible(place < 0);
    if (place < 0) return;
    const TowerBattle::Turret& turret = m_scene->battle().turrets()[place];
    const bool isFree = turret.level == 0, isTop = turret.level >= TowerBattle::kTopLevel;
    m_cardNode->setVisible(isFree);
    m_upgradeBtn->setVisible(!isFree && !isTop);
    if (isFree) {
        m_menuTitle->setString(lang("stage_pick_turret"));
        m_cards.show(m_scene->cards());
    } else {
        m_menuTitle->setString(lang("stage_turret_is",
                                    lang(heroConfig(turret.card.hero).name),
                                    isTop ? lang("stage_top_level") : lang("stage_kind_" + std::to_string(turret.card.kind))));
        if (!isTop)
            m_upgradeBtn->setTitleForState(fmt::format("{}  {}", lang("stage_upgrade"), TowerBattle::kPrices[turret.level]),
                                           ControlState::normal);
    }
    m_shownCharge = -1;
    refresh();
}

Node* TDStageInfoView::getGuideNode(const std::string& name) {
    if (!m_menuNode->isVisible()) return nullptr;
    if (name == "upgrade") return m_upgradeBtn;
    const auto card = std::ranges::find(m_scene->cards(), name, &TurretCard::hero);
    return card == m_scene->cards().end() ? nullptr : m_cards.cellAt(int(card - m_scene->cards().begin()));
}

// --- new zombies

void TDStageInfoView::addZombieHint(int kind) {
    m_newZombies.push_back(kind);
    showZombieHints();
}

void TDStageInfoView::showZombieHints() {
    for (size_t hint = 0; Node * button : {m_zombieHint1.get(), m_zombieHint2.get(), m_zombieHint3.get()})
        button->setVisible(hint++ < m_newZombies.size());
}

void TDStageInfoView::onShowZombie(size_t hint) {
    if (hint >= m_newZombies.size() || m_scene->battle().isOver()) return;
    m_scene->pause(true);
    openZombieHint(m_newZombies[hint]);
    m_newZombies.erase(m_newZombies.begin() + long(hint));
    showZombieHints();
}

// --- skills

void TDStageInfoView::refreshSkills() {
    const TowerBattle& battle = m_scene->battle();
    CCLabelVQ* costs[] = {costNum1, costNum2, costNum3};
    ControlButton* buttons[] = {m_skillBtn1, m_skillBtn2, m_skillBtn3};
    for (int skill = 0; skill < int(m_covers.size()); ++skill) {
        const double cools = battle.coolsIn(skill);
        const float before = m_covers[skill]->getPercentage(), left = cools > 0 ? float(100 * battle.coolingLeft(skill) / cools) : 0;
        m_covers[skill]->setPercentage(left);
        if (before > 0 && left <= 0) buttons[skill]->runAction(Sequence::create(ScaleTo::create(0.1f, 1.2f), ScaleTo::create(0, 1)));
        const int cost = battle.skills()[skill].cost;
        costs[skill]->setString(std::to_string(cost));
        costs[skill]->setColor(battle.charge() < cost ? palette::red : palette::bone);
    }
}

void TDStageInfoView::onSkillBtn(int skill) {
    const TowerBattle& battle = m_scene->battle();
    if (battle.isOver()) return;
    const TowerSkill& kind = battle.skills()[skill];
    // There is time to read while it cools down.
    showHintNode(written::titled(lang(propertyOf(skill, "skill_name")), lang(propertyOf(skill, "skillDesc"))));
    const char* refusal = battle.coolingLeft(skill) > 0 ? "190983" : battle.charge() < kind.cost ? "190982" : nullptr;
    if (refusal)
        return CCCommonUtils::flyTextOnParent(
            lang(refusal), this, {window().width / 2, window().height * 0.8f}, palette::bone, "fly_hint_bg1.png");
    if (kind.isAimed()) arm(m_armed == skill ? -1 : skill);
    else m_scene->cast(skill, {});
}

void TDStageInfoView::arm(int skill) {
    m_armed = skill;
    m_newSkillHintLabel->setVisible(skill >= 0);
    ControlButton* buttons[] = {m_skillBtn1, m_skillBtn2, m_skillBtn3};
    Node* crosses[] = {m_skillBtnClose1, m_skillBtnClose2, m_skillBtnClose3};
    for (int i = 0; i < int(std::size(buttons)); ++i) {
        mark(buttons[i], i == skill);
        crosses[i]->setVisible(i == skill);
    }
}

int TDStageInfoView::takeArmedSkill() {
    const int skill = m_armed;
    arm(-1);
    return skill;
}

void TDStageInfoView::showHintNode(const std::string& text) {
    m_hintLabel->setString(text);
    m_hintNode->setVisible(true);
    m_hint.once(3, [this] { m_hintNode->setVisible(false); });
}

void TDStageInfoView::mark(ControlButton* button, bool on) {
    constexpr const char* kRing = "autoFightEffect";
    if (Node* ring = button->getChildByName(kRing)) ring->removeFromParent();
    if (!on) return;
    Sprite* ring = CCLoadSprite::createSprite("autoFightBtnEffect.png");
    ring->setName(kRing);
    ring->setPosition(Vec2(button->getContentSize()) / 2);
    ring->runAction(RepeatForever::create(RotateBy::create(2, -360)));
    button->addChild(ring);
}

void TDStageInfoView::onPauseClick() {
    if (StageScene* scene = StageScene::getInstance()) scene->pauseBattle();
}

void TDStageInfoView::onChangePlaySpeed() {
    m_scene->speed = 3 - m_scene->speed;
    CCCommonUtils::setButtonSprite(playSeedBtn, m_scene->speed == 2 ? "Gk_btn_3.png" : "Gk_btn_2.png");
    mark(playSeedBtn, m_scene->speed == 2);
}

void TDStageInfoView::onAutoFight() {
    m_scene->playsItself = !m_scene->playsItself;
    m_scene->choose(-1);
    mark(autoFightBtn, m_scene->playsItself);
}

void TDStageInfoView::onContinueClick() { m_scene->win(); }
void TDStageInfoView::onUpgradeClick() { m_scene->upgrade(); }
