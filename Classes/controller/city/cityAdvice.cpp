// What the building controller tells other screens: the advice of the city's talking person, the order of the build list, and the bonuses
// of a building with its hero.
#include "Ext/CCCommonUtils.h"
#include "Ext/CCMathUtils.h"
#include "Ext/LocalController.h"
#include "Ext/LocalTextController.h"
#include "FunBuildController.h"
#include "buildingBuffs.h"
#include "controller/heroes/QJHeroController.h"
#include "controller/queue/QueueController.h"
#include "controller/world/WorldController.h"
#include "engine/base/convert.h"
#include "records/GlobalData.h"
#include "records/data.h"
#include "records/heroes/HeroState.h"
#include "records/troops/TroopState.h"

using CCCommonUtils::getPropById;

namespace {
enum Tip { kGeneral, kResearchFree, kMarchesOut, kQueueFree, kBuilderFree, kHospitalFree };

bool isFree(int queueType) { return queues().canMakeItemByType(queueType, 1) != QUEUE_NONE; }
int number(const std::string& id, const char* key) { return toInt(getPropById(id, key)); }
}

std::string FunBuildController::getTalkTips() const {
    std::vector<std::string> tips;
    auto putFirst = [&](Tip kind) { tips.insert(tips.begin(), m_talkTips[kind].begin(), m_talkTips[kind].end()); };
    auto putLast = [&](Tip kind, auto fits) {
        std::copy_if(m_talkTips[kind].begin(), m_talkTips[kind].end(), std::back_inserter(tips), fits);
    };

    // A queue is there before its building.
    auto stands = [this](int type) { return getBuildNumByType(type) > 0; };

    if (isFree(queueTypes::kBuilding)) putLast(kBuilderFree, [&](const std::string& id) { return stands(number(id, "accept1")); });
    if (isFree(queueTypes::kResearch) && stands(buildingTypes::kInstitute)) putFirst(kResearchFree);
    putLast(kQueueFree, [&](const std::string& id) {
        const int queue = queueTypes::ofBuilding(number(id, "accept1"));
        return queue != -1 && isFree(queue) && stands(number(id, "accept1"));
    });
    if (world().getCurrentMarchCount() >= world().getMaxMarchCount()) {
        const double power = player().getArmyPower();
        putLast(kMarchesOut, [&](const std::string& id) {
            const int least = number(id, "accept1"), most = number(id, "accept2");
            return least <= 0 || (power >= least && (most == 0 || most > power));
        });
    }
    int dead = 0;
    for (auto& [id, treat] : troopState().treatMap) dead += treat.dead;
    if (dead > 0 && isFree(queueTypes::kHealing) && stands(buildingTypes::kHospital)) putFirst(kHospitalFree);

    const std::vector<std::string>& from = tips.empty() ? m_talkTips[kGeneral] : tips;
    return from.empty() ? "" : lang(getPropById(from[CCMathUtils::getRandomInt(0, int(from.size()) - 1)], "content"));
}

std::string FunBuildController::orderBuild(const std::string& types) const {
    std::string open, locked;
    for (auto type : splitText(types, ";")) {
        if (type.empty()) continue;
        std::string& list = FunBuildInfo(LocalController::shared()->getObjectByKey(type)).isUnLock() ? open : locked;
        list.append(";").append(type);
    }
    const std::string all = open + locked;
    return all.empty() ? all : all.substr(1);
}

std::vector<buildBuffDate> FunBuildController::getBuffBybuildId(int id, const std::string& heroId) const {
    std::vector<buildBuffDate> lines;
    FunBuildInfo* record = getFunbuildById(id);
    const int level = record ? record->level : 0;
    const std::string plant = LocalTextController::shared()->ConstantTextINIManager()->getObjectByKey("QHTDHeroId");
    const HeroInfo* hero = ownHero(heroId);
    const int heroLevel = hero ? hero->heroLevel : 1, quality = hero ? hero->quality : 0;

    constexpr struct {
        int attribute, order;
        bool percent;
    } attributes[] = {{101, -10, false}, {105, -8, true}, {103, -3, false}, {102, -2, false}, {106, -1, true}};
    for (auto& row : attributes) {
        double value = QJHeroController::getHeroAttributeValue(plant, level, row.attribute, 0);
        if (heroId != "0") value += QJHeroController::getHeroAttributeValue(heroId, heroLevel, row.attribute, quality);
        lines.push_back({QJHeroController::getHeroAttributeName(row.attribute), float(value), true, row.percent, row.order});
    }
    for (auto& [key, entry] : *LocalController::shared()->getGroupByKey("lordDetails")) {
        auto* dict = dynamic_cast<Dictionary*>(entry);
        if (!dict) continue;
        const std::string list = dict->getString("building");
        auto ids = splitText(list, "|");
        if (std::find(ids.begin(), ids.end(), std::to_string(id)) == ids.end()) continue;
        lines.push_back({dict->getString("name"),
                         CCCommonUtils::getPropertyValueFromOfficer(dict->getString("effect"), heroId),
                         false,
                         dict->getInt("show") == 0,
                         dict->getInt("order")});
    }
    std::stable_sort(lines.begin(), lines.end(), [](auto& a, auto& b) { return a.order > b.order; });
    return lines;
}
