// The world controller's stamina, and what hordes and ruins are worth.
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/utils/configUtils.h"
#include "Ext/utils/effectUtils.h"
#include "WorldController.h"
#include "commands/Request.h"
#include "engine/base/convert.h"
#include "records/core/effectIds.h"
#include "records/data.h"
#include "records/marches/notices.h"
#include "records/stages/notices.h"
#include "records/world/notices.h"

void WorldController::resetStaime(int points, double time) {
    // Points and time are replaced together, before the notification, so listeners read a matching
    // pair.
    stamina = {points, time};
    postNotification(notice::staminaChanged);
}

void WorldController::addStamina(int points) {
    // Negative points are left alone, and a loss cannot take the stock below 0: 5 points less 8
    // give 0. The time is kept, so that spending or gaining points does not restart the refill. No
    // upper limit is applied here.
    if (points && stamina.points >= 0) resetStaime(std::max(0, stamina.points + points), stamina.time);
}

void WorldController::readStamina(const Dictionary& params) {
    // Visits that cost stamina are counted in the same messages.
    activityMarchesToday = params.getInt("userActMarchCntPerDay", activityMarchesToday);
    // A message without stamina changes neither points nor time and sends no notification; one
    // without a time keeps the former time.
    if (params.has("stamina")) resetStaime(params.getInt("stamina"), params.getDouble("lastStaminaTime", stamina.time));
}

marchRules::StaminaRule WorldController::staminaRule() const {
    const WorldConfig& config = data().worldConfig;
    const auto& interval = config.statmineInterval;
    return {config.maxStamina, interval.points, interval.seconds, CCCommonUtils::getEffectValueByNum(effectIds::kStaminaSpeed)};
}

void WorldController::autoAddStamine() {
    const int before = stamina.points;
    // The refilled record is stored each time, but listeners hear of it only when the number of
    // points differs.
    stamina = marchRules::refilled(stamina, staminaRule(), getTime());
    if (stamina.points != before) postNotification(notice::staminaChanged);
}

bool WorldController::canAttackMonster() const { return stamina.points >= data().worldConfig.monsterEnergyCost; }

int WorldController::getMonsterUsePower(int index) {
    const WorldCityInfo* tile = getWorldCityInfo(index);
    // A tile that is not known, or holds something other than a monster, costs 0.
    return tile && tile->type == kMonsterTile ? toInt(CCCommonUtils::getPropById(tile->monster.id, "usePower")) : 0;
}

int WorldController::getVirtualPlayerPower(int index) {
    const WorldCityInfo* tile = getWorldCityInfo(index);
    return tile && tile->type == kVirtualPlayerTile ? tile->virtualPlayerStamina : 0;
}

void WorldController::syncTDStrength(double time, int strength) {
    data().stageStrength = strength;
    data().lastStageStrengthTime = time;
    postNotification(notice::lineEnergyChanged);
}

int WorldController::getStageStrengthIntervalTime() const { return int(data().stageStrengthReinstateTime); }

void WorldController::autoAddStageStrength() {
    const int strength = data().stageStrength, interval = getStageStrengthIntervalTime();
    const double since = data().lastStageStrengthTime;
    // Negative values stop the refill, and the test of the interval keeps the division below from
    // a zero divisor. A stock at its limit is left as it is.
    if (strength < 0 || since < 0 || interval <= 0 || strength >= data().stageStrengthLimit) return;
    // After a pause without frames several are due.
    const int points = int((getTime() - since) / interval);
    if (points < 1) return;
    // The time moves on by whole intervals and not to the present, so the remainder counts towards
    // the next point. With an interval of 300, a last time of 1000 and 1700 now, two are due and
    // the new time is 1600. The sum is cut at the limit.
    syncTDStrength(since + double(points) * interval,
                   std::min(data().stageStrengthLimit, strength + points * getStageStrengthIntervalNum()));
}

void WorldController::addMonsetResearchInfo(const Dictionary& dict, bool notify) {
    // The second argument is the result's own position in the list, so it must be taken before the
    // list grows.
    findings.results.push_back(autoreleased(new MonsterSearchResultInfo(dict, int(findings.results.size()))));
    if (notify) postNotification(notice::findingsChanged, findings.results.back());
}

void WorldController::getExplorePoint(std::function<void()> answered) {
    Request::make("get.act.discovery.point")
        ->then([answered](const Dictionary& params) {
            // The old points stay until the answer arrives. The controller is looked up through
            // world() at that moment instead of being held as this while the request is under way.
            world().explorePoints.clear();
            if (const Array* points = params.getArray("point"))
                for (size_t i = 0; i < points->count(); ++i)
                    if (points->getInt(i) != -1) world().explorePoints.push_back(getPointByIndex(points->getInt(i)));
            // The callback also runs when the answer had no points, so it must cope with an empty
            // list.
            if (answered) answered();
        })
        ->sendAndRelease();
}
