// Where a step's target is on the screen, and the cover over everything else.
#include "Ext/CCCommonUtils.h"
#include "Ext/GUI/PopupViewController.h"
#include "GuideController.h"
#include "GuideView.h"
#include "controller/core/SceneController.h"
#include "controller/net/NetController.h"
#include "controller/platform/loadingRecords.h"
#include "engine/base/convert.h"
#include "engine/scene/actions.h"
#include "engine/scene/director.h"
#include "records/city/buildingTypes.h"
#include "records/data.h"
#include "records/world/worldState.h"
#include "scene/cropscene/DozizedoScene.h"
#include "scene/world/WorldMapView.h"
#include "tutorialParts.h"

constexpr float kSeek = 0.05f;

// --- looking for it

void GuideController::seekTarget() {
    m_sought = 0;
    m_seek.every(kSeek, [this] {
        constexpr float kPatience = 10, kForcedPatience = 30;
        if (net().isConnected() && !hasNewWindow()) m_sought += kSeek;  // the player may be reading
        if (m_sought >= (of("force") == "1" ? kForcedPatience : kPatience)) return cannotBeDone();
        const std::string key = area(), step = m_step;
        // Looking may end the step: that waits until the look has ended.
        m_change.isBusy = true;
        Node* node = findGuideTarget(key);
        m_change.isBusy = false;
        if (m_change.next) return setGuide(*std::exchange(m_change.next, std::nullopt));
        if (!node && step == "6074400") return skipToDiner();
        if (!node || step != m_step) return;
        m_seek.stop();
        m_target = node;
        found(key);
    });
}

// Without its building's ring only the end of this lesson is told.
void GuideController::skipToDiner() {
    constexpr const char* kEnd = "12010100";
    constexpr int kMost = 16;
    std::string step = m_step;
    for (int i = 0; i < kMost && !step.empty() && step != kEnd; ++i) {
        CCCommonUtils::recordStep(std::to_string(toInt(step) + 2));
        step = CCCommonUtils::getPropById(step, "next");
    }
    setGuide(kEnd);
}

static bool isOnLand(const std::string& key) { return key == "WL_wood" || key == "WL_relic" || key == "WL_food"; }

static bool isInSight(const Rect& box) {
    constexpr float kBars = 150;  // of the HUD, above and below
    const Size screen = Director::getInstance()->getWinSize();
    return Rect({0, kBars}, {screen.width, screen.height - 2 * kBars}).containsPoint({box.getMidX(), box.getMidY()});
}

// Some lie elsewhere: the camera goes there first.
void GuideController::found(const std::string& key) {
    constexpr float kCameraMove = 1, kPatience = 1.5f;
    popups().setPushPopEnabled(false);
    const auto parts = CCCommonUtils::splitString(key, "_");
    DozizedoScene* city = DozizedoScene::shown();
    const auto placeAfter = [this](float seconds) {
        if (m_view) m_view->hold(true);
        after(seconds, [this] { placeAtRest({}, 0, kPatience); });
    };
    if (parts.size() == 2 && parts[0] == "MC" && parts[1] != "9922") {
        if (city) city->onMoveToBuild(toInt(parts[1]), true);
        placeAfter(kCameraMove);
    } else if (parts.size() == 3 && parts[0] == "MT") {
        if (city) city->onMoveToBuild(toInt(parts[1]), false);
        if (m_view) m_view->hold(true);
        nextAfter(float(toDouble(parts[2])));
    } else if (isOnLand(key)) placeAfter(1.1f);
    else if (key == "helicopter_sos") placeAfter(kCameraMove);
    else if (key == "Guide_Cure") {  // the hospital is only shown
        if (city) city->onMoveToBuild(buildingTypes::kHospital, true);
        if (m_view) m_view->hold(true);
        nextAfter(1);
    } else if (city && m_view && isPartOf(m_target, city) && !isInSight(m_view->boxOf(m_target))) {
        const Rect box = m_view->boxOf(m_target);
        const Vec2 middle = city->getTopLayer()->convertToNodeSpace(m_view->convertToWorldSpace({box.getMidX(), box.getMidY()}));
        city->onMoveToPos(middle.x, middle.y, kMoveCentre, 1, 1, true, true);
        placeAfter(kCameraMove);
    } else place();
}

// The camera may need longer, and springs back where it came too near the map's edge. What only bobs counts as still.
void GuideController::placeAtRest(Vec2 before, int stillLooks, float patience) {
    constexpr float kBobs = 3;
    constexpr int kLooks = 3;
    if (!m_target || !m_view || !m_target->getParent()) return place();
    const Vec2 now = m_view->boxOf(m_target).origin;
    stillLooks = now.distance(before) < kBobs ? stillLooks + 1 : 0;
    if (stillLooks >= kLooks || patience <= 0) return place();
    after(kSeek, [=, this] { placeAtRest(now, stillLooks, patience - kSeek); });
}

// --- its rectangle

namespace {
struct Correction {
    const char* key;  // the whole one, or its beginning
    float x, y, width, height;
};
constexpr Correction corrections[] = {
    // the first that fits
    {"WL_wood", 64, 20, -129, -120},  // a tap above its ground means what lies behind it
    {"WL_food", 64, 20, -129, -120},
    {"TDS_tower_2", 20, 10, -40, -40},
    {"SC2_out", -3, -3, 20, 20},
    {"WL_relic", 20, -30, -40, -90},  // likewise
    {"MC_9990002", -20, -10, -10, 20},
    {"MC_9990017", 0, 0, 0, -30},
    // Without what reaches into their ground:
    {"MC_400000", 49, 25, -98, 48},  // the Diner's bubble, and roofs
    {"MC_429000", 0, 0, 0, -30},     // its own bubble
    {"MC_6", 0, 30, 0, -30},         // the headquarters' roof
    {"MC_403000", 0, 10, 0, -10},    // likewise
    {"UI_goods", -17, -17, 34, 34},
};

Rect corrected(Rect rect, const std::string& key) {
    const auto apply = [&rect](const Correction& by) {
        rect = {rect.origin + Vec2(by.x, by.y), {rect.size.width + by.width, rect.size.height + by.height}};
    };
    const auto row = std::ranges::find_if(corrections, [&key](const Correction& row) { return key.starts_with(row.key); });
    if (row != std::end(corrections)) apply(*row);
    else if (key.ends_with("_collect")) apply({"", 0, -20, 0, 20});  // down to its building
    const Size screen = Director::getInstance()->getWinSize();
    if (key == "MC_9922" || key == "REWARD_9922") return {screen.width / 2 - 150, screen.height / 2 - 150, 300, 300};
    if (key == "BU_481000_stationed") return {rect.origin + Vec2(-40, -35), {70, 70}};
    return rect;
}
}

Rect GuideController::targetRect() const {
    constexpr float kTooSmall = 8, kSide = 200;  // some are only a point
    const Rect box = m_view->boxOf(m_target), hole = corrected(box, area());
    const Vec2 middle{box.getMidX(), box.getMidY()};
    if (hole.containsPoint(middle)) return hole;
    return box.size.width < kTooSmall ? Rect(middle - Vec2(kSide, kSide) / 2, {kSide, kSide}) : box;
}

void GuideController::pointAt(const Rect& rect) {
    m_view->setArrow(rect, toInt(of("arrow")));
    if (const std::string finger = of("showFinger"); !finger.empty()) m_view->addFinger(rect, finger);
    if (const std::string tip = of("guideTips"); !tip.empty()) m_view->addTip(rect, tip);
}

// --- the cover

void GuideController::place() {
    if (!m_target || !m_view) return;
    const std::string key = area();
    if (isOnLand(key) || !m_target->getParent()) m_target = findGuideTarget(key);  // drawn anew meanwhile
    if (!m_target) return isOnLand(key) ? cannotBeDone() : next();
    m_view->hold(false);
    m_windowBefore = popups().getCurrentViewId();
    const Rect rect = targetRect();
    const int arrow = toInt(of("arrow")), misses = std::max(0, toInt(of("click")));
    if (key == "MC_9922" || key == "REWARD_9922")
        if (DozizedoScene* city = DozizedoScene::shown()) city->setUnMoveScence(true);
    const bool isForced = of("enforce") == "1";
    m_view->setClickTimes(isForced ? 0 : misses);
    if (isForced) m_view->addCover(rect, arrow != 0);
    else if (misses) m_view->addCover(rect, false, 0);  // unseen: it only counts the misses
    else m_view->removeModelLayer();
    pointAt(rect);
    CCCommonUtils::recordStep(std::to_string(toInt(m_step) + 1));
}

// What points at something goes along when that moves.
void GuideController::followTarget() {
    if (!m_target || !m_view || !m_target->getParent() || m_view->hole().size.width <= 0) return;
    if (area().starts_with("TS_") && !isInSight(m_view->boxOf(m_target))) findGuideTarget(area());  // scrolls the stages' map there
    const Rect rect = targetRect();
    if (m_view->hole().containsPoint({rect.getMidX(), rect.getMidY()})) return;
    m_view->moveHole(rect);
    pointAt(rect);
}

void tellMapOfLesson() {
    WorldLesson& lesson = worldLesson();
    lesson.step = guide().step();
    lesson.fieldMonster = guide().of("filed") == "1";
    lesson.firstEntry = guide().of("worldFirstGuide") == "1";
}
