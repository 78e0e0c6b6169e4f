// All about one type of soldier or trap, and the way to dismiss some.
#include "Dismissal.h"
#include "Ext/GUI/ParticleController.h"
#include "Ext/GUI/TipsView.h"
#include "Ext/utils/written.h"
#include "controller/city/FunBuildController.h"
#include "records/troops/notices.h"
#include "troops.h"

namespace {
class UnitInfoView : public ArcPopupBaseView {
public:
    void onShown() override {
        if (const ArmyInfo* type = armies().getUnit(m_unitId)) showType(*type);
        refreshNum();
    }

protected:
    bool open(const char* layout, const std::string& unitId, int buildingId) {
        constexpr int kSpotOnUnit = 5;
        m_unitId = unitId;
        m_buildingId = buildingId;
        const ArmyInfo* type = armies().getUnit(unitId);
        if (!type || !buildings().getFunbuildById(buildingId)) return false;
        if (!ArcPopupBaseView::init(kSpotOnUnit, 1) || !load(layout, {common(17), common(106), itemIcons()})) return false;
        hudRecord().resources = hudRecord().gold = hudRecord().popupPlaces = true;
        m_unitName->setString(type->getName());
        m_desLb->setString(type->getDesc());
        CCCommonUtils::setButtonTitle(m_okBtn, lang(type->isArmy ? "102135" : "102121"));
        m_dismissal.make(this, m_okBtn);
        setModelLayerTouchCallback(live([this](Touch* touch) {
            if (m_jieguNode->isVisible()) m_jieguNode->setVisible(isTouchInside(m_jieguNode, touch));
            else if (isTouchInside(m_jieguSp, touch)) m_jieguNode->setVisible(true);
            else touchedBeside(touch);
        }));
        m_observers.on(notice::armyChanged, [this] { refreshNum(); });
        return true;
    }

    virtual void showType(const ArmyInfo& type) = 0;
    virtual void touchedBeside(Touch*) {}

    std::string m_unitId;
    int m_buildingId = 0;
    CCSafeObject<Node> m_soldierIconNode, m_touchNode, m_jieguNode;

private:
    BIND_ALL(m_unitName, m_desLb, m_soldierIconNode, m_touchNode, m_jieguSp, m_numValue, m_jieguNode, m_okBtn, onOkclick);

    void refreshNum() {
        const ArmyInfo* type = armies().getUnit(m_unitId);
        m_numValue->setString(lang("104907", written::count(type ? type->free : 0)));
        m_dismissal.setMost(type ? type->free : 0);
    }

    void onOkclick() {
        const bool isSoldier = armies().getArmyInfo(m_unitId);
        m_dismissal.ask(isSoldier ? "102317" : "102318", m_unitId, isSoldier ? "army.fire" : "fort.destory");
        m_jieguNode->setVisible(false);
    }

    CCSafeObject<Node> m_jieguSp;
    CCSafeObject<CCLabelVQ> m_unitName, m_desLb, m_numValue;
    CCSafeObject<ControlButton> m_okBtn;
    Dismissal m_dismissal;
    Observers m_observers{this};
};

class SoldierInfoView : public UnitInfoView {
public:
    static SoldierInfoView* create(const std::string& unitId, int buildingId) { return make<SoldierInfoView>(unitId, buildingId); }
    using ArcPopupBaseView::init;
    bool init(const std::string& unitId, int buildingId) { return open("SoldierInfoView", unitId, buildingId); }

private:
    void showType(const ArmyInfo& type) override {
        const Trainer* trainer = trainerOfBuilding(buildingIds::typeOf(m_buildingId));
        showUnitFigure(m_soldierIconNode, type, std::min(0.95f, 0.56f + getExtendHeight() / 1200));
        showUnitStats(this, type);
        showUnitSkills(this, type, trainer ? trainer->soldierClass : kInfantryClass);
    }
};

class FortInfoView : public UnitInfoView {
public:
    static FortInfoView* create(const std::string& unitId, int buildingId) { return make<FortInfoView>(unitId, buildingId); }
    using ArcPopupBaseView::init;
    bool init(const std::string& unitId, int buildingId) {
        if (!open("FortInfoView", unitId, buildingId)) return false;
        if (Node* ground = findByName("m_icon")) ParticleController::burst(ground, "construct_", 2, {}, 0, false);
        return true;
    }

private:
    void showType(const ArmyInfo& type) override {
        const FunBuildInfo* works = buildings().getFunbuildById(m_buildingId);
        CCCommonUtils::setAllSpriteGray(showUnitFigure(m_soldierIconNode, type, 0.85f), !works || type.unlockLevel > works->level);
        showUnitStats(this, type);
        showTrapFeatures(this, type, [this](int index) { explainFeature(index); });
    }

    void explainFeature(int index) {
        const ArmyInfo* type = armies().getUnit(m_unitId);
        if (!type) return;
        const auto [name, description] = type->getAttrDesc(index);
        openDialog(TipsNewView::create(lang(name), lang(description)));
    }

    void touchedBeside(Touch* touch) override {
        for (const char* name : {"m_touchNode", "m_infoNode_0", "m_infoNode_1", "m_infoNode_2"})
            if (Node* part = findByName(name); part && part->isVisible() && isTouchInside(part, touch)) return;
        BackBtnClick();
    }
};
}

PopupBaseView* openUnit(const std::string& unitId, int buildingId) {
    if (armies().getArmyInfo(unitId)) return asPanel(SoldierInfoView::create(unitId, buildingId));
    return asPanel(FortInfoView::create(unitId, buildingId));
}
