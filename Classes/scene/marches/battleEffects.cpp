#include "battleEffects.h"
#include "Ext/GUI/BAMovieClip.h"
#include "scene/world/MapTiles.h"
#include "scene/world/mapKit.h"

std::vector<std::string> piecesOf(const std::string& text, char separator) {
    if (text.empty()) return {};
    const std::vector<std::string_view> pieces = splitText(text, {&separator, 1});
    return {pieces.begin(), pieces.end()};
}

float Arrow::flightTime(Vec2 way, Kind kind) {
    return std::max(0.2f, std::max(std::abs(way.x), std::abs(way.y)) / 180) / (kind == kBullet ? 2 : 1);
}

void Arrow::shoot(Node* parent, Kind kind, Vec2 from, Vec2 to, int impactIndex) {
    const float time = flightTime(to - from, kind);
    Sprite* arrow = placeOn(parent, CCLoadSprite::createSprite(kind == kBullet ? "zidan01_0.png" : "zidan_N_move_0.png"), from, 9000);
    arrow->setName(kName);
    arrow->setRotation(-degreesOf(to - from));
    arrow->setScale(0.7f);
    arrow->setOpacity(0);
    arrow->runAction(Sequence::create(FadeIn::create(time / 18), DelayTime::create(time * 15 / 18), FadeOut::create(time * 2 / 18)));
    auto raiseDust = [impactIndex] {
        if (WorldMapView* view = WorldMapView::instance()) {
            view->tiles().delBatchItem(FloorDustTag, impactIndex);
            view->tiles().addBatchItem(FloorDustTag, impactIndex);
        }
    };
    arrow->runAction(Sequence::create(MoveTo::create(time, to), CallAction::create(raiseDust), RemoveSelf::create()));
}

void Arrow::clearAll(Node* parent) {
    while (Node* arrow = parent->findByName(kName)) arrow->removeFromParent();
}

static std::vector<std::string> effectList(const char* record, const char* key) {
    return piecesOf(CCCommonUtils::getPropById(record, key), '|');
}

bool AttackCityEffect::init() {
    constexpr const char* kRecord = "7000002";
    const std::string pattern = CCCommonUtils::getPropById(kRecord, "effect_name");
    const std::vector<std::string> scales = effectList(kRecord, "scale"), points = effectList(kRecord, "points");
    if (!Node::init() || pattern.empty() || scales.empty()) return false;
    auto addClip = [&](int type, int frames, Vec2 place, size_t scale) {
        const std::string clip = std::string(pattern).replace(pattern.find("%d"), 2, std::to_string(type));
        Sprite* fire = placeOn(this, CCLoadSprite::createSprite(numbered(clip, 0)), place);
        fire->setScale(scale < scales.size() ? float(toDouble(scales[scale])) : 1);
        fire->runAction(forever(playFrames(clip, 0, frames - 1, frames * (0.08f + 0.04f * random01()))));
        return fire;
    };
    addClip(1, 10, {}, 0);
    for (const std::string& point : points)
        if (const auto xy = piecesOf(point, ';'); xy.size() == 2)
            m_flames.push_back(addClip(2, 9, Vec2(toInt(xy[0]), toInt(xy[1])), m_flames.size() + 1));
    setName("cityFire");
    setVisible(false);
    return true;
}

void AttackCityEffect::play() {
    setVisible(true);
    if (m_flames.empty()) return;
    m_burning = m_flames.size();
    lightNext();
    m_timer.every(0.4f, [this] { lightNext(); });
}

void AttackCityEffect::lightNext() {
    if (m_burning++ < m_flames.size()) return m_flames[m_next++ % m_flames.size()]->setVisible(true);
    for (Node* flame : m_flames) flame->setVisible(false);
    m_burning = 0;
    m_next = randomInt(0, int(m_flames.size()) - 1);
}

std::vector<Vec2> getAttackPoints(int soldierClass, int angle) {
    constexpr const char* records[] = {"7000003", "7000005", "7000004", "7000007"};
    if (soldierClass < 1 || soldierClass > 4) return {};
    const std::vector<std::string> radii = effectList(records[soldierClass - 1], "radius");
    const float outer = radii.size() < 2 ? 100 : toInt(radii[0]), inner = radii.size() < 2 ? 60 : toInt(radii[1]);
    std::vector<Vec2> points;
    for (const std::string& offset : effectList(records[soldierClass - 1], "points")) {
        const float turn = float((toInt(offset) + angle) % 360);
        const Vec2 round = turnedBy({1, 0}, turn);
        points.emplace_back(round.x * outer, round.y * inner);  // a circle on the ground
    }
    return points;
}
