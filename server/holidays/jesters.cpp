// Jesters and presents: they stand on the map while their holiday lasts. A visit costs stamina and no fight, and brings something to
// exchange. The alliance with most visits gets a mail.
#include "engine/base/convert.h"
#include "engine/base/find.h"
#include "engine/base/random.h"
#include "holidays.h"
#include "server/alliance/alliance.h"
#include "server/city/city.h"
#include "server/events/calendar.h"
#include "server/mail/mail.h"
#include "server/marches/marchStore.h"
#include "server/reports/reports.h"
#include "server/rewards.h"
#include <random>

namespace server {
namespace {

struct Holiday {
    const char *event, *monster;
    int token;
};
constexpr Holiday holidays[] = {{kFoolsDay, "9446", itemIds::kJesterToken}, {kChristmas, "9447", itemIds::kSock}};
constexpr int kMonsters = 50, kGifts = 100, kMostTokens = 3, kOthersEvery = 4;

struct Visits {
    std::vector<Place> places;
    std::map<Id, int> byAlliance;
    void fields(auto& field) {
        field("places", places);
        field("byAlliance", byAlliance);
    }
};
constexpr Kind<Visits> kVisits{"holidayVisits"};  // by event

const Holiday* holidayOf(const std::string& monster) { return firstWith(holidays, monster, &Holiday::monster); }

// Spread over the State, the same for all that have none yet.
void placeMonsters(const Holiday& holiday, const EventRun& run) {
    std::minstd_rand dice{unsigned(run.start)};
    Visits& visits = edit(kVisits, holiday.event) = {};
    for (const int kingdom : {kFirstKingdom, kSecondKingdom})
        for (int left = kMonsters; left > 0;) {
            const Place place{kingdom, 1 + int(dice() % worldGrid::kTileCount)};
            if (worldGrid::isInCentre(place.tile()) || !isFree(place, 1)) continue;
            Site monster{place, kMonsterTile, holiday.monster, 1};
            monster.start = run.start;
            monster.end = run.end;
            monster.stock[0] = kGifts;
            putSite(monster);
            visits.places.push_back(place);
            --left;
        }
}

bool stands(Place place, const Holiday& holiday) {
    const Site* site = siteAt(place);
    return site && site->type == kMonsterTile && site->subject == holiday.monster;
}

void endHoliday(const Holiday& holiday) {
    Visits visits = edit(kVisits, holiday.event);
    for (const Place place : visits.places)
        if (stands(place, holiday)) {
            removeSite(place);
            tellTileChanged(place);
        }
    std::erase_if(visits.byAlliance, [](auto& entry) { return !findAlliance(entry.first); });
    const auto best = std::ranges::max_element(visits.byAlliance, {}, [](auto& entry) { return entry.second; });
    if (best != visits.byAlliance.end())
        for (const Id& uid : findAlliance(best->first)->uids())
            sendMail(uid,
                     {.title = configRecord(holiday.event)->getString("name"),
                      .contents = mailText("holiday_most_visits", {std::to_string(best->second)}),
                      .reward = mailRewardText({Reward::item(holiday.token, 10)})},
                     turnTime());
    erase(kVisits, holiday.event);
}

// --- visits

int visitsToday(Player& lord) {
    const Dictionary& visits = lord.section("_holidayVisits");
    return visits.getInt("day") == dayOf(turnTime()) ? visits.getInt("count") : 0;
}

const char* checkVisit(Departure& departure) {
    const Holiday* holiday = departure.site && departure.site->type == kMonsterTile ? holidayOf(departure.site->subject) : nullptr;
    if (!holiday) return kTargetGone;
    if (visitsToday(departure.lord) >= switchOf("world_detect_get_reward", "k1")) return "holiday_visits_done";
    const std::string free = switches().getDictionary("world_detect_get_reward")->getString("k2");  // "level|monster that is open to all"
    const auto parts = splitText(free, "|");
    if (parts.size() == 2 && parts[1] != departure.site->subject && highestLevel(departure.lord, kHeadquarters) < toInt(parts[0]))
        return "holiday_visit_level";
    for (const March* march : marchesOf(departure.lord.uid))
        if (march->method == kFestiveMarch && march->target == departure.site->place) return "101465";
    const int own = configRecord(departure.site->subject)->getInt("usePower");
    departure.march.stamina = own > 0 ? own : switchOf("monster_decr");
    return nullptr;
}

// It carries no soldiers, and goes as fast as a scout.
std::vector<int> timeVisit(const March& march, Player& lord) {
    March scout = march;
    scout.method = kScoutMarch;
    return wayOf(scout, lord);
}

// Tokens, and now and then one of the other things that its popup names.
Rewards findingsOf(const Holiday& holiday) {
    Rewards findings = {Reward::item(holiday.token, randomInt(1, kMostTokens))};
    const std::string names = configRecord(holiday.monster)->getString("reward");
    std::vector<int> others;
    for (const std::string_view item : splitText(names, ","))
        if (toInt(item) != holiday.token) others.push_back(toInt(item));
    if (!others.empty() && randomInt(1, kOthersEvery) == 1) findings.push_back(Reward::item(others[randomInt(0, int(others.size()) - 1)]));
    return findings;
}

void visit(March& march, Site* monster) {
    const Holiday* holiday = monster ? holidayOf(monster->subject) : nullptr;
    if (!holiday) return turnRound(march);
    Player& visitor = lord(march.owner);
    setAll(visitor.section("_holidayVisits"), {{"count", visitsToday(visitor) + 1}, {"day", dayOf(turnTime())}});
    if (const Id alliance = allianceIdOf(visitor); !alliance.empty()) ++edit(kVisits, holiday->event).byAlliance[alliance];
    const long long left = --monster->stock[0];
    if (left <= 0) {
        removeSite(march.target);
        tellTileChanged(march.target);
    }
    const Rewards found = findingsOf(*holiday);
    Dictionary* spoils = wireOf({{"reward", give(visitor, found)}, {"userActMarchCntPerDay", visitsToday(visitor)}});
    reportExpedition(visitor, {march.target, int((march.end - march.start) / 1000), found});
    turnHome(march, Turn::won, wireOf({{"mchp", left > 0}, {"mrn", left}, {"mId", holiday->monster}}), spoils);
}

// --- the joke battle

Dictionary* playJoke(Call& call) {
    const EventRun* run = runningEvent(kFoolsDay);
    double& joke = edit(Kind<double>{"foolsJoke"}, call.player.uid);
    if (!run || joke == run->start || highestLevel(call.player, kHeadquarters) < 2) return wireOf("foolsdayactivity", wireOf("ri", 0));
    joke = run->start;
    return wireOf({{"foolsdayactivity", wireOf("ri", 1)}, {"reward", give(call.player, {Reward::item(itemIds::kJesterToken, 5)})}});
}

}

bool isEventMonster(const std::string& subject) { return holidayOf(subject); }

int nearestJester(Player& lord) {
    const Place city = cityOf(lord);
    int nearest = 0;
    const auto away = [&](int index) { return worldGrid::stepsBetween(worldGrid::tileOf(index), city.tile()); };
    for (const Holiday& holiday : holidays)
        if (const Visits* visits = read(kVisits, holiday.event))
            for (const Place place : visits->places)
                if (place.kingdom == city.kingdom && stands(place, holiday) && (!nearest || away(place.index) < away(nearest)))
                    nearest = place.index;
    return nearest;
}

void addJesterRules(Rules& rules) {
    addTimedEvent({.id = kFoolsDay,
                   .open = [](const EventRun& run) { placeMonsters(holidays[0], run); },
                   .close = [](const EventRun&) { endHoliday(holidays[0]); }});
    addTimedEvent({.id = kChristmas,
                   .open = [](const EventRun& run) { placeMonsters(holidays[1], run); },
                   .close = [](const EventRun&) { endHoliday(holidays[1]); }});
    addMarchKind({kFestiveMarch, false, false, checkVisit, visit, nullptr, timeVisit});
    rules.add(HandlerRow{"foolsday.activity.rq", playJoke});
    rules.add(InitRow{[](Player& lord, double, Dictionary& init) {
        Dictionary* world = copyOf(*init.getDictionary("world"));
        world->set("userActMarchCntPerDay", visitsToday(lord));
        init.setObject(world, "world");
    }});
}

}  // namespace server
