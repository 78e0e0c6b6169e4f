#include "BattleScene.h"
#include "Ext/CCMathUtils.h"
#include "Ext/shorthands.h"
#include "controller/battle/BattleManager.h"
#include "controller/core/SceneController.h"
#include "controller/platform/SoundController.h"
#include "engine/ui/control_button.h"
#include "records/battle/notices.h"
#include "records/data.h"
#include "view/battle/battle.h"

Node* addReplayLabel(Node* parent, const std::string& text, Vec2 place, Color3B color, float size) {
    CCLabelVQ* label = CCLabelVQ::create(text, size);
    label->setAnchorPoint({0.5f, 0.5f});
    label->setColor(color);
    label->setPosition(place);
    parent->addChild(label);
    return label;
}

void BattleScene::bindLayout(const Layout& layout) {
    BIND_MEMBERS(m_battleNode, m_bgNode, m_soldierNode, m_forceNode, m_sLabel, m_x1Btn, m_x2Btn, m_x3Btn, onX1click, onX2click, onX3click,
                 onGoBackSelector);
}

bool BattleScene::init() {
    if (!Layer::init()) return false;
    CCLoadSprite::autoDoResourceByPath("Battle/Battle_soldier.plist", this);
    if (!load("BattleView")) return false;
    m_bloodNode = Node::create();
    m_battleNode->addChild(m_bloodNode);
    sounds().playBGMusic("m_city");
    m_observers.on(notice::replayBattle, [this] { replay(); });
    setView();
    setSpeed(data().battleSpeed);
    initBattle();
    return true;
}

void BattleScene::setView() {
    constexpr int kFieldWidth = 1280;
    const int half = int(window().height) / 2;
    HFViewport* viewport = HFViewport::create();
    viewport->setViewPortTarget(m_battleNode);
    viewport->setSceneSize(kFieldWidth, int(window().height));
    viewport->setWorldBound({{0, float(half)}, {kFieldWidth, float(half)}});
    viewport->setZoomLimitationMin(1);
    viewport->setZoomLimitationMax(1);
    viewport->zoomEnabled = false;
    viewport->touchDelegate = this;
    addChild(viewport, -1);
    viewport->updatePosition({-320, float(half)});
}

void BattleScene::setSpeed(float step) {
    data().battleSpeed = step;
    int times = 0;
    for (ControlButton* button : {m_x1Btn.get(), m_x2Btn.get(), m_x3Btn.get()}) button->setEnabled(++times != std::lround(1 / step));
}

void BattleScene::placeSide(const BattlePlayer& player) {
    const bool defends = player.side == 1;
    const auto place = [&](auto& units, int kind, const BattleHero& entry, BattleGrid cell, float lower) {
        units.emplace_back(
            BattleUnit::create(*this, {player.side, kind, entry.postion}, entry, CCMathUtils::getPosByGrid(&cell) - Vec2(0, lower)));
        addChild(units.back());
        units.back()->playAnimation(ACTION_STANDBY, Figure::kForever);
    };
    for (int i = 0; const BattleHero& entry : player.member)
        place(m_troops[player.side], 0, entry, {0, defends ? 100 + 5 * i++ : 50 - 5 * i++}, defends ? 30 : 0);
    for (const BattleHero& entry : player.generals)
        place(m_generals, 1, entry, {(int(player.generals.size()) / 2 - std::clamp(entry.postion, -99, 99)) * 10, defends ? 120 : 30}, 30);
}

void BattleScene::initBattle() {
    m_battle = *BattleObjectManager::shared();
    placeSide(m_battle.defender);
    placeSide(m_battle.attacker);
    m_round = 0;
    m_time = 0;
    m_sLabel->setString("round:0");
    showArmyForce();
    schedule(&BattleScene::updateSequence, 0.1f);
    m_endCheck.every(0.5f, [this] { checkEnd(); });
    m_order.every(0.3f, [this] {
        for (auto& side : m_troops)
            for (auto& unit : side) unit->getSoldier()->updateSoldierOrder();
    });
}

void BattleScene::destory() {
    unschedule(&BattleScene::updateSequence);
    m_result.stop();
    m_soldierNode->removeAllChildren();
    m_bloodNode->removeAllChildren();
    for (auto* units : {&m_troops[0], &m_troops[1], &m_generals})
        for (auto& unit : std::exchange(*units, {})) unit->removeFromParent();
}

void BattleScene::replay() {
    destory();
    initBattle();
}

void BattleScene::goBackMainScene() { goToCity(); }

BattleUnit* BattleScene::getUnitByIndex(int side, int index) const {
    for (auto& unit : m_troops[side != 0])
        if (unit->getId().index == index) return unit;
    return nullptr;
}

// Only troops walk, attack and are attacked.
bool BattleScene::canPlay(const BattleResult& step) const {
    const auto isThere = [this](const BattleUnitId& id) { return id.kind == 0 && getUnitByIndex(id.side, id.index); };
    return (step.action != "mv" && step.action != "gj") || (isThere(step.actor) && isThere(step.target));
}

void BattleScene::updateSequence(float seconds) {
    const float roundSeconds = kRoundSeconds * data().battleSpeed;
    if ((m_time += seconds) < roundSeconds - 0.001f) return;
    m_time -= roundSeconds;
    if (size_t(m_round) >= m_battle.battleSequences.size()) return unschedule(&BattleScene::updateSequence);
    for (auto& step : m_battle.battleSequences[m_round++].results)
        if (canPlay(*step)) postNotification(notice::battleRoundResult, step);
    postNotification(notice::battleRound);
    if (m_round > m_battle.maxRound) return;
    m_sLabel->setString(fmt::format("round:{}", m_round));
    showArmyForce();
}

void BattleScene::showArmyForce() {
    m_forceNode->removeAllChildren();
    const auto addLine = [this](const std::string& text, Color3B color) {
        addReplayLabel(m_forceNode, text, {-306, 365.f - 23 * m_forceNode->getChildrenCount()}, color)->setAnchorPoint({0, 0.5f});
    };
    for (int side : {0, 1}) {
        addLine(side ? "def army force" : "attack army force", kReplayRed);
        for (auto& unit : m_troops[side]) addLine(fmt::format("pos={},force={}", unit->getId().index, unit->getForces()), {255, 255, 255});
    }
}

void BattleScene::checkEnd() {
    const auto stands = [](auto& side) { return std::ranges::any_of(side, [](auto& unit) { return unit->isStanding(); }); };
    if (stands(m_troops[0]) && stands(m_troops[1])) return;
    for (auto& side : m_troops)
        if (stands(side))
            for (auto& unit : side) unit->playAnimation(ACTION_STANDBY, Figure::kForever);
    unschedule(&BattleScene::updateSequence);
    m_endCheck.stop();
    m_order.stop();
    m_result.once(2, openBattleResult);
}
