// What each type of tile shows.
#include "Ext/utils/written.h"
#include "MapTerritory.h"
#include "MapTiles.h"
#include "controller/download/DynamicResourceController.h"
#include "controller/items/ToolController.h"
#include "controller/marches/marchActions.h"
#include "mapKit.h"
#include "records/data.h"

// The main tile of a large object is its lowest; then come the left, the upper and the right one. 0: no quarter.
static int quarterOf(const WorldCityInfo& tile) {
    // The place of a step in this list, plus one, is the quarter. With the main tile at index
    // 5000, tile 5000 gives 1 and tile 4999 gives 2; a difference that isn't listed gives 0.
    constexpr int steps[] = {0, 1, worldGrid::kSide + 1, worldGrid::kSide};
    const auto found = std::ranges::find(steps, tile.mainIndex - tile.index);
    return found == std::end(steps) ? 0 : int(found - steps) + 1;
}

std::string getSpriteName(const WorldCityInfo& tile) {
    constexpr const char* fields[] = {"0017", "0018", "0019", "0020", "0041", "0021"};
    // Quarters 1 to 4 give 0013 to 0016, and 0023 to 0026 for a trebuchet. Quarter 0 is raised to
    // 1, so a tile that fits nowhere still names a picture that belongs to the set.
    if (tile.type == kRuinTile) return fmt::format("00{}.png", 12 + std::max(quarterOf(tile), 1));
    if (tile.type == kTrebuchetTile) return fmt::format("00{}.png", 22 + std::max(quarterOf(tile), 1));
    // This is also the picture of a camp, since drawCampTile() asks here too. The range is tested
    // before the type is used as an index into fields.
    if (tile.type != kResourceTile || tile.resource.type < 0 || tile.resource.type >= int(std::size(fields))) return "0022.png";
    // Only gold can have its picture changed by the configuration; an empty property falls back to
    // the table.
    const std::string gold = tile.resource.type == Reward::kGold ? CCCommonUtils::getPropById("100101", "resource") : "";
    return (gold.empty() ? fields[tile.resource.type] : gold) + ".png";
}

std::string worldCastlePicture(int id) {
    const std::string text = CCCommonUtils::getPropById(CC_ITOA(id), "addPic");
    // Fewer than three parts count as not configured, even if the first one holds a name.
    const auto parts = splitText(text, ";");
    return std::string(parts.size() < 3 ? "territory_2" : parts[0]) + ".png";
}

// The name of the art of a city's skin, once that is on this device; else "".
static std::string skinOf(const PlayerTileInfo& owner) {
    const auto& skins = tools().customSkinMap;
    const auto found = skins.find(owner.skinId);
    if (found == skins.end() || !found->second.hasOuter() || !world().getCastleSkinSwitch()) return "";
    // A negative time never runs out. At world time 1000 a skin with 1000 is already over, while
    // 1001 and -1 still hold.
    if (owner.skinTime >= 0 && owner.skinTime <= data().getWorldTime()) return "";
    const ToolCustomSkin& skin = found->second;
    // Until the pack passes this check the skin counts as absent, and citySprite() keeps the
    // ordinary castle.
    return artPacks().checkMainCityResourceNimb(skin.effectartOuter, skin.md5Outer) ? skin.effectartOuter : "";
}

void addSkinEffects(Sprite& city, const std::string& skin) {
    // The place is measured in the city's own picture, so the city must have its final frame
    // before this is called; citySprite() keeps that order.
    CCBLoadFile(skin.c_str(), &city, nullptr, false, "dresource/")->setPosition(city.getContentSize().width / 2, 64);
}

Sprite* citySprite(const PlayerTileInfo* owner) {
    constexpr int kFirstLevel = 44099, kGovernor = 44999;
    if (!owner) return standingSprite(WorldController::getCityUrlByLv(1));
    // Levels are held within 1 to 30 and lead to the rows 44100 to 44129, so a wrong level can't
    // reach a row outside them. The officer "216000" gets 44999 at any level.
    Sprite* city =
        standingSprite(worldCastlePicture(owner->officer == "216000" ? kGovernor : kFirstLevel + std::clamp(owner->cityLevel, 1, 30)));
    const std::string skin = skinOf(*owner);
    if (skin.empty()) return city;
    CCLoadSprite::autoDoResourceByPath("dresource/" + skin + ".plist", city);
    // The skin's sheet is loaded just above, before its frame is looked up. Without the frame the
    // castle's picture and name stay as they are, but the effects are still added.
    if (SpriteFrame* frame = CCLoadSprite::getSF("icon_" + skin + ".png")) {
        city->setSpriteFrame(frame);
        city->setName(skin);
    }
    addSkinEffects(*city, skin);
    return city;
}

// --- cities

static std::string cityNameOf(const WorldCityInfo& tile, bool own) {
    const std::string name = nameWithTag(own ? lang("108678") : tile.ownerName, tile.allianceTag);
    // At home, a city is foreign if its source differs from the player's own
    // crossFightSrcServerId; on another server, any source above 0 makes it so.
    const bool fromElsewhere = player().isInSelfServer() ? tile.srcServer != player().crossFightSrcServerId : tile.srcServer > 0;
    if (own || !fromElsewhere) return name;
    // At home a visitor from server 12 reads "NAME#12". On another server the number is the tile's
    // serverId instead.
    return fmt::format("{}#{}", name, player().isInSelfServer() && tile.srcServer > 0 ? tile.srcServer : tile.serverId);
}

static Color3B cityNameColor(const WorldCityInfo& tile, MarchOwner relation) {
    if (relation == kOwnMarch) return palette::amber;
    if (relation == kAlliedMarch) return {0, 253, 255};
    // A tile with a source of 0 or more is judged by the player's own crossFightSrcServerId, one
    // without by the state of the war between servers. Red also needs the player to be at home;
    // otherwise the name is grey.
    const bool isInvader = tile.srcServer >= 0 ? player().crossFightSrcServerId == -1 : CCCommonUtils::isKuaFuWangZhan();
    return player().isInSelfServer() && isInvader ? Color3B{255, 0, 0} : Color3B{221, 221, 221};
}

static void drawCityTile(const TileBrush& brush) {
    const WorldCityInfo& tile = brush.tile;
    const PlayerTileInfo* owner = findPlayerTile(tile.ownerName);
    // The castle is drawn before the owner is tested, so a city whose owner isn't known yet still
    // shows, at level 1 and without a plate or marks.
    brush.put(brush.view.layers().objects, citySprite(owner), {}, mapDepth(brush.middle))->setOpacity(tile.cross == 1 ? 80 : 255);
    if (!owner) return;
    const bool own = owner->relation == kOwnMarch;
    brush.namePlate(cityNameOf(tile, own),
                    cityNameColor(tile, owner->relation),
                    owner->cityLevel,
                    owner->brand ? "world_name_gold.png"
                    : own        ? "world_name_own.png"
                                 : "name_bg.png");

    // skinTime is in seconds of world time, redrawAt() takes milliseconds of worldNow(). With 60
    // seconds left the tile is drawn again at worldNow() + 60000, and skinOf() then finds the skin
    // over.
    if (owner->skinTime > 0) brush.redrawAt(worldNow() + (owner->skinTime - data().getWorldTime()) * 1000);
    brush.markUntil(CityFireTag, owner->fireEnd);
    // Full protection hides that of the resources: only one of the two is marked.
    if (owner->protectEnd > worldNow()) brush.markUntil(ProtectTag, owner->protectEnd);
    else brush.markUntil(ResourceProtectTag, owner->resourceProtectEnd);
    brush.markUntil(StinkBombTag, owner->stenchEnd);
    brush.markUntil(PoisonGasTag, owner->gasEnd);
    brush.markUntil(FireworkTag, owner->fireworksEnd);
    brush.markUntil(HalloweenTag, owner->halloweenEnd);
    brush.markUntil(AntiMissileTag, owner->airDefenceEnd);
    brush.markUntil(DebuffTag, owner->rdtEnd);
    for (auto& [id, end] : owner->buffs) brush.markUntil(DebuffTag, end);
    // The mark's age is counted in seconds and then turned into milliseconds: a mail of 1000 with
    // 5 minutes lasts until (1000 + 300) * 1000 = 1300000. The factor 60. makes the sum a double,
    // so the product can't overflow an int.
    if (const MailState::ScoutMail* scouted = freshScoutMark(tile))
        brush.markUntil(ScoutIconTag, (scouted->createTime + world().switches.scoutMarkMinutes * 60.) * 1000);
    if (world().bHaveMarchFocusByType(tile.index, kMissileMarch)) brush.mark(FocusTag);
    if (tile.cross == 1) brush.mark(CastleProtectTag);
    for (BatchTagType tag : {AllianceFlagTag, OfficerTitleTag, FacilitiesTag, NationalFlagTag, AnniversaryItemTag}) brush.mark(tag);
}

static void drawVirtualPlayer(const TileBrush& brush) {
    const VirtualPlayerTileInfo& band = brush.tile.virtualPlayer;
    brush.stand("virtualPlayerIcon.png");
    brush.namePlate(virtualName(band), palette::red, std::min(band.level, 30));
    if (data().vplayerProtect) brush.mark(ProtectTag);
    // The fire is kept in a table apart from the tile, by the band's id; a band that isn't in it
    // simply doesn't burn.
    if (const auto found = tileOwners().virtualPlayers.find(band.id); found != tileOwners().virtualPlayers.end())
        brush.markUntil(CityFireTag, found->second.fireEnd);
}

static void drawVirtualAlliance(const TileBrush& brush) {
    const auto& alliance = brush.tile.virtualAlliance;
    brush.stand("virtualAllianceIcon.png");
    brush.namePlate(nameWithTag(alliance.name, alliance.tag), {0, 255, 252}, alliance.level);
}

// --- land

static void drawCampTile(const TileBrush& brush) {
    brush.stand(getSpriteName(brush.tile));
    brush.mark(CampFireTag);
}

static void drawFieldTile(const TileBrush& brush) {
    brush.stand(getSpriteName(brush.tile));
    brush.levelBadge(brush.tile.resource.level, {62, -26});
    // The fire tells that somebody holds the field. The protection below hangs on the alliance
    // alone, so a field without an owner can have it.
    if (!brush.tile.ownerName.empty()) brush.mark(CampFireTag);
    if (!brush.tile.resource.alliance.empty()) brush.markUntil(ProtectTag, brush.tile.resource.allianceValue * 1000);
}

static void drawQuarter(const TileBrush& brush) {
    // The brush has one middle, but each quarter has its own place: the difference between the two
    // moves the picture onto its own tile.
    brush.stand(getSpriteName(brush.tile), brush.view.getViewPointByTilePoint(brush.tile.point, brush.tile.serverId) - brush.middle);
}

static void drawRuinTile(const TileBrush& brush) {
    drawQuarter(brush);
    // Asked before the test below, so that each quarter is drawn again when the ruin's time ends,
    // and not just the main one.
    brush.redrawAt(brush.tile.windowEnd);
    // All four tiles come through here; fire and plate belong to the main one, or they would
    // appear four times.
    if (quarterOf(brush.tile) != 1) return;
    brush.mark(CampFireTag);
    brush.namePlate(lang("108655"), palette::bone);
}

static void drawMonsterTile(const TileBrush& brush) {
    const WorldCityInfo& tile = brush.tile;
    brush.redrawAt(tile.windowEnd);
    // A boss covers several tiles and addUnderNode() sends them all here. Each asks for its redraw
    // above, but only the main one draws, and nothing is drawn once hp is 0.
    if (tile.index != tile.objectIndex() || tile.monster.hp == 0) return;
    const int level = toInt(CCCommonUtils::getPropById(tile.monster.id, "level"));
    if (level == 0) logWarn("world: the horde {} isn't configured", tile.monster.id);
    brush.put(brush.view.layers().floor, standingSprite("horde_lair.png"))->setScale(worldGrid::sideOf(tile.type));
    brush.mark(MonsterTag);
    // Level 0 means that no level was found: the horde then gets a general name, and its plate
    // shows level 1 instead of 0.
    brush.namePlate(level ? CCCommonUtils::getNameById(tile.monster.id) : lang("103768"), {255, 174, 101}, std::max(level, 1));
    if (tile.type == kBossTile && tile.mcState == 1) brush.mark(CityBossTag);
}

static void drawDiscoveryTile(const TileBrush& brush) {
    const std::string picture = CCCommonUtils::getDiscoveryPropById(brush.tile.discovery.id, "icon");
    brush.stand(picture.empty() ? "0135.png" : picture + ".png");
}

// --- the Capitol and its guns

static void drawHolder(const TileBrush& brush, const WorldActivityTimeInfo& times) {
    if (times.stateAt(worldNow()) <= kAtPeace) brush.mark(ProtectTag);
    // Each border between two phases asks for a redraw, as the protection above and the state read
    // by the callers hold only until the next one.
    for (double change : {times.opt, times.st, times.et, times.oet}) brush.redrawAt(change);
    brush.mark(AllianceFlagTag);
}

static void drawWarPrompt(const TileBrush& brush, WorldActivityState state) {
    // Indexed by the number of the state, so the order must follow WorldActivityState, and a new
    // state needs its own entry.
    constexpr const char* titles[] = {"", "110087", "110086", "110085", "79000239"};
    constexpr double kAnnouncedFor = 5 * 86400 * 1000.;
    const WorldActivityTimeInfo& times = brush.tile.throne.times;
    // The moment at which the present phase ends: the start of the war up to and including peace,
    // then the war's end, then oet.
    const double end = state <= kAtPeace ? times.st : state == kAtWar ? times.et : times.oet;
    if (state == kNotOpened) return;
    // An announcement more than five days ahead isn't shown yet. With seven days left the tile is
    // only drawn again in two, and the prompt appears then.
    if (state == kAnnounced && end - worldNow() > kAnnouncedFor) return brush.redrawAt(end - kAnnouncedFor);

    const Vec2 place{0, 295};  // just above the popup's highest button, and still below the bars of the shortest phone
    const MapLayers& layers = brush.view.layers();
    brush.put(layers.plates, CCLoadSprite::createScale9Sprite("tishikuang.png"), place)->setContentSize({230, 76});
    brush.put(layers.labels,
              mapLabel(lang(state == kAnnounced && world().isInGreatLaunchCenter() ? "171880" : titles[state]), 22, palette::red),
              place + Vec2(0, 16));
    CCLabelVQ* left = brush.put(layers.labels, mapLabel("", 24, palette::bone), place - Vec2(0, 15));
    // The cast comes before the division, so 90500 ms count as 90 whole seconds, and a moment
    // already past stays at 0. The label is held by a plain pointer, which is sound because the
    // label itself runs the schedule and takes it along when it goes.
    auto count = [left, end](float) { left->setString(written::countdown(std::max(0LL, (long long)(end - worldNow()) / 1000))); };
    // The first scheduled call comes only after a quarter of a second; without this one the label
    // would be empty until then.
    count(0);
    left->setName("throneCountdown");
    left->schedule(count, "count", 0.25f);
}

static void drawThroneTile(const TileBrush& brush) {
    const WorldCityInfo& tile = brush.tile;
    const bool launchCentre = world().isInGreatLaunchCenter();
    // The launch centre overrides the tile's wish. Elsewhere only 302 and 10086 are accepted, and
    // anything else, such as 305, becomes 301. Both pictures below use the same id, so they fit
    // together.
    const int asked = toInt(tile.thronePic), id = launchCentre ? 10086 : isOneOf(asked, {302, 10086}) ? asked : 301;
    brush.stand(fmt::format("throne_{}.png", id));
    brush.stand(fmt::format("throne_tower_{}.png", id));
    const WorldActivityState state = tile.throne.times.stateAt(worldNow());
    // Before kAtPeace an owner's name on the tile isn't shown, and the plate bears the throne's
    // own name.
    const bool isHeld = state >= kAtPeace && !tile.ownerName.empty();
    brush.namePlate(isHeld ? nameWithTag(tile.ownerName, tile.allianceTag) : throneName(world().getCurrentServerId()), palette::amber);
    drawWarPrompt(brush, state);
    drawHolder(brush, tile.throne.times);
}

static void drawTrebuchetTile(const TileBrush& brush) {
    const WorldCityInfo& tile = brush.tile;
    // Placed like drawQuarter() does it, but on the floor layer, below what stands on the tile.
    brush.put(brush.view.layers().floor,
              standingSprite(getSpriteName(tile)),
              brush.view.getViewPointByTilePoint(tile.point, tile.serverId) - brush.middle);
    // The other three quarters show only their picture: the marks, the plate and the redraws come
    // from the main tile.
    if (quarterOf(tile) != 1) return;
    brush.mark(TrebuchetIdleTag);
    // There is a plate only during the war: red while nobody holds the gun, else with the holder's
    // name.
    if (tile.trebuchet.times.stateAt(worldNow()) == kAtWar) {
        if (tile.ownerName.empty()) brush.namePlate(lang("110085"), palette::red);
        else brush.namePlate(lang("110090") + " " + nameWithTag(tile.ownerName, tile.allianceTag), {255, 206, 132});
    }
    drawHolder(brush, tile.trebuchet.times);
}

static void drawAllianceBuilding(const TileBrush& brush) { brush.view.territory().drawBuilding(brush); }

void addUnderNode(const TileBrush& brush) {
    // A new type of tile needs a row here. Set onEachTile if each tile has its own picture or must
    // ask for its own redraw; the function must then tell the main tile from the others itself.
    struct Row {
        WorldCityType type;
        void (*draw)(const TileBrush&);
        bool onEachTile = false;  // else on the main one
    };
    // clang-format off
    static constexpr Row rows[] = {
        {kCityTile,             drawCityTile},
        {kCampTile,             drawCampTile},
        {kResourceTile,         drawFieldTile},
        {kRuinTile,             drawRuinTile, true},
        {kMonsterTile,          drawMonsterTile},
        {kThroneTile,           drawThroneTile},
        {kTrebuchetTile,        drawTrebuchetTile, true},
        {kTerritoryTile,        drawAllianceBuilding},
        {kBossTile,             drawMonsterTile, true},
        {kTerritoryMineTile,    drawAllianceBuilding},
        {kAllianceResourceTile, drawAllianceBuilding},
        {kDiscoveryTile,        drawDiscoveryTile},
        {kCostlyDiscoveryTile,  drawDiscoveryTile},
        {kVirtualAllianceTile,  drawVirtualAlliance},
        {kVirtualPlayerTile,    drawVirtualPlayer},
    };
    // clang-format on
    const WorldCityInfo& tile = brush.tile;
    const auto row = std::ranges::find(rows, tile.type, &Row::type);
    // A side tile whose row wants only the main one falls through to the second test, which is
    // silent for types 0 to 32. A type within that range but without a row also draws nothing, and
    // without a warning.
    if (row != std::end(rows) && (row->onEachTile || tile.index == tile.objectIndex())) row->draw(brush);
    else if (tile.type < 0 || tile.type > 32) logWarn("world: nothing is known of tiles of type {}", int(tile.type));
}
