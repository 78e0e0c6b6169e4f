#include "MoveBuildView.h"
#include "Ext/CCCommonUtils.h"
#include "Ext/GUI/YesNoDialog.h"
#include "Ext/utils/written.h"
#include "buildingTexts.h"
#include "controller/city/FunBuildController.h"
#include "controller/items/ToolController.h"
#include "records/GlobalData.h"
#include "records/data.h"

void MoveBuildView::bindLayout(const Layout& layout) {
    BIND_MEMBERS(m_touchNode, m_goldNode, m_toolNode, m_iconNode, m_inBtnGoldNum, onOKClick);
}

bool MoveBuildView::init() {
    if (!load("MoveBuildView", {itemIcons()})) return false;
    const ToolInfo& permit = tools().getToolInfoById(itemIds::kMovingPermit);
    const bool isHeld = permit.getCNT() > 0;
    m_gold = isHeld ? 0 : int(permit.price);
    m_toolNode->setVisible(isHeld);
    m_goldNode->setVisible(!isHeld);
    if (isHeld) icon(m_iconNode, CCCommonUtils::getIcon(std::to_string(itemIds::kMovingPermit)), 60);
    m_inBtnGoldNum->setString(written::count(m_gold));
    if (m_gold > player().gold) m_inBtnGoldNum->setColor(kBadColor);
    closeOutside(m_touchNode);
    return true;
}

// Also by the back key: with two places picked and no question, nothing could go on.
void MoveBuildView::onRemoveAnimationPlayBack(bool keep) {
    PopupBaseView::onRemoveAnimationPlayBack(keep);
    if (!m_confirmed) buildings().CancelLastSetPos();
}

void MoveBuildView::onOKClick() {
    m_confirmed = true;
    closeSelf();
    if (m_gold <= player().gold) return buildings().StartMoveBuild(m_gold);
    buildings().endMoveMode();
    YesNoDialog::gotoPayTips();
}
