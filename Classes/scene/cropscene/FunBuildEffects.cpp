// A building's particles, glows and flying numbers, and what only single types do.
#include "CityAlarms.h"
#include "Ext/CCCommonUtils.h"
#include "Ext/GUI/ParticleController.h"
#include "Ext/GUI/screenOwner.h"
#include "Ext/LocalTextController.h"
#include "Ext/QJCommonUtils.h"
#include "Ext/utils/written.h"
#include "FunBuild.h"
#include "FunBuildState.h"
#include "buildingParts.h"
#include "cityFlights.h"
#include "controller/city/FunBuildController.h"
#include "controller/city/cityDefence.h"
#include "controller/queue/QueueController.h"
#include "engine/base/convert.h"
#include "engine/host/settings.h"
#include "engine/scene/actions.h"
#include "engine/scene/director.h"
#include "records/GlobalData.h"
#include "records/data.h"
#include "records/marches/MissileState.h"
#include "records/stages/StageState.h"
#include "view/stages/defence.h"
#include "view/tutorial/tutorial.h"
#include "view/upgrade/CityDefenseView.h"

using namespace buildingTypes;

constexpr char kRadarSetting[] = "onFixWatchTower";

static VQSkeletonAnimation* skeletonIfThere(const std::string& file, const std::string& atlas) {
    return VQSkeletonDataManager::shared()->isSkeletonExist(file, atlas) ? VQSkeletonAnimation::createWithFile(file, atlas) : nullptr;
}

// --- work

void FunBuild::drowEffectSpr() {
    if (getType() == kWorkshop) addEffects(m_upNode, "ArmySpray_", {1, 2, 3}, {190, 35});
    if (getType() != kChapel) return;
    addEffects(m_upNode, "Temple_", {1, 2, 3, 4, 5, 6, 7, 8}, {100, 130});
    for (float x : {50, 150}) addEffect(m_upNode, "TempleStar", {x, 130});
}

void FunBuild::showWorkingEffects(const QueueInfo& job) {
    if (getType() == kTrapWorks) {
        addEffect(m_particles, "pic416000_2_1", {187, 205});
        addEffect(m_particles, "pic416000_2_2", {205, 195});
    } else if (getType() == kArmory) {
        for (Vec2 chimney : {Vec2(247, 185), Vec2(265, 175)}) addEffect(m_particles, "yantongsmoke_1", chimney);
    } else if (getType() == kWorkshop) {
        addEffects(m_particles, "ManualWorkshop_", {1, 2, 3, 4}, {93, 48});
        addEffects(m_particles, "ManualWorkshop_", {5, 6}, {93, 68});
        addEffects(m_particles, "Smoke_", {1, 2}, {22, 160});
        if (auto* worker = skeletonIfThere("Spine/Dozizedo/lianjingongfang.json", "Dozizedo/Dozizedo_30.atlas")) {
            worker->setPosition({100, -20});
            if (const TrackEntry* work = worker->setAnimation(0, "gongzuo", true)) worker->setTimeScale(work->getDuration() / 4);
            m_particles->addChild(worker);
        }
        Node* item = Node::create();
        icon(item, CCCommonUtils::getIcon(std::to_string(QueueController::getItemId(job.key))), 70);
        item->setPosition({100, 70});
        item->runAction(RepeatForever::create(Sequence::create(MoveBy::create(0.5f, {0, 20}), MoveBy::create(0.5f, {0, -20}))));
        m_particles->addChild(item, 2);
    }
}

void FunBuild::showReadyEffects() {
    constexpr std::pair<Color4F, Color4F> brews[] = {
        {{0.4f, 1, 0, 0.4f}, {0, 0, 0, 0}},
        {{0.6f, 1, 0, 0.4f}, {0, 0, 0, 0}},
        {{1, 1, 1, 0.4f}, {0.8f, 1, 0.4f, 0}},
    };
    const Size picture = m_spr->getContentSize();
    if (getType() == kWorkshop) {
        for (auto* brew = brews; ParticleSystemQuad * effect : addEffects(m_particles, "ManualWorkshop_", {1, 2, 3}, {93, 48})) {
            effect->setStartColor(brew->first);
            effect->setEndColor(brew++->second);
        }
    } else if (getType() == kMissileSilo) {
        addEffects(m_particles, "daodanwancheng_", {1, 2, 3, 4, 5}, {picture.width / 2 - 10, picture.height * 0.6f + 30});
    } else if (getType() != kArmory) {
        addEffects(m_particles, "Collection_Loop_", {1, 2, 3, 4}, {getContentSize().width / 2, 100});
    }
}

void FunBuild::onPlayParticle() {
    if (!m_city.getZhuDaoBuild() || getType() == kArmory || getType() == kWorkshop || guideStep() == "4074100") return;
    const Vec2 from = m_city.onGetSceenPt(foot().x, m_corner.y + getContentSize().height);
    cityFlights::onFlyTroopParticle(m_city, from, cityFlights::powerOnly);
    if (getType() != kTrapWorks) m_city.onPlayMoveTroops(m_buildId);
}

// --- output

void FunBuild::checkIncreasedStatus() {
    const bool boosted = m_layoutNode && info() && int(info()->effectTime - data().getWorldTime()) > 0;
    if (boosted == bool(m_glow)) return;
    if (!boosted) {
        m_boostCheck.stop();
        m_glow->removeFromParent();
        m_glow = nullptr;
        return m_speParticles->removeAllChildren();
    }
    constexpr std::pair<int, Vec2> large[] = {{kTrapWorks, {20, 10}},
                                              {kInfantryBarracks, {20, 5}},
                                              {kVehicleFactory, {20, 15}},
                                              {kGunneryRange, {20, 10}},
                                              {kZombiePens, {10, 5}}};
    const auto* row = std::ranges::find(large, getType(), &std::pair<int, Vec2>::first);
    const Vec2 offset = row != std::end(large) ? row->second : Vec2();
    m_glow = Sprite::create();
    CCCommonUtils::makeEffectSpr(m_glow, "Gain_%d.png", 15, 0.1f);
    m_glow->setAnchorPoint({});
    m_glow->setScale(row != std::end(large) ? 2.5f : 2);
    m_glow->setOpacity(175);
    m_glow->setPosition(m_corner + offset);
    m_city.getBatchNode()->addChild(m_glow, standingDepth(100));
    addEffects(m_speParticles, "IncreasedGlow_", {1, 2}, offset + Vec2(100, 60));
    m_boostCheck.every(1, [this] { checkIncreasedStatus(); });
}

void FunBuild::flyAmount(int amount, Vec2 from, int fontSize) {
    if (m_upNode) CCCommonUtils::flyUiResText(written::change(amount), m_upNode, from, palette::green, kFloatBordered, fontSize);
}

void FunBuild::onFlyOutPut() { flyAmount(isInNewGuide() ? 1000 : buildings().getOutPut(m_buildId), {70, 60}, 30); }

void FunBuild::showHarvestAni(int seconds) {
    Node* drop = seconds != 0 ? HarvestSkillAni::create(producer(getType())->resource) : nullptr;
    if (!drop) return;
    drop->setScale(0.5f);
    m_centerNode->addChild(drop);
    runAction(callAfter(2.4f, [this, seconds] {
        if (const int amount = int(buildings().getOutPutPerSecond(m_buildId) * float(seconds)); amount > 0) flyAmount(amount, {70, 60}, 28);
    }));
}

void FunBuild::playFortSkillEffect(const std::string& traps) {
    const auto reward = CCCommonUtils::splitString(traps, "|");
    if (reward.size() != 2) return;
    m_city.setUnMoveScence(false);
    m_city.onMoveToBuildAndOpen(m_buildId, kMoveCentre, 0.25f, true);
    addEffects(m_centerNode, "Light_", {1, 2}, {-10, 460});
    addEffects(m_centerNode, "CollectionOut_", {1, 2, 3}, {0, -30});
    addEffect(m_centerNode, "Harvest_10", {-5, -55});
    Node* holder = Node::create();
    m_centerNode->addChild(holder, 2);
    holder->runAction(Sequence::create(DelayTime::create(1.1f), RemoveSelf::create()));
    CCLoadSprite::autoDoResourceItemIcon(holder);
    Sprite* picture = icon(holder, CCCommonUtils::getIcon(reward[0]), 120);
    picture->setPosition({0, 350});
    picture->setOpacity(0);
    picture->runAction(
        Sequence::create(DelayTime::create(0.15f), FadeIn::create(0.2f), MoveTo::create(0.4f, {0, 100}), FadeOut::create(0.25f)));
    flyAmount(toInt(reward[1]), {130, 120}, 28);
}

// --- the radar, which a beginner mends

constexpr struct {
    const char* frame;
    Vec2 share, place;  // from that share of the radar's picture
    float turn;
    Vec2 flight;
    float scale;
} radarZombies[] = {
    {"radar_zombie1.png", {0.5f, 1}, {0, -100}, 0, {0, 350}, 1.3f},
    {"radar_zombie2.png", {0.5f, 0.5f}, {30, -30}, 180, {-300, 130}, 1.6f},
    {"radar_zombie1.png", {0.5f, 0.5f}, {-80, 0}, 225, {-350, 50}, 1.4f},
    {"radar_zombie1.png", {0.5f, 0.5f}, {-70, 10}, 0, {-300, -30}, 1.3f},
    {"radar_zombie4.png", {0.5f, 0.5f}, {0, -20}, 90, {0, -350}, 2},
    {"radar_zombie5.png", {0.5f, 1}, {50, -80}, 0, {350, 0}, 1.5f},
    {"radar_zombie3.png", {0.5f, 1}, {100, -130}, 0, {300, 80}, 1.3f},
};

static bool isRadarWrecked() { return UserDefault::getInstance().getStringForKey(kRadarSetting) == "watchTowerUnFixed"; }

void FunBuild::showWatchTowerCrash() {
    m_spr->setSpriteFrame(CCLoadSprite::loadResource(isRadarWrecked() ? "pic417000_2_crash.png" : "pic417000_2.png"));
    if (Node* light = m_layoutNode->findByName("m_radarAni")) light->setVisible(!isRadarWrecked());
}

void FunBuild::showFixBubble() {
    if (m_radarZombies || !isRadarWrecked()) return;
    showWatchTowerCrash();
    const Size size = m_spr->getContentSize();
    m_pop = put(Node::create(), m_city.getTopLayer(), {size.width / 4 + 54, size.height * 0.8f}, m_zOrder);
    CCCommonUtils::addEffectPop(m_pop, "xiufu.png")->addHandler(ControlEvent::touchUpInside, [this](Ref*, ControlEvent) {
        showFixEffect();
    });
    m_radarZombies = put(Node::create(), m_city.getLabelLayer(), {}, 1);
    for (int tag = 0; auto& row : radarZombies) {
        Sprite* zombie = CCLoadSprite::createSprite(row.frame);
        zombie->setPosition(Vec2(row.share.x * size.width, row.share.y * size.height) + row.place);
        zombie->setRotation(row.turn);
        m_radarZombies->addChild(zombie, 0, tag++);
    }
}

Node* FunBuild::getFixRadarBubble() const { return m_pop && m_pop->isVisible() && m_radarZombies ? m_pop->getChildren().front() : nullptr; }

bool FunBuild::isBeingMended() const { return m_radarZombies && m_pop && !m_pop->isVisible() && isRadarWrecked(); }

void FunBuild::showFixEffect() {
    m_pop->setVisible(false);
    Node* hammer = CCBLoadFile("FixWatchTowerEffect", m_upNode);
    hammer->setPosition(Vec2(m_spr->getContentSize()) / 2);
    hammer->runAction(Sequence::create(DelayTime::create(1.3f), RemoveSelf::create()));
    runAction(callAfter(0.9f, [this] { radarZombiesFly(); }));
    runAction(callAfter(1.3f, [this] {
        Node* scaffolding = BuildCCB::create(Plot::inner);
        scaffolding->setPosition(foot() - m_corner);
        m_upNode->addChild(scaffolding);
        scaffolding->runAction(Sequence::create(DelayTime::create(1), RemoveSelf::create()));
    }));
    runAction(callAfter(2.3f, [this] { afterWatchTowerFixed(true); }));
}

void FunBuild::radarZombiesFly() {
    for (Node* zombie : m_radarZombies->getChildren()) {
        auto& row = radarZombies[zombie->getTag()];
        auto* flight = Spawn::create(Ease::create(MoveBy::create(0.5f, row.flight), Curve::backOut),
                                     Ease::create(ScaleTo::create(0.5f, row.scale), Curve::backOut),
                                     RotateBy::create(0.5f, 360));
        zombie->runAction(Sequence::create(flight, RemoveSelf::create()));
    }
    splashScreen();
}

void FunBuild::showZombieFly(float seconds) {
    runAction(callAfter(seconds, [this] {
        // That window would hide it.
        const bool isChoosing = CCCommonUtils::getPropById(guideStep(), "cartoon") == "backup_troop_choice";
        if (isChoosing) showZombieFly(0.5f);
        else splashScreen();
    }));
}

void FunBuild::splashScreen() {
    Node* splash = CCBLoadFile("FixWatchTowerZombie");
    splash->setPosition(Vec2(Director::getInstance()->getWinSize()) / 2);
    m_city.addChild(splash, 30001);
    splash->runAction(Sequence::create(DelayTime::create(2), RemoveSelf::create()));
}

void FunBuild::afterWatchTowerFixed(bool alarm) {
    if (m_pop) m_pop->setVisible(false);
    if (m_radarZombies) m_radarZombies->setVisible(false);
    UserDefault::getInstance().setStringForKey(kRadarSetting, "");
    showWatchTowerCrash();
    if (auto* city = dynamic_cast<DozizedoScene*>(&m_city); city && alarm) city->part<CityAlarms>().showAlarmLight();
}

// --- the wall, while it burns

void FunBuild::showWallPop() {
    const bool burns =
        isCityBurning(GlobalData::shared()->getMarchTime()) && (!m_stateBubble || m_stateBubble->sign() != FunBuildState::kHelp);
    if (burns && !m_pop) {
        m_pop = put(Node::create(), m_city.getTopLayer(), m_fireNode->getPosition(), m_zOrder);
        m_pop->setName("wallFire");
        CCCommonUtils::addEffectPop(m_pop, "icon_burning.png")->addHandler(ControlEvent::touchUpInside, [](Ref*, ControlEvent) {
            openPanel(CityDefenseView::create(buildingIds::kWall));
        });
    }
    if (m_pop) m_pop->setVisible(burns);
}

// --- the silo

void FunBuild::setMissileReady(int state) {
    constexpr int kMissileTag = 998;
    constexpr const char* animations[] = {"close", "standby", "launch"};
    VQSkeletonAnimation* silo = skeletonIfThere("update_anim/daodan/daodan.json", "update_anim/daodan/daodan.atlas");
    if (!silo) return;
    m_spr->removeChildByTag(kMissileTag);
    m_spr->addChild(silo, 0, kMissileTag);
    m_spr->setCascadeOpacityEnabled(false);
    m_spr->setOpacity(0);
    silo->setAnimation(0, animations[state], false);
    if (state == 2) silo->addAnimation(0, animations[1], false);  // there is at least this one
}

void FunBuild::showMissiles() {
    if (std::ranges::any_of(missileState().missileMap, [](auto& entry) { return entry.second.num > 0; })) setMissileReady(1);
}

// --- the headquarters under attack

void FunBuild::refreshHealthValue(int damage) {
    if (!m_bloodNode) return;
    const int total = std::max(1, toInt(LocalTextController::shared()->ConstantTextINIManager()->getObjectByKey("HealthTotalValue")));
    const int health = std::clamp(stageState().towerDefenseInfo.healthValue, 0, total);
    m_bloodNode->setVisible(isDefenceRunning() || damage > 0);
    m_progress->setScaleX(float(health) / float(total));
    m_progressValue->setString(fmt::format("{}/{}", health, total));
    if (damage < 1) return;
    Label* number = CCLabelVQBMFont::create(std::to_string(-damage), "Arial_Bold_Border.fnt");
    number->setPositionY(30);
    number->setScale(2);
    number->setColor(palette::red);
    m_bloodNode->addChild(number);
    number->runAction(
        Sequence::create(MoveBy::create(0.4f, {float(data().getRand(-50, 50)), 80}), DelayTime::create(0.2f), RemoveSelf::create()));
}

bool FunBuild::isHealthTouched(Touch* touch) const {
    constexpr Rect kBar{{-110, -40}, {220, 80}};
    return m_bloodNode && m_bloodNode->isVisible() && kBar.containsPoint(m_bloodNode->convertTouchToNodeSpace(touch));
}

void FunBuild::shakeMainCity() {
    if (getType() != kHeadquarters) return;
    std::vector<FiniteTimeAction*> steps;
    for (float x : {-4, 8, -8, 4}) steps.push_back(MoveBy::create(0.1f, {x, 0}));
    m_spr->runAction(Sequence::create(steps));
    if (UserDefault::getInstance().getBoolForKey("ISetting_ShakeCity", true)) Vibrator::vibrate(500);
}
