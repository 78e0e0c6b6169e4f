#include "marchRules.h"
#include "records/core/effectIds.h"
#include <cmath>

namespace marchRules {
using worldGrid::Tile;

double pieceTime(const Pace& pace, double distance, WorldCityType target, MarchMethodType method, float factor) {
    constexpr int kTradeSpeed = 74, kJoiningSpeed = 75, kAidSpeed = 58, kShorter = 23;  // effects
    constexpr std::pair<int, int> speedsByTarget[] = {
        {kCityTile, 95}, {kCampTile, 96}, {kResourceTile, 97}, {kMonsterTile, 98}, {kMonsterTile, 59}};
    const auto faster = [&](int effect) { return std::max(0.001, 1 + pace.effect(effect) / 100); };
    const double way = std::pow(distance, pace.factors[0]);
    double seconds;
    if (method == kTradeMarch) {
        seconds = way * pace.factors[3] / faster(kTradeSpeed);
    } else {
        if (pace.speed <= 0) return 0;
        double percent = pace.effect(effectIds::kMarchSpeed);
        for (auto [type, effect] : speedsByTarget)
            if (type == target) percent += pace.effect(effect);
        seconds = way * pace.factors[1] / (pace.speed * float(std::max(0.001, 1 + percent / 100)));
        if (method == kJoinRallyMarch) seconds /= faster(kJoiningSpeed);
        if (method == kReinforceMarch || method == kBountyMarch) seconds /= faster(kAidSpeed);
    }
    double time = seconds * 1000 * factor;
    if (!isOneOf(method, {kScoutMarch, kReinforceMarch, kMissileMarch})) time *= std::max(0.01, 1 - pace.effect(kShorter) / 100);
    return std::trunc(time);
}

static std::vector<Tile> cornersOfWay(Tile from, Tile to) {
    const int dx = to.x - from.x, dy = to.y - from.y, steps = std::max(std::abs(dx), std::abs(dy));
    std::vector<Tile> corners{from};
    for (int step = 0; step < steps && corners.size() < 3; ++step) {
        const auto along = [&](int start, int difference) { return int(float(start) + float(difference) / float(steps) * float(step)); };
        const Tile tile{along(from.x, dx), along(from.y, dy)};
        if (worldGrid::fromMiddle(tile) != worldGrid::kCentreReach) continue;
        if (corners.size() == 1 || worldGrid::distance(corners[1], 1, tile, 1) > 1) corners.push_back(tile);
    }
    corners.push_back(to);
    return corners;
}

std::vector<double> pieceTimes(const Pace& pace, int from, int to, int toSide, WorldCityType target, MarchMethodType method) {
    const std::vector<Tile> corners = cornersOfWay(worldGrid::tileOf(from), worldGrid::tileOf(to));
    std::vector<double> times;
    for (size_t i = 1; i < corners.size(); ++i) {
        const Tile a = corners[i - 1], b = corners[i];
        const auto isSlow = [](int one, int other) { return std::abs((one + other) / 2. - worldGrid::kMiddle) <= worldGrid::kCentreReach; };
        const double distance = worldGrid::distance(a, i == 1 ? 2 : 1, b, i + 1 == corners.size() ? toSide : 1);
        times.push_back(pieceTime(pace, distance, target, method, isSlow(a.x, b.x) && isSlow(a.y, b.y) ? float(pace.factors[4]) : 1));
    }
    return times;
}

int mostMarches(const Effects& effect) {
    constexpr int kMoreMarches = 55;
    return 1 + int(effect(kMoreMarches));
}

bool takesMarchSlot(MarchMethodType method) {
    return !isOneOf(method, {kGiftMarch, kMissileMarch, kEventMarch, kAllianceEventMarch, kAllianceEventReply});
}

int StaminaRule::interval() const { return faster <= -100 || step <= 0 ? 0 : int(seconds / (1 + faster / 100)); }

Stamina refilled(Stamina stamina, const StaminaRule& rule, double now) {
    const double interval = rule.interval() * 1000.;
    if (stamina.points < 0 || stamina.time < 0) return stamina;
    if (interval > 0 && stamina.points < rule.most) {
        const double steps = std::floor(std::max(0., now - stamina.time) / interval);
        stamina = {int(std::min<double>(rule.most, stamina.points + steps * rule.step)), stamina.time + steps * interval};
    }
    if (stamina.points >= rule.most) stamina.time = now;
    return stamina;
}

}  // namespace marchRules
