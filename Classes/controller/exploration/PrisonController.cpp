/*
 * Keeps the time span of an execution's effect, and picks the captives out of the common table of
 * heroes, where they lie beside the player's own.
 */
#include "PrisonController.h"
#include "Ext/CCCommonUtils.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "records/data.h"
#include "records/exploration/notices.h"

void PrisonController::initData(const Dictionary& effect) {
    m_startTime = effect.getDouble("startTime");
    m_endTime = effect.getDouble("endTime");
}

// The cap keeps the number within an int; an end that has passed or was never set gives 0.
int PrisonController::getCountDownTime() const { return int(std::clamp((m_endTime - data().getMarchTime()) / 1000, 0., 1e9)); }

static bool isConvict(const HeroInfo& hero) { return !hero.heroUid.empty() && !hero.isOwn(); }

std::vector<std::string> PrisonController::convicts() {
    std::vector<std::string> keys;
    for (auto& [key, hero] : heroState().heroMap)
        if (isConvict(hero) && hero.getHeroState() == HERO_CAPTURED) keys.push_back(key);
    return keys;
}

void PrisonController::releaseAll() {
    // Takes out each hero of another owner, whatever his state, and posts the notice only if there
    // was one.
    if (std::erase_if(heroState().heroMap, [](auto& entry) { return isConvict(entry.second); })) postNotification(notice::prisonChanged);
}

std::string nameOfHero(const std::string& heroId, const std::string& name) {
    return name.empty() ? lang(CCCommonUtils::getPropById(heroId, "name")) : name;
}
