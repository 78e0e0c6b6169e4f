#include "heroUtils.h"
#include "Ext/LocalController.h"
#include "records/data.h"
#include "records/heroes/HeroState.h"

using namespace CCCommonUtils;

namespace {
// The player's own heroes; the lord's own is none of them.
template <class Fits> HeroInfo* findHero(Fits fits) {
    for (auto& [key, hero] : heroState().heroMap)
        if (hero.heroUid == player().uid && !hero.heroId.empty() && hero.heroId != kLordHero && fits(hero)) return &hero;
    return nullptr;
}
}

bool CCCommonUtils::isAdjutantSkill(const std::string& skillId) {
    return LocalController::shared()->getGroupByKey("hero_sk")->has(skillId);
}
std::string CCCommonUtils::getAdjutantIdFormHeroes() {
    HeroInfo* hero = findHero([](auto& hero) { return hero.isPlayed; });
    return hero ? hero->heroId : "";
}
bool CCCommonUtils::isRecruitAdjutant(const std::string& heroId) {
    return findHero([&](auto& hero) { return hero.heroId == heroId; });
}

int CCCommonUtils::getQualityLVMax(const std::string& heroId) {
    const HeroInfo* hero = ownHero(heroId);
    return heroConfig(heroId).levelCap(hero ? hero->quality : 0);
}
