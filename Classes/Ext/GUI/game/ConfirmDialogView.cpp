/*
 * Fills a box with the missing resources and the gold that replaces them, and runs the given
 * action on a yes. The layout is loaded first, because the icons hang in one of its nodes.
 * addMissing() then sets them from left to right, with m_nextX as the place of the next, so
 * addExtraRes() can lengthen the same row later.
 */
#include "ConfirmDialogView.h"
#include "Ext/GUI/uiHooks.h"
#include "Ext/utils/formatUtils.h"
#include "Ext/utils/textUtils.h"
#include "Ext/utils/uiUtils.h"
#include "Ext/utils/written.h"

ConfirmDialogView* ConfirmDialogView::create(int food, int wood, int iron, int stone, int money, int gold, std::function<void()> accept,
                                             const std::string& tipText, const std::string& buttonText) {
    auto* dialog = make<ConfirmDialogView>(gold, tipText, buttonText);
    dialog->m_accept = std::move(accept);
    dialog->addMissing("ui_wood.png", wood);
    dialog->addMissing("ui_stone.png", stone);
    dialog->addMissing("ui_iron.png", iron);
    dialog->addMissing("ui_food.png", food);
    dialog->addMissing("ui_money.png", money);
    return dialog;
}

void ConfirmDialogView::bindLayout(const Layout& layout) {
    BIND_MEMBERS(m_tipTxt, m_needTip, m_btnTxt, m_useGoldTxt, m_resNode, m_bg, keyPressedBtnOk, keyPressedBtnCancel);
}

bool ConfirmDialogView::init(int gold, const std::string& tipText, const std::string& buttonText) {
    if (!load("ConfirmDialog")) return false;
    m_useGoldTxt->setString(written::count(gold));
    m_btnTxt->setString(buttonText.empty() ? lang("102131") : buttonText);
    m_tipTxt->setString(tipText.empty() ? lang("102177") : tipText);
    m_needTip->setString(lang("102178"));
    closeOutside(m_bg);
    return true;
}

void ConfirmDialogView::addExtraRes(int chips, int diamonds) {
    addMissing("item200047.png", chips);
    addMissing("item200048.png", diamonds);
}

// An amount below 1 takes up no room: with wood 50, stone 0 and iron 20, wood stands at 40 and
// iron at 110.
void ConfirmDialogView::addMissing(const char* picture, int amount) {
    if (amount < 1) return;
    Sprite* icon = CCCommonUtils::setSpriteMaxSize(CCLoadSprite::createSprite(picture), 40);
    icon->setPosition(m_nextX, 0);
    m_resNode->addChild(icon);
    auto* label = CCLabelVQ::create(written::brief(amount), 22);
    label->setShrink(0.7f);
    label->setShrinkWidth(68);
    label->setPosition(m_nextX + 2, -35);
    m_resNode->addChild(label);
    m_nextX += 70;
}

void ConfirmDialogView::keyPressedBtnOk() {
    if (m_accept) m_accept();
    // The tag only switches the message on; its text isn't sent. The action has already run by
    // then.
    if (!luaTag.empty()) uiHooks().scriptMessage(R"({"cmd":"hire.lack.res"})");
    closeSelf();
}
