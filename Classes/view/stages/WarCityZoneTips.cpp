// What is said around the fights for the city's districts, and what soldiers bring back from them.
#include "Ext/GUI/ParticleController.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/GUI/VQSkeleton.h"
#include "Ext/GUI/screenOwner.h"
#include "Ext/shorthands.h"
#include "Ext/utils/written.h"
#include "controller/city/FunBuildController.h"
#include "controller/troops/ArmyController.h"
#include "engine/base/convert.h"
#include "engine/scene/actions.h"
#include "records/city/notices.h"
#include "records/data.h"
#include "scene/cropscene/special/CityLand.h"
#include "stages.h"
#include "view/kit/kit.h"
#include "view/kit/speaker.h"
#include "view/troops/troops.h"
#include "zones.h"

// --- an ally speaks; a touch leads on

class WarCityZoneTipView : public PopupBaseView {
public:
    static WarCityZoneTipView* create(ZoneTip kind, bool other) { return make<WarCityZoneTipView>(kind, other); }
    using PopupBaseView::init;
    bool init(ZoneTip kind, bool other) {
        if (!load("WarCityZoneTipView")) return false;
        m_kind = kind;
        m_other = other;
        const int next = buildings().currentZoneOrder;
        const CityZone* zone = buildings().getCityZone(kind == ZoneTip::kAfter ? std::min(next - 1, buildings().zoneMaxCount) : next);
        std::string text = kind == ZoneTip::kBefore ? "3040002" : kind == ZoneTip::kAfter ? "3040001" : "91000200";
        if (zone && kind != ZoneTip::kWorld) text = kind == ZoneTip::kBefore ? zone->beforeDialog : zone->afterDialog;
        m_contentText->setString(lang(text));
        fitSpeech(m_txtNode, lang(text));
        Node* ally = CCCommonUtils::getFigureSpine("guide_allie");
        ally->setScale(kind == ZoneTip::kWorld ? 1 : 1.2f);
        m_iconNode->addChild(ally);
        m_btnNode->setVisible(false);
        TapArea::over(this, [this] { goOn(); });
        return true;
    }
    void showButtons() { m_btnNode->setVisible(true); }  // of the older way, with soldiers
    void onEnter() override {
        PopupBaseView::onEnter();
        constexpr float kWay = 300;
        for (auto [node, way] : {std::pair(m_iconNode.get(), kWay), {m_txtNode.get(), -kWay}}) {
            node->setPositionX(node->getPositionX() - way);
            node->runAction(MoveBy::create(0.2f, Vec2(way, 0)));
        }
    }

private:
    BIND_ALL(m_iconNode, m_btnNode, m_txtNode, m_contentText, onContinue, onCencel);

    void goOn() {
        if (m_btnNode->isVisible()) return;
        closeSelf();
        if (m_kind == ZoneTip::kBefore) openZone(m_other);
        else if (m_kind == ZoneTip::kAfter) openZoneUnlocked();
        else openCollectTip();
    }
    void onContinue() {
        if (m_other) {
            closeSelf();
            if (DozizedoScene* city = DozizedoScene::shown()) city->part<CityLand>().searchCurrent();
            return;
        }
        tellGuide("WZ_attack");
        closeAllWindows();
        openCityZoneMarch(buildings().currentZoneOrder);
    }
    void onCencel() { closeSelf(); }

    ZoneTip m_kind = ZoneTip::kBefore;
    bool m_other = false;
    CCSafeObject<Node> m_iconNode, m_btnNode, m_txtNode;
    CCSafeObject<CCLabelVQ> m_contentText;
};

PopupBaseView* openZoneTip(ZoneTip kind, bool other) { return asDialog(WarCityZoneTipView::create(kind, other)); }

PopupBaseView* openZoneAttack() {
    auto* view = WarCityZoneTipView::create(ZoneTip::kBefore, false);
    if (view) view->showButtons();
    return asDialog(view);
}

// --- a hint on the world map

class WorldCollectTipsView : public PopupBaseView {
public:
    static WorldCollectTipsView* create() { return make<WorldCollectTipsView>(); }
    bool init() override {
        if (!load("WorldCollectView", {common(18)})) return false;
        timelines()->runAnimationsForSequenceNamed("move");
        TapArea::over(this, [this] { closeSelf(); });
        return true;
    }

private:
    BIND_ALL(m_titleText);
    CCSafeObject<CCLabelVQ> m_titleText;
};

PopupBaseView* openCollectTip() { return asDialog(WorldCollectTipsView::create()); }

// --- soldiers come back

class WarCityZoneReturnCell : public LayoutCell<WarCityZoneReturnCell> {
public:
    bool init() override { return load("WarCityZoneWarReturnCell"); }
    void setData(const std::pair<int, int>& lost) {
        const std::string id = std::to_string(lost.first);
        icon(m_icon, CCCommonUtils::getPropById(id, "icon") + "_small.png", 110);
        m_lvText->setString(CCCommonUtils::soldierLevel(toInt(CCCommonUtils::getPropById(id, "level"))));
        m_numText->setString(written::times(lost.second));
    }

private:
    BIND_ALL(m_icon, m_lvText, m_numText);
    CCSafeObject<Node> m_icon;
    CCSafeObject<CCLabelVQ> m_lvText, m_numText;
};

class WarCityZoneReturnView : public PopupBaseView, public GuidedStageWindow {
public:
    static WarCityZoneReturnView* create() { return make<WarCityZoneReturnView>(); }
    bool init() override {
        const ZoneWar& result = buildings().warResult;
        if (!load(result.isWin ? "WarCityZoneWarReturnView" : "WarCityZoneWarReturnVView", {common(110)})) return false;
        m_lost.make(m_infoList, {150, 150}, nullptr, {.horizontal = true});
        std::vector<std::pair<int, int>> lost;
        for (auto& [id, entry] : result.armyLost) lost.push_back(entry);
        m_lost.show(lost);
        if (result.isWin) {
            const CityZone* zone = buildings().getCityZone(result.zone);
            showStrength(result.monsterLeft + result.monsterDead, zone ? zone->armyTotal : 0);
        }
        return true;
    }
    Node* getGuideNode(const std::string& name) override { return name == "close" ? m_btnClose.get() : nullptr; }

protected:
    void onRemoveAnimationPlayBack(bool keep) override {
        PopupBaseView::onRemoveAnimationPlayBack(keep);
        settings().setBoolForKey(player().uid + "unlockFinished", true);
        postNotification(notice::backFromZoneWar);
    }

private:
    void bindLayout(const Layout& layout) override {
        using W = WarCityZoneReturnView;
        static constexpr Binding<W> table[] = {SAME_NAMES(W, m_infoList, m_btnClose, onClose)};
        static constexpr Binding<W> victory[] = {SAME_NAMES(W, m_barText1, m_barImg, m_aniNode)};
        static constexpr Binding<W> defeat[] = {SAME_NAMES(W, onTraining)};
        layout.bind(*this, table);
        if (buildings().warResult.isWin) layout.bind(*this, victory);
        else layout.bind(*this, defeat);
    }

    // It empties within a second, from what stood in the district when the soldiers came, of all that had held it at first.
    void showStrength(int stood, int atFirst) {
        m_barText1->setString(fmt::format("0/{}", stood));
        m_barImg->setScaleX(atFirst > 0 ? std::min(1.f, float(stood) / float(atFirst)) : 1);
        m_barImg->runAction(ScaleTo::create(1, 0.001f, 1));
        Sprite* light = CCLoadSprite::createSprite("td_rays.png");
        light->runAction(RepeatForever::create(RotateBy::create(2, 720)));
        m_aniNode->addChild(light);
        if (Node* confetti = ParticleController::createParticle("shengli1")) m_aniNode->addChild(confetti);
    }
    void onClose() {
        tellGuide("WZR_close");
        closeSelf();
    }
    void onTraining() {
        closeSelf();
        openMorePower();
    }

    ListOf<WarCityZoneReturnCell> m_lost;
    CCSafeObject<Node> m_infoList, m_barImg, m_aniNode;
    CCSafeObject<ControlButton> m_btnClose;
    CCSafeObject<CCLabelVQ> m_barText1;
};

PopupBaseView* openZoneResult() { return asDialog(WarCityZoneReturnView::create()); }

// --- more soldiers for the next time

class WarCityZoneMovePowerView : public PopupBaseView {
public:
    static WarCityZoneMovePowerView* create() { return make<WarCityZoneMovePowerView>(); }
    bool init() override { return load("WarCityZoneMorePowerView"); }
    void onShown() override {
        setTitleName(lang("192079"));
        constexpr const char* names[] = {"91000090", "91000093", "91000091", "91000092"};
        CCLabelVQ* titles[] = {m_titleText1, m_titleText2, m_titleText3, m_titleText4};
        ControlButton* buttons[] = {m_gotoType1, m_gotoType2, m_gotoType3, m_gotoType4};
        for (int kind = 0; kind < 4; ++kind) {
            const bool stands = barracks(kind) > 0;
            titles[kind]->setString(lang(names[kind]) + written::count(armies().getTotalFreeByType(kind + 1)));
            buttons[kind]->setEnabled(stands);
            buttons[kind]->setTitleForState(lang(stands ? "170627" : "91000097"), ControlState::normal);
            buttons[kind]->setTitleForState(lang("91000097"), ControlState::disabled);
        }
    }

private:
    BIND_ALL(m_gotoType1, m_gotoType2, m_gotoType3, m_gotoType4, m_titleText1, m_titleText2, m_titleText3, m_titleText4, onGotoType1,
             onGotoType2, onGotoType3, onGotoType4);
    static int barracks(int kind) {
        constexpr int types[] = {
            buildingTypes::kInfantryBarracks, buildingTypes::kVehicleFactory, buildingTypes::kGunneryRange, buildingTypes::kZombiePens};
        return buildings().getMaxLvBuildByType(types[kind]);
    }
    void go(int kind) { openTraining(barracks(kind)); }
    void onGotoType1() { go(0); }
    void onGotoType2() { go(1); }
    void onGotoType3() { go(2); }
    void onGotoType4() { go(3); }

    CCSafeObject<ControlButton> m_gotoType1, m_gotoType2, m_gotoType3, m_gotoType4;
    CCSafeObject<CCLabelVQ> m_titleText1, m_titleText2, m_titleText3, m_titleText4;
};

PopupBaseView* openMorePower() { return asPanel(WarCityZoneMovePowerView::create()); }
