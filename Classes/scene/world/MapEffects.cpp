/*
 * Plays short effects on the map's effects layer. Most of them hang on a stage, a node that
 * removes itself after a set time, and the delayed steps run as actions of that stage, so they
 * must fall due before it goes. moveObject also takes tiles out of the map's data and holds them
 * back from loading until its animation is over. A fight noted by noteOwnFight is used up by the
 * next attackResourcesList, which throws the loot from there.
 */
#include "MapEffects.h"
#include "Ext/GUI/VQSkeleton.h"
#include "MapStreaming.h"
#include "MapTiles.h"
#include "controller/core/SceneController.h"
#include "mapKit.h"
#include "records/world/notices.h"

void MapEffects::clear() {
    m_view.layers().effects->removeAllChildren();
    // A fight noted before the map was cleared must not throw its loot later.
    m_lastOwnFight.reset();
}

// A node for an effect's parts, which takes them along when its time is over.
Node* MapEffects::stageAt(Vec2 point, float seconds) {
    Node* stage = placeOn(m_view.layers().effects, Node::create(), point);
    stage->runAction(Sequence::create(DelayTime::create(seconds), RemoveSelf::create()));
    return stage;
}

// --- coming and going

void MapEffects::moveObject(const WorldCityInfo& object, Node* picture, bool arrives, float wait) {
    constexpr float kMove = 0.25f, kSettle = 1.5f;
    const Vec2 middle = middleOfObject(object), above{0, 50};
    std::vector<int> covered;
    for (worldGrid::Tile place : worldGrid::footprint(worldGrid::tileOf(object.index), worldGrid::sideOf(object.type)))
        if (const int index = worldGrid::indexOf(place)) {
            covered.push_back(index);
            m_view.tiles().releaseCity(index);
            // While the tile is held, loading must not put a picture beneath the moving one. The
            // indices are kept in covered, so that the last step lets go of just these tiles.
            m_view.streaming().hold(index);
            world().tiles.erase(index);
            m_view.ground().coverGround(Vec2(place.x, place.y), true);
        }
    postNotification(notice::mapChanged);

    // Wait, movement and settling together. A city that arrives after 2.5 seconds gives 2.5 + 0.5
    // + 1.5 = 4.5, an object that leaves after 2 gives 2 + 0.25 + 1.5 = 3.75.
    const float seconds = wait + (arrives && object.type == kCityTile ? 2 : 1) * kMove + kSettle;
    // Until the answer has drawn what stands there.
    Node* stage = stageAt(middle, seconds + 0.5f);
    // An arriving picture starts 50 points up and unseen, a leaving one on the ground in full
    // view. The actions below swap these two states.
    placeOn(stage, picture, arrives ? above : Vec2())->setOpacity(arrives ? 0 : 255);
    Node* beam = arrives ? placeOn(stage, particleSet("CityMoveUI_", 4), {}) : nullptr;
    if (beam) beam->setScale(worldGrid::sideOf(object.type));
    auto dust = [stage, beam, arrives] {
        if (beam) beam->removeFromParent();
        placeOn(stage, particleSet("CityMove_", 6, arrives ? 4 : 0), {})->setScale(1.6f);
    };
    picture->runAction(Sequence::create(
        DelayTime::create(wait), Spawn::create(FadeTo::create(kMove, arrives ? 255 : 0), MoveTo::create(kMove, arrives ? Vec2() : above))));
    // Dust rises once an arriving object is down, or at the moment a leaving one starts to lift.
    // It also takes away the beam.
    stage->runAction(callAfter(arrives ? seconds - kSettle : wait, dust));
    // The holds must go before followNews asks about the place, so that the answer can be drawn.
    // The stage lasts half a second longer than this step.
    stage->runAction(callAfter(seconds, [this, covered, point = object.point] {
        for (int index : covered) {
            m_view.streaming().letGo(index);
            m_view.ground().coverGround(WorldController::getPointByIndex(index), false);
        }
        m_view.followNews(point, 0);
    }));
}

void MapEffects::doTeleport(bool arrives, int index, const std::string& ownerName) {
    // A copy, as moveObject erases the tile itself from the world's data.
    WorldCityInfo city = world().tileOrLand(index);
    // Must be read before the type is overwritten below. The type then sets footprint and timing,
    // while this choice affects just the picture.
    const bool isBand = city.type == kVirtualPlayerTile;
    city.type = kCityTile;
    city.mainIndex = index;
    city.serverId = world().getCurrentServerId();
    moveObject(city, isBand ? standingSprite("virtualPlayerIcon.png") : citySprite(findPlayerTile(ownerName)), arrives, arrives ? 2.5f : 2);
}

void MapEffects::doAddResTile(int index, int resourceType) {
    // A copy again. Its type and resource are set first because getSpriteName and the footprint
    // depend on them.
    WorldCityInfo field = world().tileOrLand(index);
    field.type = kResourceTile;
    field.resource.type = resourceType;
    moveObject(field, standingSprite(getSpriteName(field)), true, 2.5f);
}

void MapEffects::playFreshResAni(int index) {
    stageAt(middleOfObject(world().tileOrLand(index)), 1.8f)->addChild(particleSet("CityMoveUI_", 4));
}

// --- fire

void MapEffects::addBombAction(int index) {
    const WorldCityInfo* tile = world().getWorldCityInfo(index);
    if (!tile) return;
    auto* bomb = VQSkeletonAnimation::createWithFile("Spine/World/Skilldaodan.json", "World/World_7.atlas");
    bomb->setName("missileAni");
    bomb->setTimeScale(0.5f);
    // At half speed the animation takes twice its length: one of 1.5 seconds needs a stage of 3.
    // If there is no such animation, the bomb isn't added at all.
    if (const TrackEntry* fall = bomb->setAnimation(0, "1", false)) stageAt(middleOfObject(*tile), fall->getEndTime() * 2)->addChild(bomb);
}

void MapEffects::trebuchetAttack(int index) {
    constexpr float kFlight = 0.9f;
    const WorldCityInfo* gun = world().getWorldCityInfo(index);
    if (!gun || gun->type != kTrebuchetTile) return;
    MapTiles& tiles = m_view.tiles();
    // Both pictures go, so a second shot during the first doesn't leave two on the tile.
    for (BatchTagType before : {TrebuchetIdleTag, TrebuchetAttackTag}) tiles.delBatchItem(before, index);
    tiles.addBatchItem(TrebuchetAttackTag, index);
    playSound("world_attack");

    const Vec2 muzzle = middleOfObject(*gun) + Vec2(0, 130);
    // The way from the muzzle to a point 80 above the map's middle. It is relative because the
    // stage stands at the muzzle, so the stone can use it directly as its goal.
    const Vec2 way = m_view.getViewPointByTilePoint({worldGrid::kMiddle, worldGrid::kMiddle}, gun->serverId) + Vec2(0, 80) - muzzle;
    Node* stage = stageAt(muzzle, 3);
    placeOn(stage, CCLoadSprite::createSprite("WarStone.png"), way * 0.12f)
        ->runAction(Sequence::create(JumpTo::create(kFlight, way, 160, 1), Hide::create()));
    stage->runAction(callAfter(kFlight, [&tiles] {
        tiles.delBatchItem(BigExplosionTag, worldGrid::kThroneIndex);
        tiles.addBatchItem(BigExplosionTag, worldGrid::kThroneIndex);
    }));
    // Has to come before the stage's 3 seconds are over, otherwise the gun would never return to
    // its idle picture.
    stage->runAction(callAfter(2.9f, [&tiles, index] {
        tiles.delBatchItem(TrebuchetAttackTag, index);
        tiles.addBatchItem(TrebuchetIdleTag, index);
    }));
}

void MapEffects::addAttackParticle(const std::string& names, int total, int index, Vec2 point) {
    const auto brush = m_view.tiles().brushFor(index, AttackParticleTag);
    if (!brush) return;
    // With a total the names are one prefix. Without it, "fire_;a,b|smoke_;c" plays fire_a, fire_b
    // and smoke_c, and a family without exactly two parts is skipped. Points are made relative to
    // the middle of the tile.
    if (total >= 1) return void(brush->particles(names, total, point - brush->middle));
    for (std::string_view family : splitText(names, "|"))
        if (const auto parts = splitText(family, ";"); parts.size() == 2)
            for (std::string_view name : splitText(parts[1], ","))
                brush->particles(fmt::format("{}{}", parts[0], name), 0, point - brush->middle);
}

// --- loot and cost

static void throwLoot(Node* stage, const std::string& picture, float wait, float across, float high, float seconds) {
    Sprite* loot = CCCommonUtils::setSpriteMaxSize(placeOn(stage, CCLoadSprite::createSprite(picture, true), {}), 56);
    loot->setName("loot");
    // The picture is on the stage from the start, so it stays hidden until its wait is over.
    loot->setVisible(false);
    loot->runAction(
        Sequence::create(DelayTime::create(wait),
                         Show::create(),
                         EaseOut::create(BezierTo::create(seconds, {{across / 2, high}, {across * 0.8f, high}, {across, 30}}), 1.5f),
                         RemoveSelf::create()));
}

// Resources spring from the place twice a second; the things themselves follow, once the horde has fallen.
void MapEffects::attackResourcesList(const Array& rewards) {
    static const std::map<std::string, const char*> resources = {
        {"item400.png", "ui_wood.png"}, {"item401.png", "ui_stone.png"}, {"item402.png", "ui_iron.png"}, {"item403.png", "ui_food.png"}};
    constexpr float kThingsAfter = 2.5f;
    if (!m_lastOwnFight) return;
    // Taking the place out also clears it, so one fight throws its loot once. Ten seconds cover
    // the last burst, which starts at 8.5 and flies for 1.
    Node* stage = stageAt(*std::exchange(m_lastOwnFight, {}), 10);
    std::vector<const char*> bursts;
    int slot = 2;
    auto throwThing = [&](const std::string& picture, int place) {
        // Places up to 5 land further and further to the right, later ones go back to the left: 2
        // gives 120, 5 gives 180, 8 gives -10.
        throwLoot(stage, picture, kThingsAfter, 80 + (place <= 5 ? 20 * place : 30 * (5 - place)), 280, 3);
    };
    // Steps through triples and ignores an incomplete one at the end. The slot moves on even for a
    // reward that isn't shown, and the amount isn't used.
    for (size_t i = 0; i + 2 < rewards.count(); i += 3, slot += 3) {
        if (rewards.getInt(i) != Reward::kGoods) continue;
        const std::string picture = CCCommonUtils::getIcon(rewards.getString(i + 1));
        if (resources.contains(picture)) bursts.push_back(resources.at(picture));
        throwThing(picture, slot);
    }
    throwThing("item505.png", 9);
    // Up to 17 bursts, half a second apart, with a picture drawn at random. Without resources
    // among the rewards there are none.
    for (int burst = 1; !bursts.empty() && burst < 18; ++burst)
        throwLoot(stage, bursts[randomInt(0, int(bursts.size()) - 1)], burst * 0.5f, random11() * 170, randomInt(150, 350), 1);
}

void MapEffects::onExperienceAni(int stamina) {
    Node* layer = sceneSwitch().getCurrentLayerByLevel(4);
    const Vec2 centre = windowCentre(), corner{50, window().height - 50};
    Node* stars = placeOn(layer, particleSet("Collection_Star_", 4), corner);
    stars->setRotation(165);
    // The stars hang on the layer and not on a stage, so they remove themselves after their curve
    // from the top left to the centre.
    stars->runAction(Sequence::create(BezierTo::create(0.6f, {corner + Vec2(50, 0), centre + Vec2(50, 0), centre}), RemoveSelf::create()));

    Node* cost = placeOn(layer, Node::create(), centre);
    placeOn(cost, CCLoadSprite::createSprite("Ui_tili.png"), {-24, 0})->setScale(0.6f);
    placeOn(cost, mapLabel(fmt::format("-{}", stamina), 30, palette::red), {28, 0})->setName("staminaCost");
    cost->runAction(Sequence::create(DelayTime::create(1.2f), MoveBy::create(0.5f, {0, 150}), RemoveSelf::create()));
}
