#include "cityFlights.h"
#include "CityGuide.h"
#include "Ext/CCCommonUtils.h"
#include "Ext/GUI/ParticleController.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/shorthands.h"
#include "Ext/utils/written.h"
#include "FlyCell.h"
#include "FunBuild.h"
#include "controller/city/FunBuildController.h"
#include "controller/core/RewardController.h"
#include "controller/platform/GATrackingController.h"
#include "engine/base/convert.h"
#include "engine/base/random.h"
#include "engine/scene/actions.h"
#include "engine/scene/director.h"
#include "records/city/notices.h"
#include "records/stages/notices.h"
#include "scene/stages/CityDefence.h"
#include "view/hud/UIComponent.h"

constexpr int kGold = 5, kChips = 22;

// The HUD's flying layers count from the upper left corner.
static Vec2 inHud(const DozizedoBaseScene& city, Vec2 onMap) { return city.onGetSceenPt(onMap.x, onMap.y) - Vec2(0, window().height); }

static void floatAmount(Node* source, int amount) {
    CCCommonUtils::flyUiResText(written::change(amount), source, {140, 60}, palette::green, kFloatBordered, 30);
}

// --- goods

void DozizedoBaseScene::onFlyOutPut(int id, int amount, int resource) {
    constexpr const char* screens[] = {"Pop_RsrcFuel", "Pop_RsrcAlloy", "Pop_RsrcSteel", "Pop_RsrcFood"};
    FunBuild* actor = getFunBuildByBuild(id);
    UIComponent* hud = UIComponent::getInstance();
    if (!actor || !hud) return;
    if (auto* city = dynamic_cast<DozizedoScene*>(this); city && city->getHand()->isVisible()) city->part<CityGuide>().stopArrowClick();
    if (resource < 0) actor->onFlyOutPut();
    if (const auto* producer = buildingTypes::producer(actor->getType()); producer && resource < 0)
        resource = producer->resource < 0 ? kChips : producer->resource;
    if (resource >= 0 && resource < 4) tracking().changeScreen(screens[resource]);
    hud->setCollectAction(true);
    flyIcons(inHud(*this, actor->centre()), resource, std::clamp(amount / 100, 2, 10));
}

void cityFlights::onFlyOutPutMouthCard(DozizedoBaseScene& city, Node* source, int gold, bool fromNode) {
    floatAmount(source, gold);
    const Vec2 middle = fromNode ? inHud(city, source->getPosition()) : Vec2(window().width / 2, -window().height / 2);
    flyIcons(middle, kGold, gold / 50, 0.1f, fromNode ? 20 : 100);
}

void cityFlights::onFlyOutPutZombie(DozizedoBaseScene& city, Node* zombie, int rewardType, int amount) {
    const bool gold = rewardType == kHundredthsOfGold;
    const auto* producer = buildingTypes::producer(rewardType);
    floatAmount(zombie, gold ? amount / 100 : amount);
    flyIcons(inHud(city, zombie->getPosition()), gold ? kGold : producer ? producer->resource : -1, std::clamp(amount / 100, 1, 5));
}

void cityFlights::onFlyTDBattleReward(DozizedoBaseScene& city, const Dictionary& reply) {
    constexpr int kHeroExp = 101, kItem = 7;
    UIComponent* hud = UIComponent::getInstance();
    if (!hud || !reply.getString("errorCode").empty()) return;
    if (popups().getCurrentPopupView()) return;  // the city fights on, and its loot would fly over the window
    const Vec2 start = inHud(city, CCCommonUtils::getPointByString(reply.getString("deadPoint"), "_"));
    if (const Array* extra = reply.getArray("extensionReward"))
        for (size_t i = 0; i < extra->count(); ++i) {
            const Dictionary* reward = extra->getDictionary(i);
            const int type = reward ? reward->getInt("type") : -1;
            if (DozizedoScene* shown = DozizedoScene::shown(); shown && type == kHeroExp)
                shown->part<CityDefence>().showExp(reply.getString("heroId"), reward->getInt("value"));
            else if ((type >= 0 && type < 4) || type == kGold) flyIcons(start, type, std::clamp(reward->getInt("value") / 100, 2, 10));
        }
    const Array* triples = reply.getArray("reward") ? rewarder().retRewardArr(reply.getArray("reward")) : nullptr;
    const Vec2 bag = hud->getBagPos() == Vec2() ? Vec2(460, 40 - window().height) : hud->getBagPos();
    for (size_t i = 0; triples && i + 2 < triples->count(); i += 3)
        if (triples->getInt(i) == kItem)
            hud->m_bagCollectNode->addChild(
                ItemFlyCell::create(start, bag, CCCommonUtils::getIcon(triples->getString(i + 1)), hud->m_bagFlyLayer));
}

ItemFlyCell* ItemFlyCell::create(Vec2 start, Vec2 target, const std::string& icon, Node* layer) {
    auto* cell = createNode<ItemFlyCell>();
    // The icon's sheet lives as long as the flight.
    CCLoadSprite::setLoadResourceNode(cell);
    Sprite* sprite = CCCommonUtils::setSpriteMaxSize(CCLoadSprite::createSprite(icon), 100);
    CCLoadSprite::clearLoadResourceNode(cell);
    sprite->setPosition(start);
    sprite->setOpacity(0);
    layer->addChild(sprite);
    const std::function<void()> landed = live(cell, [cell] {
        if (UIComponent* hud = UIComponent::getInstance()) hud->setCollectAction(false);
        cell->removeFromParent();
    });
    sprite->runAction(Sequence::create(DelayTime::create(0.2f),
                                       FadeIn::create(0),
                                       BezierTo::create(start.distance(target) / 500, {start, target, target}),
                                       CallAction::create(landed),
                                       RemoveSelf::create()));
    return cell;
}

void cityFlights::onAnimTDBattleReward(Node* layer, Vec2 point, const std::string& picture, int index) {
    Sprite* sprite = CCLoadSprite::createSprite(picture);
    sprite->setPosition(point);
    sprite->setScale(0.5f);
    layer->addChild(sprite, 0, 101);
    const Vec2 aside = point + Vec2(index < 6 ? index * 20 : (5 - index) * 30, 0);
    const BezierConfig hop{aside + Vec2(0, 280), aside + Vec2(40, 280), aside + Vec2(80, 50)};
    sprite->runAction(Sequence::create(EaseOut::create(BezierTo::create(2, hop), 1.5f), RemoveSelf::create()));
}

void cityFlights::flyOutPut(DozizedoBaseScene& city, int id, int kind, int direction) {
    constexpr struct {
        const char *frames, *still;
        Vec2 share;
    } kinds[] = {
        {"fly_money_", "ui_gold.png", {0.8f, 0.9f}},
        {"fly_wood_", "ui_wood.png", {0.8f, 0.8f}},
        {"fly_iron_", "ui_iron.png", {0, 0}},
    };
    FunBuild* actor = city.getFunBuildByBuild(id);
    if (!actor || kind < 1 || kind > 3) return;
    const auto& row = kinds[kind - 1];
    Sprite* piece = CCLoadSprite::createSprite(row.still);
    if (CCLoadSprite::getSF(row.frames + std::string("1.png")))
        CCCommonUtils::makeEffectSpr(piece, row.frames + std::string("%d.png"), 8, 0.07f, randomInt(0, 7));
    piece->setAnchorPoint(kAnchorMiddle);
    piece->setRotation(-10.f * randomInt(1, 18));
    piece->setPosition(actor->centre());
    city.getTopLayer()->addChild(piece);
    const float length = actor->getContentSize().height + 15 * randomInt(0, 5) - 45,
                angle = toRadians(direction % 2 ? direction * 15.f : direction / 2 * -15.f);
    const Vec2 target = city.getPosOfScreenPos({row.share.x * window().width, row.share.y * window().height});
    piece->runAction(Sequence::create(MoveBy::create(0.3f, Vec2(std::sin(angle), std::cos(angle)) * length),
                                      Ease::create(MoveTo::create(1, target), Curve::sineIn),
                                      RemoveSelf::create()));
}

// --- power and experience

void DozizedoScene::flyBall(int id) {
    const FunBuild* actor = getFunBuildByBuild(id);
    const FunBuildInfo* record = actor ? actor->info() : nullptr;
    if (!record) return;
    const Vec2 point = onGetSceenPt(actor->centre().x, actor->centre().y);
    postNotification(notice::powerGained);
    const auto gain = record->powerByLevel.find(record->level);
    const bool power = gain != record->powerByLevel.end() && gain->second > 0, exp = record->prevExp > 0;
    cityFlights::onFlyTroopParticle(*this,
                                    point,
                                    power == exp ? cityFlights::powerAndExp
                                    : power      ? cityFlights::powerOnly
                                                 : cityFlights::expOnly);
}

void cityFlights::onFlyTroopParticle(DozizedoBaseScene& city, Vec2 start, Gain gain) {
    const UIComponent* hud = UIComponent::getInstance();
    auto send = [&](const char* effect, Vec2 inHud, const char* arrival) {
        const Vec2 target = Vec2(0, window().height) + (inHud == Vec2() ? Vec2(320, -80) : inHud), way = target - start;
        for (int i = 0; i < 4; ++i) {
            SelfParticle* spark = ParticleController::createParticle(effect, start, 0, nullptr, true);
            if (!spark) return postNotification(arrival);
            spark->setRotation(-toDegrees(std::atan2(way.y, way.x)));
            city.addChild(spark, 2);
            auto tell = CallAction::create([last = i == 3, arrival] {
                if (last) postNotification(arrival);
            });
            spark->runAction(Ease::create(MoveTo::create(1, target), Curve::expoOut));
            spark->runAction(Sequence::create(DelayTime::create(0.5f), tell, FadeOut::create(0.2f), RemoveSelf::create()));
        }
    };
    if (gain != expOnly) send("zhandouli", hud ? hud->getPowerPos() : Vec2(), notice::powerLanded);
    if (gain != powerOnly) send("jingyan", hud ? hud->getExpPos() : Vec2(), notice::experienceLanded);
}

// --- gains that are told by name

CityGains::CityGains(DozizedoScene& city) : CityPart(city) {
    m_observers.on(notice::defenceKill, [this](Dictionary* reply) { cityFlights::onFlyTDBattleReward(m_city, *reply); });
    m_observers.on(notice::harvestBySkill, [this] { showHarvest(); });
    m_observers.on(notice::sciencePowerGained, [this] {
        if (const FunBuild* institute = m_city.getFunBuildByBuild(buildings().getMaxLvBuildByType(buildingTypes::kInstitute)))
            cityFlights::onFlyTroopParticle(
                m_city, m_city.onGetSceenPt(institute->centre().x, institute->centre().y), cityFlights::powerOnly);
    });
}

// To the mines, over which it is seen.
void CityGains::showHarvest() {
    for (auto& mine : buildingTypes::producers)
        if (const int id = buildings().getMaxLvBuildByType(mine.type); id > 0) return m_city.lookAt(id, kMoveCentre);
}
