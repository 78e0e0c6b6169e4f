#pragma once
// What the configuration says of a hero, read once. The game and its server work out his figures here.
#include "engine/base/values.h"
#include <array>
#include <map>
#include <string>
#include <vector>

constexpr int kTopStar = 5, kTopQuality = 15;
namespace heroIds {
constexpr int kCommander = 240030;  // the lord's own, whom everybody has
}

struct HeroCost {
    int item = 0, count = 0;
};

struct HeroConfig {
    enum Way { kGivenToAll, kByStars, kByShards, kByGift };

    HeroConfig() = default;
    explicit HeroConfig(const Dictionary& record);
    bool exists() const { return !id.empty(); }

    std::string id, pic, name, shortName, title, description;  // the last four are text keys
    int way = 0, starsNeeded = 0;
    HeroCost shards;  // that recruit him
    bool isShown = false, isOnSale = false;
    std::string online;
    int topQuality = 0, topLevel = 0;
    std::string turret;  // its record in the group "plant"

    std::vector<std::string> skills, turretSkills;
    std::vector<std::pair<int, std::string>> openings;  // quality, skill
    bool opens(const std::string& skill, int quality) const;
    int openingOf(const std::string& skill) const;  // the quality that opens it; the last one counts. 0: none names it

    std::vector<int> attributes;  // their ids, in the order in which they are shown
    int attribute(int attribute, int level, int quality, int star) const;

    int levelCap(int quality) const;
    int marchRoom(int quality, int star) const;  // the soldiers that he adds

    // What the next quality and the next star take. Null: there is none.
    struct Promotion {
        int level = 0;
        std::vector<HeroCost> parts;
    };
    struct Evolution {
        int quality = 0;
        HeroCost shards;
    };
    const Promotion* promotion(int quality) const;
    const Evolution* evolution(int star) const;

private:
    using Values = std::map<int, int>;  // by attribute; of several entries the first counts
    Values m_first, m_byLevel;
    std::array<Values, kTopStar + 1> m_byLevelOfStar;
    std::array<Values, kTopQuality + 1> m_ofQuality;
    std::vector<int> m_levelCaps, m_marchRoom, m_marchRoomOfStars;
    std::vector<Promotion> m_promotions;
    std::vector<Evolution> m_evolutions;
};

// Colours begin at these qualities: white, green, blue, purple, orange, yellow.
struct HeroTier {
    int tier = 0, step = 0;
};
HeroTier tierOfQuality(int quality);
