#include "skillTrees.h"
#include "armedSkills.h"
#include "commander.h"
#include "engine/base/convert.h"
#include "records/lord/levelRecords.h"
#include "server/marches/march.h"
#include "server/stock.h"
#include "server/wire.h"

namespace server {

constexpr const char *kHeroTree = "50003", *kTurretTree = "50004";
constexpr const char* lordTrees[] = {"50000", "50001", "50002"};
constexpr const char* allTrees[] = {"50000", "50001", "50002", kHeroTree, kTurretTree};

static std::vector<std::string> skillsOf(const std::string& tree) {
    const std::string all = configRecord(tree)->getString("skill");
    std::vector<std::string> skills;
    for (std::string_view id : splitText(all, "|"))
        if (!id.empty()) skills.emplace_back(id);
    return skills;
}

std::string generalUid(const Player& player) { return "general" + player.uid; }
int skillLevel(const Player& player, const std::string& skill) { return player.section("_skills").getInt(skill); }

static Dictionary* levelsOf(Player& player, const std::string& tree) {
    Dictionary* levels = Dictionary::create();
    for (const std::string& skill : skillsOf(tree))
        if (const int level = skillLevel(player, skill)) levels->set(skill, level);
    return levels;
}

static bool isOpened(const Dictionary& skill, const Dictionary& levels) {
    const auto needs = pairs(skill.getString("condition_skill"));
    return needs.empty() ||
           std::ranges::any_of(needs, [&](auto& need) { return levels.getInt(std::to_string(need.first)) >= need.second; });
}

static int costOf(const Dictionary& levels) {
    int sum = 0;
    for (const std::string& skill : levels.allKeys()) sum += levels.getInt(skill) * std::max(1, configRecord(skill)->getInt("pointcost"));
    return sum;
}

const char* whyNotTree(const std::string& tree, const Dictionary& before, const Dictionary& wanted, int points) {
    const std::vector<std::string> known = skillsOf(tree);
    for (const std::string& skill : wanted.allKeys()) {
        const int level = wanted.getInt(skill);
        if (!std::ranges::count(known, skill) || level < 0 || level > configRecord(skill)->getInt("max_lv")) return kOddRequest;
        if (level > 0 && !isOpened(*configRecord(skill), wanted)) return "118007";
    }
    for (const std::string& skill : before.allKeys())
        if (wanted.getInt(skill) < before.getInt(skill)) return kOddRequest;
    return costOf(wanted) > points ? "192390" : nullptr;
}

const char* payReset(Player& player, const Dictionary& params) {
    const std::string uuid = params.getString(params.has("goodsUid") ? "goodsUid" : "itemUUid");
    if (uuid.empty()) return chargeGold(player, switchOf("ability_cost", "k3"));
    return itemOfUuid(player, uuid) == itemIds::kFreshStart ? chargeItem(player, itemIds::kFreshStart, 1) : kOddRequest;
}

static Dictionary* afterReset(Player& player) { return wireOf("gold", goldOf(player)); }

// --- the lord's trees

static int pointsOfLevel(int level) { return configRecord(levelRecordId(level))->getInt("endowment"); }
int skillPoints(Player& player) { return pointsOfLevel(claimedLevel(player)); }

static bool isOwnGeneral(Call& call) { return call.params.getString("gUid") == generalUid(call.player); }

static Dictionary* saveSkills(Call& call) {
    const std::string tree = call.params.getString("abilityId");
    const Dictionary* wanted = call.params.getDictionary("skill");
    if (!isOwnGeneral(call) || !std::ranges::count(lordTrees, tree)) return refusal(kOddRequest);
    if (!wanted) wanted = Dictionary::create();
    int points = skillPoints(call.player);
    for (const char* other : lordTrees)
        if (other != tree) points -= costOf(*levelsOf(call.player, other));
    if (const char* why = whyNotTree(tree, *levelsOf(call.player, tree), *wanted, points)) return refusal(why);
    for (const std::string& skill : wanted->allKeys()) call.player.section("_skills").set(skill, wanted->getInt(skill));
    return Dictionary::create();
}

static bool forget(Player& player, const std::string& tree) {
    const std::vector<std::string> learned = levelsOf(player, tree)->allKeys();
    for (const std::string& skill : learned) {
        player.section("_skills").removeObjectForKey(skill);
        disarmSkill(player, skill);
    }
    return !learned.empty();
}

Dictionary* changeLordTrees(Player& player, const Dictionary& next) {
    Dictionary* before = Dictionary::create();
    for (const char* tree : lordTrees) {
        before->setObject(levelsOf(player, tree), tree);
        forget(player, tree);
        if (const Dictionary* levels = next.getDictionary(tree))
            for (const std::string& skill : levels->allKeys()) player.section("_skills").set(skill, levels->getInt(skill));
    }
    return before;
}

static Dictionary* resetSkills(Call& call) {
    if (!isOwnGeneral(call)) return refusal(kOddRequest);
    bool hadAny = false;
    for (const char* tree : lordTrees) hadAny |= forget(call.player, tree);
    if (!hadAny) return refusal("skill_nothing_learned");
    if (const char* why = payReset(call.player, call.params)) return refusal(why);
    return afterReset(call.player);
}

// Every general has all of his trees from the start.
static Dictionary* chooseTree(Call&) { return refusal(kOddRequest); }

// --- the last line's trees

static int defenderPoints(Player& player, const std::string& tree) {
    if (tree == kHeroTree) return player.section("_defenderPoints").getInt("stars");
    return player.section("_defenderPoints").getInt("more") + pveLevelOf(player) * kTurretPointsOfHorde;
}

static Dictionary* treeNews(Player& player, const std::string& tree) {
    Array* levels = Array::create();
    for (const std::string& skill : skillsOf(tree)) {
        levels->addObject(String::create(skill));
        levels->addObject(String::create(std::to_string(skillLevel(player, skill))));
    }
    return wireOf({{"skillPointlimit", defenderPoints(player, tree)}, {"idList", levels}});
}
void tellDefenderTrees(Player& player) {
    tell(player, "heroscience.init", treeNews(player, kHeroTree));
    tell(player, "plantscience.init", treeNews(player, kTurretTree));
}

int stageStars(Player& player) { return player.section("_defenderPoints").getInt("stars"); }

void setStageStars(Player& player, int stars) {
    if (player.section("_defenderPoints").getInt("stars") == stars) return;
    player.section("_defenderPoints").set("stars", stars);
    tellDefenderTrees(player);
}

static std::string treeMeant(const Dictionary& params) { return params.getInt("type") == 1 ? kHeroTree : kTurretTree; }

static Dictionary* studyDefender(Call& call) {
    const std::string tree = treeMeant(call.params), skill = call.params.getString("id");
    Dictionary *before = levelsOf(call.player, tree), *wanted = copyOf(*before);
    wanted->set(skill, before->getInt(skill) + 1);
    if (!isOwnGeneral(call)) return refusal(kOddRequest);
    if (const char* why = whyNotTree(tree, *before, *wanted, defenderPoints(call.player, tree))) return refusal(why);
    call.player.section("_skills").set(skill, wanted->getInt(skill));
    tellDefenderTrees(call.player);
    return wireOf("errorCode", "1");
}

static Dictionary* resetDefenders(Call& call) {
    if (!isOwnGeneral(call)) return refusal(kOddRequest);
    if (!forget(call.player, treeMeant(call.params))) return refusal("skill_nothing_learned");
    if (const char* why = payReset(call.player, call.params)) return refusal(why);
    tellDefenderTrees(call.player);
    return merged(afterReset(call.player), wireOf("errorCode", "1"));
}

// --- talents

static int talentLevel(Player& player, const std::string& id) { return player.section("_talents").getInt(id); }

// "5701;3|5705;1"
static Dictionary* saveTalents(Call& call) {
    Player& player = call.player;
    std::map<std::string, int> wanted;
    for (auto [id, level] : pairs(call.params.getString("talentData"))) wanted[std::to_string(id)] = level;
    int sum = 0;
    for (auto& [id, level] : wanted) {
        const Dictionary* talent = configGroup("endowment")->getDictionary(id);
        if (!talent || level < 1 || level > talent->getInt("levelmax")) return refusal(kOddRequest);
        for (auto [need, least] : pairs(talent->getString("open")))
            if (const auto known = wanted.find(std::to_string(need)); known == wanted.end() || known->second < least)
                return refusal("118007");
        sum += level;
    }
    for (const std::string& id : player.section("_talents").allKeys())
        if (const auto still = wanted.find(id); still == wanted.end() || still->second < talentLevel(player, id))
            return refusal(kOddRequest);
    if (sum > pointsOfLevel(player.section("user").getInt("level"))) return refusal("192390");
    for (auto& [id, level] : wanted) player.section("_talents").set(id, level);
    return Dictionary::create();
}

static Dictionary* resetTalents(Call& call) {
    if (call.player.section("_talents").count() == 0) return refusal("skill_nothing_learned");
    if (const char* why = payReset(call.player, call.params)) return refusal(why);
    call.player.section("_talents").removeAllObjects();
    return afterReset(call.player);
}

// --- what they add

static double skillEffect(const Player& player, int number, double) {
    const Dictionary* learned = player.state->getDictionary("_skills");
    if (!learned || learned->count() == 0) return 0;
    double sum = 0;
    for (auto& [id, value] : *learned) {
        const Dictionary& skill = *configRecord(std::string(id.view()));
        const int level = static_cast<ValueObject*>(value)->intValue();
        if (skill.getInt("type") != 0 || skill.getInt("para1") != number || level < 1) continue;
        sum += (skill.getDouble("base") + (level - 1) * skill.getDouble("add")) / (skill.getInt("type_value") == 0 ? 100 : 1);
    }
    return sum;
}

static double talentEffect(const Player& player, int number, double) {
    const Dictionary* learned = player.state->getDictionary("_talents");
    if (!learned || learned->count() == 0) return 0;
    double sum = 0;
    for (const std::string& id : learned->allKeys()) {
        const Dictionary& talent = *configRecord(id);
        if (talent.getInt("effect") != number) continue;
        const std::string values = talent.getString("value");
        const auto steps = splitText(values, ";");
        if (const size_t level = learned->getInt(id); level >= 1 && level <= steps.size()) sum += toDouble(steps[level - 1]);
    }
    return sum;
}

// --- what clients are told

static void fillTrees(Player& player, double, Dictionary& init) {
    Array* abilities = Array::create();
    for (const char* tree : allTrees) {
        Dictionary* levels = levelsOf(player, tree);
        levels->set("id", tree);
        abilities->addObject(levels);
    }
    Array* cooldowns = Array::create();
    std::set<std::string> used;
    for (const char* section : {"_skillTimes", "_armedSkills"})
        for (const std::string& skill : player.section(section).allKeys())
            if (used.insert(skill).second) cooldowns->addObject(cooldownOf(player, skill));
    const Dictionary& user = player.section("user");
    init.setObject(Array::create({wireOf({{"uuid", generalUid(player)},
                                          {"generalId", "240000"},
                                          {"level", user.getInt("level")},
                                          {"exp", user.getInt("exp")},
                                          {"status", 0},
                                          {"ability", abilities},
                                          {"skill", cooldowns}})}),
                   "userGenerals");
    Array* talents = Array::create();
    for (const std::string& id : player.section("_talents").allKeys())
        talents->addObject(wireOf({{"id", toInt(id)}, {"level", talentLevel(player, id)}}));
    init.setObject(talents, "talent");
}

// --- the driver

static const char* learn(Order& order) {
    const std::string id = order.word(0);
    const int top = configRecord(id)->getInt(configGroup("endowment")->has(id) ? "levelmax" : "max_lv");
    if (top == 0) return "there is no such skill";
    order.player.section(configGroup("endowment")->has(id) ? "_talents" : "_skills").set(id, std::clamp(order.number(1, top), 0, top));
    tellDefenderTrees(order.player);
    return nullptr;
}
static const char* givePoints(Order& order) {
    if (order.word(0) != "hero" && order.word(0) != "turret") return "for hero or turret?";
    order.player.section("_defenderPoints").set(order.word(0) == "hero" ? "stars" : "more", order.number(1));
    tellDefenderTrees(order.player);
    return nullptr;
}

void addTreeRules(Rules& rules) {
    static constexpr HandlerRow handlers[] = {
        {"ability.confirm", chooseTree},
        {"plantscience.reset", resetDefenders},
        {"plantscience.study", studyDefender},
        {"skill.clear", resetSkills},
        {"skill.save", saveSkills},
        {"talent.clear", resetTalents},
        {"talent.save", saveTalents},
    };
    static constexpr WordRow words[] = {
        {"learn", "ID [LEVEL]: a skill or talent, whatever it asks for; a login shows it", learn},
        {"points", "hero|turret N: for the trees of the last line", givePoints},
    };
    rules.add(handlers);
    rules.add(words);
    rules.add(EffectRow{skillEffect});
    rules.add(EffectRow{talentEffect});
    rules.add(InitRow{fillTrees});
    rules.add(PresenceRow{[](Player& player, double) { tellDefenderTrees(player); }});
}

}  // namespace server
