/*
 * Draws marches as crowds of single figures: an army in blocks behind its leader, or a horde laid
 * out by a record. Figures are placed from the head of the march backwards along m_back, and in an
 * army m_length grows with each part added. As the army leaves, figures still behind the start
 * stay hidden until the moving node has carried them past it. attack() fixes the target, sends the
 * figures to their places and, for an army, sets up shots, effects and losses to run over the
 * fight. The map marks of an army's fight are taken off in onExit.
 */
#include "MarchArmy.h"
#include "Ext/GUI/BAMovieClip.h"
#include "Ext/GUI/SpriteEffects.h"
#include "SkeletonActors.h"
#include "battleEffects.h"
#include "controller/download/DynamicResourceController.h"
#include "controller/items/ToolController.h"
#include "records/heroes/HeroState.h"
#include "scene/battle/AttackEffectManager.h"
#include "scene/world/MapTiles.h"
#include "scene/world/mapKit.h"
#include "scene/world/marchSprites.h"

namespace {
// The values are the keys of a march's soldiers and, less one, the index into classFigures and
// into the seconds of spreadAroundCity: kShooters is 3 and finds the third entry. Reordering one
// means reordering them all.
enum SoldierClass { kInfantry = 1, kLaunchers, kShooters, kVehicles };
// kPace is in view points a second, so 120 points take two seconds; kLossCheck is in seconds.
constexpr float kFileGap = 40, kBlockGap = 50, kPace = 60, kLossCheck = 0.5f;

constexpr const char* classFigures[] = {"a010_0", "a020_0", "a030_1", "zhanche_0"};

// In a block whose front is at the origin and whose rows go back along x.
Vec2 placeInBlock(int row, int column, int columns, int spacing) { return Vec2(row * spacing, (column - (columns - 1) / 2.f) * kFileGap); }

// Figures are painted in eight directions: this corner makes of a way two that they can walk.
Vec2 cornerBetween(Vec2 from, Vec2 to) {
    // Splits the way into a diagonal part, with equal x and y, and a straight rest. From (0, 0) to
    // (100, 30) the diagonal is (30, 30), so the corner is (30, 30), diagonal first, or (70, 0),
    // straight first. The dice choose between them only if the way is wider than high; otherwise
    // the straight part comes first.
    const Vec2 way = to - from;
    const float slant = std::min(std::abs(way.x), std::abs(way.y));
    const Vec2 diagonal{std::copysign(slant, way.x), std::copysign(slant, way.y)};
    return std::abs(way.x) > std::abs(way.y) && randomInt(0, 1) ? from + diagonal : to - diagonal;
}

void repeatOn(Node* node, float first, float interval, int times, const std::function<void()>& call) {
    // All the calls are laid on the node at once as separate delayed actions, so they end with the
    // node. With first 0.4, interval 2.6 and 4 times they come at 0.4, 3.0, 5.6 and 8.2 seconds.
    for (int i = 0; i < times; ++i) node->runAction(callAfter(first + interval * float(i), call));
}

// Null while the world map isn't there.
MapTiles* shownTiles() { return WorldMapView::instance() ? &WorldMapView::instance()->tiles() : nullptr; }
}

MarchCrowd* MarchCrowd::create(const MarchInfo& march) {
    if (isArmyMarch(march)) return autoreleased(new MarchArmy(march));
    return isZombieMarch(march) ? autoreleased(new MarchZombie(march)) : nullptr;
}

bool MarchCrowd::isHit(Vec2 viewPoint) const {
    // The point is moved into the crowd's own space by subtraction alone, which holds as long as
    // the crowd is neither scaled nor turned. Hidden soldiers can't be hit, and neither can the
    // leader, who isn't a Soldier.
    return std::ranges::any_of(getChildren(), [point = viewPoint - getPosition()](const Node* child) {
        return child->isVisible() && dynamic_cast<const Soldier*>(child) && child->getPosition().distance(point) < kFileGap;
    });
}

// --- on the way

MarchArmy::MarchArmy(const MarchInfo& march) : MarchCrowd(march), m_uuid(march.uuid) {
    // The order matters: the skin must be known before soldiers are made, and the leader must take
    // his place before the blocks, as each part starts where m_length stands.
    wearSkin(toInt(march.skinId));
    if (march.hasLeader) addLeader(march);
    // leaderSoldiers is used on the way if it has entries; in a battle the whole of soldiers is
    // shown.
    const auto& troops = march.drawState == kDrawBattle || march.leaderSoldiers.empty() ? march.soldiers : march.leaderSoldiers;
    // The order here is the marching order, from the front to the back.
    for (int kind : {kInfantry, kVehicles, kLaunchers, kShooters})
        if (const auto found = troops.find(kind); found != troops.end()) addPhalanx(kind, found->second.total);
    if (m_blocks.empty() && !m_leader) addPhalanx(kInfantry, 1);  // nobody has told who they are
    if (march.officer != "216000") return;
    for (const Phalanx& block : m_blocks)  // the king's
        for (Soldier* soldier : block.soldiers) placeOn(soldier, particleSet("duilie_1", 0), Vec2(soldier->getContentSize()) / 2, -1);
}

// Until its pack has come, the soldiers look as always.
void MarchArmy::wearSkin(int state) {
    const auto& skins = tools().customSkinMap;
    const auto found = skins.find(state);
    if (found == skins.end() || !found->second.hasSoldier()) return;
    const ToolCustomSkin& skin = found->second;
    if (!artPacks().checkMainCityResource(skin.effectartSoldier, skin.md5Soldier, true)) return;
    m_skin = skin.effectartSoldier;
    CCLoadSprite::autoDoResourceByPath("dresource/" + m_skin + ".plist", this);
}

void MarchArmy::addLeader(const MarchInfo& march) {
    // A bare node carries the figure, the flag and the badge, so that attack() can move them as
    // one.
    m_leader = placeOn(this, Node::create(), turnedBy({m_length, 0}, m_back), 1000);
    m_leader->setName("leader");
    // The leader takes 60 and a gap of 50: with m_length at 5 to begin with, the first block
    // starts at 115.
    m_length += 60 + kBlockGap;
    if (QJArmyLeaderNode* figure = QJArmyLeaderNode::create(march.uuid)) {
        figure->setTouchEnabled(false);  // the map looks for taps
        figure->setAnchorPoint({});
        placeOn(m_leader, figure, {})
            ->setSpineState("leader_0", heroConfig(std::to_string(march.heroId)).pic, world().getArmyDirectionByInfo(march), true);
    }
    if (!isInTutorial()) {
        Sprite* pole = placeOn(m_leader, CCLoadSprite::createSprite("flagpole.png"), {-18, -10}, -1);
        pole->setAnchorPoint({0.5f, 0});
        if (SpriteFrame* cloth = CCLoadSprite::loadNationalFlag(march.countryFlag, this)) {
            Sprite* flag = placeOn(m_leader, CCFlagWaveSprite::create(cloth), {-18, pole->getContentSize().height - 14}, -1);
            flag->setAnchorPoint({0, 1});
            // Makes the cloth 44 wide whatever the size of its picture: one of 88 is halved.
            flag->setScale(44 / flag->getContentSize().width);
        }
    }
    if (march.owner != kForeignMarch && march.heroId) addHeroBadge(m_leader, march.heroId, {0, 120});
}

void MarchArmy::addPhalanx(int kind, int total) {
    // Two rows of three unless the class says otherwise. Vehicles grow with their number: 9,999
    // make one row of three, 10,000 two rows of three, and 50,001 two rows of five.
    Phalanx block{kind, 2, 3, 50, {}};
    if (kind == kLaunchers) block = {kind, 1, 3, 60, {}};
    if (kind == kVehicles) block = {kind, total < 10000 ? 1 : 2, total > 50000 ? 5 : 3, 30, {}};
    for (int row = 0; row < block.rows; ++row)
        for (int column = 0; column < block.columns; ++column) {
            // The place is laid out along x behind what is already there, then turned to the
            // march's way. The z order of 1000 less y paints a soldier lower on the screen over
            // one higher up: y -20 gives 1020, y 20 gives 980.
            const Vec2 place = turnedBy(placeInBlock(row, column, block.columns, block.spacing) + Vec2(m_length, 0), m_back);
            block.soldiers.push_back(
                placeOn(this, Soldier::create(classFigures[kind - 1], turnedBy({-1, 0}, m_back), m_skin), place, 1000 - int(place.y)));
        }
    m_length += float(block.rows * block.spacing) + kBlockGap;
    m_blocks.push_back(std::move(block));
}

void MarchArmy::leave(Vec2 start) {
    for (const Phalanx& block : m_blocks) m_inside.insert(m_inside.end(), block.soldiers.begin(), block.soldiers.end());
    for (Node* soldier : m_inside) soldier->setVisible(false);
    // Done once without waiting for the timer, so that figures already past the start don't vanish
    // for a moment.
    showThoseOut(start);
    if (!m_inside.empty()) schedule([this, start](float) { showThoseOut(start); }, "leaving", 0.1f);
}

void MarchArmy::showThoseOut(Vec2 start) {
    constexpr float kJustOut = 20;
    const Vec2 way = getPosition() - start;
    const float walked = way.length();
    std::erase_if(m_inside, [&](Node* soldier) {
        // How far the figure has got past the start, measured along the way walked. One that
        // stands 115 behind the head is at -15 after 100 and stays hidden; after 130 it is at 15
        // and comes out. The max keeps the division sound while the march hasn't moved.
        const float beyond = walked + soldier->getPosition().dot(way) / std::max(walked, 1.f);
        if (beyond <= 0) return false;
        soldier->setVisible(true);
        // Only those who have just come out fade in. If the march is first seen well on its way,
        // those farther than 20 past the start show at once.
        if (beyond < kJustOut) {
            soldier->setOpacity(0);
            soldier->runAction(FadeIn::create(1.2f));
        }
        return true;
    });
    if (m_inside.empty()) unschedule("leaving");
}

// --- the fight

// Where attackers gather at their target: at its walls, or near its middle, on the side that they come from.
static Vec2 frontAt(WorldCityType type, Vec2 target) {
    if (type == kThroneTile) {
        constexpr Vec2 walls{327, 203};
        // The walls are an ellipse with these half axes, and the result is where the line from the
        // target's middle to the head crosses it: for a target at (654, 0) the ratio is 2 and the
        // front is (327, 0). If the head is already inside, the max makes the front the origin, so
        // nobody walks back out.
        return target - target / std::max(1.f, std::hypot(target.x / walls.x, target.y / walls.y));
    }
    const Vec2 corner = type == kMonsterTile || type == kBossTile ? Vec2(30.72f, 15.36f)
                        : type == kTrebuchetTile                  ? Vec2(61.44f, 30.72f)
                                                                  : Vec2(51.2f, 25.6f);
    constexpr float kSlope = 26.56505f;  // of a tile's side
    const float way = degreesOf(target);
    // The corner lies on the side away from the target's direction. A way of 180 passes both tests
    // and gives the upper right corner, 90 passes only the first and gives the lower right. kSlope
    // is the angle whose tangent is a half, as each corner is twice as wide as it is high.
    const bool isRight = way >= kSlope && way < 270 - kSlope, isUp = way >= 180 - kSlope && way < 360 - kSlope;
    return target + Vec2(isRight ? corner.x : -corner.x, isUp ? corner.y : -corner.y);
}

void MarchArmy::attack(const MarchInfo& march, Vec2 target) {
    // The index doubles as the sign that the fight has begun, so a second call does nothing and
    // the timers aren't laid twice.
    if (m_targetIndex) return;
    m_targetIndex = march.farIndex();
    m_target = target;
    m_front = frontAt(march.targetType, target);
    const bool atCity = isOneOf(march.targetType, {kCityTile, kVirtualPlayerTile});
    bool burns = false;
    for (Phalanx& block : m_blocks) {
        // Hung on before the block is spread below, so that it is there when the soldier comes to
        // use it.
        for (Soldier* soldier : block.soldiers)
            soldier->onAttack = [this, soldier, kind = block.kind, atCity] { openFire(soldier, kind, atCity); };
        atCity ? spreadAroundCity(block) : spreadInField(block);
        burns |= atCity && isOneOf(block.kind, {kLaunchers, kShooters});
    }
    // At a city he gets there in one second however far it is; elsewhere he walks at kPace.
    if (m_leader)  // he is the first to go in
        m_leader->runAction(Sequence::create(MoveTo::create(atCity ? 1 : m_leader->getPosition().distance(m_front) / kPace, m_front),
                                             FadeOut::create(2.2f),
                                             Hide::create()));
    if (AttackCityEffect* fire = burns ? AttackCityEffect::create() : nullptr)
        placeOn(this, fire, target + Vec2(0, 40), 5000)->runAction(callAfter(3, [fire] { fire->play(); }));
    const bool hasGuns = isOneOf(march.targetType, {kThroneTile, kTrebuchetTile, kTerritoryTile});
    // Targets with guns answer at once and then four times more; a city gives only the four later
    // volleys.
    if (hasGuns) fireBack();
    if (hasGuns || atCity) repeatOn(this, 0.4f, 2.6f, 4, [this] { fireBack(); });
    runAction(callAfter(atCity ? 2.6f : 0, [this] { shownTiles()->addBatchItem(WarFireTag, m_targetIndex); }));
    // Ten seconds at half a second each make 20 checks, from 0 to 9.5.
    repeatOn(this, 0, kLossCheck, int(fightSeconds() / kLossCheck), [this] { takeLosses(); });  // the result may come late
}

// Infantry and vehicles close in as a line each; shooters stand where the march has stopped, launchers behind them.
void MarchArmy::spreadInField(Phalanx& block) {
    const Vec2 forward = turnedBy({-1, 0}, m_back);
    const int count = int(block.soldiers.size());
    std::vector<Soldier*> order = block.soldiers;
    const bool closesIn = isOneOf(block.kind, {kInfantry, kVehicles});
    // Mixed, so that the men don't go to the line in the order in which they marched.
    if (closesIn) std::ranges::shuffle(order, randomSource());
    // Vehicles stop 45 short of the front, where the infantry stands; launchers go 102.4 behind
    // the head of the march.
    const Vec2 place = closesIn                   ? m_front - forward * (block.kind == kVehicles ? 45 : 0)
                       : block.kind == kLaunchers ? forward * -102.4f
                                                  : Vec2();
    for (int i = 0; i < count; ++i) {
        // With as many columns as soldiers, all land in row 0, which makes the one line; the
        // others keep the rows of their block.
        const int columns = closesIn ? count : block.columns;
        const Vec2 from = order[i]->getPosition(),
                   to = place + turnedBy(placeInBlock(i / columns, i % columns, columns, block.spacing), m_back), middle = (from + to) / 2;
        std::vector<Vec2> path{to};
        // Each half of the way gets its own corner, so the four legs stay within the painted
        // directions.
        if (closesIn) path = {cornerBetween(from, middle), middle, cornerBetween(middle, to), to};
        // Makes up what the walk lacks to 0.7 seconds: a shooter with 12 points to go walks 0.2
        // and gets 0.5 more.
        const float aims = block.kind == kShooters ? std::max(0.f, 0.7f - from.distance(to) / kPace) : 0;
        order[i]->spreadTo(std::move(path), kPace, to + forward * kPace, aims);
    }
}

void MarchArmy::spreadAroundCity(Phalanx& block) {
    constexpr float seconds[] = {2.6f, 2.4f, 2.7f, 1};
    const std::vector<Vec2> points = getAttackPoints(block.kind, int(degreesOf(m_target)));
    for (size_t i = 0; i < block.soldiers.size(); ++i) {
        Soldier* soldier = block.soldiers[i];
        // The points are offsets from the city's middle. A soldier for whom there is none stays
        // where he is, with a way and a speed of 0.
        const Vec2 to = i < points.size() ? m_target + points[i] : soldier->getPosition();
        // The speed follows from the distance, so that a whole block arrives together: infantry
        // gets 2.6 seconds, and a man with 260 to go walks at 100.
        soldier->spreadTo({to}, to.distance(soldier->getPosition()) / seconds[block.kind - 1], m_target);
    }
}

void MarchArmy::openFire(Soldier* soldier, int kind, bool atCity) {
    // At a city launchers only show fire at the muzzle, started 0.4, 0.6 or 0.8 seconds from now
    // in turn; elsewhere each sends four rockets. Infantry and vehicles shoot nothing and leave at
    // the next test.
    if (kind == kLaunchers) {
        if (atCity) soldier->runAction(callAfter(0.4f + 0.2f * float(m_launchers++ % 3), [this, soldier] { addMuzzleFire(soldier); }));
        else repeatOn(soldier, 0.4f, 2.6f, 4, [this, soldier] { launch(soldier->getPosition()); });
    }
    if (kind != kShooters) return;
    // Captures by value, as the repeats run long after openFire has returned. At a city the bolts
    // are left out, so a volley is two bullets instead of four shots.
    auto volley = [this, soldier, atCity] {
        for (Arrow::Kind arrow : {Arrow::kBolt, Arrow::kBullet, Arrow::kBolt, Arrow::kBullet})
            if (!atCity || arrow == Arrow::kBullet)
                Arrow::shoot(this, arrow, soldier->getPosition(), m_target + Vec2(randomInt(-20, 20), randomInt(0, 40)), m_targetIndex);
    };
    const float interval = atCity ? 0.5f : 1.3f, delay = atCity ? 0.1f * float(m_shooters++ % 6) : 0;  // not all at once
    volley();
    volley();
    // Six volleys follow the two above. A delay of 0, which the first of six shooters at a city
    // gets, would fire a third at once, so it waits a whole interval instead.
    repeatOn(soldier, delay > 0 ? delay : interval, interval, 6, volley);
}

void MarchArmy::launch(Vec2 from) {
    constexpr float kFlight = 0.7f;
    Node* rocket = placeOn(this, particleSet("daodan_", 4), from + Vec2(0, 30), 9000);
    rocket->setScale(0.5f);
    rocket->setRotation(-degreesOf(m_target - from));
    rocket->runAction(Sequence::create(JumpTo::create(kFlight, m_target - from, 60, 1), RemoveSelf::create()));
    // Scheduled on the army and not on the rocket, which removes itself at the end of its flight.
    runAction(callAfter(kFlight, [this] {
        shownTiles()->delBatchItem(ExplosionTag, m_targetIndex);
        shownTiles()->addBatchItem(ExplosionTag, m_targetIndex);
    }));
}

void MarchArmy::addMuzzleFire(Soldier* soldier) {
    constexpr const char* kRecord = "7000006";
    const std::string pattern = CCCommonUtils::getPropById(kRecord, "effect_name");
    if (pattern.empty()) return;
    AttackEffectManager::shared()->removeAttackEffect(soldier);
    // A way of length 1, by which the fire sits 46 from the soldier's middle towards the target.
    // The max avoids dividing by 0 when he stands on it.
    const Vec2 way = (m_target - soldier->getPosition()) / std::max(1.f, m_target.distance(soldier->getPosition()));
    Sprite* fire = placeOn(soldier, CCLoadSprite::createSprite(numbered(pattern, 0)), Vec2(soldier->getContentSize()) / 2 + way * 46);
    fire->setName("muzzleFire");
    // The picture points up, and rotation runs clockwise: a way of 90 degrees needs no turn, and
    // one of 0 needs 90.
    fire->setRotation(90 - degreesOf(way));
    fire->setScale(float(toDouble(CCCommonUtils::getPropById(kRecord, "scale"))));
    fire->runAction(forever(playFrames(pattern, 0, 5, 0.6f)));
}

void MarchArmy::fireBack() {
    // From around the target to around the origin, which is the head of the march.
    for (int i = 0; i < 10; ++i)
        Arrow::shoot(this,
                     Arrow::kBolt,
                     m_target + Vec2(randomInt(-19, 20), randomInt(-19, 0)),
                     Vec2(randomInt(-99, 100), randomInt(-79, 80)),
                     m_targetIndex);
}

int MarchArmy::fallenOf(int figures, int dead, int total) {
    if (total <= 0 || dead <= 0) return 0;
    // Rounded up, so that the first death already shows. Of 6 figures for 100 men, 1 dead fells
    // one and 50 fell three; 95 would fell six but are held at five, and only 100 fell them all.
    // The 1LL keeps the product from overflowing an int.
    return dead >= total ? figures : int(std::min(figures - 1LL, (1LL * dead * figures + total - 1) / total));  // a survivor is seen
}

void MarchArmy::takeLosses() {
    // Looked up anew at each check, as the numbers may come during the fight or the march may be
    // gone; then nobody falls.
    const MarchInfo* march = world().getMarchInfo(m_uuid);
    const float left = fightSeconds() - kLossCheck * float(m_lossChecks++);
    for (Phalanx& block : m_blocks) {
        if (!march || !march->soldiers.contains(block.kind)) continue;
        const int count = int(block.soldiers.size()),
                  fallen = fallenOf(count, march->soldiers.at(block.kind).dead, march->soldiers.at(block.kind).total);
        // Only before the first one falls: later the front of the list holds the fallen, and
        // mixing it would fell some twice and spare others.
        if (block.fallen == 0 && fallen > 0) std::ranges::shuffle(block.soldiers, randomSource());
        // Spreads the falls evenly but within the time that is left. Six figures with three to
        // fall and 10 seconds left are 2 apart; if the result comes with 1 second left and five
        // must fall, they are 0.2 apart.
        const float pause = std::min(14.f / float(count + 1), left / float(std::max(1, fallen - block.fallen)));
        for (float delay = 0; block.fallen < fallen; delay += pause) block.soldiers[block.fallen++]->fall(delay);
    }
}

void MarchArmy::onExit() {
    // An army that hasn't attacked has no marks to take off, and the map may have gone before it.
    if (MapTiles* tiles = m_targetIndex ? shownTiles() : nullptr)
        for (BatchTagType mark : {MissileTag, ExplosionTag, WarFireTag}) tiles->delBatchItem(mark, m_targetIndex);
    MarchCrowd::onExit();
}

// --- zombies

MarchZombie::MarchZombie(const MarchInfo& march) : MarchCrowd(march), m_record(march.ownerUid) {
    const std::vector<std::string> entries = piecesOf(CCCommonUtils::getPropById(m_record, "monster"), '|');
    for (size_t key = 0; key < entries.size(); ++key) {
        const std::vector<std::string> fields = piecesOf(entries[key], ';');
        // An entry that is too short is left out but still uses up its key, so that the others
        // keep matching the entries of attack_points.
        if (fields.size() < 8) continue;
        // The record's x runs forwards, against m_back, hence the half turn.
        const Vec2 place = turnedBy(Vec2(toInt(fields[6]), toInt(fields[7])), m_back + 180);
        m_zombies[key] = placeOn(this, Soldier::create(fields[0], turnedBy({-1, 0}, m_back)), place, 1000 - int(place.y));
    }
}

float MarchZombie::fightSeconds() const {
    const float seconds = float(toDouble(CCCommonUtils::getPropById(m_record, "attack_time")));
    // A missing time or one of 0 counts as 5 seconds, and a longer one is cut to 5.
    return seconds > 0 ? std::min(seconds, 5.f) : 5;
}

void MarchZombie::attack(const MarchInfo& march, Vec2 target) {
    if (march.targetType != kCityTile) return;
    const std::vector<std::string> places = piecesOf(CCCommonUtils::getPropById(m_record, "attack_points"), '|');
    std::vector<Soldier*> doomed;
    for (auto [key, zombie] : m_zombies) {
        // Without a point of exactly two numbers under its key, the zombie runs straight ahead
        // from where it is, by 143 to 182.
        const std::vector<std::string> xy = key < places.size() ? piecesOf(places[key], ';') : std::vector<std::string>();
        const Vec2 to = xy.size() == 2 ? target + turnedBy(Vec2(toDouble(xy[0]), toDouble(xy[1])), m_back + 180)
                                       : zombie->getPosition() + turnedBy(Vec2(143 + randomInt(0, 39), 0), m_back + 180);
        zombie->spreadTo({to}, to.distance(zombie->getPosition()), target);  // in a second
        doomed.push_back(zombie);
    }
    std::ranges::shuffle(doomed, randomSource());
    // One to four are spared, and a smaller horde may lose nobody. Of ten with two spared, eight
    // fall: four after 1.5 seconds and four after 3.
    doomed.resize(std::max(0, int(doomed.size()) - randomInt(1, 4)));
    for (size_t i = 0; i < doomed.size(); ++i) doomed[i]->fall(i < doomed.size() / 2 ? 1.5f : 3);
}
