#include "WorldCityInfo.h"
#include "engine/base/convert.h"
#include "engine/base/find.h"
#include "engine/host/json.h"
#include "records/alliancewar/territoryRules.h"
#include "records/data.h"

TileOwners& tileOwners() { return GlobalData::state<TileOwners>(); }

PlayerTileInfo* findPlayerTile(const std::string& name) { return findIn(tileOwners().players, name); }

static double tileTime(const Value& seconds, double absent = 0) { return seconds.asDouble(absent) * 1000; }

void WorldCityInfo::setCityIndex(int tile) {
    if (index == tile) return;
    index = tile;
    point = {float(worldGrid::tileOf(index).x), float(worldGrid::tileOf(index).y)};
    setOriginInfo();
}

void WorldCityInfo::setOriginInfo() {
    const worldGrid::Terrain terrain = worldGrid::terrainAt(worldGrid::tileOf(index));
    terrainName = terrain.name;
    terrainType = terrain.type;
    groundTileId = terrain.tileId;
}

void WorldCityInfo::setInfo(int tile, int server) {
    if (!worldGrid::isIndex(tile)) return;
    *this = {};
    serverId = server;
    setCityIndex(tile);
}

void WorldCityInfo::setInfo(const Value& tile, bool partial, int server) {
    if (!worldGrid::isIndex(tile["i"].asInt())) return;
    serverId = server;
    if (index == 0) setCityIndex(tile["i"].asInt());
    type = WorldCityType(tile["t"].asInt());
    allianceTag = tile["asn"].asString();
    allianceName = tile["afn"].asString();
    mcState = tile["mc_state"].asInt();
    ownerName = tile["o"].asString();
    pic = tile["pic"].asString();
    cross = tile["cross"].asInt(-1);
    srcServer = tile["srcServer"].asInt(-1);
    if (!ownerName.empty()) readOwner(tile);

    territory.active = tile["tactive"].asInt();
    territory.name = tile["tname"].asString();
    territory.tag = tile["tabbr"].asString();
    territory.icon = tile["ticon"].asString();
    territory.level = tile["tlv"].asInt(-1);
    territory.nickname = tile["tnickname"].asString();
    if (!partial) {
        territory.allianceId = tile["taid"].asString();
        territory.direction = tile["tdirection"].asString();
        territory.id = tile["tid"].asInt(-1);
    }
    readObject(tile);
}

static void readCityMarks(PlayerTileInfo& owner, const Value& tile) {
    using P = PlayerTileInfo;
    constexpr std::pair<const char*, double P::*> ends[] = {{"pt", &P::protectEnd},
                                                            {"pt_resource", &P::resourceProtectEnd},
                                                            {"ft", &P::fireEnd},
                                                            {"rdt", &P::rdtEnd},
                                                            {"fireworks", &P::fireworksEnd},
                                                            {"halloween", &P::halloweenEnd},
                                                            {"500900", &P::airDefenceEnd},
                                                            {"500901", &P::stenchEnd},
                                                            {"500902", &P::gasEnd}};
    constexpr std::pair<const char*, std::string P::*> texts[] = {{"asn", &P::allianceTag},
                                                                  {"aic", &P::allianceIcon},
                                                                  {"officer", &P::officer},
                                                                  {"un_officer", &P::unOfficer},
                                                                  {"facilitiesEffect", &P::facilitiesEffect}};
    constexpr std::pair<const char*, int P::*> numbers[] = {
        {"i", &P::cityIndex}, {"l", &P::cityLevel}, {"sid", &P::skinId}, {"decoratedType", &P::decoratedType}, {"brand", &P::brand}};
    for (auto [key, member] : ends) owner.*member = tileTime(tile[key]);
    for (auto [key, member] : texts) owner.*member = tile[key].asString();
    for (auto [key, member] : numbers) owner.*member = tile[key].asInt();
    owner.countryFlag = tile["cf"].asString("UN");
    const double skinEnd = tile["set"].asDouble();
    owner.skinTime = skinEnd > 0 ? data().changeTime(skinEnd) : skinEnd;
    owner.buffs.clear();
    const Value& buffs = tile["buffList"];
    for (size_t i = 0; i < buffs.size(); ++i)
        if (const int id = buffs[i]["buffID"].asInt()) owner.buffs[std::to_string(id)] = tileTime(buffs[i]["endTime"]);
}

void PlayerTileInfo::recognize(const std::string& name) {
    const bool isAlly = player().isInAlliance() && allianceId == player().allianceId;
    relation = name == player().name ? kOwnMarch : isAlly ? kAlliedMarch : kForeignMarch;
}

void recognizeOwners() {
    for (auto& [name, owner] : tileOwners().players) owner.recognize(name);
}

void WorldCityInfo::readOwner(const Value& tile) {
    PlayerTileInfo& owner = tileOwners().players[ownerName];
    if (isOneOf(type, {kCityTile, kCampTile, kResourceTile, kRuinTile, kThroneTile, kTrebuchetTile})) {
        owner.allianceId = tile["ai"].asString();
        owner.recognize(ownerName);
    }
    if (type == kCityTile) readCityMarks(owner, tile);
}

void WorldCityInfo::readHold(const Value& tile, Hold& hold) {
    hold.ownerUid = tile["oid"].asString();
    hold.allianceId = tile["ai"].asString();
    hold.times.setData(tile);
    if (PlayerTileInfo* owner = findPlayerTile(ownerName)) {
        owner->allianceTag = allianceTag;
        owner->allianceIcon = tile["aic"].asString();
    }
    if (serverId == player().serverId) updateWorldActivityTime(kThroneActivity, hold.times);
}

// Each looks at the throne.
static int trebuchetDirectionAt(worldGrid::Tile tile) {
    const int x = tile.x - worldGrid::kMiddle, y = tile.y - worldGrid::kMiddle;
    if (x == 0) return y > 0 ? 5 : 7;
    if (y == 0) return x > 0 ? 8 : 6;
    return x < 0 ? (y < 0 ? 3 : 2) : (y < 0 ? 4 : 1);
}

void WorldCityInfo::readObject(const Value& tile) {
    constexpr int kCityIcon = 6, kCampIcon = 7, kRuinIcon = 8;
    const std::string subject = tile["t1"].asString();
    const double now = worldNow();
    const auto readWindow = [&] {
        windowStart = tileTime(tile["st"]);
        windowEnd = tileTime(tile["rt"]);
        if (now < windowStart || now > windowEnd) expire();
    };
    switch (type) {
        case kEmptyTile:
            if (!subject.empty()) iconCode = toInt(subject) * 10;
            break;
        case kCityTile: iconCode = kCityIcon; break;
        case kCampTile: iconCode = kCampIcon; break;
        case kResourceTile:
            resource = {subject,
                        toInt(subject),
                        tile["l"].asInt(),
                        tile["v"].asInt(),
                        tileTime(tile["rt"]),
                        tile["af_al"].asString(),
                        tile["al_pt"].asDouble()};
            iconCode = resource.type;
            if (resource.amount == 0 || subject.empty() || (now > resource.time && ownerName.empty())) expire();
            break;
        case kRuinTile:
            iconCode = kRuinIcon;
            readWindow();
            break;
        case kMonsterTile:
        case kBossTile:
            monster = {subject, tile["mmhp"].asInt(1), tile["mchp"].asInt(), tile["mrn"].asInt()};
            readWindow();
            if (monster.hp == 0) expire();
            break;
        case kThroneTile:
            thronePic = tile["throne_pic"].asString("301");
            readHold(tile, throne);
            break;
        case kTrebuchetTile:
            readHold(tile, trebuchet);
            trebuchetAttackState = tile["att_state"].asInt(1);
            trebuchetDirection = trebuchetDirectionAt(worldGrid::tileOf(tile["i"].asInt()));
            trebuchetFires = false;
            break;
        case kTerritoryTile:
        case kAllianceResourceTile:
            territory.uid = tile["tuid"].asString();
            territory.occupier = {tile["oid"].asString(), ownerName, tile["ai"].asString(), allianceTag, pic};
            territory.state = tile["tstat"].asInt(-1);
            territory.defence = tile["tdef"].asInt(-1);
            territory.maxDefence = tile["tdefmax"].asInt(-1);
            territory.updateTime = tile["tutime"].asDouble(-1);
            territory.startTime = tile["tstime"].asDouble(-1);
            territory.speed = territoryRules::speedUntil(
                {territory.state, double(territory.defence), double(territory.maxDefence), 0, territory.startTime}, territory.updateTime);
            territory.range = tile["trange"].asInt();
            territory.count = tile["tcount"].asInt();
            territory.apst = tile["apst"].asInt();
            territory.itemId = tile["tItemId"].asString();
            if (territory.itemId.empty()) territory.itemId = "6001";
            break;
        case kTerritoryMineTile:
            territoryMine = {tile["truid"].asString(),
                             tile["trstat"].asInt(-1),
                             tile["trdef"].asInt(-1),
                             tile["trdefmax"].asInt(-1),
                             tile["tres"].asInt(-1),
                             tile["trstime"].asDouble(-1),
                             tile["trutime"].asDouble(-1),
                             tile["tq"].asDouble(),
                             tile["trspd"].asDouble() * 1000};
            break;
        case kDiscoveryTile:
        case kCostlyDiscoveryTile: discovery = {subject, tile["l"].asInt(), tile["v"].asInt(), tile["sot"].asDouble()}; break;
        case kVirtualAllianceTile:
            virtualAlliance = {tile["taid"].asString(), territory.name, territory.tag, territory.icon, tile["tlv"].asInt()};
            break;
        case kVirtualPlayerTile:
            virtualPlayer = {subject,
                             ownerName,
                             tile["no"].asString(),
                             tile["spic"].asString(),
                             tile["ai"].asString(),
                             allianceTag,
                             allianceName,
                             tile["l"].asInt()};
            virtualPlayerStamina = tile["vpus"].asInt();
            (tileOwners().virtualPlayers[subject] = virtualPlayer).fireEnd = tileTime(tile["ft"]);
            break;
        default: break;
    }
}

WorldActivityType WorldCityInfo::getWorldActType() const {
    return isFacilityTile(type) ? WorldActivityType(int(kFirstFacilityActivity) + (type - kFirstFacilityTile)) : kThroneActivity;
}
