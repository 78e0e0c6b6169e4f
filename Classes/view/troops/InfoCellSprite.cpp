#include "InfoCellSprite.h"
#include "Ext/GUI/VQSkeleton.h"
#include "Ext/LocalController.h"
#include "Ext/utils/written.h"
#include "records/city/buildingTypes.h"
#include "view/upgrade/UnlockViews.h"

bool InfoCellSprite::init(int level, const std::string& unitId, const std::string& countText, bool locked, bool touchable,
                          int unlockLevel) {
    constexpr const char* grounds[] = {"bj_yongshi1.png", "bj_yongshi3.png", "bj_yongshi2.png", "bj_yongshi4.png"};  // by arm
    const Dictionary& unit = *LocalController::shared()->getObjectByKey(unitId);
    if (!load("TroopArmyCellSprite", {itemIcons()})) return false;
    setAnchorPoint(kAnchorMiddle);
    if (const int arm = unit.getInt("arm_1"); arm >= 1 && arm <= 7) {
        Scale9Sprite* ground = addPlate(m_colorNode, grounds[(arm - 1) % 4], {{}, m_colorNode->getContentSize()});
        ground->setOpacity(150);
    }
    addFigure(unit, locked);
    const int grade = unit.getInt("arm_type_new");
    m_levelFont->setString(unit.getInt("isExtra") == 1 ? "" : CCCommonUtils::soldierLevel(level));
    m_levelFont->setColor(grade == 3 ? palette::green : grade == 2 ? palette::red : palette::bone);
    if (const std::string badge = unit.getString("kind"); !badge.empty()) icon(m_armsIcon, badge + ".png", 32);
    m_airSolderIcon->setVisible(unit.getInt("isExtra") == 1);
    m_marchName->setString(lang(unit.getString("name")));
    m_marchNum->setString(locked ? written::level(unlockLevel) + lang("102113") : countText);
    if (touchable) TapArea::over(m_touchNode, live([unitId] { openDialog(UpgradeUnlockDetailView::create(unitId, 0)); }));
    return true;
}

void InfoCellSprite::addFigure(const Dictionary& unit, bool locked) {
    constexpr int kVehicles = 2;
    const std::string picture = unit.getString("icon");
    if (picture.empty()) return;
    Node* figure = Node::create();
    if (const bool isTrap = unit.getInt("buildId") == buildingTypes::kTrapWorks; isTrap || unit.getInt("isExtra") == 1) {
        icon(figure, picture + ".png", isTrap ? 150 : 176);
        figure->setPositionY(82);
    } else if (Node* soldier = CCCommonUtils::getIcoSoldierSpine(picture)) {
        figure->addChild(soldier);
        figure->setScale(unit.getInt("icon_type") == kVehicles ? 0.24f : 0.32f);
        figure->setPositionY(unit.getInt("icon_type") == kVehicles ? 36 : 0);
    }
    m_picHead->addChild(figure);
    if (!locked) return;
    CCCommonUtils::setAllColor(figure, {110, 110, 110});
    Sprite* lock = CCLoadSprite::createSprite("icon_jineng_lock.png");
    lock->setPositionY(80);
    m_picHead->addChild(CCCommonUtils::setSpriteMaxSize(lock, 56), 2);
}
