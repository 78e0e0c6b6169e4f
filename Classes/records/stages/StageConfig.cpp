#include "StageConfig.h"
#include "engine/base/convert.h"

// "320,1130;320,640"
static std::vector<Vec2> pointsOf(std::string_view text) {
    std::vector<Vec2> points;
    for (std::string_view entry : splitText(text, ";"))
        if (const auto numbers = splitText(entry, ","); numbers.size() == 2)
            points.emplace_back(float(toInt(numbers[0])), float(toInt(numbers[1])));
    return points;
}

TowerMap TowerMap::of(const Dictionary& record) {
    TowerMap map{.ground = record.getString("ground"), .scale = float(record.getDouble("scale", 1))};
    const std::string roads = record.getString("roads");
    for (std::string_view road : splitText(roads, "|"))
        if (auto points = pointsOf(road); points.size() > 1) map.roads.push_back(std::move(points));
    map.places = pointsOf(record.getString("places"));
    return map;
}

static std::vector<std::string> wordsOf(const std::string& text) {
    const auto parts = splitText(text, ",");
    return text.empty() ? std::vector<std::string>() : std::vector<std::string>(parts.begin(), parts.end());
}

StageConfig::StageConfig(const Dictionary& record)
    : chapter(record.getInt("chapter")), stage(record.getInt("stage")), id(chapter * kStagesOfChapter + stage),
      icon(record.getString("icon")), title(record.getString("title")), description(record.getString("describe")),
      energy(record.getInt("strength")), battlesADay(record.getInt("playableCount")), baseLevel(record.getInt("base_lv")),
      first(itemRewardsOf(record.getString("reward_first"))), again(itemRewardsOf(record.getString("reward_every"))),
      box(itemRewardsOf(record.getString("box_item"))), map(record.getString("map")), plot(wordsOf(record.getString("plot"))),
      lent(wordsOf(record.getString("lent"))), toughness(record.getDouble("toughness", 1)), heroLevel(record.getInt("hero_lv", 1)) {
    for (auto [key, point] : {std::pair("position", &position), {"box_position", &boxPosition}})
        if (const auto place = pointsOf(record.getString(key)); !place.empty()) *point = place[0];
    const std::string all = record.getString("waves");  // "1;4,2;1|1;6"
    for (std::string_view text : splitText(all, "|")) {
        Wave wave;
        for (std::string_view entry : splitText(text, ","))
            if (const auto parts = splitText(entry, ";"); parts.size() == 2) wave.emplace_back(toInt(parts[0]), toInt(parts[1]));
        if (!wave.empty()) waves.push_back(std::move(wave));
    }
}

int StageConfig::zombies() const {
    int count = 0;
    for (const Wave& wave : waves)
        for (auto [kind, number] : wave) count += number;
    return count;
}

int StageConfig::kindOf(int zombie) const {
    for (const Wave& wave : waves)
        for (auto [kind, number] : wave)
            if (zombie >= 1 && zombie <= number) return kind;
            else zombie -= number;
    return 0;
}

double StageConfig::comesAt(int zombie) const {
    int wave = 0;
    for (const Wave& each : waves) {
        for (auto [kind, number] : each) zombie -= number;
        if (zombie < 1) break;
        ++wave;
    }
    return kReadySeconds + kWaveSeconds * wave;
}

int damageOf(int kind) {
    constexpr int damages[] = {1, 1, 1, 1, 2, 3};
    return damages[std::clamp(kind, 1, int(std::size(damages))) - 1];
}

int starsFor(int health) { return health >= 9 ? 3 : health >= 5 ? 2 : 1; }
