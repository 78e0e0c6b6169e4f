// The marks that an object may wear.
#include "Ext/GUI/SpriteEffects.h"
#include "FireFlower.h"
#include "MapTiles.h"
#include "mapKit.h"
#include "marchSprites.h"

static const PlayerTileInfo& ownerOf(const TileBrush& brush) {
    static const PlayerTileInfo nobody;
    const PlayerTileInfo* owner = findPlayerTile(brush.tile.ownerName);
    return owner ? *owner : nobody;
}

static Sprite* smallIcon(const TileBrush& brush, const std::string& frame, Vec2 offset, int size) {
    return CCCommonUtils::setSpriteMaxSize(brush.show(frame, offset), size, true);
}

// --- shields

static void addDome(const TileBrush& brush, const char* frame) {
    const int side = worldGrid::sideOf(brush.tile.type);
    Sprite* dome = brush.put(brush.view.layers().items, standingSprite(side == 1 ? "protect_res.png" : frame));
    dome->setScale(side == 3 ? 1.9f : side == 2 ? 0.92f : 1);
    dome->setOpacity(155);
    dome->runAction(
        forever(Sequence::create(DelayTime::create(1.2f), FadeTo::create(0.6f, 255), DelayTime::create(0.6f), FadeTo::create(1.2f, 155))));
    if (side == 3) brush.particles("KingCityProtect_", 2);
}

static void addShield(const TileBrush& brush) { addDome(brush, "protect.png"); }
static void addResourceShield(const TileBrush& brush) { addDome(brush, "protect_resource.png"); }

static void addAwayShield(const TileBrush& brush) {
    addDome(brush, "cs_protect.png");
    brush.particles("Protect_CS_", 3, {0, 90});
}

static void addAirDefence(const TileBrush& brush) { brush.show("ani_antimissile.png", {62, 196})->runAction(pulse(150, 255, 1)); }

// --- flags and titles

// Each emblem has its own glitter.
static void addFlagPar(const TileBrush& brush, const std::string& emblem, Vec2 offset) {
    struct Spark {
        const char* suffix;
        Vec2 offset = {};
    };
    // clang-format off
    static const std::map<std::string, std::vector<Spark>> banners = {
        {"Angel",     {{"1"}, {"2"}, {"3"}, {"4"}}},
        {"Blood",     {{"1", {-7.2f, -2.8f}}, {"2", {-7.2f, -2.8f}}, {"3", {-8, -3.6f}}, {"3", {8, -3.6f}}}},
        {"Cattle",    {{"1"}, {"2"}, {"3"}, {"4"}, {"5"}}},
        {"Cure",      {{"1", {10, 14.8f}}, {"2", {-10, 14.8f}}, {"3"}, {"4"}, {"5", {0, 16}}}},
        {"Death",     {{"1"}, {"2"}, {"3", {-2, -7.2f}}, {"4", {4.8f, 0.8f}}, {"4", {-6.8f, 0.8f}}}},
        {"Fire",      {{"1"}, {"2", {9.2f, -2}}, {"3", {-9.2f, -2}}}},
        {"FireWolf",  {{"1", {-2.4f, 7.2f}}, {"2", {-4.8f, 8.8f}}, {"3", {2.4f, 8}}}},
        {"Grail",     {{"1"}, {"2"}, {"3"}, {"4"}}},
        {"Knight",    {{"R", {19.2f, -6.8f}}, {"L", {-20, -6}}, {"1", {0, 7.2f}}, {"2", {0, -12.8f}}, {"3", {0, 36.4f}},
                       {"4", {-1.2f, -16}}, {"4", {-16, -24}}, {"4", {-8, -21.6f}}, {"4", {18, -16}}}},
        {"Ocean",     {{"1"}, {"2", {0, -14}}, {"3", {0, -14}}}},
        {"Snow",      {{"1"}, {"2"}, {"3", {0, 12}}, {"4"}, {"5", {0, -20}}}},
        {"Sun",       {{"1", {0, 12}}, {"2", {0, 6.4f}}, {"3", {0, 6.4f}}, {"4", {0, 6.4f}}}},
        {"Tree",      {{"1"}, {"2"}, {"3"}, {"4"}}},
        {"Warhammer", {{"1"}, {"2"}, {"3"}, {"4"}, {"5"}, {"6", {0, -20}}}},
        {"Wolf",      {{"1", {0, 12}}, {"2", {2.4f, 7.2f}}}},
    };
    // clang-format on
    const auto found = banners.find(emblem);
    if (found == banners.end()) return;
    for (const Spark& spark : found->second)
        brush.particles(fmt::format("{}{}_{}", emblem == "FireWolf" ? "" : "Flag", emblem, spark.suffix), 0, offset + spark.offset)
            ->setScale(0.4f);
}

static void addAllianceFlag(const TileBrush& brush) {
    const bool isBuilding = isOneOf(brush.tile.type, {kTerritoryTile, kTerritoryMineTile, kAllianceResourceTile});
    const std::string emblem = isBuilding ? brush.tile.territory.icon : ownerOf(brush).allianceIcon;
    if (emblem.empty() || emblem.find("Alliance") != emblem.npos || !CCLoadSprite::getSF(emblem + ".png")) return;
    const Vec2 place{-brush.plateHalfWidth() - 36, brush.plateHeight() + 6};
    smallIcon(brush, emblem + ".png", place, 56);
    addFlagPar(brush, emblem, place);
}

static void addNationalFlag(const TileBrush& brush) {
    const Vec2 foot{150, 6};
    Sprite* pole = brush.show("flagpole.png", foot, 0.55f);
    pole->setAnchorPoint({0.5f, 0});
    if (SpriteFrame* frame = CCLoadSprite::loadNationalFlag(ownerOf(brush).countryFlag, pole))
        brush.put(brush.view.layers().items, CCFlagWaveSprite::create(frame), foot + Vec2(20, 62), 2)->setScale(0.42f);
}

// The second office is one of the launch centre. The later eight of each are punishments.
static void addOfficerTitle(const TileBrush& brush) {
    const PlayerTileInfo& owner = ownerOf(brush);
    const std::string office = owner.unOfficer.empty() ? owner.officer : owner.unOfficer;
    if (toInt(office) == 0) return;
    const bool isPunished = toInt(office) % 1000 > 8;
    const Vec2 place{0, 196};
    brush.show(isPunished ? "title_slave.png" : "title_officer.png", place, 0.7f);
    smallIcon(brush, CCLoadSprite::getSF("icon_" + office + ".png") ? "icon_" + office + ".png" : "icon_216000.png", place, 44);
    brush.particles(isPunished ? "Slave_" : "Official_", 3, place);
}

static void addIconRow(const TileBrush& brush, const std::vector<std::string>& frames, float height) {
    constexpr int kSize = 42;
    for (size_t i = 0; i < frames.size(); ++i)
        smallIcon(brush, frames[i], {(float(i) - float(frames.size() - 1) / 2) * (kSize + 2), height}, kSize);
}

static void addFacilities(const TileBrush& brush) {
    const std::string& held = ownerOf(brush).facilitiesEffect;
    std::vector<std::string> frames;
    for (size_t i = 0; i < std::min<size_t>(held.size(), 4); ++i)
        if (held[i] == '1') frames.push_back(fmt::format("icon_factilitiesEffect_{}.png", 21 + i));
    addIconRow(brush, frames, 140);
}

static void addDebuffs(const TileBrush& brush) {
    std::vector<std::string> frames;
    if (ownerOf(brush).rdtEnd > worldNow()) frames.push_back("debuff_fangyu.png");
    for (auto& [id, end] : ownerOf(brush).buffs) {
        const std::string places = CCCommonUtils::getPropById(id, "pos"), picture = CCCommonUtils::getPropById(id, "pic");
        if (end > worldNow() && !std::ranges::count(splitText(places, ";"), "1"))
            frames.push_back((picture.empty() ? "debuff_fangyu" : picture) + ".png");
    }
    addIconRow(brush, frames, -52);
}

static void addScoutIcon(const TileBrush& brush) { brush.show("world2_scoutIcon.png", {-110, -44}, 0.85f); }

static void addAnniversaryItem(const TileBrush& brush) {
    if (isOneOf(ownerOf(brush).decoratedType, {1, 2, 3}) && CCCommonUtils::checkIsOpenByKey("first_anniversary_switch"))
        smallIcon(brush, "item207044.png", {brush.plateHalfWidth() + 24, brush.plateHeight()}, 44);
}

// --- what happens there

static void addFireworks(const TileBrush& brush) {
    brush.put(brush.view.layers().particles, FireFlower::create())->updateTimes(int((ownerOf(brush).fireworksEnd - worldNow()) / 1000));
}

static void addHalloween(const TileBrush& brush) {
    brush.particles("wanshengjie_", 3, {0, 20});
    CCBLoadFile("wanshengjiegaogaoguai", brush.put(brush.view.layers().items, Node::create(), {}, 1));
}

static void addFocus(const TileBrush& brush) {
    Node* flat = brush.put(brush.view.layers().edges, Node::create());
    flat->setScaleX(2);
    flat->setColor(palette::red);
    placeOn(flat, CCLoadSprite::createSprite("2_focusBg.png"), {})->runAction(forever(RotateBy::create(4, 360)));
    Sprite* wave = placeOn(flat, CCLoadSprite::createSprite("2_focusSubBg.png"), {});
    wave->setOpacity(175);
    wave->runAction(forever(Sequence::create(ScaleTo::create(1, 1.4f), ScaleTo::create(1, 1))));
}

static void addExplosion(const TileBrush& brush) {
    Sprite* blast = brush.put(brush.view.layers().effects,
                              CCLoadSprite::createSprite("baozha_effect/baozha01_0.png"),
                              Vec2(random11() * 70, 60 + random11() * 30));
    blast->setScale(brush.kind == BigExplosionTag ? 2.4f : 1.3f);
    blast->runAction(Sequence::create(playFrames("baozha_effect/baozha01_%d.png", 1, 10, 0.7f), Hide::create()));
}

static void addFloorDust(const TileBrush& brush) {
    brush.show("floor_dust/floor_00001.png", Vec2(randomInt(-19, 60), randomInt(-19, 60)))
        ->runAction(Sequence::create(playFrames("floor_dust/floor_0000%d.png", 1, 8, 0.8f), DelayTime::create(1.2f), FadeOut::create(2)));
}

static void addCityFire(const TileBrush& brush) {
    for (Vec2 place : {Vec2(-70, 10), Vec2(60, 30)}) brush.particles("CityFire_", 4, place)->getChildren().back()->setName(kCitySmokeName);
}

static void addGun(const TileBrush& brush) {
    const int direction = std::clamp(brush.tile.trebuchetDirection, 1, 8);
    Sprite* gun = brush.stand(fmt::format("gj_{}_0.png", direction));
    if (brush.kind == TrebuchetAttackTag) gun->runAction(createMarchAni(kGunFires, direction, 1));
}

static void showZombieOnCity(const TileBrush& brush) {
    for (Vec2 place : {Vec2(150, -50), Vec2(90, -84), Vec2(-150, -50), Vec2(-90, -84)}) {
        const std::string frames = getRandomZombie() + (place.x > 0 ? "_W" : "_SW") + "_standby_%d.png";
        Sprite* zombie = brush.stand(replaceAll(frames, "%d", "0"), place);
        zombie->setFlippedX(place.x < 0);
        zombie->runAction(forever(playFrames(frames, 0, 8, 1.2f)));
    }
}

void drawMark(const TileBrush& brush) {
    struct Sparks {
        BatchTagType kind;
        const char* prefix;
        int count;
        Vec2 offset = {};
    };
    struct Special {
        BatchTagType kind;
        void (*draw)(const TileBrush&);
    };
    // clang-format off
    static constexpr Sparks sparks[] = {
        {CitySmokeTag,            "CitySmoke_",        2},
        {CollectOutTag,           "Collection_Out_",   9},
        {MissileTag,              "daodan_",           4},
        {WarFireTag,              "WarFire_",          5},
        {KingCityProtectTag,      "KingCityProtect_",  2},
        {CityBossTag,             "CityBoss_",         5},
        {AllianceAreaParticleTag, "lianmengposun_",    4, {0, 30}},
        {AllianceTerritoryTag,    "AllianceTerritory", 0},
        {CampFireTag,             "QHFire1_",          3, {-6, -26}},
        {StinkBombTag,            "chouqidan_",        1},
        {PoisonGasTag,            "duqidan_",          4, {0, 20}},
    };
    static constexpr Special specials[] = {
        {CityFireTag,        addCityFire},
        {ProtectTag,         addShield},
        {ResourceProtectTag, addResourceShield},
        {CastleProtectTag,   addAwayShield},
        {AntiMissileTag,     addAirDefence},
        {AllianceFlagTag,    addAllianceFlag},
        {NationalFlagTag,    addNationalFlag},
        {OfficerTitleTag,    addOfficerTitle},
        {FacilitiesTag,      addFacilities},
        {DebuffTag,          addDebuffs},
        {ScoutIconTag,       addScoutIcon},
        {AnniversaryItemTag, addAnniversaryItem},
        {FireworkTag,        addFireworks},
        {HalloweenTag,       addHalloween},
        {FocusTag,           addFocus},
        {ExplosionTag,       addExplosion},
        {SecondExplosionTag, addExplosion},
        {ThirdExplosionTag,  addExplosion},
        {BigExplosionTag,    addExplosion},
        {FloorDustTag,       addFloorDust},
        {TrebuchetIdleTag,   addGun},
        {TrebuchetAttackTag, addGun},
        {ZombieOnCityTag,    showZombieOnCity},
    };
    // clang-format on
    if (const auto row = std::ranges::find(sparks, brush.kind, &Sparks::kind); row != std::end(sparks))
        brush.particles(row->prefix, row->count, row->offset)->setScale(row->kind == CampFireTag ? 0.5f : 1);
    if (const auto row = std::ranges::find(specials, brush.kind, &Special::kind); row != std::end(specials)) row->draw(brush);
}
