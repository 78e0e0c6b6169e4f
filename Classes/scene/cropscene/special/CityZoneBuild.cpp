#include "CityZoneBuild.h"
#include "CityLand.h"
#include "Ext/CCCommonUtils.h"
#include "Ext/GUI/ParticleController.h"
#include "Ext/GUI/VQSkeleton.h"
#include "Ext/GUI/WindowKit.h"
#include "Ext/GUI/screenOwner.h"
#include "Ext/GUI/touchTests.h"
#include "Ext/shorthands.h"
#include "commands/city/CityCommands.h"
#include "controller/city/FunBuildController.h"
#include "engine/host/settings.h"
#include "engine/scene/actions.h"
#include "records/GlobalData.h"
#include "records/city/notices.h"
#include "records/data.h"
#include "view/hud/UIComponent.h"
#include "view/stages/zones.h"
#include "view/tutorial/tutorial.h"

using namespace specialIds;

constexpr char kCovered[] = "WAR_CITY_ZONE_CLOUD";
constexpr int kFirstCloud = 9922, kAttackNodes = 9;

static bool isCovered() { return settings().getBoolForKey(kCovered, true); }

// A zone's words are said once for each block.
static bool takeDialog(int zone, const char* key) {
    const std::string mark = key + std::to_string(buildings().currentBlockId);
    if (!buildings().getCityZone(zone) || buildings().getCityZone(zone)->afterDialog.empty() || !settings().getBoolForKey(mark, true))
        return false;
    settings().setBoolForKey(mark, false);
    return true;
}

CityZoneBuild* CityZoneBuild::create(DozizedoBaseScene& city, CityLand& land, int itemId) {
    auto* building = autoreleased(new CityZoneBuild(city, land, itemId));
    if (building->isCloud()) {
        for (int sheet : {36, 28}) CCLoadSprite::autoDoResourceByCommonIndex(sheet, building);
        building->initSpeBuild(fmt::format("WarCityZone0{}", itemId - kZoneClouds - 1));
        building->setUpCloud();
    } else {
        building->initSpeBuild(fmt::format("WarCityZoneLock{}", std::max(1, itemId - kZoneLocks - 1)));
    }
    return building;
}

void CityZoneBuild::onExit() {
    if (m_holdsHud) endWar();
    SpeBuild::onExit();
}

// --- the cover of a locked block

void CityZoneBuild::tint(Color3B color) {
    if (Node* cover = isCloud() ? nullptr : member("m_cloudNode"))
        for (auto& part : cover->getChildren()) part->setColor(color);
}

void CityZoneBuild::addZombieAction() {
    // A letter for each: redman, gunman, pangman; capitals face north, the others north-west.
    constexpr const char* gangs[] = {
        "", "RGpRpG", "GprpG", "gprrrgGRP", "gpRpRg", "gprrrgGR", "gprrrgGR", "gprrrgGR", "gprrrgGR", "gprrrgGR", "gpRpR"};
    const size_t place = m_itemId - kZoneLocks;
    if (place >= std::size(gangs)) return;
    CCLoadSprite::autoDoResourceByWorldIndex(3, this);
    CCLoadSprite::autoDoResourceByPath("Battle/Battle_zombie.plist", this);
    for (int i = 0; i < kAttackNodes && gangs[place][i]; ++i) {
        const char letter = gangs[place][i], kind = char(std::tolower(letter));
        const std::string prefix = fmt::format("{}_{}_attack_",
                                               kind == 'r'   ? "redman"
                                               : kind == 'g' ? "gunman"
                                                             : "pangman",
                                               letter == kind ? "NW" : "N");
        std::vector<SpriteFrame*> frames;
        for (int j = 0; j < (kind == 'r' ? 4 : 6); ++j)
            if (SpriteFrame* frame = CCLoadSprite::getSF(fmt::format("{}{}.png", prefix, j))) frames.push_back(frame);
        Node* holder = ofZone("m_zombieAttackNode", i);
        if (!holder || frames.empty()) continue;
        Sprite* zombie = Sprite::createWithSpriteFrame(frames[0]);
        zombie->runAction(RepeatForever::create(Animate::create(Animation::createWithSpriteFrames(frames, 0.2f))));
        holder->removeAllChildren();
        holder->addChild(zombie);
    }
}

// --- what the cloud shows

static Scale9Sprite* addBar(Node* parent, const char* frame, Size size, Vec2 place) {
    Scale9Sprite* bar = CCLoadSprite::createScale9Sprite(frame);
    bar->setPreferredSize(size);
    bar->setPosition(place);
    parent->addChild(bar);
    return bar;
}

static void addZoneName(Node* parent, Vec2 place) {
    addBar(parent, "WarCityZone_1name_bg.png", {246, 30}, place)->setInsets(10, 20, 8, 8);
    const CityZone* zone = buildings().getCityZone(buildings().currentZoneOrder);
    if (!zone) return;
    CCLabelVQ* name = CCLabelVQ::create(lang(zone->name), 20);
    name->setAnchorPoint(kAnchorMiddle);
    name->setPosition(place);
    parent->addChild(name);
}

void CityZoneBuild::setUpCloud() {
    const bool complete = buildings().blockComplete;
    m_block = buildings().getCityZoneListByPos(m_itemId - kZoneClouds);
    show("m_aniNode", false);
    for (int zone : m_block.cities) {
        if (Node* defenders = ofZone("m_defNode", zone)) defenders->setVisible(!complete && !buildings().isCityZoneUnlock(zone));
        if (auto* title = dynamic_cast<Label*>(ofZone("m_title", zone))) {
            title->setString(lang(fmt::format("910{}", zone)));
            // That one's name stands on the plate.
            title->setVisible(complete || zone != buildings().currentZoneOrder);
        }
    }
    show("m_cityZoneArrow", !complete || buildings().currentZoneOrder == FunBuildController::kAllZonesDone);
    pointToNextZone();
    show("m_rewardNode", complete);
    if (Node* box = member("m_rewardNode"); box && complete) showRewardBox(box);
    if (Node* cover = member("m_cloudNode")) showCover(cover);
    if (Node* plate = member("m_nameNode"); plate && !complete) showStrength(plate);
    // The cover has a plate of its own.
    show("m_nameNode", !isCovered());

    m_observers.on(notice::zoneWar, [this] { onCityZoneWar(); });
    m_observers.on(notice::backFromZoneWar, [this] { onCityZoneWarReturn(); });
    m_observers.on("onCityZoneWarEnd", [this] { onCityZoneWarEnd(); });
}

void CityZoneBuild::pointToNextZone() {
    constexpr float kPlateAbove = 130;
    const Node* zone = ofZone("m_pos", buildings().currentZoneOrder);
    if (!zone) return;
    for (const char* mark : {"m_cityZoneArrow", "m_pos"})  // the cover's plate and the camera go by the latter
        if (Node* node = member(mark)) node->setPosition(zone->getPosition());
    if (Node* plate = member("m_nameNode")) plate->setPosition(zone->getPosition() + Vec2(0, kPlateAbove));
}

void CityZoneBuild::showRewardBox(Node* box) {
    CCCommonUtils::buildingBubbleAni(box, 0, 2);
    for (auto [name, place, z] :
         {std::tuple{"TDStageSelectCell2", Vec2(72, 20), -1}, {"TDStageSelectCell3", {72, 20}, -1}, {"TDStageSelectCell1", {77, 0}, 1}})
        if (Node* glow = ParticleController::createParticle(name, place)) box->addChild(glow, z);
}

void CityZoneBuild::showCover(Node* cover) {
    const bool covered = isCovered() && !buildings().blockComplete;  // a finished block shows its reward
    cover->setVisible(covered);
    if (!covered) return;
    auto* effect = VQSkeletonAnimation::createWithFile("Spine/Dozizedo/war_city_zone_effect1.json", "Dozizedo/feiting.atlas");
    effect->setAnimation(0, "play", true);
    if (Node* place = member("m_pos")) effect->setPosition(place->getPosition());
    cover->addChild(effect, 1);
    addZoneName(effect, {0, 130});
    m_zoneEffect = effect;
}

void CityZoneBuild::showStrength(Node* plate) {
    addZoneName(plate, {0, 18});
    addBar(plate, "WarCityZone_1bar_bg.png", {246, 14}, {})->setInsets(4, 4, 4, 4);
    Scale9Sprite* bar = addBar(plate, "WarCityZone_1bar.png", {240, 8}, {-120, 0});
    bar->setInsets(4, 4, 4, 4);
    bar->setAnchorPoint({0, 0.5f});
    bar->setName("strength");
    const CityZone* zone = buildings().getCityZone(buildings().currentZoneOrder);
    if (!zone) return;
    double left = 0;
    for (auto& [index, army] : buildings().remainArmy) left += army.second;
    bar->setScaleX(shareOf(left, zone->armyTotal));
}

Node* CityZoneBuild::getMovePosition() const {
    if (!isCloud()) return member("m_pos");
    if (buildings().blockComplete && member("m_rewardNode")) return member("m_rewardNode");
    Node* zone = ofZone("m_pos", std::max(m_land.selectedZone, buildings().currentZoneOrder));
    return zone ? zone : member("m_pos");
}

// --- taps

// The arrow and the plate over the district that is next.
bool CityZoneBuild::isMarkTouched(Touch* touch) const {
    const Node* plate = member("m_nameNode");
    return isCloud() && !buildings().blockComplete && ofZone("m_pos", buildings().currentZoneOrder) &&
           (isInside("m_cityZoneArrow", touch) ||
            (plate && std::ranges::any_of(plate->getChildren(), [touch](auto& piece) { return isTouchInside(piece, touch); })));
}

bool CityZoneBuild::onTouchBegan(Touch* touch, Event*) {
    m_land.selectedZone = -1;
    if (isCloud() && m_land.warRunning) return false;
    if (Node* areas = member("m_cloudTouchNode")) {
        if ((!isCloud() || isCovered()) &&
            std::ranges::any_of(areas->getChildren(), [touch](auto& area) { return isTouchInside(area, touch); }))
            return true;
        for (int zone : m_block.cities)
            if (isInside(fmt::format("m_touchNode{}", zone), touch) || isInside(fmt::format("m_title{}", zone), touch)) {
                m_land.selectedZone = zone;
                return true;
            }
        if (isCloud() && buildings().blockComplete && isInside("m_rewardNode", touch)) return true;
        if (isMarkTouched(touch)) {
            m_land.selectedZone = buildings().currentZoneOrder;
            return true;
        }
    }
    return SpeBuild::onTouchBegan(touch, nullptr);
}

void CityZoneBuild::onClickThis() {
    if (!isCloud()) return m_land.warRunning ? void() : toast("91000068");
    if (!buildings().blockComplete) return tapCloud();
    CCCommonUtils::recordQHLog(9, std::to_string(m_itemId));
    (new UnlockCityZonePVECommand)->withSpinner()->sendAndRelease();
}

void CityZoneBuild::tapCloud() {
    if (m_window.isRunning()) return;
    m_land.selectedZone = std::max(m_land.selectedZone, buildings().currentZoneOrder);
    m_land.onMoveWarCityZone(0);
    if (UIComponent* hud = UIComponent::getInstance()) hud->UIHide();
    holdHud(true);
    m_window.once(1.5f, [this] { openZoneWindow(); });
    if (m_zoneEffect) {
        settings().setBoolForKey(kCovered, false);
        m_zoneEffect->removeFromParent();
        m_zoneEffect = nullptr;
        show("m_nameNode", true);
        for (auto& cloud : member("m_cloudNode")->getChildren()) {
            cloud->stopAllActions();
            cloud->runAction(Sequence::create(DelayTime::create(0.7f), FadeOut::create(0.8f)));
        }
    }
    for (const char* key : {"MC_9922", "REWARD_9922"}) tellGuide(key);
}

void CityZoneBuild::openZoneWindow() {
    holdHud(false);
    show("m_cloudNode", false);
    const bool other = m_land.selectedZone >= 1 && m_land.selectedZone != buildings().currentZoneOrder;
    if (takeDialog(buildings().currentZoneOrder, "WarCityZoneView_Open_")) openZoneTip(ZoneTip::kBefore, other);
    else openZone(other);
}

// --- a fight for a zone

void CityZoneBuild::holdHud(bool held) {
    m_holdsHud = held;
    if (UIComponent* hud = UIComponent::getInstance()) hud->setCanTouch(!held);
}

void CityZoneBuild::endWar() {
    m_land.warRunning = false;
    holdHud(false);
    if (UIComponent* hud = UIComponent::getInstance()) hud->UIMove(true);
}

void CityZoneBuild::onCityZoneWar() {
    for (auto [name, visible] : {std::pair{"m_aniNode", true}, {"m_defNode", false}, {"m_expAni", true}, {"m_nameNode", false}})
        show(name, visible);
    m_land.warRunning = true;
    m_city.setUnMoveScence(true);
    if (UIComponent* hud = UIComponent::getInstance()) hud->UIHide();
    m_return.stop();
    m_window.once(3, [] { postNotification("onCityZoneWarEnd"); });
}

void CityZoneBuild::onCityZoneWarReturn() {
    stopAllActions();
    const bool won = buildings().warResult.isWin, fireworks = won && buildings().blockComplete;
    show("m_aniNode", false);
    show("m_defNode", true);
    if (fireworks) {
        if (Node* place = member("m_pos")) ParticleController::burst(place, "Fireworks_", 4);
        show("m_cityZoneArrow", false);
    } else if (won) {
        pointToNextZone();
        show(fmt::format("m_defNode{}", buildings().currentZoneOrder - 1), false);
        m_fallen = 0;
        m_falling.every(0.2f, [this] {
            constexpr int kFall = 3;
            createUnlockCityUnit(m_fallen);
            if (++m_fallen == kFall) m_falling.stop();
        });
    } else {
        show("m_nameNode", true);
        timelines()->runAnimationsForSequenceNamed("def");
    }
    holdHud(true);
    m_return.once(0.5f, [this, won, fireworks] {
        m_city.setUnMoveScence(false);
        if (Node* place = member("m_pos")) m_city.onMoveToPos(place->getPositionX(), place->getPositionY(), kMoveCentre, 0.5f, 0.7f, true);
        if (fireworks) {
            show("m_defNode", false);
            show("m_pos", false);
        }
        m_return.once(1, [this, won] {
            endWar();
            if (won) m_land.updateCityZone();
        });
    });
}

// One of the three that fall in the zone just won.
void CityZoneBuild::createUnlockCityUnit(int number) {
    constexpr Vec2 places[] = {{0, 60}, {-30, -30}, {30, -30}};
    Node* zone = ofZone("m_pos", buildings().currentZoneOrder - 1);
    if (!zone) return;
    std::vector<SpriteFrame*> frames;
    for (int i = 0; i <= 5; ++i) frames.push_back(CCLoadSprite::loadResource(fmt::format("sangshi_hurt_{}.png", i)));
    Sprite* zombie = Sprite::createWithSpriteFrame(frames[0]);
    zombie->setPosition(places[number]);
    zombie->runAction(Sequence::create(Animate::create(Animation::createWithSpriteFrames(frames, 0.07f)), RemoveSelf::create()));
    zone->addChild(zombie);
}

void CityZoneBuild::onCityZoneWarEnd() {
    openZoneResult();
    const std::string key = player().uid + "m_cityZoneWarWin";
    const int told = settings().getIntegerForKey(key);
    if (buildings().warResult.isWin || told >= 2) return;
    settings().setIntegerForKey(key, told + 1);
    openZoneTip(ZoneTip::kBefore, false);
}

void CityZoneBuild::unlockCityZoneReward() {
    postNotification(notice::tileOpened);
    if (m_itemId != kFirstCloud) {
        if (takeDialog(buildings().currentZoneOrder - 1, "WarCityZoneUnlockView_Open_")) openZoneTip(ZoneTip::kAfter, false);
        else openZoneUnlocked();
    }
    endWar();
    startNewLessons();
    m_land.updateCityZone();
}
