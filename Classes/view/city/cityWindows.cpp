// How the buildings' own windows plug in, and the diner's mark in the city.
#include "BuildingTimer.h"
#include "Ext/CCCommonUtils.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/GUI/WindowKit.h"
#include "Ext/GUI/screenOwner.h"
#include "FunBuildView.h"
#include "MainCityView.h"
#include "MoveBuildView.h"
#include "controller/Features.h"
#include "controller/city/FoodShopController.h"
#include "controller/city/FunBuildController.h"
#include "controller/city/cityHooks.h"
#include "controller/platform/GATrackingController.h"
#include "scene/cropscene/FunBuild.h"
#include "view/tutorial/tutorial.h"
#include "view/upgrade/BuildMoreInfoView.h"
#include "view/upgrade/CityDefenseView.h"

namespace {
// Over the diner: a button to serve, then how long it lasts.
class FoodShopUpdateNode : public BuildingTimer {
public:
    static FoodShopUpdateNode* create() { return make<FoodShopUpdateNode>(); }
    bool init() override {
        constexpr BuildingTimerLook look{"FoodShopState", [] { return foodShops().getCountDownTime(); }};
        if (!BuildingTimer::init(look)) return false;
        CCCommonUtils::buildingBubbleAni(m_recNode, 0, 5);
        return true;
    }
    CCSafeObject<Node> m_icon;

private:
    void bindLayout(const Layout& layout) override {
        BIND_MEMBERS(m_recNode, m_icon, onRecBtnClick);
        BuildingTimer::bindLayout(layout);
    }
    static const FunBuildInfo* diner() { return buildings().getBuildingInforByItemID(buildingTypes::kDiner); }

    void refreshState() override {
        BuildingTimer::refreshState();
        const std::string step = guideStep();
        const bool isOpen = diner() && diner()->state == buildingState::idle && step != "6074600" && step != "6074700";
        m_recNode->setVisible(isOpen && !foodShops().isInState());
    }

    void onRecBtnClick() {
        if (!diner() || foodShops().isInState() || popups().getCurrViewCount() > 0) return;
        foodShops().useFood(diner()->uuid);
        tellGuide("BU_460000_soldier");
        tracking().changeScreen("Pop_Cafe");
    }

    CCSafeObject<Node> m_recNode;
};
}

static int farm() { return buildings().getMaxLvBuildByType(buildingTypes::kFarm); }

constexpr WindowRow windows[] = {
    {"BuildMoreInfoView", [] { return asDialog(BuildMoreInfoView::create(farm())); }},
    {"CityDefenseView", [] { return asPanel(CityDefenseView::create(buildingIds::kWall)); }},
    {"FunBuildView", [] { return asPanel(FunBuildView::create(farm())); }},
    {"FunBuildView.main", [] { return asPanel(FunBuildView::create(buildingIds::kHeadquarters)); }},
    {"MainCityMoreView", [] { return asPanel(MainCityMoreView::create(buildingIds::kHeadquarters, 3)); }},
    {"MainCityView", [] { return asPanel(MainCityView::create(buildingIds::kHeadquarters)); }},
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
