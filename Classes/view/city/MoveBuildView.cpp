#include "MoveBuildView.h"
#include "Ext/CCCommonUtils.h"
#include "Ext/GUI/YesNoDialog.h"
#include "buildingTexts.h"
#include "controller/city/FunBuildController.h"
#include "controller/items/ToolController.h"
#include "records/GlobalData.h"

void MoveBuildView::bindLayout(const Layout& layout) {
    using W = MoveBuildView;
    static constexpr Binding<W> table[] = {BIND(m_touchNode), BIND(m_goldNode),     BIND(m_toolNode),
                                           BIND(m_iconNode),  BIND(m_inBtnGoldNum), BIND(onOKClick)};
    layout.bind(*this, table);
}

bool MoveBuildView::init() {
    if (!load("MoveBuildView", {itemIcons()})) return false;
    const ToolInfo& permit = ToolController::getInstance()->getToolInfoById(itemIds::kMovingPermit);
    const bool isHeld = permit.getCNT() > 0;
    m_gold = isHeld ? 0 : int(permit.price);
    m_toolNode->setVisible(isHeld);
    m_goldNode->setVisible(!isHeld);
    if (isHeld) icon(m_iconNode, CCCommonUtils::getIcon(std::to_string(itemIds::kMovingPermit)), 60);
    m_inBtnGoldNum->setString(CC_CMDITOA(m_gold));
    if (m_gold > GlobalData::shared()->playerInfo->gold) m_inBtnGoldNum->setColor(kBadColor);
    closeOutside(m_touchNode);
    return true;
}

// Also by the back key: with two places picked and no question, nothing could go on.
void MoveBuildView::onRemoveAnimationPlayBack(bool keep) {
    PopupBaseView::onRemoveAnimationPlayBack(keep);
    if (!m_confirmed) FunBuildController::getInstance()->CancelLastSetPos();
}

void MoveBuildView::onOKClick() {
    m_confirmed = true;
    closeSelf();
    if (m_gold <= GlobalData::shared()->playerInfo->gold) return FunBuildController::getInstance()->StartMoveBuild(m_gold);
    FunBuildController::getInstance()->endMoveMode();
    YesNoDialog::gotoPayTips();
}
