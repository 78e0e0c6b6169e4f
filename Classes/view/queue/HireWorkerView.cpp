#include "HireWorkerView.h"
#include "Ext/utils/written.h"
#include "Ext/CCCommonUtils.h"
#include "controller/city/FunBuildController.h"
#include "controller/items/ToolController.h"
#include "controller/queue/QueueController.h"
#include "controller/social/FBUtilies.h"
#include "records/data.h"

void HireWorkerView::bindLayout(const Layout& layout) {
    using W = HireWorkerView;
    static constexpr Binding<W> table[] = {
        BIND(m_sprBG),         BIND(m_labWorkTime),          BIND(m_labUseDiamondCost), BIND(m_btnUseCard),
        BIND(m_btnUseDiamond), BIND(onBtnUseDiamondClicked), BIND(onBtnUseCardClicked)};
    layout.bind(*this, table);
}

bool HireWorkerView::init(std::function<void()> onRent) {
    if (!load("HireWorker")) return false;
    m_onRent = std::move(onRent);
    const auto& rules = FunBuildController::getInstance()->buildingBase;
    const int seconds = rules[FunBuildController::kRentSeconds];
    m_labWorkTime->setString(CC_ITOA(seconds > 0 ? (seconds + 3599) / 3600 : 48) + lang("105591"));  // what gold buys, else the card
    m_labUseDiamondCost->setString(written::count(rules[FunBuildController::kRentPrice]));
    m_btnUseDiamond->setEnabled(seconds > 0);
    closeOutside(m_sprBG);
    m_observers.on("msg_refreash_tool_data", [this] { onUpdateInfo(); });
    onUpdateInfo();
    return true;
}

void HireWorkerView::onUpdateInfo() { m_btnUseCard->setEnabled(ToolController::getInstance()->isHaveToolByID(itemIds::kSecondBuilder)); }

void HireWorkerView::onBtnUseDiamondClicked() {
    closeSelf();
    if (m_onRent) m_onRent();
}

void HireWorkerView::onBtnUseCardClicked() { ToolController::getInstance()->useTool(itemIds::kSecondBuilder, 1); }

// The popup may outlive who opened it: the HUD makes its cells anew at each notice of a queue.
void offerHire(int qid) {
    if (CCCommonUtils::checkMonthCardStates(1, true)) return;
    openDialog(HireWorkerView::create([qid] {
        FunBuildController* buildings = FunBuildController::getInstance();
        QueueController::getInstance()->rentQueue(qid, buildings->buildingBase[FunBuildController::kRentSeconds], true);
        FBUtilies::appEventHireWorker(buildings->getMainCityLv(), data().playerInfo->level);
    }));
}
