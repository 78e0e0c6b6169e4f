// Zombies who stroll through the city. One in a ring of light is worth a tap; what he drops is drawn here and checked by the server.
#include "Ext/CCMathUtils.h"
#include "Ext/GUI/BAMovieClip.h"
#include "Ext/GUI/screenOwner.h"
#include "Ext/LocalController.h"
#include "controller/exploration/ZombieRewards.h"
#include "controller/platform/GATrackingController.h"
#include "controller/platform/SoundController.h"
#include "engine/base/convert.h"
#include "engine/base/random.h"
#include "engine/host/json.h"
#include "engine/host/settings.h"
#include "engine/scene/actions.h"
#include "exploration.h"
#include "records/city/buildingTypes.h"
#include "records/data.h"
#include "scene/cropscene/DozizedoScene.h"
#include "scene/cropscene/cityFlights.h"
#include "view/hud/UIComponent.h"
#include "view/kit/kit.h"
#include <ctime>

namespace {
constexpr const char *kStored = "Zombie_CacheKey_Data", *kKilled = "Zombie_CacheKey_Today_Kill", *kGroup = "Zombie_CacheKey_Group",
                     *kStoredDay = "Zombie_CacheKey_Today";

std::vector<std::string> listOf(const Dictionary& record, const char* key) {
    return CCCommonUtils::splitString(record.getString(key), ",");
}

struct Road {
    std::vector<Vec2> points;
    bool isLoop = true;     // walked for ever; else once, to its end
    bool isAttack = false;  // who has come faces the player
};

struct Kind {
    std::string name;
    int speed = 0;  // points a second
};

int today() {
    const time_t now = time_t(data().getTimeStamp());
    std::tm local{};
    localtime_r(&now, &local);
    return local.tm_mday;
}
}

class CityZombie : public BAMovieClip {
public:
    static CityZombie* create(const Kind& kind, const Road& road, int roadIndex) { return createNode<CityZombie>(kind, road, roadIndex); }
    using BAMovieClip::init;
    bool init(const Kind& kind, const Road& road, int roadIndex);
    void standAtEnd();  // one who had come there before the game was closed: he can't be tapped
    void walk();
    void die(std::function<void()> gone);
    void mark(bool shown) { m_ring->setVisible(shown && !m_isDying); }
    bool isMarked() const { return m_ring->isVisible(); }
    bool isWalker() const { return !m_isDying && !m_stands; }
    int road() const { return m_roadIndex; }

private:
    void face(Vec2 from, Vec2 to, bool isLast);
    void showFrames(const char* heading, bool isMirrored);
    std::string m_kind;
    Road m_road;
    int m_speed = 0, m_roadIndex = 0;
    bool m_isDying = false, m_stands = false;
    CCSafeObject<Node> m_ring;
};

bool CityZombie::init(const Kind& kind, const Road& road, int roadIndex) {
    if (!Sprite::init()) return false;
    m_kind = kind.name;
    m_speed = kind.speed;
    m_road = road;
    m_roadIndex = roadIndex;
    setName(kind.name);
    setAnchorPoint(kAnchorMiddle);
    setPosition(road.points.front());
    showFrames("S", false);
    setScale(1.7f);  // his pictures are the map's
    m_ring = Node::create();
    m_ring->setScaleX(0.4f);
    m_ring->setScaleY(0.2f);
    m_ring->setPosition(getContentSize().width / 2, 25);
    Sprite* light = CCLoadSprite::createSprite("zombie_zhuanquan.png");
    light->runAction(RepeatForever::create(RotateBy::create(2, 180)));
    m_ring->addChild(light, -1000);
    m_ring->setVisible(false);
    addChild(m_ring, -1001);
    return true;
}

void CityZombie::showFrames(const char* heading, bool isMirrored) {
    stop();
    setAnimFrames(fmt::format("{}_{}_move_%d.png", m_kind, heading), 0, 8);
    setFPS(3);
    setLoopCount(-1);
    setFlippedX(isMirrored);
    play();
}

void CityZombie::face(Vec2 from, Vec2 to, bool isLast) {
    if (isLast && m_road.isAttack) return showFrames("S", false);
    const int angle = (int(std::atan2(to.y - from.y, to.x - from.x) * 57.29578f) + 360) % 360;
    if (angle >= 45 && angle <= 134) showFrames("N", false);
    else if (angle >= 225 && angle <= 314) showFrames("S", false);
    else showFrames("W", angle < 45 || angle > 314);
}

void CityZombie::standAtEnd() {
    m_stands = true;
    setPosition(m_road.points.back());
}

// On a loop he begins anywhere, goes to one end, then there and back for ever.
void CityZombie::walk() {
    const std::vector<Vec2>& road = m_road.points;
    const int count = int(road.size()), start = m_road.isLoop ? randomInt(0, count - 1) : 0;
    std::vector<Vec2> way;
    if (!m_road.isLoop) way = road;
    else if (randomInt(0, 1)) {
        for (int i = start; i >= 0; --i) way.push_back(road[size_t(i)]);
        for (int i = 1; i < count; ++i) way.push_back(road[size_t(i)]);
    } else {
        for (int i = start; i < count; ++i) way.push_back(road[size_t(i)]);
        for (int i = count - 2; i >= 0; --i) way.push_back(road[size_t(i)]);
    }
    setPosition(way.front());
    std::vector<Vec2> legs(way.begin() + 1, way.end());
    if (m_road.isLoop)
        for (size_t i = way.size() - 1; i-- > 0;) legs.push_back(way[i]);
    std::vector<FiniteTimeAction*> steps;
    Vec2 from = way.front();
    for (size_t i = 0; i < legs.size(); ++i) {
        const Vec2 to = legs[i];
        if (from == to) continue;
        const bool isLast = !m_road.isLoop && i + 1 == legs.size();
        steps.push_back(CallAction::create([this, from, to, isLast] { face(from, to, isLast); }));
        steps.push_back(MoveTo::create(from.distance(to) / float(m_speed), to));
        from = to;
    }
    if (steps.empty()) return;
    FiniteTimeAction* whole = Sequence::create(steps);
    if (m_road.isLoop) runAction(RepeatForever::create(whole));
    else runAction(whole);
}

void CityZombie::die(std::function<void()> gone) {
    m_isDying = true;
    m_ring->setVisible(false);
    stop();
    stopAllActions();
    setAnimFrames("die_%d.png", 0, 14);
    setFPS(14);
    setLoopCount(1);
    play();
    runAction(callAfter(1, std::move(gone)));
}

// --- all of them

class ZombieManager : public Node {
public:
    static ZombieManager* create() { return createNode<ZombieManager>(); }
    static ZombieManager* shared() { return s_shown; }
    ~ZombieManager() override {
        if (s_shown == this) s_shown = nullptr;
    }
    bool init() override;
    void update(float seconds) override;
    void onEnter() override {
        Node::onEnter();
        scheduleUpdate();
    }
    void onExit() override {
        unscheduleUpdate();
        if (m_isUnsaved) UserDefault::getInstance().flush();
        Node::onExit();
    }
    bool onClick(Touch* touch);
    Node* beginGuide();

private:
    void loadConfig();
    void restore();
    void spawn();
    void kill(CityZombie* zombie);
    void removeZombie(CityZombie* zombie, bool wasMarked);
    void moveRing();
    void endGuide();
    void updateCache();
    CityZombie* add(const Kind& kind, int road);
    std::vector<CityZombie*> walkers() const;
    bool hasRoom() const;  // for another

    static ZombieManager* s_shown;
    int m_spawnDelay = 0, m_groupCount = 0, m_maxWalkers = 0, m_dayMax = 50;
    std::vector<Kind> m_kinds;
    std::vector<Road> m_roads;
    std::vector<std::vector<std::string>> m_parts;  // seconds between two, a list for each group
    double m_elapsed = 0, m_countdown = 0;
    int m_group = 1, m_groupSpawned = 0, m_todayKills = 0;
    bool m_isUnsaved = false, m_isGuiding = false;
    WeakObject<CityZombie> m_marked;
};
ZombieManager* ZombieManager::s_shown = nullptr;

bool ZombieManager::init() {
    if (!Node::init()) return false;
    s_shown = this;
    CCLoadSprite::autoDoResourceByWorldIndex(3, this);
    loadConfig();
    restore();
    return true;
}

void ZombieManager::loadConfig() {
    LocalController& tables = *LocalController::shared();
    const Dictionary& main = *tables.getObjectByKey("1000", kXmlZombieEvent);
    const auto number = [&](const char* key, int& member) {
        if (!main.getString(key).empty()) member = main.getInt(key);
    };
    number("delay", m_spawnDelay);
    number("groupcount", m_groupCount);
    number("max", m_maxWalkers);
    number("daymax", m_dayMax);
    const auto names = listOf(main, "resource"), speeds = listOf(main, "speed");
    for (size_t i = 0; i < std::min(names.size(), speeds.size()); ++i)
        if (const int speed = toInt(speeds[i]); speed > 0 && !names[i].empty()) m_kinds.push_back({names[i], speed});
    for (int part = 1; part < 100; ++part) {
        const std::string key = fmt::format("part{}", part);
        if (main.getString(key).empty()) break;
        m_parts.push_back(listOf(main, key.c_str()));
    }
    for (const std::string& id : listOf(main, "road")) {
        const Dictionary& record = *tables.getObjectByKey(id, kXmlZombieEvent);
        Road road{{}, record.getString("action") == "move", record.getString("action") == "attack"};
        const std::string position = record.getString("position");
        for (std::string_view place : splitText(position, "|"))
            if (const auto parts = splitText(place, ","); parts.size() == 2) road.points.emplace_back(toInt(parts[0]), toInt(parts[1]));
        if (road.points.size() > 1) m_roads.push_back(std::move(road));
    }
}

// The walkers and kills of this day come back after a restart.
void ZombieManager::restore() {
    UserDefault& settings = UserDefault::getInstance();
    m_group = std::max(1, settings.getIntegerForKey(kGroup, 1));
    const bool isSameDay = settings.getIntegerForKey(kStoredDay, 1) == today();
    m_todayKills = isSameDay ? settings.getIntegerForKey(kKilled, 0) : 0;
    settings.setIntegerForKey(kStoredDay, today());
    settings.setIntegerForKey(kKilled, m_todayKills);
    std::string fault;
    const Value stored = Value::parse(isSameDay ? settings.getStringForKey(kStored) : "", &fault);
    const Value &kinds = stored["res"], &roads = stored["path"];
    for (size_t i = 0; i < std::min(kinds.size(), roads.size()) && kinds.size() == roads.size(); ++i) {
        const int road = roads[i].asInt(-1);
        const auto kind = std::ranges::find(m_kinds, kinds[i].asString(), &Kind::name);
        if (kind == m_kinds.end() || road < 0 || road >= int(m_roads.size())) continue;
        CityZombie* zombie = add(*kind, road);
        m_roads[size_t(road)].isLoop ? zombie->walk() : zombie->standAtEnd();
    }
    updateCache();
    settings.flush();
    moveRing();
}

static CityZombie* asWalker(Node* child) {
    auto* zombie = dynamic_cast<CityZombie*>(child);
    return zombie && zombie->isWalker() ? zombie : nullptr;
}

std::vector<CityZombie*> ZombieManager::walkers() const {
    std::vector<CityZombie*> found;
    for (Node* child : getChildren())
        if (CityZombie* walker = asWalker(child)) found.push_back(walker);
    return found;
}

bool ZombieManager::hasRoom() const { return std::ranges::count_if(getChildren(), asWalker) < m_maxWalkers; }

CityZombie* ZombieManager::add(const Kind& kind, int road) {
    CityZombie* zombie = CityZombie::create(kind, m_roads[size_t(road)], road);
    addChild(zombie);
    return zombie;
}

void ZombieManager::update(float seconds) {
    if (isInNewGuide()) return;
    m_elapsed += seconds;
    m_countdown -= seconds;
    if (m_countdown < 0.001 && m_elapsed > m_spawnDelay && m_todayKills < m_dayMax && hasRoom()) return spawn();
    if (m_isUnsaved && m_elapsed > m_spawnDelay && int(m_elapsed) % 10 == 0) {
        UserDefault::getInstance().flush();
        m_isUnsaved = false;
    }
}

void ZombieManager::spawn() {
    if (m_kinds.empty() || m_roads.empty() || m_parts.empty()) return void(m_countdown = 1e9);
    if (++m_groupSpawned > m_groupCount) {
        m_groupSpawned = 0;
        ++m_group;
    }
    m_group = std::clamp(m_group, 1, int(m_parts.size()));  // the last one goes on
    const std::vector<std::string>& pauses = m_parts[size_t(m_group - 1)];
    m_countdown = toInt(pauses[size_t(randomInt(0, int(pauses.size()) - 1))]);
    add(m_kinds[size_t(randomInt(0, int(m_kinds.size()) - 1))], randomInt(0, int(m_roads.size()) - 1))->walk();
    if (!m_marked) moveRing();
    updateCache();
}

void ZombieManager::moveRing() {
    const std::vector<CityZombie*> all = walkers();
    m_marked = all.empty() ? nullptr : all[size_t(randomInt(0, int(all.size()) - 1))];
    if (m_marked) m_marked.get()->mark(zombieRewards::isAnyLeft());
}

bool ZombieManager::onClick(Touch* touch) {
    if (!touch) return false;
    const Vec2 point = convertTouchToNodeSpace(touch);
    for (CityZombie* zombie : walkers())
        if (zombie->boundingBox().containsPoint(point)) {
            kill(zombie);
            return true;
        }
    return false;
}

void ZombieManager::kill(CityZombie* zombie) {
    if (m_isGuiding) endGuide();
    const bool wasMarked = m_marked.get() == zombie;
    if (const auto reward = zombieRewards::draw()) {
        UIComponent* hud = UIComponent::getInstance();
        if (hud) hud->setCollectAction(true);
        (new ZombieClickRewardCommand(*reward))->sendAndRelease();
        DozizedoScene* city = DozizedoScene::shown();
        if (city && reward->type != Reward::kGoods)
            cityFlights::onFlyOutPutZombie(*city,
                                           zombie,
                                           reward->type == Reward::kGold   ? cityFlights::kHundredthsOfGold
                                           : reward->type == Reward::kFood ? buildingTypes::kFarm
                                                                           : buildingTypes::kOilWell,
                                           int(reward->count) * (reward->type == Reward::kGold ? 100 : 1));
    }
    sounds().playEffects("zombie_die");
    sounds().playEffects(randomInt(0, 1) ? "jiangshi_dead1" : "jiangshi_dead2");
    tracking().changeScreen("Zombie");
    zombie->die([this, zombie, wasMarked] { removeZombie(zombie, wasMarked); });
}

void ZombieManager::removeZombie(CityZombie* zombie, bool wasMarked) {
    if (UIComponent* hud = UIComponent::getInstance()) hud->setCollectAction(false);
    zombie->removeFromParent();
    if (wasMarked) moveRing();
    ++m_todayKills;
    updateCache();
}

void ZombieManager::updateCache() {
    Value stored = Value::map(), kinds = Value::list(), roads = Value::list();
    for (const CityZombie* zombie : walkers()) {
        kinds.add(zombie->getName());
        roads.add(zombie->road());
    }
    stored.set("res", kinds);
    stored.set("path", roads);
    UserDefault& settings = UserDefault::getInstance();
    settings.setStringForKey(kStored, kinds.size() ? stored.toJson() : "");
    settings.setIntegerForKey(kKilled, m_todayKills);
    settings.setIntegerForKey(kGroup, m_group);
    m_isUnsaved = true;
}

// --- the tutorial points to one

Node* ZombieManager::beginGuide() {
    if (!m_marked) moveRing();
    CityZombie* zombie = m_marked.get();
    if (!zombie || std::exchange(m_isGuiding, true)) return zombie;
    for (CityZombie* each : walkers()) each->mark(true);
    Sprite* hand = CCLoadSprite::createSprite("UI_hand.png");
    hand->setName("hand");
    hand->setScale(0.6f);
    hand->setPosition(45, 60);
    hand->runAction(RepeatForever::create(Sequence::create(MoveBy::create(0.5f, {12, 20}), MoveBy::create(0.5f, {-12, -20}))));
    zombie->addChild(hand, 222);
    return zombie;
}

void ZombieManager::endGuide() {
    m_isGuiding = false;
    for (CityZombie* each : walkers())
        if (each != m_marked.get()) each->mark(false);
    if (Node* hand = m_marked ? m_marked.get()->getChildByName("hand") : nullptr) hand->removeFromParent();
    if (UIComponent* hud = UIComponent::getInstance()) hud->setNewPlotFinish();
}

Node* makeCityZombies() { return ZombieManager::create(); }
bool tapCityZombie(Touch* touch) { return ZombieManager::shared() && ZombieManager::shared()->onClick(touch); }
Node* guideToZombie() { return ZombieManager::shared() ? ZombieManager::shared()->beginGuide() : nullptr; }
