// Recruiting and improving heroes.
#include "engine/base/convert.h"
#include "engine/base/random.h"
#include "heroRules.h"
#include "records/lord/levelRecords.h"
#include "server/city/city.h"
#include "server/exploration/prison.h"
#include "server/items/items.h"
#include "server/lord/skillTrees.h"
#include "server/payment/payment.h"
#include "server/rewards.h"
#include "server/stock.h"
#include "server/wire.h"

namespace server {

constexpr const char* kHeroAway = "200606";

// --- "user.hero"

static Dictionary* replyFor(Call& call, int id) {
    return wireOf({{"heroUid", call.player.uid}, {"heroId", std::to_string(id)}, {"type", call.params.getInt("type")}});
}

// The final counts of what a price has taken.
static Array* countsOf(Player& lord, const Price& price) {
    Array* counts = Array::create();
    for (auto [item, count] : price.items) counts->addObject(wireOf({{"itemId", std::to_string(item)}, {"count", itemCount(lord, item)}}));
    return counts;
}

static Dictionary* recruit(Call& call, int id) {
    Player& lord = call.player;
    const HeroConfig& hero = configOfHero(id);
    if (!hero.exists() || !hero.isShown || heroOf(lord, id)) return refusal(kOddRequest);
    if (hero.way == HeroConfig::kByShards) {
        if (call.params.getInt("heroGoodsId") != hero.shards.item) return refusal(kOddRequest);
        if (const char* why = chargeItem(lord, hero.shards.item, hero.shards.count)) return refusal(why);
    } else if (hero.way != HeroConfig::kByStars || stageStars(lord) < hero.starsNeeded) {
        return refusal("192085");
    }
    welcomeHero(lord, id);
    return replyFor(call, id);
}

static Dictionary* promote(Call& call, int id) {
    Dictionary* hero = heroOf(call.player, id);
    if (!hero) return refusal(kOddRequest);
    if (hero->getInt("heroState") > kHeroMarches) return refusal(kHeroAway);
    const HeroConfig::Promotion* next = configOfHero(id).promotion(hero->getInt("quality"));
    if (!next || hero->getInt("heroLevel") < next->level || next->parts.size() < 6) return refusal("192024");
    Price price;
    for (const HeroCost& part : next->parts) price.items[part.item] += part.count;
    if (charge(call.player, price)) return refusal("192024");
    hero->set("quality", hero->getInt("quality") + 1);
    settleExp(*hero);
    heroChanged(call.player, *hero);
    return merged(replyFor(call, id), wireOf("costItemArray", countsOf(call.player, price)));
}

static Dictionary* evolve(Call& call, int id) {
    Dictionary* hero = heroOf(call.player, id);
    if (!hero) return refusal(kOddRequest);
    if (hero->getInt("heroState") > kHeroMarches) return refusal(kHeroAway);
    const HeroConfig::Evolution* next = configOfHero(id).evolution(hero->getInt("star"));
    if (!next || hero->getInt("quality") < next->quality) return refusal("192028");
    Price price;
    price.items[next->shards.item] = next->shards.count;
    if (charge(call.player, price)) return refusal("192028");
    hero->set("star", hero->getInt("star") + 1);
    heroChanged(call.player, *hero);
    return merged(replyFor(call, id), wireOf("costItemArray", countsOf(call.player, price)));
}

static Dictionary* heroInPlay(Player& lord) {
    for (Dictionary* hero : rows(lord.list("userHero")))
        if (hero->getInt("isPlayed") == 1) return hero;
    return heroOf(lord, kLordHero);
}

bool hasLeader(Player& lord) {
    const Dictionary* hero = heroInPlay(lord);
    return !hero || hero->getInt("heroState") <= kHeroMarches;
}

// Who is in play brings his own trees along: the lord's levels go back to the hero who was there before, and the new one's take their
// place.
static Dictionary* play(Call& call, int id) {
    Player& lord = call.player;
    if (!heroOf(lord, id)) return refusal(kOddRequest);
    Dictionary* before = heroInPlay(lord);
    if (Dictionary* next = heroOf(lord, id); next != before) {
        Dictionary* trees = next->getDictionary("_trees");
        before->setObject(changeLordTrees(lord, trees ? *trees : *Dictionary::create()), "_trees");
        refreshHero(lord, *before);
    }
    Array* all = Array::create();
    for (Dictionary* hero : rows(lord.list("userHero"))) {
        hero->set("isPlayed", int(hero->getInt("heroId") == id));
        all->addObject(wireOfHero(lord, *hero));
    }
    return merged(replyFor(call, id), wireOf("userList", all));
}

// --- his own trees: the lord's rules, with the points of his level

static int pointsOf(const Dictionary& hero) { return configRecord(levelRecordId(hero.getInt("heroLevel")))->getInt("endowment"); }

static Dictionary* saveTree(Call& call, int id) {
    Dictionary* hero = heroOf(call.player, id);
    const std::string tree = call.params.getString("abilityId");
    const Dictionary* wanted = call.params.getDictionary("skill");
    if (!hero || !wanted || !std::ranges::count(std::array{"50000", "50001", "50002"}, tree)) return refusal(kOddRequest);
    if (hero->getInt("heroState") > kHeroMarches) return refusal(kHeroAway);
    const bool isInPlay = hero->getInt("isPlayed") == 1;
    if (isInPlay) hero->setObject(changeLordTrees(call.player, *Dictionary::create()), "_trees");  // they stand in the lord's place
    else if (!hero->has("_trees")) hero->setObject(Dictionary::create(), "_trees");
    Dictionary& trees = *hero->getDictionary("_trees");
    int points = pointsOf(*hero);
    for (const std::string& other : trees.allKeys())
        for (const std::string& skill : other == tree ? std::vector<std::string>() : trees.getDictionary(other)->allKeys())
            points -= trees.getDictionary(other)->getInt(skill) * std::max(1, configRecord(skill)->getInt("pointcost"));
    const Dictionary* before = trees.getDictionary(tree);
    if (const char* why = whyNotTree(tree, before ? *before : *Dictionary::create(), *wanted, points)) return refusal(why);
    Dictionary* levels = Dictionary::create();
    for (const std::string& skill : wanted->allKeys()) levels->set(skill, wanted->getInt(skill));
    trees.setObject(levels, tree);
    if (isInPlay) changeLordTrees(call.player, trees);
    heroChanged(call.player, *hero);
    return replyFor(call, id);
}

static Dictionary* resetTree(Call& call, int id) {
    Dictionary* hero = heroOf(call.player, id);
    if (hero && hero->getInt("isPlayed") == 1) hero->setObject(changeLordTrees(call.player, *Dictionary::create()), "_trees");
    const Dictionary* trees = hero ? hero->getDictionary("_trees") : nullptr;
    if (!trees || std::ranges::all_of(trees->allKeys(), [&](auto& tree) { return trees->getDictionary(tree)->count() == 0; }))
        return refusal("skill_nothing_learned");
    if (const char* why = payReset(call.player, call.params)) return refusal(why);
    hero->removeObjectForKey("_trees");
    heroChanged(call.player, *hero);
    return merged(replyFor(call, id), wireOf("gold", goldOf(call.player)));
}

struct HeroRequestRow {
    int type;
    Dictionary* (*handle)(Call& call, int id);
};
// clang-format off
constexpr HeroRequestRow heroRequests[] = {
    {0,   releaseHero},
    {3,   executeHero},
    {4,   cloneHero},
    {5,   reviveHeroNow},
    {6,   lashHero},
    {7,   renameHero},
    {9,   cloneHeroNow},
    {16,  useHeroSkill},
    {18,  [](Call& call, int id) { return replyFor(call, id); }},  // a look at the window
    {19,  play},
    {20,  saveTree},
    {22,  resetTree},
    {100, recruit},
    {101, promote},
    {102, evolve},
};
// clang-format on

static Dictionary* onHeroRequest(Call& call) {
    const auto row = std::ranges::find(heroRequests, call.params.getInt("type", -1), &HeroRequestRow::type);
    return row == std::end(heroRequests) ? refusal(kOddRequest) : row->handle(call, call.params.getInt("heroId"));
}

// --- EXP items

static const char* useExp(ItemUse& use) {
    const int id = use.call.params.getInt("heroId"), each = use.item.getInt("para");
    Dictionary* hero = heroOf(use.player, id);
    if (!hero || each <= 0) return kOddRequest;
    if (hero->getInt("heroState") > kHeroMarches) return kHeroAway;
    const long long needed = expToCap(*hero);
    if (needed <= 0) return "192086";
    const int count = int(std::min<long long>(use.count, (needed + each - 1) / each));
    if (count < use.count) addItem(use.player, use.item.getInt("id"), use.count - count);  // no more than the cap takes
    gainHeroExp(use.player, id, (long long)count * each);
    return nullptr;
}

// --- what others lean on

static void fillHeroes(Player& lord, double, Dictionary& init) {
    Array *all = Array::create(), *templates = Array::create();
    for (Dictionary* hero : rows(lord.list("userHero"))) {
        refreshHero(lord, *hero);
        all->addObject(wireOfHero(lord, *hero));
    }
    for (const std::string& id : configGroup("hero")->allKeys()) templates->addObject(wireOf({{"id", id}, {"level_min", 1}}));
    init.setObject(all, "userHero");
    init.setObject(templates, "heroTemplates");
}

// Also for cities that are older than their heroes.
static void ensureLordHero(Player& lord, double, std::vector<Message>&) {
    if (!heroOf(lord, kLordHero)) addHero(lord, kLordHero);
}

static double heroEffect(const Player& lord, int number, double) {
    double sum = 0;
    const std::string key = std::to_string(number);
    for (const Dictionary* hero : rows(lord.list("userHero")))
        if (const Dictionary* effects = hero->getDictionary("heroAllEffects")) sum += effects->getInt(key);
    return sum;
}

// One that he has comes as shards.
static void giveAsReward(Player& lord, const Reward& reward, Array& told) {
    const HeroConfig& config = configOfHero(reward.id);
    if (!config.exists()) return;
    long long again = reward.count;
    if (!heroOf(lord, reward.id)) {
        welcomeHero(lord, reward.id);
        told.addObject(rewardEntry(reward.type, wireOf({{"itemId", std::to_string(reward.id)}, {"count", 1}, {"rewardAdd", 1}})));
        --again;
    }
    if (again > 0)
        for (auto& entry : *give(lord, {Reward::item(config.shards.item, config.shards.count * again)})) told.addObject(entry.get());
}

// "random_hero" has the chance of each, in per cent.
static void giveRandomHero(Player& lord, const Dictionary& package, Dictionary& result) {
    const auto heroes = pairs(package.getString("random_hero"));
    if (heroes.empty()) return;
    int roll = randomInt(0, 99), drawn = heroes.back().first;
    for (auto [hero, chance] : heroes)
        if ((roll -= chance) < 0) {
            drawn = hero;
            break;
        }
    giveAsReward(lord, {Reward::kGeneral, drawn, 1}, *result.getArray("reward"));
    result.set("random_hero", drawn);
}

// --- samples, and the driver's words

static void makeHero(Player& lord, int id, int level, int quality, int star) {
    Dictionary* hero = heroOf(lord, id);
    if (!hero) hero = addHero(lord, id);
    setAll(*hero,
           {{"heroLevel", std::clamp(level, 1, configOfHero(id).levelCap(quality))},
            {"quality", quality},
            {"star", star},
            {"heroCurrentExp", 0}});
    refreshHero(lord, *hero);
}

// Of the quality that it takes.
static void makeHero(Player& lord, int id, int level) {
    int quality = 0;
    while (quality < kTopQuality && configOfHero(id).levelCap(quality) < level) ++quality;
    makeHero(lord, id, level, quality, 0);
}

// Six from level 10 on: one for each improvement, one on the wall who is a match for the zombies there, one with a skill to use; from 25 on
// one at the top. Only he is so far that his bonus for the city counts.
static void giveSampleHeroes(Player& lord, int level, double) {
    if (level < 10) return;
    constexpr int kToPromote = kLordHero, kToEvolve = 240031, kToLevel = 240033, kOnWall = 240034, kWithSkill = 240035, kAtTop = 240049,
                  kToRecruit = 240040;
    makeHero(lord, kToPromote, 5, 0, 0);
    makeHero(lord, kToEvolve, 8, 1, 0);
    makeHero(lord, kToLevel, 3, 0, 0);
    makeHero(lord, kOnWall, level);
    makeHero(lord, kWithSkill, 11, 2, 0);
    makeHero(lord, kAtTop, level >= 25 ? 50 : 4, level >= 25 ? kTopQuality : 0, level >= 25 ? kTopStar : 0);
    for (const HeroCost& part : configOfHero(kToPromote).promotion(0)->parts) addItem(lord, part.item, part.count);
    const HeroCost star = configOfHero(kToEvolve).evolution(0)->shards, recruits = configOfHero(kToRecruit).shards;
    for (auto [item, count] : {std::pair(star.item, star.count),
                               {recruits.item, recruits.count},
                               {itemIds::kFieldNotes, 20},
                               {itemIds::kDrillManual, 10},
                               {itemIds::kWarDiary, 5},
                               {210034, 2}})
        addItem(lord, item, count);
    for (Dictionary* building : rows(lord.list("building")))
        if (building->getInt("itemId") == kWall) building->set("heroId", kOnWall);
}

static const char* orderHero(Order& order) {
    if (order.word(0) == "remove") {
        removeHero(order.player, order.number(1));
        return nullptr;
    }
    if (order.word(0) == "state") {
        if (!heroOf(order.player, order.number(1))) return "he has no such hero";
        setHeroPlace(order.player, order.number(1), HeroPlace(order.number(2)));
        return nullptr;
    }
    const int id = order.number(0);
    if (!configOfHero(id).exists()) return "no such hero";
    if (order.words.size() < 2) {
        if (heroOf(order.player, id)) giveAndTell(order.player, {{Reward::kGeneral, id, 1}});
        else welcomeHero(order.player, id);
        return nullptr;
    }
    makeHero(order.player, id, order.number(1, 1), std::clamp(order.number(2), 0, kTopQuality), std::clamp(order.number(3), 0, kTopStar));
    heroChanged(order.player, *heroOf(order.player, id));
    return nullptr;
}

void addPostRules(Rules& rules);
void addHeroSkillRules(Rules& rules);
void addBankRules(Rules& rules);

void addHeroRules(Rules& rules) {
    constexpr int kExpItem = 14;
    addPostRules(rules);
    addHeroSkillRules(rules);
    addBankRules(rules);
    rules.add(HandlerRow{"user.hero", onHeroRequest});
    rules.add(InitRow{fillHeroes});
    rules.add(SettleRow{ensureLordHero});
    rules.add(EffectRow{heroEffect});
    rules.add(GiveRow{Reward::kGeneral, giveAsReward});
    rules.add(SampleRow{giveSampleHeroes});
    rules.add(WordRow{"hero", "ID [LEVEL QUALITY STAR]: gives or changes a hero; state ID N; remove ID", orderHero});
    addItemKind({3, kExpItem, useExp});
    addPackageRow({.credited = giveRandomHero});
}

}  // namespace server
