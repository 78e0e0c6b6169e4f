// Where the neighbours live, what a sample city finds around it, and the driver's words.
#include "engine/base/convert.h"
#include "records/troops/soldierIds.h"
#include "server/city/city.h"
#include "server/items/states.h"
#include "server/marches/marchStore.h"
#include <numeric>
#include <random>

namespace server {
namespace {

// Fills the map around players for trial use: it settles lords in clusters, gives a sample city
// targets and goods, and offers the driver words that start marches, put down sites or move
// cities. Most of it first finds ground, through near or placeIn with clearGround, then puts a
// site there and lets ordinary marches depart for it. A word returns null when it worked and
// otherwise the reason as text. addWorldSamples hands the words, the neighbours and the sample to
// the rules.
constexpr const char* kNoSuchLord = "there is no such lord";

// The offset is held inside the map before the search: from x = 5 with dx = -15 it starts at 1,
// not at -10. The search then looks for room for a square of the given side, so the result can lie
// away from the offset asked for.
Place near(Place around, int dx, int dy, int side) {
    const Tile tile = around.tile();
    const auto inside = [](int place) { return std::clamp(place, 1, worldGrid::kSide - 1); };
    return {around.kingdom, nearestFree({around.kingdom, worldGrid::indexOf({inside(tile.x + dx), inside(tile.y + dy)})}, side)};
}

// --- neighbours

// The first lies where newcomers begin; the others reach towards the centre.
Place clusterCentre(int kingdom, int number) {
    constexpr Tile centres[] = {
        {1140, 600},
        {1130, 540},
        {1120, 665},
        {1065, 590},
        {1050, 520},
        {1040, 670},
        {960, 610},
        {880, 560},
        {800, 640},
        {720, 580},
    };
    // Numbers past the ten centres start over, 150 tiles further in y, and after three rounds the
    // places repeat. Number 12 gives centre 2 moved to (1120, 815), and number 30 is number 0
    // again.
    const Tile tile = centres[number % std::size(centres)];
    return {kingdom, worldGrid::indexOf({tile.x, tile.y + 150 * int(number / std::size(centres)) % 450})};
}

// The lord's city must stand already, since the field is placed from it. Odd uids get wood, even
// ones food, at the level of the zone.
void sendGathering(Player& lord) {
    const Place place = near(cityOf(lord), 3, -3, 1);
    putSite(makeField(place, toInt(lord.uid) % 2 ? Reward::kWood : Reward::kFood, zoneOf(place.tile())));
    Id uuid;
    depart(lord, *wireOf({{"point", place.index}, {"soldiers", toWire(partOfArmy(lord, 0.5))}}), &uuid);
    // The uuid stays empty if the march was refused. Otherwise so much time is taken off its way
    // that it is there at once.
    if (!uuid.empty()) hasten(editMarch(uuid), 1e9);
}

void settleNeighbours(const std::vector<Player*>& lords, double) {
    constexpr int kLooseCluster = 20, kGatherers = 30, kShield = 500002;
    // A fixed seed, so that the same lords in the same order draw the same offsets each time.
    std::minstd_rand dice(7);
    std::map<std::pair<int, std::string>, int> clusters;
    std::map<int, int> counts;
    int loose = 0, gatherers = 0;
    for (size_t i = 0; i < lords.size(); ++i) {
        Player& lord = *lords[i];
        // Lords without an alliance are grouped by twenties in the order of the list: the first 20
        // share "-0", the next 20 "-1".
        const std::string alliance = allianceIdOf(lord), group = alliance.empty() ? fmt::format("-{}", loose++ / kLooseCluster) : alliance;
        // A new group takes the next number of its kingdom, and a known one keeps its own, since
        // try_emplace leaves an existing entry alone. The count therefore rises only for new
        // groups.
        const auto [cluster, isNew] = clusters.try_emplace({lord.kingdom(), group}, counts[lord.kingdom()]);
        counts[lord.kingdom()] += isNew;
        // From -15 to 15 tiles either way.
        const int dx = int(dice() % 31) - 15, dy = int(dice() % 31) - 15;
        putCity(lord, near(clusterCentre(lord.kingdom(), cluster->second), dx, dy, 2));
        if (i % 3 == 0) startState(lord, kShield, 30 * 86400);
        // These are lords 1, 7, 13 and so on, none of whom got a shield above, as no such number
        // divides by 3. The left test comes first, so only they count towards the thirty.
        if (i % 6 == 1 && gatherers++ < kGatherers) sendGathering(lord);
    }
}

// --- a sample city

void giveWorldSample(Player& lord, int level, double now) {
    constexpr int kMissileLevel = 22;
    // The start for newcomers, unless there is an alliance to join: a member settles by his
    // leader, and a leader by an ally who has a city, the last one found if there are several.
    Place beside = clusterCentre(lord.kingdom(), 0);
    if (const int leader = leaderPointOf(lord); leader && !leadsAlliance(lord)) beside.index = leader;
    for (const Player* other : lookAtAll(lord.kingdom()))
        if (leadsAlliance(lord) && areAllies(other->uid, lord.uid) && cityOf(*other).index) beside = cityOf(*other);
    putCity(lord, near(beside, 7, 7, 2));
    const Place city = cityOf(lord);
    // Set before the sites are made, because the horde below takes its level from pveLevelOf.
    lord.section("lord").set("pveLevel", std::min(level, kHordeLevels) / 2);

    // The entries are made in order, so each site already occupies its ground when the next one
    // looks for room.
    const Site targets[] = {putSite(makeField(near(city, 3, -2, 1), Reward::kFood, 1)),
                            putSite(makeHorde(near(city, -3, 2, 1), pveLevelOf(lord) + 1)),
                            putSite(makeRuin(near(city, 4, 4, 2))),
                            putSite(makeVirtualPlayer(near(city, -4, -4, 2), 1))};
    const char* names[] = {"Farmland", "Horde", "Old ruin"};
    // The names follow the order of the targets. The fourth, the virtual player, gets no bookmark.
    // Each bookmark is dated a minute before the one ahead of it, so their times differ.
    for (int i = 0; i < 3; ++i)
        lord.list("_favorites")
            .addObject(wireOf({{"point", targets[i].place.index},
                               {"server", city.kingdom},
                               {"name", names[i]},
                               {"type", i},
                               {"createTime", inMilliseconds(now) - i * 60000}}));
    for (auto [item, count] : pairs("200001;2|200002;2|200008;1|200004;5|200228;5|200229;2")) addItem(lord, item, count);
    giveSampleReinforcements(lord, level);
    if (level < kMissileLevel) return;
    addItem(lord, itemIds::kChip, 500);
    for (auto& [id, rule] : *configGroup("missile_rule")) addMissiles(lord, static_cast<Dictionary*>(rule)->getString("missile"), 1);
}

// --- the driver's words

// The one named, or else the nearest who can.
Player* otherLord(Order& order, const std::function<bool(const Player&)>& can) {
    if (Player* named = order.lordAt(0)) return named;
    // A word that is neither a lord nor a number is a mistaken name, and nobody else is sent in
    // his place. With "attack 30" the word is the seconds, and the nearest is chosen.
    if (!order.word(0).empty() && order.number(0) == 0) return nullptr;
    return nearestLord(order.player, can);
}

const char* sendAtPlayer(Order& order, MarchMethodType method) {
    const bool isFriendly = method == kReinforceMarch;
    // Reinforcements come from an ally, everything else from a lord who isn't one.
    Player* sender = otherLord(order, [&](const Player& each) { return areAllies(each.uid, order.player.uid) == isFriendly; });
    if (!sender) return kNoSuchLord;
    if (!isFriendly) endShield(order.player);
    // Half of the army is sent, so a lord with fewer than two soldiers at home gets some first.
    if (sizeOf(soldiersAtHome(*sender)) < 2) addUnits(*sender, soldierIds::kRecruit, 500);
    Dictionary* params = wireOf({{"point", cityOf(order.player).index},
                                 {"serverId", order.player.kingdom()},
                                 {"type", method},
                                 {"soldiers", toWire(partOfArmy(*sender, 0.5))}});
    if (method == kMissileMarch) {
        const std::string id = order.word(2).empty() ? "53301" : order.word(2);
        // Given to the sender before he departs, so that he has one to launch.
        addMissiles(*sender, id, 1);
        params->set("missileId", id);
    }
    const Dictionary* reply = depart(*sender, *params, &order.answer);
    // Static because the caller gets a bare pointer into the text, which must outlive this call.
    // It holds until the next refusal.
    static std::string why;
    if (reply->has("errorCode")) return (why = "refused: " + reply->getString("errorCode")).c_str();
    March& march = editMarch(order.answer);
    // The seconds are the second word if a lord was named, otherwise the first. For most marches
    // they become the time of the whole way.
    if (const int seconds = order.number(order.lordAt(0) ? 1 : 0); seconds > 0 && march.method != kMissileMarch)
        setWayTime(march, seconds * 1000.);
    else if (seconds > 0 && !march.more->has("attackInfo")) hasten(march, march.end - march.start - seconds * 1000.);
    return nullptr;
}

// A missing number counts as -1 and not as 0, so a forgotten coordinate isn't taken for a real
// one.
Place placeIn(const Order& order, size_t first, int kingdom) {
    return {kingdom, worldGrid::indexOf({order.number(first, -1), order.number(first + 1, -1)})};
}

// What grew there by itself makes way.
bool clearGround(Place place, int side) {
    for (const Tile tile : worldGrid::footprint(place.tile(), side)) {
        const Site* site = siteAt({place.kingdom, worldGrid::indexOf(tile)});
        if (!place.index || !worldGrid::isInside(tile) || (site && (site->end == 0 || !site->marches.empty()))) return false;
    }
    return true;
}

const char* spawn(Order& order) {
    constexpr std::pair<const char*, int> fields[] = {{"field", Reward::kFood},
                                                      {"fuel", Reward::kWood},
                                                      {"alloy", Reward::kStone},
                                                      {"steel", Reward::kIron},
                                                      {"food", Reward::kFood},
                                                      {"gold", kGoldField}};
    const std::string kind = order.word(0);
    // Ruins and virtual players need two tiles each way. The level is held between 1 and that of
    // the highest horde, for fields too.
    const int level = std::clamp(order.number(1, 1), 1, kHordeLevels), side = kind == "ruin" || kind == "virtual" ? 2 : 1;
    // With coordinates the place is taken exactly as given; without them it is free ground near
    // the player's city.
    const Place place = order.words.size() > 2 ? placeIn(order, 2, order.player.kingdom()) : near(cityOf(order.player), 2, -2, side);
    if (!clearGround(place, side)) return "that place is taken, or off the map";
    const auto field = std::ranges::find(fields, kind, &std::pair<const char*, int>::first);
    if (field != std::end(fields)) putSite(makeField(place, field->second, level));
    else if (kind == "horde") putSite(makeHorde(place, level));
    else if (kind == "ruin") putSite(makeRuin(place));
    else if (kind == "virtual") putSite(makeVirtualPlayer(place, level));
    else if (kind == "nothing") removeSite(place);
    else return "there is no such kind";
    tellTileChanged(place);
    order.answer = fmt::format("{} {}", place.tile().x, place.tile().y);
    return nullptr;
}

const char* placeCity(Order& order) {
    Player* lord = order.words.size() > 2 ? order.lordAt(2) : &order.player;
    if (!lord) return kNoSuchLord;
    // The old place is read before the city is cleared, because its tile has to be told as changed
    // as well. Without a fourth word the city stays in its kingdom.
    const Place from = cityOf(*lord), place = placeIn(order, 0, order.number(3, lord->kingdom()));
    if (!marchesOf(lord->uid).empty()) return "marches are out";
    clearCity(*lord);
    if (!isKingdom(place.kingdom) || !clearGround(place, 2)) return "that place is taken, or off the map";
    putCity(*lord, place);
    warnOfMarchesTo(place, *lord);
    tell(*lord,
         "push.world.mv",
         wireOf({{"i", place.index}, {"t", kCityTile}, {"o", lord->name()}, {"l", highestLevel(*lord, kHeadquarters)}}));
    tellTileChanged(from);
    tellTileChanged(place);
    return nullptr;
}

// Marches of nobody's soldiers, which cross the player's surroundings and turn round at free land.
const char* fillWithMarches(Order& order) {
    // The seed follows the number of marches on their way, so giving the word again draws other
    // marches than before.
    std::minstd_rand dice(unsigned(movingMarches(order.player.kingdom()).size()) + 1);
    std::vector<const Player*> lords = lookAtAll(order.player.kingdom());
    std::erase_if(lords, [&](const Player* each) { return each == &order.player; });
    const Place city = cityOf(order.player);
    const auto somewhere = [&] {
        // Up to 20 tiles either way, held inside the map.
        const auto around = [&](int place) { return std::clamp(place + int(dice() % 41) - 20, 1, worldGrid::kSide - 1); };
        return Place{city.kingdom, worldGrid::indexOf({around(city.tile().x), around(city.tile().y)})};
    };
    for (int i = 0; i < std::min(order.number(0, 10), 2000); ++i) {
        // Each is under way for two to just under four minutes. Ten are sent unless a number is
        // given, and never more than 2000.
        March march{.home = somewhere(), .target = somewhere(), .subject = "nothing", .way = {int(120'000 + dice() % 120'000)}};
        for (int unit : soldierIds::kFirstOfClasses)
            if (march.troops.empty() || dice() % 2) march.troops[std::to_string(unit)] = int(100 + dice() % 20000);
        // Only a name for the map to show, borrowed from another lord of the kingdom. The march
        // isn't made his.
        march.more = wireOf("o", lords.empty() ? "Wanderer" : lords[dice() % lords.size()]->name());
        launch(march);
    }
    return nullptr;
}

const char* markCity(Order& order) {
    Player* lord = order.word(0) == "me" ? &order.player : order.lordAt(0);
    Site* city = lord ? editSite(cityOf(*lord)) : nullptr;
    if (!city || order.words.size() < 3) return kNoSuchLord;
    if (!city->more) city->more = Dictionary::create();
    // These marks keep their word as it stands. For the others the third word is a number of
    // seconds, stored as the time when the mark ends.
    const bool isText = order.word(1).ends_with("officer") || order.word(1) == "facilitiesEffect" || order.word(1) == "sid" ||
                        order.word(1) == "brand" || order.word(1) == "decoratedType";
    if (order.word(2) == "0") city->more->removeObjectForKey(order.word(1));
    else if (isText) city->more->set(order.word(1), order.word(2));
    else if (order.word(1).starts_with("buff"))
        setAll(*city->more,
               "buffList",
               Array::create({wireOf({{"buffID", toInt(order.word(1).substr(4))}, {"endTime", std::floor(order.now) + order.number(2)}})}));
    else setAll(*city->more, order.word(1).c_str(), std::floor(order.now) + order.number(2));
    tellCityMarks(*lord);
    return nullptr;
}

// Each row holds the word, its help and its function. Where the help names SECONDS, they come
// after the lord, or first if none is named.
constexpr WordRow worldWords[] = {
    {"attack",
     "[LORD] [SECONDS]: he, or the nearest, attacks the player, whose shield ends",
     [](Order& order) { return sendAtPlayer(order, kAttackMarch); }},
    {"destroy",
     ": the player's city falls",
     [](Order& order) -> const char* {
         strikeWall(order.player, INT_MAX / 2);
         return nullptr;
     }},
    {"marches", "N: so many pass by the player's city", fillWithMarches},
    {"mark", "LORD|me KEY SECONDS: shows a mark of a city on the map (pt, ft, fireworks, buffID...); 0 takes it off", markCity},
    {"missile", "[LORD] [SECONDS] [ID]: he launches one at the player", [](Order& order) { return sendAtPlayer(order, kMissileMarch); }},
    {"place", "X Y [LORD] [KINGDOM]: puts a city there", placeCity},
    {"reinforce", "[LORD] [SECONDS]: an ally sends the player troops", [](Order& order) { return sendAtPlayer(order, kReinforceMarch); }},
    {"scout", "[LORD] [SECONDS]: he scouts the player", [](Order& order) { return sendAtPlayer(order, kScoutMarch); }},
    {"spawn", "field|fuel|steel|alloy|gold|horde|ruin|virtual|nothing LEVEL [X Y]: puts one there, or beside the city", spawn},
    {"throne",
     "open|close: the war for it",
     [](Order& order) -> const char* {
         // Any word but "open" closes the war, and asking for the state it is already in does
         // nothing.
         setThroneWar(order.player.kingdom(), order.word(0) == "open");
         return nullptr;
     }},
    {"visit",
     "KINGDOM on|off: the event for guests there",
     [](Order& order) -> const char* {
         // The comma runs setVisits and then yields null, which means success.
         return isKingdom(order.number(0)) ? (setVisits(order.number(0), order.word(1) == "on"), nullptr) : "there is no such kingdom";
     }},
};

}

// Lords without a city or with marches out are passed over. Of two equally near the first in the
// list wins, and null comes back if nobody is left.
Player* nearestLord(Player& to, const std::function<bool(const Player&)>& can) {
    const Player* nearest = nullptr;
    const auto away = [&](const Player& lord) { return worldGrid::stepsBetween(cityOf(lord).tile(), cityOf(to).tile()); };
    for (const Player* each : lookAtAll(to.kingdom()))
        if (each != &to && cityOf(*each).index && marchesOf(each->uid).empty() && can(*each) && (!nearest || away(*each) < away(*nearest)))
            nearest = each;
    return nearest ? &lord(nearest->uid) : nullptr;
}

void addWorldSamples(Rules& rules) {
    rules.add(worldWords);
    rules.add(NeighboursRow{settleNeighbours});
    rules.add(SampleRow{giveWorldSample});
}

}  // namespace server
