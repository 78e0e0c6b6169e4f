#include "CitySpecials.h"
#include "CityLand.h"
#include "Ext/CCCommonUtils.h"
#include "Ext/GUI/touchTests.h"
#include "Ext/tell.h"
#include "MonthCardBuild.h"
#include "RescueHelicopter.h"
#include "SpeBuildBtnsView.h"
#include "controller/city/FunBuildController.h"
#include "controller/social/FriendsController.h"
#include "records/GlobalData.h"
#include "scene/cropscene/FunBuildBtnsView.h"
#include "scene/cropscene/citySites.h"
#include "view/battle/battle.h"

using namespace specialIds;

static bool hasMonthCards() { return GlobalData::shared()->monthlyCardSwitch; }

static bool isSiteClosed() {
    constexpr int kLateSite = 53;
    const auto tile = buildings().tiles.find(kLateSite);
    return tile == buildings().tiles.end() || tile->second.platformClosed;
}

// In the order in which they are asked about a tap.
constexpr struct Anchor {
    int id;
    const char* name;
    bool named;                  // its name shows while the map is dragged, and a zone may hide it
    bool (*stands)() = nullptr;  // null: always
} anchors[] = {
    {kTalents, "m_hdNode", true},
    {kTavern, "m_goldBoxNode", false},
    {kShip, "m_shipNode", true},
    {kMerchant, "m_merchanteNode", true},
    {kCargo, "m_cargoNode", false, hasMonthCards},
    {kMine, "m_goldMineNode", false},
    {kLottery, "m_lotteryNode", true},
    {kHeroHall, "m_heroNode", true},
    {kLastLine, "m_VAZNode", true},
    {kClosedSite, "m_willOpenNode", false, isSiteClosed},
    {kSignToIsland, "m_signBoardNode", false},
    {kSignToFriends, "m_testNode", true, [] { return friends().m_friendEnabled; }},
};

CitySpecials::CitySpecials(DozizedoScene& city) : CityPart(city), m_ring(SpeBuildBtnsView::create()) {
    city.getButtonLayer()->addChild(m_ring);
    city.onTap(TapRank::monthCard, [this](Touch* touch) { return m_monthCard && m_monthCard->takeTap(touch); });
    city.onTap(TapRank::specials, [this](Touch* touch) { return takeTap(touch); });
    city.onTap(TapRank::signs, [this](Touch* touch) { return takeTapOnSigns(touch); });
}

CitySpecials::~CitySpecials() = default;

void CitySpecials::onBuildingsUp() {
    for (const Anchor& row : anchors)
        if (!row.stands || row.stands())
            if (SpeBuild* building = SpeBuild::standOn(m_city, row.id, m_city.anchor(row.name))) m_buildings[row.id] = building;
    addTomb();
    if (Node* pad = m_city.anchor("m_helicopterNode")) {
        m_helicopter = RescueHelicopter::create(m_city);
        m_helicopter->setNamePos(pad->getPosition());
        m_helicopter->checkHelicopterStatus();
    }
    if (Node* office = hasMonthCards() ? m_city.anchor("m_monthCardNode") : nullptr) {
        m_monthCard = MonthCardBuild::create();
        m_monthCard->setPosition(office->getPosition());
        m_city.getBatchNode()->addChild(m_monthCard, cityDepth(m_city.zOf(office), int(m_monthCard->getContentSize().height / 2)));
        m_monthCard->hangPlate(m_city.getLabelLayer());
    }
}

void CitySpecials::addTomb() {
    const Node* place = m_city.anchor("m_TombNode");
    m_tombArea = m_city.anchor("m_TombArea");
    if (!place || !m_tombArea) return;
    Sprite* tomb = CCLoadSprite::createSprite("pic_tomb.png");
    tomb->setAnchorPoint({0.4f, 0.3f});
    tomb->setPosition(place->getPosition());
    m_city.getBatchNode()->addChild(tomb, cityDepth(m_city.zOf(place), 0));
    const Size size = tomb->getContentSize();
    m_tombArea->setAnchorPoint({1 / 3.f, 0.3f});  // over the middle of the picture
    m_tombArea->setContentSize({size.width * 0.6f, size.height * 0.7f});
    m_tombArea->setPosition(place->getPosition());
}

SpeBuild* CitySpecials::find(int id) const {
    return m_buildings.contains(id) ? m_buildings.at(id).get() : m_city.part<CityLand>().tile(id);
}

Node* CitySpecials::touchAreaOf(int id) const {
    if (id == kHelicopter) return m_helicopter ? m_helicopter->touchArea() : nullptr;
    if (id == kMonthCard) return m_monthCard ? m_monthCard->touchArea() : nullptr;
    return find(id) && find(id)->isBuildVisible() ? find(id)->getGuideNode() : nullptr;
}

void CitySpecials::onNamesShown(bool shown) {
    for (const Anchor& row : anchors)
        if (row.named && find(row.id)) find(row.id)->showSpeBuildNameLayer(shown);
}

void CitySpecials::showAt(std::string_view anchor, bool visible) {
    for (const Anchor& row : anchors)
        if (row.named && row.name == anchor && find(row.id)) find(row.id)->setAllBuildVisible(visible);
}

// --- taps

bool CitySpecials::takeTap(Touch* touch) {
    for (const Anchor& row : anchors) {
        if (row.id == kClosedSite && m_helicopter && m_helicopter->takeTap(touch)) return true;
        if (row.id != kSignToIsland && find(row.id) && find(row.id)->takeTap(touch)) return true;
    }
    return false;
}

bool CitySpecials::takeTapOnSigns(Touch* touch) {
    constexpr int kTombLevel = 6;
    if (find(kSignToIsland) && find(kSignToIsland)->takeTap(touch)) return true;
    if (!m_tombArea || !isTouchInside(m_tombArea, touch)) return false;
    if (buildings().getMainCityLv() < kTombLevel) toast("181055", 1, kTombLevel);
    else openHatredRank();
    return true;
}

// --- the ring

// Every tap closes the ring; when it was on the ring's own building, that asks for it again a moment later.
void CitySpecials::closeRing() {
    if (m_ring->isShown()) m_justClosed.once(0.3f, [] {});
    m_ring->onHide();
}

// A building's ring can also open without a tap.
void CitySpecials::onTick(int) {
    if (m_ring->isShown() && m_city.getBtnsView().isOpen()) m_ring->onHide();
}

bool CitySpecials::onShowSpeBtnsView(Vec2 point, int id) {
    if (m_ring->getItemId() == id && (m_ring->isShown() || m_justClosed.isRunning())) {
        m_ring->onHide();
        return false;
    }
    m_ring->onHide();
    m_ring->setPosition(point);
    if (!m_ring->onShow(id)) {
        toast("E100008");
        return false;
    }
    makeRoomForRing();
    return true;
}

// The map slides until the ring stands at its building.
void CitySpecials::makeRoomForRing() {
    if (!m_ring->isShown()) return;
    if (!m_city.isCanMove()) return m_city.onceArrived([this] { makeRoomForRing(); });
    const Vec2 point = m_ring->getPosition(), wanted = m_city.onGetSceenPt(point.x, point.y) + m_ring->lacksRoom();
    if (m_ring->lacksRoom() != Vec2()) m_city.onMoveToPosDir(point.x, point.y, wanted.x, wanted.y, 0.25f, true);
}

// --- leading the player there

void CitySpecials::onMoveToSpeBuildAndPlay(int id, bool keep) {
    Vec2 target;
    if (id == kHelicopter && m_helicopter) {
        target = m_helicopter->getPosition();  // on a pad of its own
    } else if (const SpeBuild* building = id == kSignToIsland ? nullptr : find(id)) {
        const Size size = building->getContentSize();
        target = building->corner() + Vec2(size.width / 2, id == kMerchant ? size.height / 2 : size.height);
    } else return;
    m_city.onMoveToPos(target.x, target.y, kMoveKeepScale, 1, 1, true, id != kLastLine);
    m_city.pointAt(target, keep && id != kLastLine);
    if (isLand(id)) m_city.part<CityLand>().openTileSoon(id);
}

Node* CitySpecials::getBuildById(int id) {
    constexpr int kFirstPlace = 2;
    if (id == 9922 || id == 992200) {
        CityLand& land = m_city.part<CityLand>();
        land.onMoveWarCityZone(0);
        const CityZoneBuild* district = land.zoneBuilding(buildings().getCityZoneListByPos(kFirstPlace).id);
        if (!district) district = land.front();  // the first ones are free already
        return district ? district->getMovePosition() : nullptr;
    }
    if (id == kLottery) return find(id);
    if (id == kCargo) return find(id) ? find(id)->getRewardBtn() : nullptr;
    if ((id != kTalents && id != kLastLine) || !find(id)) return nullptr;
    onMoveToSpeBuildAndPlay(id, false);
    return find(id)->getGuideNode();
}
