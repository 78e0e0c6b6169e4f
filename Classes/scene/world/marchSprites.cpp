#include "marchSprites.h"
#include "mapKit.h"
#include "records/data.h"
#include "records/heroes/HeroState.h"
#include "scene/marches/MarchArmy.h"
#include "scene/marches/SkeletonActors.h"

Action* createMarchAni(MarchAniType type, int direction, float seconds, const std::string& name) {
    struct Row {
        MarchAniType type;
        const char* pattern;  // {0}: the direction, {1}: the name
        int first, last;
    };
    // clang-format off
    static constexpr Row rows[] = {
        {kGatherers,      "CJ_body_{0}_%d.png",          0, 7},
        {kGatherersCloth, "CJ_yifu_{0}_%d.png",          0, 7},
        {kGunFires,       "gj_{0}_%d.png",               0, 7},
        {kTerritoryGlows, "AllianceTerritory_%d.png",    1, 11},
        {kNamedWalker,    "{1}_body_{0}_%d.png",         0, 7},
        {kFestiveWalker,  "halloween_0_{0}_move_%d.png", 0, 7},
    };
    // clang-format on
    const Row& row = *std::ranges::find(rows, type, &Row::type);
    ActionInterval* round = playFrames(fmt::format(fmt::runtime(row.pattern), direction, name), row.first, row.last, seconds);
    return type == kGunFires ? round : forever(round);
}

MarchFacing facingOf(float heading) {
    const float fromLeft = heading < 0 ? -180 - heading : 180 - heading;
    const int direction = 45 * int(std::copysign(std::abs(fromLeft) + 22.5f, fromLeft) / 45);
    if (std::abs(direction) <= 90) return {direction, false};
    return {(direction > 0 ? 180 : -180) - direction, true};
}

static bool bringsTroops(const MarchInfo& march) {
    return isOneOf(march.method, {kAttackMarch, kRallyMarch, kJoinRallyMarch, kHuntMarch, kReinforceMarch, kBountyMarch});
}

bool isArmyMarch(const MarchInfo& march) { return bringsTroops(march) && !isOneOf(march.targetType, {kResourceTile, kTerritoryMineTile}); }
bool goesByLand(const MarchInfo& march) { return bringsTroops(march) || march.method == kGiftMarch; }
bool isZombieMarch(const MarchInfo& march) { return isOneOf(march.method, {kKnightMarch, kZombieMarch}); }

std::string getRandomZombie() {
    constexpr const char* names[] = {"banman", "dog", "gunman", "pangman", "redman", "tongman"};
    return names[randomInt(0, 5)];
}

static Sprite* addMarchPicture(Node* figure, const std::string& frame, MarchFacing facing, Vec2 place = {}, float scale = 1) {
    Sprite* sprite = placeOn(figure, standingSprite(fmt::format(fmt::runtime(frame), facing.direction)), place);
    sprite->setFlippedX(facing.mirrored);
    sprite->setScale(scale);
    return sprite;
}

void addHeroBadge(Node* figure, int heroId, Vec2 place) {
    placeOn(figure, CCLoadSprite::createSprite("heroIconBg_green.png"), place)->setScale(0.8f);
    CCCommonUtils::setSpriteMaxSize(
        placeOn(figure,
                CCLoadSprite::createSpriteWithDefault(heroConfig(std::to_string(heroId)).pic + "_herohead.png", "dafaultHeroIcon.png"),
                place),
        36);
}

static void addGatherers(Node* figure, const MarchInfo& march, MarchFacing facing) {
    addMarchPicture(figure, "CJ_body_{}_0.png", facing)->runAction(createMarchAni(kGatherers, facing.direction, 1));
    Sprite* cloth = addMarchPicture(figure, "CJ_yifu_{}_0.png", facing);
    cloth->setColor(march.color ? march.getMarchColor() : Color3B{190, 180, 140});
    cloth->runAction(createMarchAni(kGatherersCloth, facing.direction, 1));
    if (march.hasLeader && march.owner != kForeignMarch) addHeroBadge(figure, march.heroId, {0, 84});
}

static void addHelicopter(Node* figure, MarchFacing facing) {
    Sprite* body = addMarchPicture(figure, "zhencha_{}.png", facing, {}, 0.8f);
    Node* rotor = placeOn(body, Node::create(), Vec2(body->getContentSize()) / 2);
    rotor->setScaleX(0.8f);
    rotor->setScaleY(0.4f);
    placeOn(rotor, CCLoadSprite::createSprite("zhencha_propeller.png"), {})->runAction(forever(RotateBy::create(0.1f, 720)));
}

static void addMissile(Node* figure, float heading) {
    placeOn(figure, CCLoadSprite::createSprite("missileshadow.png"), {0, -80})->setScale(0.6f);
    Node* missile = placeOn(figure, Node::create(), {});
    missile->setRotation(heading);
    placeOn(missile, particleSet("daodan_", 4), {-50, 0})->setScale(0.6f);
    placeOn(missile, CCLoadSprite::createSprite("world_missile.png"), {});
}

Node* createMarchSprite(const MarchInfo& march) {
    if (Node* knight = march.method == kKnightMarch ? createHeiqishiSoldier(march) : nullptr) return knight;
    if (Node* crowd = MarchCrowd::create(march)) return crowd;
    const MarchFacing facing = facingOf(march.heading);
    Node* figure = Node::create();
    auto walker = [&](Vec2 place, float seconds) {
        addMarchPicture(figure, "halloween_0_{}_move_0.png", facing, place, 1.3f)
            ->runAction(createMarchAni(kFestiveWalker, facing.direction, seconds));
    };
    switch (march.method) {
        case kScoutMarch:
        case kTradeMarch:
        case kFestiveMarch:
        case kDiscoveryMarch: addHelicopter(figure, facing); break;
        case kEventMarch: addMarchPicture(figure, "Arobot_{}.png", facing, {}, 1.2f); break;
        case kMissileMarch: addMissile(figure, march.heading); break;
        case kAllianceEventMarch: walker({}, 1); break;
        case kAllianceEventReply:
            walker({-15, 15}, 1);
            walker({15, 15}, 1.1f);
            walker({0, -15}, 0.9f);
            break;
        case kGiftMarch: {
            const std::string who = march.isOwn() && CCCommonUtils::getGenderByIcon(player().pic) == 0 ? "LZV" : "LZN";
            addMarchPicture(figure, who + "_body_{}_0.png", facing, {}, 1.3f)
                ->runAction(createMarchAni(kNamedWalker, facing.direction, 1, who));
            break;
        }
        default:
            if (!bringsTroops(march)) return nullptr;
            addGatherers(figure, march, facing);
    }
    return figure;
}

Node* createHeiqishiSoldier(const MarchInfo& march) {
    constexpr int kWalks = 21, kAttacks = 17;
    std::string name = CCCommonUtils::getPropById(march.ownerUid, "monster");
    if (name.empty()) name = "heiqishi_1";
    if (!VQHeiqishiNode::isSkeExit(name)) return nullptr;
    Node* figure = Node::create();
    placeOn(figure, CCLoadSprite::createSprite("shadow.png"), {});
    VQHeiqishiNode* knight = placeOn(figure, VQHeiqishiNode::create(march.uuid), {});
    const int direction = world().getArmyDirectionByInfo(march);
    const bool fights = march.drawState == kDrawBattle;
    knight->setSpineState(name, fights ? kAttacks : kWalks, MarchFigure::getExchangeDir(direction), true);
    knight->setScale(name == "heiqishi_3" ? 1.1f : 0.8f);
    if (isOneOf(direction, {3, 4, 5})) knight->setScaleX(-knight->getScaleX());
    if (fights) knight->onStartCityAttack();
    placeOn(figure, CCLoadSprite::createSprite("world_lv_bg.png"), {-45, -40})->setScale(0.8f);
    placeOn(figure, mapLabel(CC_ITOA(march.monsterLevel), 19, {255, 235, 180}), {-45, -40});
    placeOn(figure, mapLabel(CCCommonUtils::getNameById(march.ownerUid), 17, {225, 174, 101}), {-22, -40})->setAnchorPoint({0, 0.5f});
    return figure;
}

// Green: the player's and his allies'. Red: against him or his alliance.
Color3B marchLineColor(const MarchInfo& march) {
    constexpr Color3B white{255, 255, 255}, red{255, 0, 0}, green{0, 255, 0};
    const int home = world().getSelfCityIndex();
    if (march.method == kMissileMarch && march.steps.cross) {
        if (march.steps.point1 == home && world().isInSelfServer(march.steps.srcServerId)) return green;
        if (march.steps.point2 == home && world().isInSelfServer(march.steps.serverId)) return red;
    }
    if (march.owner != kForeignMarch) return green;
    if (isOneOf(march.method, {kTradeMarch, kReinforceMarch, kGiftMarch, kAllianceEventMarch, kAllianceEventReply})) return white;
    const bool joins = march.method == kJoinRallyMarch;
    if (march.farIndex() == home && (!joins || march.state == kMarchReturning)) return red;
    return !joins && isOwnAlliance(march.targetAlliance) ? red : white;
}
