#include "MarchInfo.h"
#include "records/data.h"
#include "records/fillRecord.h"
#include "records/heroes/HeroState.h"
#include "records/world/worldClock.h"

// What a whole march tells; a key that is missing empties its member.
constexpr Field<MarchInfo> marchIdentityFields[] = {
    SAME_NAMES(MarchInfo, uuid, parentUuid, team),
    {"ouid", &MarchInfo::ownerUid},
    {"o", &MarchInfo::ownerName},
    {"asn", &MarchInfo::allianceTag},
    {"tali", &MarchInfo::targetAlliance},
    {"officer", &MarchInfo::officer},
    {"sid", &MarchInfo::skinId},
    {"set", &MarchInfo::skinEnd},
    SAME_NAMES(MarchInfo, color, missileId, monsterLevel, monsterCount),
};
constexpr Field<MarchInfo> marchNewsFields[] = {
    SAME_NAMES(MarchInfo, countryFlag, teamMarchType, sat),
    {"hasLeader", &MarchInfo::hasLeader, isOne},
    {"heroId", &MarchInfo::heroId},
    {"spdlmt", &MarchInfo::speedLimited},
    {"rtlmt", &MarchInfo::returnLimited},
    {"rttime", &MarchInfo::returnTime},
    {"reinforcelock", &MarchInfo::reinforceLock},
};
constexpr Field<MarchInfo> marchStayFields[] = {
    {"q", &MarchInfo::load},
    {"spd", &MarchInfo::gatherSpeed},
    {"sdt", &MarchInfo::gatherStart},
    {"collected", &MarchInfo::collected},
    {"changeCollectSpdTime", &MarchInfo::speedChangeTime},
    {"exploreSt", &MarchInfo::exploreStart},
    {"DId", &MarchInfo::discoveryId},
    {"territoryStartTime", &MarchInfo::territoryStartTime},
    {"territoryUpdateTime", &MarchInfo::territoryUpdateTime},
    {"territoryStat", &MarchInfo::territoryState},
    {"territoryLevel", &MarchInfo::territoryLevel},
};
constexpr Field<MarchInfo::Steps> marchStepFields[] = {
    {"cross", &MarchInfo::Steps::cross, isOne},
    {"marchUUid1", &MarchInfo::Steps::uuid1},
    {"marchUUid2", &MarchInfo::Steps::uuid2},
    {"marchTime1", &MarchInfo::Steps::time1},
    {"marchTime2", &MarchInfo::Steps::time2},
    {"pointId1", &MarchInfo::Steps::point1},
    {"pointId2", &MarchInfo::Steps::point2},
    {"srcServerId", &MarchInfo::Steps::srcServerId},
    {"serverId", &MarchInfo::Steps::serverId},
};

void MarchInfo::fill(const Dictionary& dict) {
    for (auto& field : marchIdentityFields) std::visit([this](auto member) { this->*member = {}; }, field.member);
    fillRecord(*this, marchIdentityFields, dict);
    owner = MarchOwner(dict.getInt("oType"));
    targetType = WorldCityType(dict.getInt("tType"));
    method = MarchMethodType(dict.getInt("mType"));
    state = MarchState(dict.getInt("sType"));
    rallyTime = dict.getDouble("tct", -1);
    updateRoute(dict);
    statuses.clear();
    updateStatuses(dict.getDictionary("es"));
    updateSoldiers(dict);
    updateInfo(dict);
    if (state == kMarchStaying) updateStay(dict);
}

void MarchInfo::updateRoute(const Dictionary& dict) {
    startIndex = dict.getInt("sp");
    targetIndex = dict.getInt("dp");
    startTime = dict.getDouble("st");
    endTime = dict.getDouble("et");
    duration = dict.getDouble("mt", endTime - startTime);
    parseMarchTime(dict.getArray("mt2"));
}

void MarchInfo::updateInfo(const Dictionary& dict) {
    fillRecord(*this, marchNewsFields, dict);
    spt = dict.getInt("spt");
    spl = dict.getInt("spl");
    const Dictionary* attack = dict.getDictionary("attackInfo");
    if (!attack) return void(steps = {});
    fillRecord(steps, marchStepFields, *attack);
    if (isStep1March()) steps.endTime = endTime + steps.time2;
    else if (isStep2March()) steps.endTime = endTime + steps.time1;
}

void MarchInfo::updateStay(const Dictionary& dict) {
    fillRecord(*this, marchStayFields, dict);
    if (dict.has("exploreSt")) exploreEnd = exploreStart + dict.getDouble("exploreTime");
}

void MarchInfo::updateStatuses(const Dictionary* windows) {
    if (!windows) return;
    for (const std::string& name : windows->allKeys())
        if (const Dictionary* window = windows->getDictionary(name)) statuses[name] = {window->getDouble("st"), window->getDouble("et")};
}

static std::map<int, MarchSoldierInfo> marchSoldiersOf(const Array* army) {
    std::map<int, MarchSoldierInfo> soldiers;
    eachDictionary(army, [&](const Dictionary& entry) {
        const int id = entry.getInt("armId") + 1;
        soldiers[id] = {id, entry.getInt("total"), entry.getInt("dead")};
    });
    return soldiers;
}

bool MarchInfo::hasFallen() const {
    return !hasLeader && !soldiers.empty() &&
           std::ranges::all_of(soldiers, [](auto& entry) { return entry.second.dead >= entry.second.total; });
}

void MarchInfo::updateSoldiers(const Dictionary& dict) {
    auto all = marchSoldiersOf(dict.getArray("army"));
    if (all.empty()) return;
    soldiers = std::move(all);
    leaderSoldiers = marchSoldiersOf(dict.getArray("leaderArmy"));
    if (leaderSoldiers.empty()) leaderSoldiers = soldiers;
}

void MarchInfo::parseMarchTime(const Array* list) {
    pieces.clear();
    eachDictionary(list, [this](const Dictionary& piece) { pieces.push_back(piece.getInt("mt")); });
}

void MarchInfo::updateHeroInfo(const Dictionary& dict) {
    if (!dict.has("heroId") || dict.getString("ouid") != player().uid) return;
    heroId = dict.getInt("heroId");
    if (HeroInfo* hero = ownHero(std::to_string(heroId))) hero->setHeroState(HeroStateType(dict.getInt("leaderState", HERO_MARCH)));
}

static Vec2 marchPointOf(int index) { return {float(worldGrid::tileOf(index).x), float(worldGrid::tileOf(index).y)}; }
Vec2 MarchInfo::getStartPoint() const { return marchPointOf(startIndex); }
Vec2 MarchInfo::getEndPoint() const { return marchPointOf(targetIndex); }

bool MarchInfo::isStep1Over() const { return worldNow() > steps.endTime - steps.time2; }

double MarchInfo::getDigEndTime() const {
    const bool hasChanged = speedChangeTime != 0;
    const double left = hasChanged ? load - collected : load;
    return (hasChanged ? speedChangeTime : gatherStart) + (gatherSpeed > 0 ? left / gatherSpeed * 1000 : 0);
}

Color3B MarchInfo::getMarchColor() const { return {uint8_t(color / 1000000), uint8_t(color % 1000000 / 1000), uint8_t(color % 1000)}; }

bool MarchInfo::isStatus(const std::string& name) const {
    const auto window = statuses.find(name);
    return window != statuses.end() && window->second.start < worldNow() && worldNow() < window->second.end;
}

// --- the line

// The piece that runs now and the time that it has left; no time: none runs.
static std::pair<int, double> runningPiece(const MarchInfo& march) {
    const double now = worldNow();
    double end = march.startTime;
    for (size_t i = 0; i < march.pieces.size() && now < march.endTime; ++i)
        if ((end += march.pieces[i]) > now) return {int(i), end - now};
    return {0, 0};
}

int MarchInfo::getCurrentLineIndex() const { return runningPiece(*this).first; }

double MarchInfo::getCurrentLineTotalTime() const {
    if (steps.cross) return isStep1March() ? steps.time1 : isStep2March() ? steps.time2 : 1;
    return pieces.size() < 2 ? endTime - startTime : pieces[getCurrentLineIndex()];
}

double MarchInfo::getCurrentLineTimeLeft() const {
    double left = endTime - worldNow();
    if (steps.cross && isStep2March()) left = isStep1Over() ? steps.endTime - worldNow() : 0;
    else if (!steps.cross && pieces.size() >= 2) left = runningPiece(*this).second;
    return left > 0 ? left : 1;
}

void MarchInfo::calculateCurrentLine(Vec2 from, Vec2 to, Vec2 middle, Vec2& start, Vec2& end) const {
    start = from;
    end = to;
    if (pieces.size() < 2) return;
    const std::vector<Vec2> corners = lineThroughCentre(from, to, middle);
    if (const size_t index = getCurrentLineIndex(); index + 1 < corners.size()) {
        start = corners[index];
        end = corners[index + 1];
    }
}

Vec2 MarchInfo::calculateCurrentLineLeft(Vec2 from, Vec2 to, Vec2 middle, Vec2 position) const {
    Vec2 start, end;
    calculateCurrentLine(from, to, middle, start, end);
    return end - position;
}

Vec2 MarchInfo::getCurrentPos(Vec2 from, Vec2 to, Vec2 middle) const {
    if (!steps.cross && worldNow() >= endTime) return to;
    Vec2 start, end;
    calculateCurrentLine(from, to, middle, start, end);
    const double total = getCurrentLineTotalTime();
    return start + (end - start) * float(total > 0 ? std::clamp(1 - getCurrentLineTimeLeft() / total, 0., 1.) : 1);
}

std::vector<Vec2> crossingsOfDiamond(Vec2 from, Vec2 to, Vec2 middle, Vec2 half) {
    // Turned by an eighth, the diamond is a square: the line is cut by each pair of its sides.
    double enter = -HUGE_VAL, leave = HUGE_VAL;
    for (const double sign : {1., -1.}) {
        const auto across = [&](Vec2 point) { return double(point.x - middle.x) / half.x + sign * (point.y - middle.y) / half.y; };
        const double start = across(from), way = across(to) - start;
        if (way == 0 && std::abs(start) > 1) return {};
        if (way == 0) continue;
        enter = std::max(enter, std::min((-1 - start) / way, (1 - start) / way));
        leave = std::min(leave, std::max((-1 - start) / way, (1 - start) / way));
    }
    std::vector<Vec2> crossings;
    for (const double share : {enter, leave})
        if (enter < leave && share >= 0 && share <= 1) crossings.push_back(from + (to - from) * float(share));
    return crossings;
}

std::vector<Vec2> lineThroughCentre(Vec2 from, Vec2 to, Vec2 middle) {
    std::vector<Vec2> corners = crossingsOfDiamond(from, to, middle, {6785, 3393});
    corners.insert(corners.begin(), from);
    corners.push_back(to);
    return corners;
}
