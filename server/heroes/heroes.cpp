#include "heroes.h"
#include "engine/base/convert.h"
#include "heroRules.h"
#include "records/lord/levelRecords.h"
#include "server/city/city.h"
#include "server/deeds.h"
#include "server/lord/commander.h"
#include "server/rewards.h"
#include "server/stock.h"
#include "server/wire.h"
#include "server/world/land.h"

namespace server {

const HeroConfig& configOfHero(int id) {
    static std::map<int, HeroConfig> configs;
    auto [known, isNew] = configs.try_emplace(id);
    if (const Dictionary* record = isNew ? configGroup("hero")->getDictionary(std::to_string(id)) : nullptr)
        known->second = HeroConfig(*record);
    return known->second;
}

const Dictionary* heroOf(const Player& lord, int id) {
    const Array* heroes = id > 0 ? lord.state->getArray("userHero") : nullptr;
    for (const Dictionary* hero : heroes ? rows(*heroes) : std::vector<const Dictionary*>())
        if (hero->getInt("heroId") == id) return hero;
    return nullptr;
}
Dictionary* heroOf(Player& lord, int id) { return const_cast<Dictionary*>(heroOf(std::as_const(lord), id)); }

// --- what follows from his level, quality and stars

static int expOfLevel(int level) { return configRecord(levelRecordId(level))->getInt("general_exp"); }

const Dictionary& skillLevelOf(const Dictionary& hero, const std::string& skill) {
    return *configRecord(fmt::format("{}{:02}", skill, hero.getInt("star") + 1));
}

static Array* skillsOf(const Dictionary& hero, const HeroConfig& config) {
    Array* skills = Array::create();
    const Dictionary* uses = hero.getDictionary("_uses");
    for (const auto* list : {&config.skills, &config.turretSkills})
        for (const std::string& skill : *list) {
            const Dictionary& level = skillLevelOf(hero, skill);
            const bool isActive = level.getInt("type") == 2;
            Dictionary* entry = wireOf({{"skillId", skill}, {"skillLevel", hero.getInt("star") + 1}, {"isNitiative", int(isActive)}});
            if (isActive) merged(entry, uses ? uses->getDictionary(skill) : nullptr);
            else if (!level.getString("effect").empty())
                entry->setObject(Array::create({wireOf(level.getString("effect").c_str(), level.getInt("para"))}), "heroEffect");
            skills->addObject(entry);
        }
    return skills;
}

static Dictionary* effectsOf(const Dictionary& hero, const HeroConfig& config) {
    Dictionary* effects = Dictionary::create();
    if (hero.getInt("heroState") > kHeroMarches) return effects;
    for (const std::string& skill : config.skills) {
        const Dictionary& level = skillLevelOf(hero, skill);
        const std::string effect = level.getString("effect");
        if (level.getInt("type") == 1 && config.opens(skill, hero.getInt("quality")))
            effects->set(effect, effects->getInt(effect) + level.getInt("para"));
    }
    return effects;
}

void refreshHero(Player& lord, Dictionary& hero) {
    const HeroConfig& config = configOfHero(hero.getInt("heroId"));
    const int level = hero.getInt("heroLevel"), quality = hero.getInt("quality"), star = hero.getInt("star");
    Array* trees = Array::create();
    for (const char* tree : {"50000", "50001", "50002"}) {
        const Dictionary* learned = hero.has("_trees") ? hero.getDictionary("_trees")->getDictionary(tree) : nullptr;
        trees->addObject(merged(wireOf("id", tree), learned));
    }
    setAll(hero,
           {{"abilityArray", trees},
            {"heroUid", lord.uid},
            {"pic", config.pic},
            {"userLevel", lord.section("user").getInt("level")},
            {"heroLvMaxExp", expOfLevel(level)},
            {"power", level * 50 + quality * 200 + star * 500},
            {"heroSkills", skillsOf(hero, config)},
            {"heroAllEffects", effectsOf(hero, config)}});
}

Dictionary* wireOfHero(const Player& lord, const Dictionary& hero) {
    Dictionary* wire = copyOf(hero);
    for (const char* own : {"_uses", "_trees"}) wire->removeObjectForKey(own);
    // Where his captor lives now; 0 when that can't be reached from here.
    if (const Player* captor = lookAt(hero.getString("ownerUid"))) {
        const Place city = cityOf(*captor);
        wire->set("ownerPoint", city.kingdom == lord.kingdom() ? city.index : 0);
    }
    return wire;
}

static void tellHeroes(Player& lord, const char* push, const Dictionary& hero, Dictionary* more = nullptr) {
    Dictionary* params = more ? more : Dictionary::create();
    params->setObject(Array::create({wireOfHero(lord, hero)}), "userList");
    (std::string_view(push) == "push.edit.hero" ? tellAhead : tell)(lord, push, params);
}

void heroChanged(Player& lord, Dictionary& hero) {
    refreshHero(lord, hero);
    tellHeroes(lord, "push.edit.hero", hero);
    tellPower(lord, lord.pushes);
}

int heroPower(const Player& lord) {
    int power = 0;
    for (const Dictionary* hero : rows(lord.list("userHero"))) power += hero->getInt("power");
    return power;
}

// --- coming and going

Dictionary* addHero(Player& lord, int id) {
    Dictionary* hero =
        wireOf({{"heroId", std::to_string(id)}, {"heroLevel", 1}, {"heroCurrentExp", 0}, {"quality", 0}, {"star", 0}, {"heroState", 0}});
    lord.list("userHero").addObject(hero);
    refreshHero(lord, *hero);
    return hero;
}

void welcomeHero(Player& lord, int id) {
    const HeroConfig& config = configOfHero(id);
    Dictionary* hero = addHero(lord, id);
    tellHeroes(lord,
               "push.new.hero",
               *hero,
               wireOf("item", wireOf({{"itemId", config.shards.item}, {"count", itemCount(lord, config.shards.item)}})));
    tellPower(lord, lord.pushes);
    happened(lord, {Deed::recruitedHero, 1, id});
}

void removeHero(Player& lord, int id) {
    Dictionary* hero = heroOf(lord, id);
    if (!hero || id == kLordHero) return;
    endSkillsOf(lord, *hero);
    leavePost(lord, id);
    lord.list("userHero").removeObject(hero);
    tell(lord, "stageStrength.removeHero", wireOf("removeHeroId", Array::create({String::create(std::to_string(id))})));
    tellPower(lord, lord.pushes);
}

// What exceeds the cap waits for the promotion.
void settleExp(Dictionary& hero) {
    const int cap = configOfHero(hero.getInt("heroId")).levelCap(hero.getInt("quality"));
    int level = hero.getInt("heroLevel"), exp = hero.getInt("heroCurrentExp");
    for (; level < cap && exp >= expOfLevel(level); ++level) exp -= expOfLevel(level);
    setAll(hero, {{"heroLevel", level}, {"heroCurrentExp", exp}});
}

long long expToCap(const Dictionary& hero) {
    const int cap = configOfHero(hero.getInt("heroId")).levelCap(hero.getInt("quality"));
    long long exp = -hero.getInt("heroCurrentExp");
    for (int level = hero.getInt("heroLevel"); level < cap; ++level) exp += expOfLevel(level);
    return hero.getInt("heroLevel") >= cap ? 0 : exp;
}

void gainHeroExp(Player& lord, int id, long long exp) {
    Dictionary* hero = heroOf(lord, id);
    if (!hero || exp <= 0) return;
    hero->set("heroCurrentExp", int(std::min<long long>(hero->getInt("heroCurrentExp") + exp, INT_MAX)));
    settleExp(*hero);
    heroChanged(lord, *hero);
}

void setHeroPlace(Player& lord, int id, HeroPlace place, const Dictionary* more) {
    constexpr const char* ofPrisons[] = {"ownerUid",
                                         "ownerName",
                                         "ownerPic",
                                         "ownerPicVer",
                                         "ownerPoint",
                                         "captureTime",
                                         "cdTime",
                                         "thrashTime",
                                         "thrashNum",
                                         "killCD",
                                         "killTime",
                                         "rotCD",
                                         "canKill",
                                         "revivalTime",
                                         "revivalCD"};
    Dictionary* hero = heroOf(lord, id);
    if (!hero) return;
    for (const char* key : ofPrisons) hero->removeObjectForKey(key);
    merged(hero, more)->set("heroState", place);
    if (place > kHeroMarches) endSkillsOf(lord, *hero);
    heroChanged(lord, *hero);
}

// --- asked by others

int heroMarchRoom(Player& lord, int id) {
    const Dictionary* hero = heroOf(lord, id);
    return hero ? configOfHero(id).marchRoom(hero->getInt("quality"), hero->getInt("star")) : 0;
}

FightHero fightHeroOf(const Player& lord, int id) {
    const Dictionary* hero = heroOf(lord, id);
    return hero ? FightHero{id, hero->getInt("heroLevel")} : FightHero();
}

}  // namespace server
