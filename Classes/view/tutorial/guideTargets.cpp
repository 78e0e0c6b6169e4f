// What the keys of steps point at: "UI_quest" is a button of the HUD, "MC_423000" a building, "BC_400000" the button of its window. A key
// is a source and its arguments, joined by "_". Until the thing is on screen there is nothing.
#include "Ext/CCCommonUtils.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/GUI/YesNoDialog.h"
#include "Ext/shorthands.h"
#include "GuideController.h"
#include "GuideView.h"
#include "HelpViews.h"
#include "controller/city/FoodShopController.h"
#include "controller/core/SceneController.h"
#include "engine/base/convert.h"
#include "records/data.h"
#include "records/tutorial/notices.h"
#include "scene/cropscene/CityAlarms.h"
#include "scene/cropscene/CityGuide.h"
#include "scene/cropscene/FunBuild.h"
#include "scene/cropscene/special/CitySpecials.h"
#include "scene/cropscene/special/RescueHelicopter.h"
#include "scene/cropscene/special/SpeBuild.h"
#include "scene/cropscene/special/SpeBuildBtnsView.h"
#include "scene/stages/TDDozizedoScene.h"
#include "scene/stages/TDStageSelectScene.h"
#include "scene/world/MapGuide.h"
#include "scene/world/WorldMapView.h"
#include "storyViews.h"
#include "tutorialParts.h"
#include "view/equipment/equipment.h"
#include "view/exploration/exploration.h"
#include "view/heroes/heroes.h"
#include "view/hud/UIComponent.h"
#include "view/hud/hudCalls.h"
#include "view/lord/lord.h"
#include "view/marches/marches.h"
#include "view/quests/quests.h"
#include "view/queue/AcceleratePropsView.h"
#include "view/research/ScienceListViewEx.h"
#include "view/research/SciencePopupView.h"
#include "view/research/ScienceView.h"
#include "view/stages/stages.h"
#include "view/store/store.h"
#include "view/troops/troops.h"
#include "view/upgrade/BuildListView.h"
#include "view/upgrade/UpgradeWindow.h"
#include "view/world/world.h"

TDDozizedoScene* towerBattle() { return StageScene::getInstance() ? StageScene::getInstance()->battle() : nullptr; }

namespace {
struct Key {
    std::string all;
    std::vector<std::string> parts;
    int number() const { return toInt(parts[1]); }
    const std::string& name() const { return parts[1]; }
};

int sceneNow() { return sceneSwitch().currentSceneId; }
DozizedoScene* cityShown() { return sceneNow() == kCityScene ? DozizedoScene::shown() : nullptr; }
PopupBaseView* topWindow() {  // the topmost, once it has come
    PopupBaseView* top = popups().getCurrentPopupView();
    return top && top->isAniComplete() ? top : nullptr;
}
template <class View> View* open() { return dynamic_cast<View*>(topWindow()); }

Node* ofHud(const Key& key) {
    return sceneNow() != kReplayScene && UIComponent::getInstance() ? UIComponent::getInstance()->getNodeByIndex(key.all) : nullptr;
}
Node* ofCity(int id) { return cityShown() ? cityShown()->getBuildById(id, true) : nullptr; }
bool isLit() { return toInt(guide().of("show_light")) == 1; }
Node* ofRing(const Key& key) {
    if (key.parts.size() < 3 || !cityShown()) return nullptr;
    return cityShown()->getBuildNameById(key.number(), key.parts[2], toInt(guide().of("num")), isLit());
}
Node* ofTroops(const Key& key) {
    auto* troops = dynamic_cast<GuidedTroopsWindow*>(topWindow());
    return troops ? troops->getGuideNode(key.parts.back()) : nullptr;  // "train", "immediate", "attack", "quick", "cure"
}
Node* ofMap(const Key& key) {
    return sceneNow() == kWorldScene && WorldMapView::instance() ? WorldMapView::instance()->guide().getNodeByType(key.name()) : nullptr;
}
Node* ofHelicopter(const Key& key) {
    if (!cityShown()) return nullptr;
    const CitySpecials& specials = cityShown()->part<CitySpecials>();
    if (key.all == "helicopter_sos") return specials.ring() ? specials.ring()->getSOSBtn() : nullptr;
    return specials.helicopter();
}
Node* ofRadar(const Key&) {
    postNotification(notice::guideRepair);
    FunBuild* tower = cityShown() ? cityShown()->part<CityAlarms>().getWatchTowerNode() : nullptr;
    return tower ? tower->getFixRadarBubble() : nullptr;
}

Node* ofStages(const Key& key) {
    auto* window = dynamic_cast<GuidedStageWindow*>(topWindow());
    return window ? window->getGuideNode(key.name()) : nullptr;
}
Node* ofZoneNews(const Key& key) {
    Node* node = ofStages(key);
    if (node && guide().view()) guide().view()->keepClear();
    return node;
}
Node* ofStageMap(const Key& key) {  // "TS_leader", "TS_stage_3"
    TDStageSelectScene* map = topWindow() ? nullptr : TDStageSelectScene::getInstance();
    return map ? map->getGuideNode(key.parts.back()) : nullptr;
}

Node* ofCargo(const Key&) {
    const SpeBuild* cargo = cityShown() ? cityShown()->part<CitySpecials>().find(specialIds::kCargo) : nullptr;
    if (!cargo) return nullptr;
    return cargo->getRewardBtn() ? cargo->getRewardBtn() : cargo->getGuideNode();
}
Node* ofHeroes(const Key& key) { return key.name() == "back" ? hudReturnButton() : heroGuideNode(topWindow(), key.name()); }

struct Source {
    const char* name;  // a whole key, or its first part
    Node* (*find)(const Key& key);
};
// clang-format off
constexpr Source sources[] = {
    {"AC",        [](const Key& key) { return questGuideNode(topWindow(), key.all); }},
    {"AV",        [](const Key& key) -> Node* { auto* view = open<AcceleratePropsView>(); return view ? view->getGuideNode(key.all) : nullptr; }},
    {"BC",        [](const Key& key) -> Node* { auto* view = open<UpgradeWindow>(); return view ? view->getGuideNode(key.number()) : nullptr; }},
    {"BH_cure",   ofTroops},
    {"BQC",       [](const Key& key) { return key.all == "BQC_cd" ? ofHud(key) : ofRing(key); }},
    {"BU_460000_soldier", [](const Key&) { return foodShops().getUpdateTouchNode(); }},
    {"BU",        [](const Key& key) { return key.all == "BU_417000_fixradar" ? ofRadar(key) : ofRing(key); }},
    {"CARGO",     ofCargo},
    {"CZ",        ofTroops},
    {"ED",        ofTroops},
    {"EQUIP1",    [](const Key&) -> Node* { return nullptr; }},  // the set's window has nothing to point at
    {"EQUIP2",    [](const Key& key) { return equipmentListGuideNode(topWindow(), key.name()); }},
    {"EQUIP3",    [](const Key&) { return forgeGuideNode(topWindow(), isLit()); }},
    {"GD",        [](const Key& key) { return storeGuideNode(topWindow(), key.all); }},
    {"Guide_Cure", [](const Key&) { return ofCity(buildingTypes::kHospital); }},
    {"HG_BTN",    [](const Key&) -> Node* { auto* hud = UIComponent::getInstance(); return hud ? hud->m_newuserHelpNode.get() : nullptr; }},
    {"HG_TRAIN",  [](const Key&) -> Node* { auto* view = open<HelpPopupView>(); return view ? view->getGuideNode() : nullptr; }},
    {"LI",        [](const Key& key) -> Node* { auto* view = open<BuildListView>(); return view ? view->getGuideNode(key.name()) : nullptr; }},
    {"MC",        [](const Key& key) { return key.parts.size() == 2 ? ofCity(key.number()) : nullptr; }},
    {"MT",        [](const Key& key) { return key.parts.size() == 3 ? ofCity(key.number()) : nullptr; }},
    {"NHV",       [](const Key& key) -> Node* {
         if (key.name() != "upOk") return ofHeroes(key);
         auto* question = open<YesNoDialog>();
         return question ? question->getGuideNode("upOk") : nullptr;
     }},
    {"MusicZombieView", ofStages},
    {"REWARD",    [](const Key& key) { return key.parts.size() == 2 ? ofCity(key.number() * 100) : nullptr; }},
    {"SC1",       [](const Key& key) -> Node* { auto* view = open<ScienceListViewEx>(); return view ? view->getGuideNode(key.number()) : nullptr; }},
    {"SC2",       [](const Key& key) -> Node* {
         if (key.name() == "out") return hudReturnButton();
         auto* view = open<ScienceView>();
         return view ? view->getGuideNode(key.number()) : nullptr;
     }},
    {"SC3",       [](const Key& key) -> Node* { auto* view = open<SciencePopupView>(); return view ? view->getGuideNode(key.number()) : nullptr; }},
    {"SO_back",   [](const Key&) { return hudReturnButton(); }},
    {"SO_train",  ofTroops},
    {"SO_train_immediate", ofTroops},
    {"StationedView", ofHeroes},
    {"TDB",       [](const Key& key) { return towerBattle() ? towerBattle()->getTDBuildBtnNode(key.name()) : nullptr; }},
    {"TDJ",       ofHeroes},
    {"TDS",       [](const Key& key) { return towerBattle() ? towerBattle()->getTowerNode(toInt(key.parts.back())) : nullptr; }},
    {"TS",        ofStageMap},
    {"TSD",       ofStages},
    {"TX_15",     [](const Key& key) { return worldGuideNode(topWindow(), key.all); }},
    {"TowerTalent", [](const Key& key) { return key.name() == "close" ? hudReturnButton() : talentGuideNode(topWindow(), key.name()); }},
    {"UI",        ofHud},
    {"WL",        ofMap},
    {"WM",        [](const Key& key) { return worldGuideNode(topWindow(), key.name()); }},
    {"WR",        ofMap},
    {"WZ",        ofStages},
    {"WZL",       ofZoneNews},
    {"WZR",       ofZoneNews},
    {"WZT",       ofZoneNews},
    {"XQ",        [](const Key&) -> Node* { auto* hud = UIComponent::getInstance(); return hud ? hud->m_storeBG.get() : nullptr; }},
    {"chapter",   [](const Key& key) { return questGuideNode(topWindow(), key.name()); }},
    {"fixRadar",  ofRadar},
    {"helicopter", ofHelicopter},
    {"helicoptertask", [](const Key& key) { return missionGuideNode(topWindow(), key.parts[0]); }},
    {"plot",      [](const Key&) { return guide().view() ? guide().view()->getGuideNode() : nullptr; }},
    {"show_firstkill", [](const Key&) { return firstKillGuideNode(topWindow()); }},
    {"survivor",  [](const Key& key) { return missionGuideNode(topWindow(), key.parts[0]); }},
};
// clang-format on

// A first part alone says too little: only the helicopter's is a whole name.
bool isWhole(const Key& key) { return key.parts.size() >= 2 || key.all == "helicopter"; }

const Source* sourceOf(const Key& key) {
    if (!isWhole(key)) return nullptr;
    const auto whole = std::ranges::find(sources, std::string_view(key.all), &Source::name);
    const auto first = std::ranges::find(sources, std::string_view(key.parts[0]), &Source::name);
    return whole != std::end(sources) ? whole : first != std::end(sources) ? first : nullptr;
}
}

Node* findGuideTarget(const std::string& text) {
    const Key key{text, CCCommonUtils::splitString(text, "_")};
    const Source* source = sourceOf(key);
    Node* node = source ? source->find(key) : nullptr;
    return node && node->getParent() && node->hasVisibleParents() ? node : nullptr;
}
