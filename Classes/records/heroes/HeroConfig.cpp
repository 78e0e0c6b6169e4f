/*
 * Reads a hero's configuration record once into lists and maps, and works out his figures from
 * them. The constructor splits the packed texts with the helpers at the top; the methods then only
 * look things up. Qualities and stars serve as positions in several lists, so the order of entries
 * in the texts matters. Most lookups outside a list give a zero or a null instead of failing.
 */
#include "HeroConfig.h"
#include "engine/base/convert.h"
#include "engine/base/find.h"
#include <algorithm>
#include <fmt/format.h>

// Of "101;5|102;3": the entries with two fields.
static std::vector<std::pair<int, int>> pairsOf(const std::string& text, std::string_view between, std::string_view within) {
    std::vector<std::pair<int, int>> pairs;
    // An entry with one field or three is left out, so later pairs move up a place.
    for (std::string_view entry : splitText(text, between))
        if (const auto fields = splitText(entry, within); fields.size() == 2) pairs.emplace_back(toInt(fields[0]), toInt(fields[1]));
    return pairs;
}

static std::vector<int> numbersOf(const std::string& text, std::string_view between) {
    std::vector<int> numbers;
    // Empty text has to give an empty list, not a list of one number: levelCap() takes emptiness
    // to mean that no caps are set.
    if (!text.empty())
        for (std::string_view entry : splitText(text, between)) numbers.push_back(toInt(entry));
    return numbers;
}

static std::vector<std::string> wordsOf(const std::string& text) {
    std::vector<std::string> words;
    // The parts point into the text, so each word is copied into a string of its own.
    for (std::string_view word : splitText(text, ";"))
        if (!word.empty()) words.emplace_back(word);
    return words;
}

// Outside the list the answer is the type's default, 0 for numbers.
template <class T> static T at(const std::vector<T>& list, int index) { return index >= 0 && index < int(list.size()) ? list[index] : T(); }

HeroConfig::HeroConfig(const Dictionary& record)
    : id(record.getString("id")), pic(record.getString("pic")), name(record.getString("name")), shortName(record.getString("sim_name")),
      title(record.getString("tag")), description(record.getString("description")), way(record.getInt("opentype")),
      starsNeeded(std::max(1, record.getInt("starnum"))), shards{record.getInt("compose"), std::max(1, record.getInt("num"))},
      isShown(record.getString("show") == "1"), isOnSale(record.getInt("onsale") > 0), online(record.getString("online")),
      topQuality(at(numbersOf(record.getString("quality_config"), ";"), 1)), topLevel(record.getInt("level_max")),
      turret(record.getString("plant_id")), skills(wordsOf(record.getString("skill"))),
      turretSkills(wordsOf(record.getString("plant_skill_info"))), m_levelCaps(numbersOf(record.getString("quality_lvmax"), ";")),
      m_marchRoom(numbersOf(record.getString("hero_army_limit_buff"), "|")),
      m_marchRoomOfStars(numbersOf(record.getString("hero_army_star_buff"), "|")) {
    // Of a repeated attribute the first value counts, and its id is listed once, so the order
    // shown is that of first appearance.
    for (auto [attribute, value] : pairsOf(record.getString("init_attr"), "|", ";"))
        if (m_first.emplace(attribute, value).second) attributes.push_back(attribute);
    for (auto& pair : pairsOf(record.getString("lv_attr"), "|", ";")) m_byLevel.insert(pair);
    // Here the separators change roles: ";" stands between entries and "," within them. Stars and
    // qualities count from 1, so place 0 of both arrays stays empty.
    for (int star = 1; star <= kTopStar; ++star)
        for (auto& pair : pairsOf(record.getString(fmt::format("evolution{}_attr", star)), ";", ",")) m_byLevelOfStar[star].insert(pair);
    for (int quality = 1; quality <= kTopQuality; ++quality)
        for (auto& pair : pairsOf(record.getString(fmt::format("quality{}_attr", quality)), ";", ",")) m_ofQuality[quality].insert(pair);

    // Needs a name, because the parts below point into it.
    const std::string opened = record.getString("quality_skill");
    for (std::string_view entry : splitText(opened, "|")) {
        const auto fields = splitText(entry, ";");
        // The first field is the quality, the others are the skills it opens: "2;a;b|5;c" gives
        // (2, a), (2, b) and (5, c).
        for (size_t i = 1; i < fields.size(); ++i) openings.emplace_back(toInt(fields[0]), fields[i]);
    }

    const std::string parts = record.getString("quality_item");
    const auto partsByQuality = splitText(parts, "|");
    for (int level : numbersOf(record.getString("quality_lv"), ";")) {
        Promotion next{level, {}};
        // The size before the push is the place of this promotion, which pairs the first level
        // with the first group of parts. A level without a group takes no parts.
        if (m_promotions.size() < partsByQuality.size())
            for (auto [item, count] : pairsOf(std::string(partsByQuality[m_promotions.size()]), ";", ","))
                next.parts.push_back({item, count});
        m_promotions.push_back(next);
    }
    const std::vector<int> qualities = numbersOf(record.getString("star_need_quality"), ";");
    // Pairs shards and qualities by position too; where a quality is lacking, 0 is stored.
    for (auto [item, count] : pairsOf(record.getString("star_item"), "|", ";"))
        m_evolutions.push_back({at(qualities, int(m_evolutions.size())), {item, count}});
}

bool HeroConfig::opens(const std::string& skill, int quality) const {
    return std::ranges::any_of(openings, [&](auto& opening) { return opening.second == skill && opening.first <= quality; });
}

int HeroConfig::openingOf(const std::string& skill) const {
    int quality = 0;
    // Goes on after a match, so that the last entry wins.
    for (auto& [at, opened] : openings)
        if (opened == skill) quality = at;
    return quality;
}

// Base value, plus growth for each level above the first, plus the bonuses of all qualities
// reached. Only the current star's growth counts, not that of earlier ones. Base 100, growth 10
// and 2 for the star, level 11, quality bonuses 5 and 7: 100 + 12 x 10 + 12 = 232. An attribute
// without growth by level gets none from stars either.
int HeroConfig::attribute(int attribute, int level, int quality, int star) const {
    int value = valueIn(m_first, attribute);
    if (const auto grows = m_byLevel.find(attribute); grows != m_byLevel.end())
        value += (grows->second + (star >= 1 && star <= kTopStar ? valueIn(m_byLevelOfStar[star], attribute) : 0)) * (level - 1);
    for (int i = 1; i <= std::min(quality, kTopQuality); ++i) value += valueIn(m_ofQuality[i], attribute);
    return value;
}

int HeroConfig::levelCap(int quality) const {
    // A quality beyond the list uses its last cap, and topLevel limits the result: with caps 10,
    // 20, 30 and a top level of 25, quality 1 gives 20 and quality 9 gives 25.
    return m_levelCaps.empty() ? topLevel : std::min(topLevel, m_levelCaps[std::clamp(quality, 0, int(m_levelCaps.size()) - 1)]);
}

int HeroConfig::marchRoom(int quality, int star) const {
    // Unlike levelCap(), a quality outside the list gives 0, whatever the star. Star 1 takes the
    // first star entry; star 0 adds nothing.
    return quality < 0 || quality >= int(m_marchRoom.size()) ? 0 : m_marchRoom[quality] + at(m_marchRoomOfStars, star - 1);
}

const HeroConfig::Promotion* HeroConfig::promotion(int quality) const {
    // Points into this config, so it must not outlive it.
    return quality >= 0 && quality < int(m_promotions.size()) ? &m_promotions[quality] : nullptr;
}
const HeroConfig::Evolution* HeroConfig::evolution(int star) const {
    return star >= 0 && star < int(m_evolutions.size()) ? &m_evolutions[star] : nullptr;
}

HeroTier tierOfQuality(int quality) {
    // Quality 5 lies in tier 3, which begins at 4, so its step is 1. The last tier has no end: 13
    // gives tier 5, step 2.
    constexpr int kFirst[] = {0, 1, 2, 4, 7, 11};
    int tier = 0;
    while (tier < 5 && quality >= kFirst[tier + 1]) ++tier;
    return {tier, quality - kFirst[tier]};
}
