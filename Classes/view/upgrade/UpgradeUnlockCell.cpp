#include "UpgradeUnlockCell.h"
#include "Ext/GUI/touchTests.h"
#include "Ext/utils/configUtils.h"
#include "UnlockViews.h"

void UpgradeTitleCell::bindLayout(const Layout& layout) {
    static constexpr Binding<UpgradeTitleCell> table[] = {{"m_titleLabel", &UpgradeTitleCell::m_titleLabel}};
    layout.bind(*this, table);
}

bool UpgradeTitleCell::init(const std::string& title) {
    if (!load("ResUpTitleCell02")) return false;
    m_titleLabel->setString(title);
    return true;
}

void UpgradeUnlockCell::bindLayout(const Layout& layout) { BIND_MEMBERS(m_buildIcon, m_buildName, m_touchCell); }

bool UpgradeUnlockCell::init(const std::string& id) {
    if (!load("UpgradeUnlockCell", {common(110)})) return false;
    showRecord(id, 90);
    return true;
}

void UpgradeUnlockCell::showRecord(const std::string& id, float pictureSize) {
    m_id = id;
    icon(m_buildIcon, unlockPicture(id), pictureSize);
    m_buildName->setString(lang(CCCommonUtils::getPropById(id, "name")));
    setTouchEnabled(true);
}

bool UpgradeUnlockCell::onTouchBegan(Touch* touch, Event*) {
    return !isClosing() && hasVisibleParents() && isTouchInside(m_touchCell, touch);
}

void UpgradeUnlockCell::onTouchEnded(Touch* touch, Event*) {
    if (touch->isTap()) openDialog(UpgradeUnlockDetailView::create(m_id, 0));
}

void UpgradeUnlockCellNew::bindLayout(const Layout& layout) {
    UpgradeUnlockCell::bindLayout(layout);
    BIND_MEMBERS(m_cellnode1, m_cellnode2, m_cellnode3, m_output, m_text1, m_text2, m_celltext3);
}

bool UpgradeUnlockCellNew::init(const std::string& id) {
    if (!load("UpgradeCell1_N")) return false;
    const bool isRecord = !CCCommonUtils::getPropById(id, "name").empty();
    showOnly(isRecord ? m_cellnode1.get() : nullptr);
    if (isRecord) showRecord(id, 56);
    return true;
}

void UpgradeUnlockCellNew::showOnly(Node* content) {
    for (Node* node : {m_cellnode1.get(), m_cellnode2.get(), m_cellnode3.get()}) node->setVisible(node == content);
}

void UpgradeUnlockCellNew::setIconAndTxt(Sprite* picture, const std::string& text) {
    picture->setAnchorPoint(kAnchorMiddle);
    picture->setPosition(0, 0);
    m_buildIcon->removeAllChildren();
    m_buildIcon->addChild(picture);
    m_buildName->setString(text);
    showOnly(m_cellnode1);
}

void UpgradeUnlockCellNew::setThreeTxts(const std::string& title, const std::string& now, const std::string& change) {
    m_output->setString(title);
    m_text1->setString(now);
    m_text2->setString(change);
    showOnly(m_cellnode2);
}

void UpgradeUnlockCellNew::setOneTxts(const std::string& text) {
    m_celltext3->setString(text);
    showOnly(m_cellnode3);
}
