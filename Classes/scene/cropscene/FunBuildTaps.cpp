// What a tap on a building or a site does, also while buildings are being moved.
#include "DozizedoScene.h"
#include "Ext/CCCommonUtils.h"
#include "Ext/GUI/YesNoDialog.h"
#include "Ext/GUI/screenOwner.h"
#include "Ext/GUI/touchTests.h"
#include "Ext/LocalController.h"
#include "Ext/tell.h"
#include "FunBuild.h"
#include "FunBuildBtnsView.h"
#include "FunBuildState.h"
#include "buildingParts.h"
#include "citySites.h"
#include "controller/city/FunBuildController.h"
#include "controller/city/buildingJobs.h"
#include "controller/platform/GATrackingController.h"
#include "controller/platform/SoundController.h"
#include "engine/base/convert.h"
#include "engine/scene/actions.h"
#include "engine/scene/director.h"
#include "records/GlobalData.h"
#include "records/battle/notices.h"
#include "records/data.h"
#include "view/tutorial/tutorial.h"
#include "view/upgrade/BuildListView.h"
#include "view/upgrade/UnlockViews.h"

using namespace buildingTypes;

constexpr Color3B kFrameFree{0, 255, 0}, kFramePicked{255, 0, 0};

static bool inOneArea(int a, int b) {
    return (citySites::isField(a) && citySites::isField(b)) || (citySites::isInner(a) && citySites::isInner(b));
}

// An empty site takes only what can be built on it.
static bool canMoveTo(int site, bool isEmpty, int pickedSite) {
    const int type = buildingIds::typeOf(buildings().getBuildIdByPos(pickedSite));
    return inOneArea(site, pickedSite) && (!isEmpty || buildings().canStand(type, site));
}

bool FunBuild::onTouchBegan(Touch* touch, Event*) {
    if (isSite()) return m_tileSpr->isVisible() && isTouchInside(m_touchNode, touch);
    return m_touchNode && info() && !info()->goldWait && isBuildingTouched(m_touchNode, touch);
}

void FunBuild::onTouchEnded(Touch*, Event*) {
    constexpr int kLateSite = 55;
    if (m_tap.isRunning() || m_tapPause.isRunning()) return;
    const int site = getCurPos();
    if (site == kLateSite && !citySites::isOpen(site)) {
        m_city.onResetLastBuildId();
        return tell("102604");
    }
    if (buildings().isMoveMode()) {
        const std::vector<int>& picked = buildings().getMovePositions();
        if (picked.empty() ? !isSite() && inOneArea(site, site)
                           : picked.size() == 1 && site != picked[0] && canMoveTo(site, isSite(), picked[0]))
            buildings().SetMoveBuildPos(site);
        return;
    }
    setGary();
    m_tap.once(0.1f, [this] { onClickThis(false); });
}

void FunBuild::onClickThis(bool scripted) {
    CCSafeObject<FunBuild> kept = this;
    setWhite();
    m_city.hideFlyArrow();
    m_tapPause.once(0.2f, [] {});
    const bool ringOpened = isSite() ? (tapSite(), false) : info() && tapBuilding(scripted);
    // So the next tap has none to close.
    if (!ringOpened) m_city.onResetLastBuildId();
}

void FunBuild::tapSite() {
    const int site = getSite();
    const auto* city = dynamic_cast<DozizedoScene*>(&m_city);
    const bool forVehicles = city && city->getCheBuildTileId() == site;
    if (forVehicles && !FunBuildInfo(LocalController::shared()->getObjectByKey(std::to_string(kVehicleFactory))).isUnLock()) {
        openDialog(Show424000TipView::create(kVehicleFactory));
        return tracking().sendEvent("click", "vehicle factory");
    }
    const auto types = CCCommonUtils::splitString(buildings().getBuildByPos(site), ";");
    const bool offers = std::ranges::any_of(types, [&](const std::string& type) {
        return toInt(type) > 0 && (toInt(type) == kVehicleFactory) == forVehicles && buildings().hasRoomFor(toInt(type));
    });
    if (!offers) return toast("E100008");
    if (const int zone = citySites::zoneState(site); zone ? zone != 2 : !citySites::isOpen(site)) return;

    m_city.lookAt(site, kMoveAboveMenu);
    sounds().playEffects("city_click");
    openPanel(BuildListView::create(site));
    postGuideStep("MC", site);
    if (site == 10 && isInNewGuide()) postNotification(notice::hideOuterSoldiers);
}

static bool isSwitchedOff(int type) {
    return (type == kMissileSilo && !CCCommonUtils::checkIsOpenByKey("zone1_missilelauncher_switch")) ||
           (type == kHireCamp && !data().mercenaryBuildingSwitch) ||
           (type == kAirDefence && !CCCommonUtils::checkIsOpenByKey("zone1_antimissile_switch"));
}

// A lesson that goes on in the ring must get there, whatever bubble hangs over the building.
static bool lessonWantsRing(int type) {
    const std::string step = guideStep(), next = step.empty() ? "" : CCCommonUtils::getPropById(step, "next");
    return !next.empty() && CCCommonUtils::getPropById(step, "area") == fmt::format("MC_{}", type) &&
           CCCommonUtils::getPropById(next, "area").starts_with(fmt::format("BU_{}_", type));
}

// Answers whether the ring opened.
bool FunBuild::tapBuilding(bool scripted) {
    bool ringOpened = false;
    if (getType() == kNoArt) {
        tell("E100008");
    } else if (isSwitchedOff(getType())) {
        tell("E100008");
    } else if (m_lockSpr) {
        if (getType() == kWatchtower) tracking().changeScreen("Tower");
        if (m_lockCanOpen) playOpenLock();
        else openDialog(Show424000TipView::create(getType()));
    } else {
        if (CCSafeObject<FunBuildState> bubble = m_stateBubble; bubble && bubble->isCanClick() && !lessonWantsRing(getType())) {
            if (!scripted) bubble->ClickState();
        } else {
            collectTraining(m_buildId);
            ringOpened = openRing();
        }
        if (!scripted && !ringOpened) m_city.setUnMoveScence(false);
        postGuideStep("MC", getType());
    }
    return ringOpened;
}

Vec2 FunBuild::IsNeedMove(Vec2 point, float scale) {
    const Size window = Director::getInstance()->getWinSize();
    auto within = [](float value, float low, float high, float size) { return low > high ? size / 2 : std::clamp(value, low, high); };
    return {within(point.x, 228 * scale, window.width - 228 * scale, window.width),
            within(point.y, 164 * scale + 150, window.height - 150, window.height)};
}

bool FunBuild::openRing() {
    const bool isOpen = showRing();
    if (m_city.isCanMove()) makeRoom(isOpen);
    else if (isOpen)
        m_city.onceArrived([&city = m_city, id = m_buildId] {
            const FunBuildBtnsView& ring = city.getBtnsView();
            FunBuild* actor = ring.isOpen() && ring.getBuildId() == id ? city.getFunBuildByBuild(id) : nullptr;
            if (actor) actor->makeRoom(true);
        });
    return isOpen;
}

// The map slides until the building has room for its ring.
void FunBuild::makeRoom(bool forRing) {
    const Vec2 onScreen = m_city.onGetSceenPt(foot().x, foot().y);
    Vec2 way = IsNeedMove(onScreen, m_city.getTouchLayerScale()) - onScreen;
    if (forRing) {
        const Vec2 lacks = m_city.getBtnsView().lacksRoom();
        if (std::abs(lacks.x) > std::abs(way.x)) way.x = lacks.x;
        if (std::abs(lacks.y) > std::abs(way.y)) way.y = lacks.y;
    }
    if (way != Vec2()) m_city.onMoveToPosDir(foot().x, foot().y, onScreen.x + way.x, onScreen.y + way.y, 0.25f, true);
}

bool FunBuild::showRing() {
    constexpr int kTrapLevel = 4;
    if (!info() || info()->goldWait) return false;

    const std::string step = guideStep();
    if (step.empty() || CCCommonUtils::getPropById(step, "lag").empty()) {
        if (getType() == kTrapWorks && player().level < kTrapLevel) {
            toast("192386", std::to_string(kTrapLevel));
        } else {
            playShadow();
            m_city.showRange(getSite());
            return m_city.onShowBtnsView(foot().x, foot().y + (getType() == kHeadquarters ? 100 : 0), m_buildId);
        }
    }
    playShadow();
    return false;
}

// --- moving: frames on the ground show what can be picked

void FunBuild::onMoveBuild(int pickedSite) {
    const int site = getCurPos();
    if (!m_tileFrame || !inOneArea(site, site) || (isSite() && !m_tileSpr->isVisible())) return;
    auto pulse = [&](float innerLarge, float innerSmall) {
        const bool inner = citySites::isInner(site);
        onCancelMoveBuild();
        m_tileFrame->setColor(kFrameFree);
        m_tileFrame->setVisible(true);
        m_tileFrame->runAction(RepeatForever::create(
            Sequence::create(ScaleTo::create(0.5f, inner ? innerLarge : 1.15f), ScaleTo::create(0.5f, inner ? innerSmall : 1))));
    };
    const size_t picked = buildings().getMovePositions().size();
    if (picked == 0 && !isSite()) pulse(2.3f, 2);
    else if (pickedSite == site) m_tileFrame->setColor(kFramePicked);
    else if (picked == 1 && !canMoveTo(site, isSite(), pickedSite)) onCancelMoveBuild();
    else if (picked == 1 && isSite()) pulse(1.5f, 1.3f);
}

void FunBuild::onCancelMoveBuild() {
    if (!m_tileFrame) return;
    m_tileFrame->stopAllActions();
    m_tileFrame->setVisible(false);
}

void FunBuild::onCancelLastMoveBuild(int site) {
    if (m_tileFrame && site == getCurPos()) m_tileFrame->setColor(kFrameFree);
}

void FunBuild::onChangeEnd() {
    if (m_layoutNode) addEffects(m_centerNode, "yidong_", {3, 4, 5, 6});
}
