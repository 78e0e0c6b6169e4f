// How the program moves the map of either city.
#include "DozizedoBaseScene.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/shorthands.h"
#include "Ext/utils/deviceUtils.h"
#include "FunBuild.h"
#include "engine/scene/actions.h"
#include "engine/scene/director.h"
#include "view/upgrade/BuildUpgradeView.h"

// Where a kind of move puts its point, in shares of the window. Phones measure some from the top instead.
constexpr struct MoveRow {
    int kind;
    float x, y, belowTop = 0;
    bool keepsScale = false;
} moveKinds[] = {
    {kMoveAside, 0.31f, 0.55f},
    {kMoveUpperLeft, 0.31f, 0.63f},
    {kMoveCentre, 0.5f, 0.5f},
    {kMoveKeepScale, 0.5f, 0.5f, 0, true},
    {kMoveAboveMenu, 0.5f, 0.6f},
    {kMoveAboveMenu2, 0.5f, 0.6f},
    {kMoveAbovePlate, 0.5f, 0},
    {kMoveAndOpen, 0.5f, 0.5f, 0, true},
    {kMoveTop, 0.5f, 0.73f, 230.04f},
    {kMoveBelowTop, 0.45f, 0.5f, 426},
    {kMoveRight, 0.75f, 0.6f},
};

void DozizedoBaseScene::onMoveToPos(float x, float y, int kind, float duration, float scale, bool bound, bool force) {
    const MoveRow* row = std::ranges::find(moveKinds, kind, &MoveRow::kind);
    if (row == std::end(moveKinds)) row = moveKinds;
    float height = row->belowTop && !CCCommonUtils::isPad() ? window().height - row->belowTop : row->y * window().height;
    if (kind == kMoveAbovePlate) height = BuildUpgradeView::spotHeight();
    if (row->keepsScale) scale = getTouchLayerScale();
    moveMap({x, y}, {row->x * window().width, height}, duration, scaleOfMove(scale), bound || (row->keepsScale && y >= 1000), force);
}

void DozizedoBaseScene::onMoveToPosDir(float x, float y, float screenX, float screenY, float duration, bool bound) {
    if (isCanMove()) moveMap({x, y}, {screenX, screenY}, duration, getTouchLayerScale(), bound, false);
}

void DozizedoBaseScene::moveMap(Vec2 point, Vec2 onScreen, float duration, float scale, bool bound, bool force) {
    if (duration > 0 && !force && !isCanMove()) return;
    m_lastTarget = point;
    scale = std::max(scale, m_viewport->getMinZoom());
    moveLayer(onScreen - point * scale, scale, duration, bound);
    if (duration > 0) lockWhileMoving(duration + 0.1f, force);
}

// Place and scale change in step, so a move between two places inside the map never shows what lies outside.
void DozizedoBaseScene::moveLayer(Vec2 position, float scale, float duration, bool bound) {
    const float before = getTouchLayerScale();
    m_viewport->unscheduleAll();
    // The bounds are those of the end.
    m_touchLayer->setScale(scale);
    m_viewport->updatePosition(position, duration > 0, duration, bound);
    if (duration <= 0) return;
    m_touchLayer->setScale(before);
    m_touchLayer->runAction(ScaleTo::create(duration, scale));
}

// A forced move puts back the lock that it found.
void DozizedoBaseScene::lockWhileMoving(float seconds, bool force) {
    m_viewport->moveLocked = true;
    m_arrival.once(seconds, [this, force] {
        setUnMoveScence(force && m_held);
        onArrived();
        if (isCanMove())
            if (const auto next = std::exchange(m_onceArrived, nullptr)) next();
    });
}

void DozizedoBaseScene::setUnMoveScence(bool locked) { m_viewport->moveLocked = m_held = locked; }

// --- back to where the player was before a window

void DozizedoBaseScene::onSaveCurPos() { m_camera = {true, getTouchLayerScale(), m_touchLayer->getPosition()}; }

void DozizedoBaseScene::onGoBackOldPos() {
    const int wanted = getZhuDaoBuild() ? std::exchange(popups().cityBuildIndex, -1) : -1;
    const bool saved = std::exchange(m_camera.saved, false);
    if (FunBuild* actor = wanted > 0 ? actorOf(wanted) : nullptr)
        return onMoveToPos(actor->centre().x, actor->centre().y, kMoveCentre, 1, 0.8f, true);
    onResetLastBuildId();
    if (!saved || (std::exchange(m_keepPointing, false) && isPointing())) return;
    const float duration = wanted > 0 ? 1 : 0.15f;
    moveLayer(m_camera.position, m_camera.scale, duration, true);
    lockWhileMoving(duration + 0.1f, false);
}

// --- to a building

float DozizedoBaseScene::scaleForBuilding(int idOrSite, int) const {
    const int type = buildingIds::typeOf(idOrSite);
    return type == buildingTypes::kHeadquarters || type == buildingTypes::kNoArt || type == buildingTypes::kRadar ||
                   type == buildingTypes::kWall
               ? 0.8f
               : 1.3f;
}

void DozizedoBaseScene::onMoveToBuildAndOpen(int idOrSite, int kind, float duration, bool bound) {
    FunBuild* actor = actorOf(idOrSite);
    if (!actor) return;
    const Vec2 target = actor->centre() - Vec2(0, idOrSite > 1000 ? m_settings.lift : 0);
    onMoveToPos(target.x, target.y, kind, duration, scaleForBuilding(idOrSite, kind), bound);
    if (kind != kMoveAndOpen) return;
    if (actor->isSite()) {
        closeRings();                  // another's would cover it
        if (getZhuDaoBuild()) return;  // a hand points there
    }
    m_ringDelay.once(duration, [this, idOrSite] {
        FunBuild* reached = actorOf(idOrSite);
        if (!reached || popups().getCurrViewCount() > 0) return;
        if (reached->isSite()) reached->onClickThis(true);
        else onShowBuildBtnsView(reached->getBuildId());
    });
}

void DozizedoBaseScene::onMoveToBuildAndPlay(int idOrSite, bool keep, bool restoreScale, bool) {
    if (!actorOf(idOrSite)) return;
    moveLayer(m_touchLayer->getPosition(), restoreScale ? m_camera.scale : getTouchLayerScale(), 0, true);
    onMoveToBuildAndOpen(idOrSite, getZhuDaoBuild() ? kMoveAndOpen : kMoveKeepScale, 1, true);
    m_keepPointing = keep;
}
