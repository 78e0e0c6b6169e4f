/*
 * Shows the player's soldiers in the city. refreshSoldiers() divides the free ones into squares on
 * the parade ground and notes in cityVisit().shownTroops where a kind stands;
 * MainCityArmy::create() reads that to send a column from its camp to the square. When the column
 * is gone it posts troopsShownChanged, which draws the squares anew. The tutorial's reinforcements
 * are a separate column, kept for reuse, that m_cartoon and the camera lead to the gate and then
 * inside.
 */
#include "CityTroops.h"
#include "Ext/CCCommonUtils.h"
#include "Ext/GUI/SpriteEffects.h"
#include "Ext/GUI/screenOwner.h"
#include "Ext/GUI/touchTests.h"
#include "FunBuild.h"
#include "citySites.h"
#include "controller/city/cityVisit.h"
#include "engine/base/convert.h"
#include "engine/scene/actions.h"
#include "engine/scene/director.h"
#include "records/GlobalData.h"
#include "records/city/cityPaths.h"
#include "records/core/notices.h"
#include "records/data.h"
#include "records/troops/TroopState.h"
#include "records/troops/notices.h"
#include "records/tutorial/notices.h"
#include "scene/battle/BattleSoldier2.h"

// Soldiers in one full square.
constexpr int kSquareSize = 360;

// The four kinds of soldiers, as "arm_1" of their records numbers them.
constexpr struct Kind {
    int camp;
    const char* unit;
    float scale;
    Vec2 marchStep;
} kinds[] = {
    {buildingTypes::kInfantryBarracks, "a010_0", 0.7f, {20, 10}},
    {buildingTypes::kVehicleFactory, "a020_0", 0.7f, {40, 20}},
    {buildingTypes::kGunneryRange, "a030_1", 0.7f, {20, 10}},
    {buildingTypes::kZombiePens, "zhanche_0", 0.6f, {40, 20}},
};

// --- a column

MainCityArmy* MainCityArmy::create(DozizedoScene& city, int buildId) {
    constexpr Vec2 formation[] = {{-1, 1}, {-1, 0}, {0, 1}, {-1, -1}, {0, 0}, {1, 1}, {0, -1}, {1, 0}, {1, -1}};
    constexpr float kSpeed = 240;
    const FunBuild* camp = city.getFunBuildByBuild(buildId);
    if (!camp) return nullptr;
    const Kind* kind = std::ranges::find(kinds, camp->getType(), &Kind::camp);
    // A building type that isn't in the table sends the first kind.
    if (kind == std::end(kinds)) kind = kinds;
    const CityPath* path = cityPath(camp->getSite());
    // Without a path the way is the camp's foot alone. If the kind has no square either, there are
    // no legs, and the soldiers just appear and fade there.
    std::vector<Vec2> way = path ? *path : std::vector{camp->foot()};
    if (const auto square = cityVisit().shownTroops.find(int(kind - kinds) + 1);
        square != cityVisit().shownTroops.end() && square->second < kStandingPoints)
        way.push_back(standingPoint(square->second));

    auto* army = createNode<MainCityArmy>();
    const auto trained = cityVisit().troopCounts.find(camp->getType());
    // Grows far more slowly than the camp's count: 1000 gives 11 figures, and the limit of 52 is
    // reached at about 80000. An unknown or zero count still sends one.
    const int count = std::clamp(trained == cityVisit().troopCounts.end() ? 0 : int(std::pow(std::max(trained->second, 0), 0.35)), 1, 52);
    for (int i = 0; i < count; ++i) {
        const Vec2 aside{formation[i % 9].x * kind->marchStep.x, formation[i % 9].y * kind->marchStep.y};
        Figure* soldier = Figure::create(kind->unit);
        soldier->setScale(kind->scale);
        soldier->setPosition(way[0] + aside);
        soldier->setVisible(false);
        // Ranks of nine start 1.3 seconds apart: the eleventh figure has i = 10, so it stays
        // hidden for 1.3 seconds.
        std::vector<FiniteTimeAction*> steps{DelayTime::create(i / 9 * 1.3f), Show::create()};
        for (size_t leg = 1; leg < way.size(); ++leg) {
            // `to` is copied in, because `way` is gone by the time the action runs.
            steps.push_back(CallAction::create([soldier, to = way[leg] - way[leg - 1]] { soldier->march(directionOf(to)); }));
            steps.push_back(MoveTo::create(way[leg].distance(way[leg - 1]) / kSpeed, way[leg] + aside));
        }
        steps.insert(steps.end(), {FadeOut::create(0.5f), RemoveSelf::create()});
        soldier->runAction(Sequence::create(steps));
        city.getBatchNode()->addChild(soldier);
        // The list holds its soldiers, so one that has removed itself can still be asked for its
        // parent.
        army->m_soldiers.emplace_back(soldier);
    }
    // The soldiers already stand in the batch node, but the caller has to add the army to the
    // scene, or update() neither sorts them nor reports the arrival.
    army->scheduleUpdate();
    return army;
}

void MainCityArmy::update(float) {
    std::erase_if(m_soldiers, [](auto& soldier) { return !soldier->getParent(); });
    for (auto& soldier : m_soldiers) soldier->setLocalZOrder(depthOfWalker(soldier->getPositionY() - 20));
    if (!m_soldiers.empty()) return;
    // refreshSoldiers() hears this. The removal comes last, as it may destroy the army.
    postNotification(notice::troopsShownChanged);
    removeFromParent();
}

void MainCityArmy::onExit() {
    // The soldiers aren't children of the army, so leaving in mid-march would strand them in the
    // batch node.
    for (auto& soldier : std::exchange(m_soldiers, {})) soldier->removeFromParent();
    Node::onExit();
}

// --- the parade ground

CityTroops::CityTroops(DozizedoScene& city) : CityPart(city) {
    for (const char* sheet : {"Battle/Battle_soldier.plist", "Battle/Battle_zombie.plist"}) CCLoadSprite::autoDoResourceByPath(sheet, this);
    m_parade = city.addLayer(1999);
    m_observers.on({notice::troopsShownChanged, notice::initDone}, [this] { refreshSoldiers(); });
    city.onTap(TapRank::soldiers, [this](Touch* touch) { return playIntro(touch); });
}

std::vector<CityTroops::Square> CityTroops::squaresOf(const std::array<int, 4>& free) {
    std::array<int, 4> squares;
    int total = 0;
    // A kind with nobody free still gets one square, which holds its place. 800 free soldiers make
    // 800 / 360 + 1 = 3 squares, and exactly 360 make 2, the second of them empty.
    for (int i = 0; i < 4; ++i) total += squares[i] = std::max(free[i], 0) / kSquareSize + 1;
    // By shares; the largest takes what is left.
    if (total > kStandingPoints) {
        int& largest = *std::ranges::max_element(squares);
        int left = kStandingPoints;
        // Shares are rounded with a half going down, so a small kind can end with no square.
        // Giving the rest to the largest brings the sum to exactly kStandingPoints.
        for (int& each : squares)
            if (&each != &largest) left -= each = int(std::ceil(double(each) * kStandingPoints / total - 0.5));
        largest = left;
    }
    std::vector<Square> placed;
    int place = 0;
    // Kind 4 comes last, so its jump can't push another kind along. With 4 places taken it starts
    // at 6, with 8 taken at 13, and with 6 taken it stays at 6. It jumps only if its squares still
    // fit behind the new start.
    for (int kind : {2, 1, 3, 4}) {
        // The last kind stands apart where there is room.
        for (int start : {6, 13})
            if (kind == 4 && place > 0 && place < start && place != 6 && start + squares[3] <= kStandingPoints && start - place < 7)
                place = start;
        // Of 800 soldiers the squares get 360, 360 and 80. Where the squares were cut down, the
        // soldiers left over aren't shown.
        for (int left = free[kind - 1], i = 0; i < squares[kind - 1]; ++i, left -= kSquareSize)
            placed.push_back({kind, place++, std::clamp(left, 0, kSquareSize)});
    }
    return placed;
}

void CityTroops::refreshSoldiers() {
    if (!m_city.areBuildingsUp()) return;
    std::array<int, 4> free{};
    // Summed as double and saturated, so huge armies can't overflow the int.
    for (auto& [id, army] : troopState().armyMap)
        if (army.arm1 >= 1 && army.arm1 <= 4) free[army.arm1 - 1] = saturated(double(free[army.arm1 - 1]) + army.free);
    m_parade->removeAllChildren();
    cityVisit().shownTroops.clear();
    for (const Square& square : squaresOf(free)) {
        // Later squares overwrite earlier ones, so a column heads for the last square of its kind.
        // Empty squares are noted too, which gives the first soldiers of a kind somewhere to
        // march.
        cityVisit().shownTroops[square.kind] = square.place;
        if (square.soldiers < 1) continue;
        BattleSoldier2Group* group = BattleSoldier2Group::create(square.kind, square.soldiers);
        group->setName("square");
        group->setFigureScale(kinds[square.kind - 1].scale);
        group->setPosition(standingPoint(square.place));
        m_parade->addChild(group, -int(group->getPositionY()), square.kind);
    }
}

bool CityTroops::playIntro(Touch* touch) {
    for (auto& child : m_parade->getChildren()) {
        auto* group = dynamic_cast<BattleSoldier2Group*>(child.get());
        if (!group || !Rect({-70, -80}, {140, 120}).containsPoint(group->convertTouchToNodeSpace(touch))) continue;
        group->playIntro();
        break;
    }
    return false;  // the tap goes on
}

void DozizedoScene::onPlayMoveTroops(int id) {
    if (MainCityArmy* army = MainCityArmy::create(*this, id)) addChild(army);
}

// --- the tutorial's reinforcements: a banner, then fifteen soldiers march in by the road that leads to the gate
constexpr Vec2 kOnTheRoad{1805, 920}, kGate{2395, 1193}, kInside{2665, 1318};

static std::string ownCountry() { return CCCommonUtils::changeChinaFlag(player().countryFlag); }

void CityTroops::showBackupTroopCartoon() {
    Sprite* banner = CCLoadSprite::createSprite("backup_troop.png");
    banner->setPosition(Vec2(Director::getInstance()->getWinSize()) / 2);
    banner->setScale(1.28f);
    banner->setOpacity(0);
    addChild(banner);
    const Vec2 flagPlace{392, banner->getContentSize().height / 2};
    for (SpriteFrame* frame : {CCLoadSprite::loadNationalFlag(ownCountry(), banner), CCLoadSprite::getSF("flag_cover.png")}) {
        if (!frame) continue;
        Sprite* flag = CCCommonUtils::setSpriteMaxSize(Sprite::createWithSpriteFrame(frame), 76, true);
        flag->setAnchorPoint({0, 0.5f});
        flag->setPosition(flagPlace);
        banner->addChild(flag);
    }
    auto look = CallAction::create([this] { m_city.onMoveToPos(kOnTheRoad.x, kOnTheRoad.y, kMoveCentre, 1, 0.7f, true, true); });
    banner->runAction(Sequence::create(FadeIn::create(0.5f), look, DelayTime::create(2), FadeOut::create(0.5f), RemoveSelf::create()));
    // The banner is gone after 0.5 + 2 + 0.5 = 3 seconds.
    m_cartoon.once(3.1f, [this] {
        showBackUpTroops();
        moveColumn(kGate, 150, [this] {
            for (auto& soldier : m_backup) soldier->stand("NE");
            tellGuide("backup_troops");
        });
    });
}

void CityTroops::showBackUpTroops() {
    // Made once. What follows puts it back in order, since troopsEnterCity() leaves the figures
    // faded and the column hidden.
    if (!m_column) {
        m_column = m_city.addLayer(2000);
        for (int i = 0; i < 15; ++i) {
            m_backup.emplace_back(Figure::create(kinds[i < 3 ? 1 : i < 9 ? 0 : 2].unit));
            m_column->addChild(m_backup.back());
        }
    }
    m_column->setVisible(true);
    m_column->setPosition(kOnTheRoad);
    for (int i = 0; i < 15; ++i) {
        // Five ranks of three: i = 4 is rank 1, place 1, at (-55 - 30, -25 + 25) = (-85, 0).
        m_backup[i]->setPosition(Vec2(-55, -25) * float(i / 3) + Vec2(-30, 25) * float(i % 3));
        m_backup[i]->setOpacity(255);
        m_backup[i]->setLocalZOrder(-int(m_backup[i]->getPositionY()));
    }
    Figure* bearer = m_backup[1];
    // A second call would otherwise hang another pole and flag on him.
    bearer->removeAllChildren();
    Sprite* pole = CCLoadSprite::createSprite("flagpole.png");
    pole->setAnchorPoint({0.5f, 0});
    pole->setPosition(Vec2(bearer->getContentSize()) / 2);
    bearer->addChild(pole);
    if (SpriteFrame* frame = CCLoadSprite::loadNationalFlag(ownCountry(), m_column)) {
        Sprite* flag = CCFlagWaveSprite::create(frame);
        flag->setAnchorPoint({0, 1});
        flag->setScale(0.5f);
        flag->setPosition(pole->getPosition() + Vec2(0, pole->getContentSize().height));
        bearer->addChild(flag);
    }
}

void CityTroops::moveColumn(Vec2 target, float speed, std::function<void()> then) {
    const float seconds = m_column->getPosition().distance(target) / speed;
    for (auto& soldier : m_backup) soldier->march("NE");
    // An earlier move is dropped together with its `then`.
    m_column->stopAllActions();
    m_column->runAction(Sequence::create(MoveTo::create(seconds, target), CallAction::create(std::move(then))));
    m_city.onMoveToPos(target.x, target.y, kMoveCentre, seconds - 0.1f, 0.8f, true, true);
}

// Rank by rank through the gate.
void CityTroops::troopsEnterCity() {
    if (!m_column) {
        showBackUpTroops();
        // By the time this calls itself again m_column exists, so it goes on below.
        return moveColumn(kGate, 200, [this] { troopsEnterCity(); });
    }
    moveColumn(kInside, 100, [] {});
    // The last rank starts to fade at 4 * 0.6 = 2.4 seconds and is gone at 2.9, just before the
    // timer hides the column.
    for (int i = 0; i < 15; ++i) m_backup[i]->runAction(Sequence::create(DelayTime::create(i / 3 * 0.6f), FadeOut::create(0.5f)));
    m_cartoon.once(3, [this] {
        m_column->setVisible(false);
        for (auto [id, count] : {std::pair("107000", 310), {"107100", 300}, {"107200", 300}})
            if (ArmyInfo* army = troopState().getArmyInfo(id)) army->free = count;
        // The counts have to be set by now: troopsShownChanged makes refreshSoldiers() read them.
        postNotification(notice::armyChanged);
        postNotification(notice::troopsShownChanged);
        tellGuide("backup_troops2");
        postNotification(notice::guideRepair);
    });
}
