#include "HireWorkerView.h"
#include "Ext/CCCommonUtils.h"
#include "Ext/utils/written.h"
#include "controller/city/FunBuildController.h"
#include "controller/items/ToolController.h"
#include "controller/queue/QueueController.h"
#include "controller/social/FBUtilies.h"
#include "records/data.h"
#include "records/items/notices.h"

void HireWorkerView::bindLayout(const Layout& layout) {
    BIND_MEMBERS(m_sprBG, m_labWorkTime, m_labUseDiamondCost, m_btnUseCard, m_btnUseDiamond, onBtnUseDiamondClicked, onBtnUseCardClicked);
}

bool HireWorkerView::init(std::function<void()> onRent) {
    if (!load("HireWorker")) return false;
    m_onRent = std::move(onRent);
    const auto& rules = buildings().buildingBase;
    const int seconds = rules[FunBuildController::kRentSeconds];
    m_labWorkTime->setString(CC_ITOA(seconds > 0 ? (seconds + 3599) / 3600 : 48) + lang("105591"));  // what gold buys, else the card
    m_labUseDiamondCost->setString(written::count(rules[FunBuildController::kRentPrice]));
    m_btnUseDiamond->setEnabled(seconds > 0);
    closeOutside(m_sprBG);
    m_observers.on(notice::toolsChanged, [this] { onShown(); });
    return true;
}

void HireWorkerView::onShown() { m_btnUseCard->setEnabled(tools().isHaveToolByID(itemIds::kSecondBuilder)); }

void HireWorkerView::onBtnUseDiamondClicked() {
    closeSelf();
    if (m_onRent) m_onRent();
}

void HireWorkerView::onBtnUseCardClicked() { tools().useTool(itemIds::kSecondBuilder, 1); }

// The popup may outlive who opened it: the HUD makes its cells anew at each notice of a queue.
void offerHire(int qid) {
    if (CCCommonUtils::checkMonthCardStates(1, true)) return;
    openDialog(HireWorkerView::create([qid] {
        queues().rentQueue(qid, buildings().buildingBase[FunBuildController::kRentSeconds], true);
        FBUtilies::appEventHireWorker(buildings().getMainCityLv(), player().level);
    }));
}
