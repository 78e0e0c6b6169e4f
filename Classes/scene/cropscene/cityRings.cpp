// How the city passes the controller's word on to its buildings, and opens their ring.
#include "DozizedoScene.h"
#include "Ext/notices.h"
#include "FunBuild.h"
#include "FunBuildBtnsView.h"
#include "buildingRows.h"
#include "controller/city/FunBuildController.h"
#include "controller/items/ToolController.h"
#include "controller/platform/GATrackingController.h"
#include "controller/platform/SoundController.h"
#include "controller/queue/QueueController.h"
#include "records/GlobalData.h"
#include "records/data.h"
#include "records/tutorial/notices.h"
#include "view/queue/BuildQueueCell.h"
#include "view/upgrade/UnlockViews.h"

void DozizedoBaseScene::tell(int id, void (FunBuild::*what)()) {
    if (CCSafeObject<FunBuild> actor = getFunBuildByBuild(id)) (actor->*what)();
}

void DozizedoBaseScene::onResetBuild(int id) {
    if (CCSafeObject<FunBuild> actor = getFunBuildByBuild(id)) actor->onPlayUpEnd();
}
void DozizedoBaseScene::setTime(int id, int, bool) { tell(id, &FunBuild::setTime); }
void DozizedoBaseScene::updateUpIcon(int id) { tell(id, &FunBuild::onUpdateUpIcon); }
void DozizedoBaseScene::showState(int id) { tell(id, &FunBuild::canShowState); }
void DozizedoBaseScene::checkIncreasedStatus(int id) { tell(id, &FunBuild::checkIncreasedStatus); }

void DozizedoBaseScene::lookAt(int idOrSite, int kind) {
    postNotification(notice::cityViewSaved);
    setUnMoveScence(false);
    onMoveToBuildAndOpen(idOrSite, kind, 0.25f, true);
}

void DozizedoBaseScene::showBuildBtns(int id) {
    onResetLastBuildId();
    if (FunBuild* actor = getFunBuildByBuild(id)) actor->onClickThis(true);
}

// A beginner is told of items that help, and is spared the ring.
void DozizedoScene::showBuildBtns(int id) {
    constexpr int kRingLevel = 6;
    const int level = buildings().getMainCityLv(), now = data().getWorldTime();
    const QueueInfo* second = queues().getQueueInfoById(BuildQueueCell::kSecond);
    int item = 0;
    if (level == 2 && player().vipEndTime <= now && data().newbieMailOptimize) item = itemIds::kVip1d;
    if (level == 3 && second && second->endTime != 0 && second->endTime <= now) item = itemIds::kSecondBuilderVoucher;
    if (id == buildingIds::kHeadquarters && item && tools().isHaveToolByID(item))
        postNotification(notice::guideItem, Integer::create(item));
    if (level >= kRingLevel) DozizedoBaseScene::showBuildBtns(id);
}

FunBuildBtnsView& DozizedoBaseScene::getBtnsView() {
    if (!m_btnsView) getButtonLayer()->addChild(m_btnsView = FunBuildBtnsView::create(this));
    return *m_btnsView;
}

bool DozizedoBaseScene::onShowBtnsView(float x, float y, int id) {
    constexpr int kPrisonLevel = 5;
    const BuildingRow& row = buildingRow(buildingIds::typeOf(id));
    if (row.type == buildingTypes::kPrison && buildings().getMainCityLv() < kPrisonLevel) {
        openDialog(Show424000TipView::create(row.type));
        return false;
    }
    if (*row.sound) sounds().playEffects(row.sound);
    getBtnsView().setPosition({x, y});
    getBtnsView().onShow(id);
    if (*row.screen) tracking().changeScreen(row.screen);
    if (!getBtnsView().isOpen()) return false;
    // Whoever still taps where it points closes the ring.
    hideFlyArrow();
    // The next tap on it closes the ring.
    m_lastTapped = buildingIds::placeOf(id);
    return true;
}

void DozizedoBaseScene::onShowBuildBtnsView(int idOrSite) {
    FunBuild* actor = idOrSite > 0 ? actorOf(idOrSite) : nullptr;
    if (!actor || actor->isSite()) return;
    m_lastTarget = actor->centre();
    if (onShowBtnsView(m_lastTarget.x, actor->foot().y + (actor->getType() == buildingTypes::kHeadquarters ? 100 : 0), actor->getBuildId()))
        getBtnsView().onShowSpeedParticle();
}

void DozizedoBaseScene::hideBtnsView() {
    if (m_btnsView) m_btnsView->onHide();
}

Node* DozizedoScene::getBuildNameById(int type, const std::string& button, int hint, bool flag) {
    if (!isCanMove()) return nullptr;
    FunBuild* actor = getFunBuildByBuild(buildings().getMaxLvBuildByType(type));
    Node* sign = actor ? actor->getGuideNode(button) : nullptr;
    return sign ? sign : getBtnsView().getGuideNode(button, hint, flag);
}
