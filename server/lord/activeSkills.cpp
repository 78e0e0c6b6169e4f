// "skill.use", what each skill does, and the cool-downs. The state's "_skillTimes" holds {"startTime", "endTime"} by skill,
// "_armedSkills" those that wait for their moment.
#include "armedSkills.h"
#include "commander.h"
#include "engine/base/convert.h"
#include "server/alliancewar/alliancewar.h"
#include "server/city/city.h"
#include "server/deeds.h"
#include "server/items/states.h"
#include "server/marches/march.h"
#include "server/troops/units.h"
#include "server/wire.h"
#include "skillTrees.h"

namespace server {

constexpr std::pair<const char*, const char*> spendingPushes[] = {
    {kMedicsSkill, "push.skill.use.rescue"},
    {kPlunderSkill, "push.skill.use.PlunderSkill"},
    {kGatheringSkill, "push.skill.use.RushHarvestSkill"},
    {kQuickBatchSkill, "push.skill.use.CollectionOfEmergencySkill"},
};

void armSkill(Player& player, const std::string& skill) { player.section("_armedSkills").set(skill, true); }

bool isSkillArmed(Player& player, const std::string& skill) {
    const Dictionary* armed = player.state->getDictionary("_armedSkills");
    return armed && armed->has(skill);
}

static void tellArmedSkill(Player& player, const std::string& skill) {
    for (auto [id, push] : spendingPushes)
        if (id == skill) tell(player, push, cooldownOf(player, skill));
}

bool spendArmedSkill(Player& player, const std::string& skill) {
    if (!isSkillArmed(player, skill)) return false;
    player.section("_armedSkills").removeObjectForKey(skill);
    startCooldown(player, skill);
    tellArmedSkill(player, skill);
    return true;
}

// Two of them don't wait side by side.
static const char* whyNotArmed(Player& player, const std::string& skill) {
    if (skill == kMedicsSkill && isSkillArmed(player, kPlunderSkill)) return "105479";
    if (skill == kPlunderSkill && isSkillArmed(player, kMedicsSkill)) return "105480";
    return nullptr;
}

void giveBackArmedSkill(Player& player, const std::string& skill) {
    player.section("_skillTimes").removeObjectForKey(skill);
    if (skillLevel(player, skill) > 0 && !whyNotArmed(player, skill)) armSkill(player, skill);
    tellArmedSkill(player, skill);
}

void disarmSkill(Player& player, const std::string& skill) {
    if (!isSkillArmed(player, skill)) return;
    player.section("_armedSkills").removeObjectForKey(skill);
    tellArmedSkill(player, skill);
}

void startCooldown(Player& player, const std::string& skill) {
    const double start = inMilliseconds(turnTime());
    player.section("_skillTimes")
        .setObject(wireOf({{"startTime", start}, {"endTime", start + configRecord(skill)->getInt("cd_time") * 60'000.}}), skill);
}

static double cooldownEnd(Player& player, const std::string& skill) {
    const Dictionary* times = player.section("_skillTimes").getDictionary(skill);
    return times ? times->getDouble("endTime") : 0;
}
bool coolsDown(Player& player, const std::string& skill) { return cooldownEnd(player, skill) > turnTime() * 1000; }

Dictionary* cooldownOf(Player& player, const std::string& skill) {
    const bool isArmed = isSkillArmed(player, skill);
    const Dictionary* times = isArmed ? nullptr : player.section("_skillTimes").getDictionary(skill);
    return wireOf({{"uuid", skill},
                   {"ownerId", player.uid},
                   {"skillId", skill},
                   {"startTime", times ? times->getDouble("startTime") : 0},
                   {"endTime", times ? times->getDouble("endTime") : 0},
                   {"stat", int(isArmed)}});
}

// --- kinds

static const char* arm(SkillUse& use) {
    if (const char* why = whyNotArmed(use.player, use.id)) return why;
    armSkill(use.player, use.id);
    return nullptr;
}

// Whatever they carry comes with them, by the rules of coming home.
static const char* callMarchesHome(SkillUse& use) {
    std::vector<Id> out;
    for (const March* march : marchesOf(use.player.uid))
        if (march->method != kMissileMarch && march->method != kScoutMarch) out.push_back(march->uuid);
    if (out.empty()) return "skill_no_march";
    for (const Id& uuid : out) {
        tellCalledOff(*findMarch(uuid), use.player);
        if (findMarch(uuid)->state != kMarchReturning) turnHome(editMarch(uuid), Turn::recalled);
        if (findMarch(uuid)) hasten(editMarch(uuid), 1e12);
    }
    return nullptr;
}

static const char* fillLoad(SkillUse& use) {
    const std::string wanted = use.call.params.getString("trapId");
    for (const March* march : marchesOf(use.player.uid)) {
        const bool isMeant = march->uuid == wanted || (march->more && !wanted.empty() && march->more->getString("team") == wanted);
        if (!isMeant || march->state != kMarchStaying || march->targetType != kResourceTile) continue;
        March& gatherer = editMarch(march->uuid);
        gatherer.stay.collected = gatherer.stay.load;
        planStay(gatherer, turnTime() * 1000);
        return nullptr;
    }
    return "118012";
}

static const char* hidePlunder(SkillUse& use) {
    merged(&use.reply, startState(use.player, stateIds::kNoPlunder, use.skill.getDouble("time")));
    return nullptr;
}

static const char* drinkCoffee(SkillUse& use) {
    if (staminaOf(use.player).points >= kMostStamina) return "118011";
    addStamina(use.player, use.skill.getInt("base"));
    use.reply.setObject(staminaNews(use.player), "itemEffectObj");
    return nullptr;
}

static const char* bringHarvest(SkillUse& use) {
    harvest(use.player, use.skill.getInt("para1") * 3600);
    return nullptr;
}

static const char* buildTraps(SkillUse& use) {
    const std::string trap = bestUnit(use.player, kTrapWorks);
    const int count = trap.empty() ? 0 : std::min(use.skill.getInt("base"), trapRoom(use.player));
    if (count <= 0) return "skill_no_trap_room";
    addUnits(use.player, trap, count);
    use.reply.setObject(wireOf({{"id", trap}, {"free", count}}), "trap");
    happened(use.player, {Deed::builtTraps, count, toInt(trap), tierOf(toInt(trap))});
    return nullptr;
}

static const char* callReserves(SkillUse& use) {
    const Dictionary* best = nullptr;
    for (auto& [id, count] : soldiersAtHome(use.player))
        if (const Dictionary* unit = findUnit(id); !isSpecial(*unit) && (!best || unit->getInt("level") > best->getInt("level")))
            best = unit;
    if (!best) return "131960";
    const std::string id = best->getString("id");
    const int count = largestBatch(use.player, *best);
    const int total = addUnits(use.player, id, count);
    use.reply.setObject(wireOf({{"armyid", id}, {"armynum", count}, {"armytotal", total}, {"building", best->getString("buildId")}}),
                        "itemEffectObj");
    happened(use.player, {Deed::trained, count, toInt(id), tierOf(toInt(id))});
    return nullptr;
}

static const char* heal(SkillUse& use) {
    Dictionary* healed = healAtOnce(use.player, use.skill.getInt("base"));
    if (!healed) return "skill_no_wounded";
    use.reply.setObject(healed, "cureEffectObj");
    return nullptr;
}

static const char* findLost(SkillUse& use) {
    Array* back = bringLostHome(use.player, use.skill.getInt("base"));
    if (!back) return "skill_no_lost";
    use.reply.setObject(back, "army");
    return nullptr;
}

static std::vector<SkillKind>& skillKinds() {
    static std::vector<SkillKind> kinds = {
        {10, callMarchesHome},
        {11, arm},
        {12, bringHarvest},
        {13, hidePlunder},
        {14, arm},
        {15, buildTraps},
        {16, drinkCoffee},
        {17, fillLoad},
        {18, arm},
        {19, arm},
        {34, heal},
        {34, callReserves, "650007"},
        {37, findLost},
    };
    return kinds;
}
void addSkillKind(const SkillKind& kind) { skillKinds().push_back(kind); }

static const SkillKind* kindOf(const std::string& id, int type) {
    const SkillKind* found = nullptr;
    for (const SkillKind& kind : skillKinds())
        if (kind.type == type && (!kind.onlySkill || id == kind.onlySkill)) found = &kind;
    return found;
}

static Dictionary* useSkill(Call& call) {
    Player& player = call.player;
    const std::string id = call.params.getString("skillId");
    if (call.params.getString("gUid") != generalUid(player)) return refusal(kOddRequest);
    const Dictionary& skill = *configRecord(id);
    const SkillKind* kind = kindOf(id, skill.getInt("type"));
    if (!kind || skillLevel(player, id) < 1) return refusal("118005");
    if (isSkillArmed(player, id) || coolsDown(player, id)) return refusal("200546");
    Dictionary* reply = Dictionary::create();
    SkillUse use{call, player, id, skill, *reply};
    if (const char* why = kind->use(use)) return refusal(why);
    if (use.coolsDown && !isSkillArmed(player, id)) startCooldown(player, id);
    tellPower(player, call.pushes);
    return merged(cooldownOf(player, id), reply);
}

void addActiveSkillRules(Rules& rules) { rules.add(HandlerRow{"skill.use", useSkill}); }

}  // namespace server
