// How the buildings' own windows plug in, and the diner's mark in the city.
#include "Ext/CCCommonUtils.h"
#include "Ext/GUI/ParticleController.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/GUI/WindowKit.h"
#include "FunBuildView.h"
#include "MainCityView.h"
#include "MoveBuildView.h"
#include "controller/Features.h"
#include "controller/city/FoodShopController.h"
#include "controller/city/FunBuildController.h"
#include "controller/platform/GATrackingController.h"
#include "controller/city/cityHooks.h"
#include "controller/city/cityNotices.h"
#include "scene/cropscene/FunBuild.h"
#include "scene/cropscene/sceneHooks.h"
#include "view/upgrade/BuildMoreInfoView.h"
#include "view/upgrade/CityDefenseView.h"

namespace {
// Over the diner: a button to serve, then how long it lasts.
class FoodShopUpdateNode : public Node, public LayoutView {
public:
    static FoodShopUpdateNode* create() { return make<FoodShopUpdateNode>(); }
    bool init() override {
        if (!load("FoodShopState")) return false;
        CCCommonUtils::buildingBubbleAni(m_recNode, 0, 5);
        refreshState();
        m_tick.every(0.5f, [this] { refreshState(); });
        return true;
    }
    CCSafeObject<Node> m_icon;

private:
    BIND_ALL(m_recNode, m_icon, m_countDown, m_countDownNode, m_steamNode, onRecBtnClick);
    static const FunBuildInfo* diner() { return FunBuildController::getInstance()->getBuildingInforByItemID(buildingTypes::kFoodShop); }

    void refreshState() {
        const FoodShopController* shop = FoodShopController::getInstance();
        const std::string step = sceneHooks().guideStep();
        const bool serves = shop->isInState(),
                   isOpen = diner() && diner()->state == buildingState::idle && step != "6074600" && step != "6074700";
        m_recNode->setVisible(!serves && isOpen);
        m_countDownNode->setVisible(serves);
        m_countDown->setString(CC_SECTOA(shop->getCountDownTime()));
        if (!serves) m_steamNode->removeAllChildren();
        else if (m_steamNode->getChildrenCount() == 0) ParticleController::burst(m_steamNode, "diffusion_", 2, {}, 0, false);
    }

    void onRecBtnClick() {
        if (!diner() || PopupViewController::getInstance()->getCurrViewCount() > 0) return;
        FoodShopController::getInstance()->useFood(diner()->uuid);
        postNotification(cityNotices::kGuideStep, String::create("BU_460000_soldier"));
        GATrackingController::getInstance()->changeScreen("Pop_Cafe");
    }

    CCSafeObject<Node> m_recNode, m_countDownNode, m_steamNode;
    CCSafeObject<CCLabelVQ> m_countDown;
    Timer m_tick{this};
};
}

static int farm() { return FunBuildController::getInstance()->getMaxLvBuildByType(415000); }

constexpr WindowRow windows[] = {
    {"BuildMoreInfoView", [] { return asDialog(BuildMoreInfoView::create(farm())); }},
    {"CityDefenseView", [] { return asPanel(CityDefenseView::create(buildingIds::kWall)); }},
    {"FunBuildView", [] { return asPanel(FunBuildView::create(farm())); }},
    {"FunBuildView.main", [] { return asPanel(FunBuildView::create(buildingIds::kMain)); }},
    {"MainCityMoreView", [] { return asPanel(MainCityMoreView::create(buildingIds::kMain, 3)); }},
    {"MainCityView", [] { return asPanel(MainCityView::create(buildingIds::kMain)); }},
    {"MoveBuildView", [] { return asDialog(MoveBuildView::create()); }},
};

void registerCityWindows() {
    features::add(windows);
    cityHooks().confirmMove = [] { openDialog(MoveBuildView::create()); };
    cityHooks().foodShopButton = [](Node* mark) { return static_cast<FoodShopUpdateNode*>(mark)->m_icon.get(); };
    cityHooks().addFoodShopNode = [](Node* building) -> Node* {
        auto* actor = dynamic_cast<FunBuild*>(building);
        Node* mark = actor ? FoodShopUpdateNode::create() : nullptr;
        if (mark) actor->addFunBuildNode(mark);
        return mark;
    };
}
