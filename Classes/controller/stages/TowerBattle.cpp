/*
 * Runs a battle in fixed steps of kStep, with all times counted from the number of steps taken.
 * Each step pays Charge, lets waves in, gives every turret and the called soldiers their turn, and
 * then moves the zombies and tests for victory. Orders such as build, upgrade and cast come
 * between steps and change the same turrets, zombies and Charge. Zombies that fall stay in the
 * list with no health until the walk at the end of the step, so pointers to them hold during the
 * turns; soldiers remember theirs by id from one step to the next.
 */
#include "TowerBattle.h"

// clang-format off
constexpr ZombieKind zombieKinds[] = {
    // figure  health speed defence attack
    {"banman",  420,  38,   40,     60},
    {"dog",     240,  70,   20,     40},
    {"gunman",  560,  36,   60,     110},
    {"redman",  700,  48,   50,     90},
    {"pangman", 1600, 27,   80,     120},
    {"tongman", 2800, 24,   110,    160},
};
// clang-format on

const ZombieKind& zombieKind(int kind) { return zombieKinds[std::clamp(kind, 1, int(std::size(zombieKinds))) - 1]; }

// With 250 at the start and 100 for a turret, two can be built at once; without kills or extra
// Charge the third has to wait 25 seconds.
constexpr double kChargeASecond = 2, kChargeAKill = 10;
// Seconds between two zombies of a wave, over all roads together: with two roads, each gets one
// every 1.8 seconds.
constexpr double kBetweenZombies = 0.9;
constexpr double kSlowBy = 0.4, kSlowSeconds = 2;
constexpr int kBlowsForSkills = 5;
constexpr double kSkillSeconds = 6;
constexpr double kHurry = 1.5;                 // as fast
constexpr double kHelp = 0.2, kHealing = 0.1;  // of a turret's attack; of a soldier's health, each blow
constexpr int kSoldiers = 2;
constexpr double kSoldierReach = 34, kSoldierReturns = 10, kSoldierSpeed = 70;

// m_map is declared before m_turrets, so its places can be counted here, while `map` has already
// been moved from. There is one turret for each place and the vector keeps its size, so an index
// is the place's number.
TowerBattle::TowerBattle(const StageConfig& stage, TowerMap map, unsigned seed, double extraCharge, double coolsFaster,
                         const TowerSkills& skills)
    : m_stage(stage), m_map(std::move(map)), m_skills(skills), m_seed(seed), m_charge(kFirstCharge + extraCharge),
      m_coolsFaster(coolsFaster), m_turrets(m_map.places.size()) {
    for (const auto& road : m_map.roads) {
        double length = 0;
        for (size_t i = 1; i < road.size(); ++i) length += road[i].distance(road[i - 1]);
        m_lengths.push_back(length);
    }
    // This needs m_skills and m_coolsFaster to be set. A skill that cools for 50 seconds, 25 per
    // cent faster, takes 50 / 1.25 = 40.
    for (size_t skill = 0; skill < m_readyAt.size(); ++skill) m_readyAt[skill] = StageConfig::kReadySeconds + coolsIn(int(skill));
}

// --- the road

Vec2 TowerBattle::pointOf(int road, double walked) const {
    // Uses up `walked` leg by leg: with legs of 100 and 50, 120 lies 20 into the second, at 0.4 of
    // it. Past the end it gives the last point.
    const auto& points = m_map.roads[road];
    for (size_t i = 1; i < points.size(); ++i) {
        const double leg = points[i].distance(points[i - 1]);
        // As the comparison is strict, a leg of no length is passed over and never divided by.
        if (walked < leg) return points[i - 1].lerp(points[i], float(walked / leg));
        walked -= leg;
    }
    return points.back();
}

// Tries a point every 5 along each road, which is close enough for a post. It needs a first road
// with at least one point.
Vec2 TowerBattle::nearestRoad(Vec2 place) const {
    constexpr double kPiece = 5;
    Vec2 nearest = m_map.roads[0][0];
    for (int road = 0; road < int(m_map.roads.size()); ++road)
        for (double walked = 0, all = m_lengths[road]; walked < all; walked += kPiece)
            if (const Vec2 point = pointOf(road, walked); point.distance(place) < nearest.distance(place)) nearest = point;
    return nearest;
}

// Counts pieces of 10 whose beginning is in range, so it is an estimate, good for comparing
// places. A straight road through the middle of a range of 150 gives about 300.
double TowerBattle::covered(Vec2 place, double range) const {
    constexpr double kPiece = 10;
    double length = 0;
    for (int road = 0; road < int(m_map.roads.size()); ++road)
        for (double walked = 0, all = m_lengths[road]; walked < all; walked += kPiece)
            if (pointOf(road, walked).distance(place) <= range) length += kPiece;
    return length;
}

// --- turrets

int TowerBattle::turretCount() const {
    return int(std::ranges::count_if(m_turrets, [](const Turret& turret) { return turret.level > 0; }));
}

static Vec2 beside(int soldier) { return soldier == 0 ? Vec2(-12, 8) : Vec2(12, -8); }

// All refusals come before the Charge is taken, so false leaves the battle as it was. The limit of
// kMostTurrets doesn't hold in the city.
bool TowerBattle::build(int place, const TurretCard& card) {
    if (isOver() || place < 0 || place >= int(m_turrets.size()) || m_turrets[place].level > 0 ||
        (!m_isInCity && turretCount() >= kMostTurrets) || m_charge < kPrices[0])
        return false;
    m_charge -= kPrices[0];
    Turret& turret = m_turrets[place] = {.card = card, .level = 1, .nextBlow = time()};
    if (card.kind != kGuardPost) return true;

    // The soldiers begin at their post, as they don't fight while they walk.
    const Vec2 post = nearestRoad(m_map.places[place]);
    for (int i = 0; i < kSoldiers; ++i)
        turret.soldiers.push_back({.health = turret.fullHealth(), .at = post + beside(i), .post = post + beside(i)});
    return true;
}

bool TowerBattle::upgrade(int place) {
    if (isOver() || place < 0 || place >= int(m_turrets.size())) return false;
    Turret& turret = m_turrets[place];
    // kPrices[0] pays for level 1, so the present level is the index of the next one's price: from
    // 1 to 2 costs 150.
    if (turret.level < 1 || turret.level >= kTopLevel || m_charge < kPrices[turret.level]) return false;
    m_charge -= kPrices[turret.level];
    // Soldiers gain what full health gains and keep their wounds: if it rises from 200 to 300, one
    // with 50 left has 150. The fallen get the new full health when they return.
    const double before = turret.fullHealth();
    ++turret.level;
    for (Soldier& soldier : turret.soldiers)
        if (soldier.health > 0) soldier.health += turret.fullHealth() - before;
    return true;
}

bool TowerBattle::movePost(int place, Vec2 at) {
    if (isOver() || place < 0 || place >= int(m_turrets.size()) || m_turrets[place].soldiers.empty()) return false;
    const Vec2 post = nearestRoad(at);
    constexpr double kBesideRoad = 60;
    if (post.distance(at) > kBesideRoad || post.distance(m_map.places[place]) > m_turrets[place].card.range) return false;
    for (int i = 0; i < kSoldiers; ++i) {
        Soldier& soldier = m_turrets[place].soldiers[i];
        // Whoever is held must be let go before the id is cleared, or he would stand there for
        // good, as walk() passes over the held. The soldiers' own position stays, and they walk to
        // the new post in their turns.
        if (Zombie* zombie = find(soldier.holds)) zombie->isHeld = false;
        soldier.holds = 0;
        soldier.post = post + beside(i);
    }
    return true;
}

// It first builds all that may stand, the kinds in turn, and then takes the cheapest upgrade.
void TowerBattle::playByItself(const std::vector<TurretCard>& cards) {
    if (cards.empty() || isOver()) return;
    const int count = turretCount();
    if (count < std::min(kMostTurrets, int(m_turrets.size()))) {
        if (m_charge < kPrices[0]) return;
        std::vector<const TurretCard*> inTurn;
        for (int kind = kShooter; kind <= kHelper; ++kind)
            if (const auto card = std::ranges::find(cards, kind, &TurretCard::kind); card != cards.end()) inTurn.push_back(&*card);
        // The first card of each kind serves, and the number of turrets standing picks the kind:
        // with four kinds and five turrets, 5 % 4 = 1 gives the second.
        const TurretCard& card = inTurn.empty() ? cards[0] : *inTurn[count % inTurn.size()];
        int best = -1;
        // Below zero, so that even a place that covers no road can be chosen.
        double most = -1;
        for (int place = 0; place < int(m_turrets.size()); ++place)
            if (m_turrets[place].level == 0)
                if (const double length = covered(m_map.places[place], card.range); length > most) {
                    best = place;
                    most = length;
                }
        build(best, card);
        return;
    }
    // Prices rise with the level, so the lowest level is the cheapest. If all are at the top this
    // stays -1, which upgrade() refuses.
    int cheapest = -1;
    for (int place = 0; place < int(m_turrets.size()); ++place)
        if (const int level = m_turrets[place].level; level > 0 && level < kTopLevel)
            if (cheapest < 0 || level < m_turrets[cheapest].level) cheapest = place;
    upgrade(cheapest);
}

// --- skills

bool TowerBattle::cast(int skill, Vec2 at, const TurretCard& soldiers) {
    // `skill` is an index from 0 to 2, not the id of the skill.
    const TowerSkill& kind = m_skills[skill];
    if (isOver() || coolingLeft(skill) > 0 || m_charge < kind.cost) return false;
    m_charge -= kind.cost;
    m_readyAt[skill] = time() + coolsIn(skill);
    const double until = time() + kind.lasts;
    if (kind.effect == TowerSkill::kSlow && kind.area == TowerSkill::kAllZombies) m_allSlowUntil = until;
    else if (kind.effect == TowerSkill::kSlow) m_fields.push_back({at, until, kind.reach});
    else if (kind.effect == TowerSkill::kHurry) m_hurryUntil = until;
    else {
        // Those called before must release their zombies before they are replaced, since nobody
        // else would.
        release(m_called);
        m_called = {.card = soldiers, .level = 1};
        m_calledUntil = until;
        for (Vec2 place : {Vec2(-16, 0), Vec2(16, 4), Vec2(0, -16)})
            m_called.soldiers.push_back({.health = m_called.fullHealth(), .at = at + place, .post = at + place});
    }
    return true;
}

void TowerBattle::release(Turret& turret) {
    // Zombies' numbers begin at 1, so a soldier with 0 finds nobody.
    for (const Soldier& soldier : turret.soldiers)
        if (Zombie* zombie = find(soldier.holds)) zombie->isHeld = false;
    turret.soldiers.clear();
}

// Slowness doesn't add up, the strongest counts: a shot's 0.6 inside a field of 0.4 stays 0.6.
double TowerBattle::slownessOf(const Zombie& zombie) const {
    const double own = time() < zombie.slowUntil ? zombie.slowBy : 0;
    const bool isInField = std::ranges::any_of(m_fields, [&](const Field& field) { return field.at.distance(zombie.at) <= field.reach; });
    return isInField || time() < m_allSlowUntil ? std::max(own, kSlowBy) : own;
}

// --- blows

double TowerBattle::roll() {
    // Unsigned arithmetic wraps, which the series relies on. The low 8 bits are dropped, as they
    // repeat soonest in such a generator; the result is at least 0 and below 1.
    m_seed = m_seed * 1664525u + 1013904223u;
    return double(m_seed >> 8) / (1 << 24);
}

// Attack 100 against defence 25 does 10000 / 125 = 80, and 120 if it is critical at 150 per cent.
// A miss takes one roll and a hit two, so changing the order or number of blows changes all later
// luck.
double TowerBattle::blow(double attack, double defence, double hit, double dodge, double crit, double harder) {
    if (attack <= 0 || roll() * 100 >= hit - dodge) return 0;
    const double damage = attack * attack / (attack + defence);
    return roll() * 100 < crit ? damage * harder / 100 : damage;
}

// The pointer is good until m_zombies grows in beginWaves() or shrinks in walk().
TowerBattle::Zombie* TowerBattle::find(int id) {
    const auto found = std::ranges::find(m_zombies, id, &Zombie::id);
    return found == m_zombies.end() || found->health <= 0 ? nullptr : &*found;
}

// The one in range that is nearest the base.
TowerBattle::Zombie* TowerBattle::targetOf(Vec2 place, double range) {
    Zombie* nearest = nullptr;
    double least = 0;
    for (Zombie& zombie : m_zombies) {
        if (zombie.health <= 0 || zombie.at.distance(place) > range) continue;
        // What is left of the road is compared, not what was walked, because roads differ in
        // length.
        const double left = m_lengths[zombie.road] - zombie.walked;
        if (!nearest || left < least) {
            nearest = &zombie;
            least = left;
        }
    }
    return nearest;
}

void TowerBattle::hurt(Zombie& zombie, double damage) {
    // One who has already fallen must not pay Charge or be reported a second time.
    if (zombie.health <= 0) return;
    zombie.health -= damage;
    if (zombie.health > 0) return;
    m_charge += kChargeAKill;
    m_events.push_back({Event::kFell, 0, zombie.id, zombie.at, m_acting});
}

void TowerBattle::defendCity(const std::set<int>& gone) {
    m_isInCity = true;
    m_gone = gone;
    // Waves are skipped while all their numbers are gone. With waves of 3 and 4 and 1 to 3 gone,
    // it stops at the second with m_lastId 3, so beginWaves() numbers that wave from 4, just as it
    // was counted here.
    for (int number = 0; m_wave < waves(); ++m_wave) {
        int left = 0;
        for (auto [kind, count] : m_stage.waves[m_wave])
            for (int i = 0; i < count; ++i) left += !gone.contains(++number);
        if (left > 0) break;
        m_lastId = number;
    }
    // The clock is set as if the skipped waves had passed, which leaves kReadySeconds until the
    // next one begins.
    m_steps = long((StageConfig::kWaveSeconds * m_wave) / kStep);
}

void TowerBattle::stand(int place, const TurretCard& card) {
    // build() refuses a place that is taken, so it is cleared first; the price is given
    // beforehand, so the turret costs nothing.
    leave(place);
    m_charge += kPrices[0];
    build(place, card);
}

void TowerBattle::leave(int place) {
    release(m_turrets[size_t(place)]);
    m_turrets[size_t(place)] = {};
}

// Helpers don't add up. One gives 1.2, and 1.3 while its second skill of 10 per cent lasts.
double TowerBattle::helpFor(Vec2 place) const {
    double help = 0;  // the best one's
    for (size_t i = 0; i < m_turrets.size(); ++i)
        if (const Turret& turret = m_turrets[i];
            turret.level > 0 && turret.card.kind == kHelper && m_map.places[i].distance(place) <= turret.card.range)
            help = std::max(help, kHelp + skilled(turret, kHelper, 1));
    return 1 + help;
}

// At a blow each second, the fifth renews the skill after 5 seconds, before its 6 are over, so it
// goes on without a gap.
void TowerBattle::countBlow(Turret& turret) {
    if (++turret.blows % kBlowsForSkills != 0 || turret.card.skills[0] <= 0) return;
    turret.skilledUntil = time() + kSkillSeconds;
    // The place is worked out from the turret's address in m_turrets, where m_called doesn't lie.
    if (&turret != &m_called) m_events.push_back({Event::kSkilled, int(&turret - m_turrets.data())});
}

double TowerBattle::skilled(const Turret& turret, TurretKind kind, int number) const {
    return turret.card.kind == kind && time() < turret.skilledUntil ? turret.card.skills[number] / 100 : 0;
}

void TowerBattle::act(int place) {
    Turret& turret = m_turrets[place];
    const TurretCard& card = turret.card;
    if (turret.level < 1) return;
    if (card.kind == kGuardPost) return actWithSoldiers(turret, m_map.places[place]);
    if (time() < turret.nextBlow || card.speed <= 0) return;
    const Vec2 from = m_map.places[place];
    if (card.kind == kHelper) {
        for (Turret& other : m_turrets)
            for (Soldier& soldier : other.soldiers)
                if (soldier.health > 0 && soldier.at.distance(from) <= card.range)
                    soldier.health =
                        std::min(other.fullHealth(), soldier.health + other.fullHealth() * kHealing * (1 + skilled(turret, kHelper, 0)));
        turret.nextBlow = time() + 10 / card.speed;
        countBlow(turret);
        return;
    }
    Zombie* target = targetOf(from, card.range);
    // nextBlow isn't touched without a target, so a turret that has waited shoots as soon as one
    // comes.
    if (!target) return;
    // Counted before the rest is reckoned, so the fifth blow already has the skill's help.
    countBlow(turret);
    // Speed 10 gives 1 second; hurried it is 0.67, and with a skill of 25 per cent besides, 0.53.
    turret.nextBlow = time() + 10 / card.speed / (time() < m_hurryUntil ? kHurry : 1) / (1 + skilled(turret, kShooter, 1));
    m_events.push_back({Event::kShot, place, target->id, target->at});
    const double attack = card.attack * turret.strength() * helpFor(from) * (1 + skilled(turret, kShooter, 0));
    // The slowing comes before the dice, so a shot that misses slows as well.
    if (card.kind == kSlower) {
        target->slowUntil = time() + kSlowSeconds * (1 + skilled(turret, kSlower, 1));
        target->slowBy = kSlowBy * (1 + skilled(turret, kSlower, 0));
    }
    hurt(*target, blow(attack, zombieKind(target->kind).defence * m_stage.toughness, card.hit, 0, card.crit, card.harder));
}

// Each holds one zombie, and they strike each other until one falls.
void TowerBattle::actWithSoldiers(Turret& turret, Vec2 from) {
    const TurretCard& card = turret.card;
    for (Soldier& soldier : turret.soldiers) {
        if (soldier.health <= 0) {
            if (time() < soldier.backAt) continue;
            soldier = {.health = turret.fullHealth(), .at = soldier.post, .post = soldier.post};
        }
        if (const double left = soldier.at.distance(soldier.post); left > 0) {
            // A step covers 1.75. The limit of 1 puts him exactly on his post, so that the
            // distance becomes 0 and he can fight.
            soldier.at = soldier.at.lerp(soldier.post, float(std::min(1., kSoldierSpeed * kStep / left)));
            continue;
        }
        Zombie* zombie = find(soldier.holds);
        // His zombie may have fallen to someone else since his last turn. He then takes the first
        // free one in the list, not the nearest.
        if (!zombie) {
            soldier.holds = 0;
            for (Zombie& passing : m_zombies)
                if (passing.health > 0 && !passing.isHeld && passing.at.distance(soldier.at) <= kSoldierReach * m_map.scale) {
                    zombie = &passing;
                    break;
                }
            if (!zombie) continue;
            zombie->isHeld = true;
            soldier.holds = zombie->id;
            soldier.nextBlow = time();
            zombie->nextBlow = time() + 0.5;
        }
        const ZombieKind& kind = zombieKind(zombie->kind);
        if (time() >= soldier.nextBlow && card.speed > 0) {
            soldier.nextBlow = time() + 10 / card.speed;
            countBlow(turret);
            hurt(*zombie,
                 blow(card.attack * turret.strength() * helpFor(from),
                      kind.defence * m_stage.toughness,
                      card.hit,
                      0,
                      card.crit,
                      card.harder));
        }
        // His own blow may just have felled it; it is still in the list, so it can be asked.
        if (zombie->health <= 0 || time() < zombie->nextBlow) continue;
        zombie->nextBlow = time() + 1;
        const double taken = blow(kind.attack * m_stage.toughness, card.defence, 100, card.dodge, 0, 100);
        soldier.health -= taken / (1 + skilled(turret, kGuardPost, 0));
        // What is thrown back can fell the zombie too; the soldier finds that out at his next
        // turn.
        hurt(*zombie, taken * skilled(turret, kGuardPost, 1));
        if (soldier.health > 0) continue;
        zombie->isHeld = false;
        soldier.holds = 0;
        // Called soldiers are due back just when step() sends them away, so they don't rise again.
        soldier.backAt = &turret == &m_called ? m_calledUntil : time() + kSoldierReturns;
    }
}

// --- zombies

void TowerBattle::beginWaves() {
    if (m_wave < waves() && time() >= StageConfig::kReadySeconds + StageConfig::kWaveSeconds * m_wave) {
        double at = time();
        int road = 0;
        for (auto [kind, count] : m_stage.waves[m_wave])
            for (int i = 0; i < count; ++i, at += kBetweenZombies) {
                // Those who are gone still use up a number, a moment and a turn of the roads, so
                // the others come when and where they would have.
                if (!m_gone.contains(++m_lastId)) m_newcomers.push_back({at, kind, road % int(m_map.roads.size()), m_lastId});
                ++road;
            }
        ++m_wave;
        m_events.push_back({Event::kWave});
    }
    // Whoever is due moves to m_zombies while being removed here. That may move the whole list in
    // memory, so no pointer to a zombie may be kept across this.
    std::erase_if(m_newcomers, [this](const Newcomer& newcomer) {
        if (time() < newcomer.time) return false;
        const double health = zombieKind(newcomer.kind).health * m_stage.toughness;
        m_zombies.push_back({.id = newcomer.id,
                             .kind = newcomer.kind,
                             .road = newcomer.road,
                             .health = health,
                             .full = health,
                             .at = pointOf(newcomer.road, 0)});
        return true;
    });
}

void TowerBattle::walk() {
    for (Zombie& zombie : m_zombies) {
        if (zombie.health <= 0 || zombie.isHeld) continue;
        const ZombieKind& kind = zombieKind(zombie.kind);
        // At scale 1 a speed of 38 makes 0.95 a step, and 0.57 when slowed by 0.4.
        zombie.walked += kind.speed * m_map.scale * kStep * (1 - slownessOf(zombie));
        const Vec2 next = pointOf(zombie.road, zombie.walked);
        // One who hasn't moved keeps his old heading instead of one without direction.
        if (next != zombie.at) zombie.heading = next - zombie.at;
        zombie.at = next;
        if (zombie.walked < m_lengths[zombie.road]) continue;
        if (!m_isInCity) m_health -= damageOf(zombie.kind);
        // Set directly and not by hurt(), so an arrival pays no Charge and isn't reported as a
        // fall.
        zombie.health = 0;
        m_events.push_back({Event::kArrived, 0, zombie.id, zombie.at});
    }
    std::erase_if(m_zombies, [](const Zombie& zombie) { return zombie.health <= 0; });
}

void TowerBattle::step() {
    if (isOver() || m_map.roads.empty() || m_stage.waves.empty()) return;
    ++m_steps;
    m_charge += kChargeASecond * kStep;
    beginWaves();
    std::erase_if(m_fields, [this](const Field& field) { return time() >= field.until; });
    if (time() >= m_calledUntil) release(m_called);
    // hurt() reads m_acting to say who felled a zombie; it must be -1 again before the called
    // soldiers strike.
    for (m_acting = 0; m_acting < int(m_turrets.size()); ++m_acting) act(m_acting);
    m_acting = -1;
    if (!m_called.soldiers.empty()) actWithSoldiers(m_called, m_called.soldiers[0].at);
    walk();
    // An empty road isn't enough, as it may be a pause between waves: the last must have begun and
    // all its newcomers have come. Health is tested too, since the last zombie may have taken the
    // rest of it.
    m_isWon = m_health > 0 && m_wave == waves() && m_newcomers.empty() && m_zombies.empty();
}
