// What a scout has seen. The higher his lord's Radar, the more; nothing else is sent.
#include "engine/base/convert.h"
#include "parties.h"
#include "records/lord/GeneralInfo.h"
#include "server/alliancewar/territory.h"
#include "server/city/city.h"
#include "server/city/defence.h"
#include "server/heroes/heroes.h"
#include "server/items/states.h"
#include "server/lord/skillTrees.h"
#include "server/marches/march.h"
#include "server/stock.h"

namespace server {
using namespace reports;

namespace {

constexpr int kHidesFromScouts = 4, kShowsTwiceAsMany = 7;  // kinds of states

enum Seen : int {  // from which level of the Radar
    kOwner = 1,
    kTotal = 4,
    kOtherTotals = 7,
    kSoldiers = 10,
    kHelpers = 14,
    kHelpersSoldiers = 18,
    kSciences = 22,
    kSkills = 26,
    kExactly = 30
};

struct Eye {
    int radar;
    bool seesDouble;

    bool sees(Seen what) const { return radar >= what; }
    bool guesses() const { return radar < kExactly; }
    // Two digits of a guess are right.
    long long countOf(long long count, bool ofSoldiers = true) const {
        if (ofSoldiers && seesDouble) count *= 2;
        long long unit = 1;
        while (guesses() && count / unit >= 100) unit *= 10;
        return count / unit * unit;
    }
    Dictionary* totalOf(const Troops& troops, bool ofSoldiers = true) const {
        return wireOf({{"total", countOf(sizeOf(troops), ofSoldiers)}, {"about", guesses()}});
    }
    Array* listOf(const Troops& troops, const char* id, const char* count, bool ofSoldiers = true) const {
        Array* list = Array::create();
        for (auto& [unit, number] : troops)
            if (number > 0) list->addObject(wireOf({{id, unit}, {count, countOf(number, ofSoldiers)}, {"about", guesses()}}));
        return list;
    }
};

Dictionary* ownerOf(const Site& site, const std::vector<Id>& lords, const FightHero& hero) {
    Dictionary* user = lords.empty() ? strangerOf(site.subject, false, site.place) : portraitOf(*lookAt(lords[0]));
    setAll(*user, {{"abbr", user->getString("alliance")}, {"pointId", site.place.index}});
    if (lords.empty()) setAll(*user, "lv", site.level);
    if (hero.id) setAll(*user, {{"heroId", std::to_string(hero.id)}, {"heroState", 1}, {"level", hero.level}});
    return user;
}

Dictionary* storesOf(const Player& lord) {
    Dictionary* stores = Dictionary::create();
    for (int resource = 0; resource < 4; ++resource)
        setAll(*stores,
               {{resourceNames[resource], beyondDepot(lord, resource)},
                {fmt::format("{}_not_collected", resourceNames[resource]).c_str(), uncollected(lord, resource)}});
    const Dictionary& world = lord.section("world");
    setAll(*stores,
           {{"isResourceShieldState", isPlunderBarred(lord)},
            {"cityDefValue", world.getInt("cityDefValue")},
            {"cityDefMax", mostDefence(lord, turnTime())}});
    return stores;
}

Dictionary* stockOf(const Site& site) {
    Dictionary* stock = Dictionary::create();
    for (auto [resource, amount] : site.stock) setAll(*stock, resourceNames[resource], amount);
    return stock;
}

Array* turretsOf(const Player& lord, const Eye& eye) {
    Array* turrets = Array::create();
    for (const Dictionary* building : rows(lord.list("building")))
        if (building->getInt("itemId") == kWatchtower && building->getInt("level") > 0)
            turrets->addObject(wireOf({{"level", building->getInt("level")}, {"about", eye.guesses()}}));
    return turrets;
}

// The highest ones.
Array* sciencesOf(const Player& lord) {
    constexpr size_t kMost = 10;
    std::vector<std::pair<int, std::string>> levels;
    for (const std::string& science : lord.section("_science").allKeys())
        levels.emplace_back(-lord.section("_science").getInt(science), science);
    std::ranges::sort(levels);
    Array* list = Array::create();
    for (size_t i = 0; i < std::min(kMost, levels.size()); ++i)
        list->addObject(wireOf({{"id", levels[i].second}, {"level", -levels[i].first}}));
    return list;
}

Array* talentsOf(const Player& lord) {
    Array* list = Array::create();
    for (const std::string& id : lord.section("_talents").allKeys())
        list->addObject(wireOf({{"id", id}, {"level", lord.section("_talents").getInt(id)}}));
    return list;
}

// The trees that he has begun, each with its skills' levels.
Array* abilitiesOf(const Player& lord) {
    Array* list = Array::create();
    for (const char* id : abilityGroups::kOfLord) {
        Dictionary* tree = wireOf("id", id);
        for (const std::string& skill : mailbox::listed(configRecord(id)->getString("skill"), "|"))
            if (const int level = skillLevel(lord, skill); level > 0) setAll(*tree, skill.c_str(), level);
        if (tree->count() > 1) list->addObject(tree);
    }
    return list;
}

void addHelpers(Dictionary& report, const std::vector<const March*>& helpers, const Eye& eye) {
    Array *lords = Array::create(), *armies = Array::create();
    Troops all;
    for (const March* march : helpers) {
        Dictionary* entry = portraitOf(*lookAt(march->owner));
        setAll(*entry, "abbr", entry->getString("alliance"));
        if (march->hero.id) setAll(*entry, {{"heroId", std::to_string(march->hero.id)}, {"level", march->hero.level}});
        lords->addObject(entry);
        armies->addObject(eye.listOf(march->troops, "armyId", "count"));
        for (auto& [unit, count] : march->troops) all[unit] += count;
    }
    if (eye.sees(kOtherTotals)) setAll(report, "rein_about", eye.totalOf(all));
    if (eye.sees(kHelpers) && !helpers.empty()) setAll(report, "rein_detail", lords);
    if (eye.sees(kHelpersSoldiers) && !helpers.empty()) setAll(report, "rein_about_detail", armies);
}

void addCity(Dictionary& report, const Player& lord, const Eye& eye) {
    setAll(report, "resource", storesOf(lord));
    if (eye.sees(kOtherTotals)) {
        const Troops traps = trapsOf(lord);
        Dictionary* fort = eye.totalOf(traps, false);
        setAll(*fort, "forts", eye.sees(kSoldiers) ? eye.listOf(traps, "id", "num", false) : Array::create());
        setAll(report, "fort", fort);
    }
    if (eye.sees(kHelpers)) setAll(report, "tower", turretsOf(lord, eye));
    if (eye.sees(kSciences)) setAll(report, "science", sciencesOf(lord));
    if (eye.sees(kSkills)) setAll(report, {{"talent", talentsOf(lord)}, {"ability", abilitiesOf(lord)}});
}

Dictionary* sightOf(const Site& site, const std::vector<Id>& lords, int radar) {
    if (Dictionary* building = emptyBuilding(site)) return wireOf({{"pointType", int(site.type)}, {"user", building}});
    const Player* lord = lords.empty() ? nullptr : findLord(lords[0]);  // as a march would find him: his soldiers have eaten
    const Eye eye{radar, lord && site.type == kCityTile && stateOfKind(*lord, kShowsTwiceAsMany)};
    std::vector<const March*> marches = guardsOf(site);
    Troops garrison = site.type == kVirtualPlayerTile ? troopsAt(site) : Troops();
    FightHero hero;
    if (lord && site.type == kCityTile) {
        garrison = soldiersAtHome(*lord);
        if (const int posted = postedHero(*lord, kWall)) hero = fightHeroOf(*lord, posted);
    } else if (!marches.empty()) {
        garrison = marches[0]->troops;
        hero = marches[0]->hero;
        marches.erase(marches.begin());
    }
    Dictionary* report = wireOf({{"pointType", int(site.type)}, {"user", ownerOf(site, lords, hero)}});
    if (eye.sees(kTotal)) {
        Dictionary* defence = eye.totalOf(garrison);
        setAll(*defence, "arms", eye.sees(kSoldiers) ? eye.listOf(garrison, "id", "num") : Array::create());
        setAll(*report, "defence", defence);
    }
    addHelpers(*report, marches, eye);
    if (lord && site.type == kCityTile) addCity(*report, *lord, eye);
    if (site.type == kVirtualPlayerTile) setAll(*report, "resource", stockOf(site));
    return report;
}

}

void reportScouting(Player& scout, const Site& site) {
    const std::vector<Id> lords = lordsAt(site);
    // The map offers the last report of a lord's city by his name, and of other places by their number.
    const std::string key = site.type == kCityTile ? lookAt(site.subject)->name() : fmt::format("_31{}", site.place.index);
    Mail mail{.type = mailType::scouting,
              .header = wireOf({{"pointType", int(site.type)}, {"warServerId", site.place.kingdom}, {"scouted", key}})};
    if (!lords.empty() && stateOfKind(*lookAt(lords[0]), kHidesFromScouts)) mail.contents = "114005";
    else mail.detail = sightOf(site, lords, std::max(1, highestLevel(scout, kRadar)));
    sendMail(scout.uid, mail, turnTime());

    const Mail notice{.type = mailType::scouted,
                      .fromUid = scout.uid,
                      .title = "1",
                      .contents = mailText(scout.name(), {std::to_string(int(site.type)), std::to_string(site.place.index)}),
                      .header = wireOf("warServerId", site.place.kingdom)};
    for (const Id& uid : std::set(lords.begin(), lords.end())) sendMail(uid, notice, turnTime());
}

}  // namespace server
