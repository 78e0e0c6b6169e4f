// The skills that heroes use by hand. Most run for half an hour as a state of the lord, which both sides count; one waits for an attack.
// A hero's "_uses" holds when each was used, as clients read it.
#include "engine/base/convert.h"
#include "heroRules.h"
#include "records/troops/soldierIds.h"
#include "server/city/city.h"
#include "server/items/states.h"
#include "server/lord/commander.h"
#include "server/stock.h"
#include "server/troops/army.h"
#include "server/wire.h"

namespace server {

enum SkillStep { kSkillIdle = 0, kSkillRuns = 2 };  // "stat"
constexpr int kRecruiting = 690009;

static Dictionary& useOf(Dictionary& hero, const std::string& skill) {
    if (!hero.has("_uses")) hero.setObject(Dictionary::create(), "_uses");
    Dictionary& uses = *hero.getDictionary("_uses");
    if (!uses.has(skill)) uses.setObject(Dictionary::create(), skill);
    return *uses.getDictionary(skill);
}

static void startCooling(Dictionary& hero, const std::string& skill, SkillStep step) {
    const double now = inMilliseconds(turnTime()), minutes = configRecord(skill)->getInt("cd_time");
    setAll(useOf(hero, skill), {{"startTime", now}, {"endTime", now + minutes * 60000}, {"stat", int(step)}});
}

static Dictionary* entryOf(const Player& lord, Dictionary& hero, const std::string& skill) {
    return merged(wireOf({{"skillId", skill}, {"ownerId", lord.uid}, {"isNitiative", 1}}), &useOf(hero, skill));
}

// The tier that his barracks train without any science.
static std::string recruitOf(Player& lord) {
    const std::string open = configRecord(std::to_string(kInfantryBarracks))->getString("open_arms");
    std::string best = soldierIds::kRecruit;
    for (auto [level, unit] : pairs(open))
        if (level <= highestLevel(lord, kInfantryBarracks) && configRecord(std::to_string(unit))->getString("science").empty())
            best = std::to_string(unit);
    return best;
}

static void endSkill(Player& lord, Dictionary& hero, const std::string& skill) {
    Dictionary& use = useOf(hero, skill);
    if (use.getInt("stat") != kSkillRuns) return;
    const int state = use.getInt("_state");
    use.set("stat", int(kSkillIdle));
    // Clients add the skill's time to it, also when the skill ends early. What cools down follows "endTime".
    use.set("startTime",
            std::min(use.getDouble("startTime"), inMilliseconds(turnTime()) - skillLevelOf(hero, skill).getInt("time") * 1000.));
    use.removeObjectForKey("effective");
    endState(lord, state);
    tell(lord, "push.skill.cd", wireOf("heroSkill", Array::create({merged(entryOf(lord, hero, skill), wireOf("statusId", state))})));
}

void endSkillsOf(Player& lord, Dictionary& hero) {
    if (const Dictionary* uses = hero.getDictionary("_uses"))
        for (const std::string& skill : uses->allKeys()) endSkill(lord, hero, skill);
}

static void onSkillEnd(const Dictionary& args, double) {
    Player* lord = findLord(args.getString("uid"));
    if (Dictionary* hero = lord ? heroOf(*lord, args.getInt("hero")) : nullptr) endSkill(*lord, *hero, args.getString("skill"));
}

static void waitForAttack(Dictionary& use) {
    setAll(use, {{"startTime", inMilliseconds(turnTime())}, {"endTime", 0}, {"stat", int(kSkillRuns)}});
}

Dictionary* useHeroSkill(Call& call, int id) {
    Player& lord = call.player;
    const std::string skill = call.params.getString("skillId");
    Dictionary* hero = heroOf(lord, id);
    if (!hero) return refusal(kOddRequest);
    const HeroConfig& config = configOfHero(id);
    const Dictionary& level = skillLevelOf(*hero, skill);
    if (!std::ranges::count(config.skills, skill) || level.getInt("type") != 2) return refusal(kOddRequest);
    if (!config.opens(skill, hero->getInt("quality"))) return refusal("118005");
    if (hero->getInt("heroState") > kHeroMarches) return refusal("200546");
    Dictionary& use = useOf(*hero, skill);
    if (use.getInt("stat") == kSkillRuns || use.getDouble("endTime") > inMilliseconds(call.now)) return refusal("200546");

    Dictionary* gain = Dictionary::create();
    if (const int state = level.getInt("state")) {
        const int seconds = level.getInt("time");
        startCooling(*hero, skill, kSkillRuns);
        use.set("_state", state);
        tellAhead(lord, "status.push", startState(lord, state, seconds));
        Dictionary* effects = Dictionary::create();
        const std::string numbers = level.getString("effect");
        for (std::string_view number : splitText(numbers, "|")) effects->set(number, level.getInt("para"));
        use.setObject(wireOf({{"startTime", call.now}, {"endTime", call.now + seconds}, {"effects", effects}}), "effective");
        gain->setObject(use.objectForKey("effective"), "effective");
        at(call.now + seconds,
           "hero.skill.end",
           wireOf({{"uid", lord.uid}, {"hero", id}, {"skill", skill}}),
           "heroSkill." + lord.uid + "." + skill);
    } else if (toInt(skill) == kRecruiting) {
        const std::string unit = recruitOf(lord);
        setAll(*gain, {{"armyId", unit}, {"free", addUnits(lord, unit, level.getInt("para"))}});
        startCooling(*hero, skill, kSkillIdle);
    } else {
        waitForAttack(use);
    }
    refreshHero(lord, *hero);
    tellPower(lord, call.pushes);
    return wireOf({{"heroUid", lord.uid},
                   {"heroId", std::to_string(id)},
                   {"type", 16},
                   {"hero", wireOf("heroSkills", Array::create({entryOf(lord, *hero, skill)}))},
                   {"skillData", gain}});
}

int spendHeroAttackSkill(Player& lord, int id) {
    const std::string skill = kAttackSkill;
    Dictionary* hero = heroOf(lord, id);
    if (!hero || !std::ranges::count(configOfHero(id).skills, skill) || useOf(*hero, skill).getInt("stat") != kSkillRuns) return 0;
    startCooling(*hero, skill, kSkillIdle);
    tell(lord, "push.hero.skill.use", entryOf(lord, *hero, skill));
    return skillLevelOf(*hero, skill).getInt("para");
}

void giveBackHeroAttackSkill(Player& lord, int id) {
    Dictionary* hero = heroOf(lord, id);
    if (!hero) return;
    waitForAttack(useOf(*hero, kAttackSkill));
    tell(lord, "push.hero.skill.use", entryOf(lord, *hero, kAttackSkill));
}

bool hasHeroAttackSkill(Player& lord, int id) {
    Dictionary* hero = heroOf(lord, id);
    return hero && std::ranges::count(configOfHero(id).skills, kAttackSkill) && useOf(*hero, kAttackSkill).getInt("stat") == kSkillRuns;
}

void addHeroSkillRules(Rules& rules) { rules.add(EventRow{"hero.skill.end", onSkillEnd}); }

}  // namespace server
