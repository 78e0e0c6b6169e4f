/*
 * Fills the pieces of a loaded layout with what is known of a unit, skill, building or price.
 * Pieces are found by name under an owner node, and tap handlers are tied to that owner through
 * `live`. For costs, ResourceNeeds::bind comes before show, which draws a bill and keeps the
 * amounts that a later tap passes on; askForMissing then settles what is short in gold. For
 * values, valueOfUnit supplies the numbers and unitValues their scale and decimals, both to the
 * fixed bars of a layout and to the lines that SoldiersDataSpirte builds.
 */
#include "unitParts.h"
#include "Ext/GUI/VQSkeleton.h"
#include "Ext/GUI/YesNoDialog.h"
#include "Ext/GUI/askToPay.h"
#include "Ext/GUI/game/ConfirmDialogView.h"
#include "Ext/utils/written.h"
#include "controller/city/FunBuildController.h"
#include "controller/quests/QuestController.h"
#include "engine/base/convert.h"
#include "engine/scene/actions.h"
#include "records/data.h"
#include "records/troops/RefitState.h"
#include "troops.h"
#include "view/store/store.h"
#include "view/tutorial/tutorial.h"

// Null both when the name is absent and when the node is of another type. The owner itself must
// not be null.
template <class T = Node> static T* partOf(Node* owner, const std::string& name) { return dynamic_cast<T*>(owner->findByName(name)); }

static void setTextOf(Node* owner, const std::string& name, const std::string& text) {
    if (auto* label = partOf<Label>(owner, name)) label->setString(text);
}

// The button handlers keep a reference to the picker, so it must live as long as they can fire; a
// member of the owner window fits. Either button may be missing from the layout.
void makePicker(AmountPicker& picker, Node* owner, std::function<void(int)> changed) {
    picker.make({partOf(owner, "m_sliderNode"), partOf(owner, "m_editNode")}, std::move(changed));
    for (auto [name, step] : {std::pair("m_subBtn", -1), {"m_addBtn", 1}})
        if (auto* button = partOf<ControlButton>(owner, name))
            button->addHandler(ControlEvent::touchUpInside, live(owner, [&picker, step](Ref*, ControlEvent) { picker.add(step); }));
}

// --- pictures

void showTierNumeral(Node* holder, const std::string& unitId) {
    constexpr int kTenth = 9, kSpecial = 19;
    // The last two digits tell the rank: 107003 gives 3 and a bone numeral for tier 4, 107009 a
    // red one for 10. 107019 is also tier 10, as only the last digit counts for the number, but
    // its 19 makes it green.
    const int ending = toInt(unitId) % 100;
    // Clears before the early return, so a reused holder does not keep the numeral of the unit
    // shown before.
    holder->removeAllChildren();
    // Who is only for hire has no tier.
    if (CCCommonUtils::isAirSolder(unitId)) return;
    const Color3B colour = ending == kSpecial ? palette::green : ending == kTenth ? palette::red : palette::bone;
    addText(holder, "m_tierLabel", {10, 0}, {.font = 22, .color = colour, .anchor = 1})
        ->setString(CCCommonUtils::soldierLevel(ending % 10 + 1));
}

void showUnitHead(Node* holder, const std::string& unitId, float size) { icon(holder, CCCommonUtils::getHeadIconByXml(unitId), size); }

// Replaces whatever the holder had. A soldier without a skeleton still yields a figure, only an
// empty one, so the caller can move or scale the result in either case.
Node* showUnitFigure(Node* holder, const ArmyInfo& unit, float scale) {
    constexpr float kTrapSize = 400;
    holder->removeAllChildren();
    Node* figure = Node::create();
    if (!unit.isArmy) icon(figure, unit.getIcon(), kTrapSize);
    else if (Node* soldier = CCCommonUtils::getSoldierSpine(unit.getRealItemId())) figure->addChild(soldier);
    constexpr int kVehicles = 2;
    figure->setScale(unit.isArmy && unit.arm1 == kVehicles ? scale * 0.8f : scale);  // they are wide
    // On tall screens he grows downwards too.
    if (unit.isArmy) figure->setPositionY(-PopupBaseView::getExtendHeight() / 5);
    holder->addChild(figure);
    return figure;
}

void showSkillIcon(Node* holder, const SkillInfo& skill, float size) {
    // Below level 1 the icon is grey; otherwise the call takes the grey off.
    CCCommonUtils::setSpriteGray(icon(holder, skill.icon(), size), skill.skillLevel < 1);
}

std::string skillLevelText(const SkillInfo& skill) { return skill.skillLevel < 1 ? lang("109108") : lang("109113", skill.skillLevel); }

// An unknown building gives an empty title. From the level playerMaxK3 on, an extra text follows
// the level.
std::string buildingTitle(int buildingId) {
    const FunBuildInfo* building = buildings().getFunbuildById(buildingId);
    if (!building) return "";
    return lang(building->name) + " " + lang("102272", building->level) + (building->level >= data().playerMaxK3 ? lang("102183") : "");
}

// --- costs

namespace {
struct NeedPlace {
    int resource;
    const char *node, *need, *stock;
};
// The order here is the order on screen from left to right, while `resource` is the index into the
// bill, the prices and opensAt. Handlers keep references to these rows, which is sound because the
// table lives as long as the program.
constexpr NeedPlace needPlaces[] = {
    {0, "m_woodNode", "m_useWoodTxt", "m_woodTxt"},
    {3, "m_foodNode", "m_useFoodTxt", "m_foodTxt"},
    {2, "m_ironNode", "m_useIronTxt", "m_ironTxt"},
    {1, "m_stoneNode", "m_useStoneTxt", "m_stoneTxt"},
};
}

// To be called before show, which does nothing without m_row. The handlers read m_prices at the
// moment of the tap and so pass on the amounts of the latest show; this object must therefore last
// as long as they do.
void ResourceNeeds::bind(Node* owner) {
    m_row = partOf(owner, "m_makeResNode");
    for (const NeedPlace& place : needPlaces)
        if (Node* node = partOf(owner, place.node))
            TapArea::over(node, live(owner, [this, &place] { openResourceItems(place.resource, m_prices); }));
}

void ResourceNeeds::show(const UnitBill& bill) {
    constexpr float kStep = 156;
    if (!m_row) return;
    // Indexed by the resource number, not by the place on screen: 1 and 2 open at a level of the
    // main city, 0 and 3 are there from the start.
    const int opensAt[] = {0, buildings().getStoneOpenLv(), buildings().getIronOpenLv(), 0};
    std::vector<Node*> shown;
    for (const NeedPlace& place : needPlaces) {
        const long long need = bill.resources[place.resource];
        // The bill counts in long long but the prices are int, so larger needs are cut to INT_MAX
        // instead of wrapping round.
        m_prices[place.resource] = int(std::min<long long>(need, INT_MAX));
        Node* node = partOf(m_row, place.node);
        // A resource that is not open yet still appears when the bill asks for it.
        node->setVisible(need > 0 || buildings().getMainCityLv() >= opensAt[place.resource]);
        if (node->isVisible()) shown.push_back(node);
        auto* label = partOf<Label>(node, place.need);
        // 99,999 is written in full, 100,000 in brief.
        label->setString(need < 100'000 ? written::count(need) : written::brief(need));
        label->setColor(missingOf(bill, place.resource) > 0 ? palette::red : palette::bone);
        setTextOf(node, place.stock, "/" + written::brief(CCCommonUtils::getCurResourceByType(place.resource)));
    }
    // Centres the visible ones within the width of four. Two of them start at (4 - 2) / 2 = 1
    // step, thus at 156 and 312; three start half a step in, at 78, 234 and 390.
    for (size_t i = 0; i < shown.size(); ++i) shown[i]->setPositionX(kStep * (float(i) + float(std::size(needPlaces) - shown.size()) / 2));
}

// Exactly enough gold passes. On false the offer to buy has already been opened, so the caller has
// only to stop.
bool hasGoldOrOffer(long long gold) {
    if (gold <= player().gold) return true;
    YesNoDialog::gotoPayTips();
    return false;
}

// Takes the bill as a function because stocks can change while the dialog is open: the missing
// amounts and the gold are worked out anew at each call. `go` gets false when nothing was short
// and true when it is reached through the payment.
void askForMissing(Node* window, std::function<UnitBill()> billNow, std::function<void(bool)> go, const std::string& tipKey,
                   const std::string& buttonKey) {
    const auto missing = [billNow](int resource) { return int(std::min<long long>(missingOf(billNow(), resource), INT_MAX)); };
    if (!missing(0) && !missing(1) && !missing(2) && !missing(3)) return go(false);
    // Copies all it uses, as it may be called after this function has returned.
    const auto ask = [=](int gold, const std::function<void()>& yes) {
        // The dialog wants the amounts in the order 3, 0, 2, 1, which is neither that of the bill
        // nor that of needPlaces.
        openDialog(ConfirmDialogView::create(missing(3), missing(0), missing(2), missing(1), 0, gold, yes, lang(tipKey), lang(buttonKey)));
    };
    askToPay(window, {[billNow] { return goldForMissing(billNow()); }, ask, [go] { go(true); }});
}

// --- values

namespace {
struct UnitValue {
    const char* name;  // of its piece in the layouts
    float fullBar;
    int decimals;
};
// DataType is the index, so the order must match the enum, the values in valueOfUnit and the
// pictures in SoldiersDataSpirte::create. The names become part of node names such as
// "m_weiht_bar"; correcting the spelling here alone would lose the bar.
constexpr UnitValue unitValues[] = {{"attack", 145, 0},
                                    {"def", 120, 0},
                                    {"life", 50, 0},
                                    {"range", 11, 0},
                                    {"speed", 15, 0},
                                    {"weiht", 20, 0},
                                    {"upkeep", 2.5f, 2},
                                    {"fight", 10, 1}};

std::string textOfValue(float value, DataType type) {
    // An upkeep of 1.5 reads "1.50". Values without decimals are cut, not rounded: 4.9 reads 4.
    const int decimals = unitValues[type].decimals;
    return decimals > 0 ? fmt::format("{:.{}f}", value, decimals) : written::count(int(value));
}
}

float valueOfUnit(const ArmyInfo& unit, DataType type) {
    const float values[] = {float(unit.attack),
                            float(unit.defence),
                            float(unit.health),
                            float(std::max(1, unit.range / 10)),
                            unit.speed,
                            float(amountFor(1, armies().getLoad(unit, 1))),
                            unit.upkeep,
                            unit.power};
    return values[type];
}

// An attack of 29 fills 29 / 145 = 0.2 of the bar; anything over 145 stops at the full width.
float shareOfBar(float value, DataType type) { return std::clamp(value / unitValues[type].fullBar, 0.f, 1.f); }

void showUnitStats(Node* owner, const ArmyInfo& unit) {
    for (int i = 0; i < int(std::size(unitValues)); ++i) {
        Node* bar = partOf(owner, fmt::format("m_{}_bar", unitValues[i].name));
        // Without the bar the number is left out too, so a layout can show just some of the
        // values.
        if (!bar) continue;
        const float value = valueOfUnit(unit, DataType(i));
        bar->setScaleX(shareOfBar(value, DataType(i)));
        setTextOf(owner, fmt::format("m_{}Value", unitValues[i].name), textOfValue(value, DataType(i)));
    }
}

SoldiersDataSpirte* SoldiersDataSpirte::create(DataType type, const ArmyInfo& unit, Node* parent, Vec2 position) {
    auto* line = createNode<SoldiersDataSpirte>();
    line->m_type = type;
    line->setContentSize({150, 40});
    line->setAnchorPoint({0, 0.5f});
    line->setPosition(position);
    Node* place = Node::create();
    place->setPosition(16, 20);
    line->addChild(place);
    // One picture for each DataType, in the order of unitValues; the numbers in the file names do
    // not follow that index.
    const char* const pictures[] = {"data_icon_0.png",
                                    "data_icon_1.png",
                                    "data_icon_2.png",
                                    "icon_gongbing.png",
                                    "data_icon_3.png",
                                    "data_icon_4.png",
                                    "data_icon_6.png",
                                    "force_icon.png"};
    icon(place, pictures[type], 32);
    addPlate(line, "data_tiao_bg.png", {38, 2, 112, 14});
    line->m_bar = addPlate(line, "exp_progress.png", {40, 4, 108, 10});
    // Anchored at its lower left corner, the bar grows to the right when scaled. It starts at 0 so
    // that the first refreshPer lets it fill up.
    line->m_bar->setAnchorPoint({});
    line->m_bar->setPosition(40, 4);
    line->m_bar->setScaleX(0);
    line->m_value = addText(line, "m_valueLabel", {150, 29}, {.font = 20, .anchor = 1});
    // Only now, since refreshPer needs the type, the bar and the label.
    line->refreshPer(unit);
    parent->addChild(line);
    return line;
}

void SoldiersDataSpirte::refreshPer(const ArmyInfo& unit) {
    const float value = valueOfUnit(unit, m_type);
    m_value->setString(textOfValue(value, m_type));
    // A scaling still under way would pull against the new one. The next starts from the width
    // reached so far.
    m_bar->stopAllActions();
    m_bar->runAction(ScaleTo::create(0.3f, shareOfBar(value, m_type), 1));
}

// --- skills and features

constexpr float kSkillIconSize = 62;

// `fill` answers whether the row has anything to show.
static void fillSkillRows(Node* owner, const std::function<bool(int index, Node* button, Label* name, Label* level)>& fill) {
    // Rows count from 0 and end at the first missing m_infoNode_, so the names must have no gap.
    // `fill` runs within this call, which lets the callers capture by reference.
    for (int i = 0; Node* row = partOf(owner, fmt::format("m_infoNode_{}", i)); ++i)
        row->setVisible(fill(i,
                             partOf(row, fmt::format("m_infoBt{}", i)),
                             partOf<Label>(row, fmt::format("m_infoName_{}", i)),
                             partOf<Label>(row, fmt::format("m_lv{}", i))));
}

void showUnitSkills(Node* owner, const ArmyInfo& soldier, int soldierClass) {
    fillSkillRows(owner, [&](int index, Node* button, Label* name, Label* level) {
        // The unit names the point for each row; a point without a skill for this class hides the
        // row.
        const int point = toInt(soldier.getAttrSkill(index));
        const SkillInfo* skill = refits().findSkill(soldierClass, point);
        if (!skill) return false;
        showSkillIcon(button, *skill, kSkillIconSize);
        name->setString(skill->name());
        level->setString(skillLevelText(*skill));
        // Class and point are copied, as the tap comes long after this function has ended.
        TapArea::over(button, live(owner, [soldierClass, point] { openRefitSkill(soldierClass, point); }));
        return true;
    });
}

void showTrapFeatures(Node* owner, const ArmyInfo& trap, std::function<void(int)> tapped) {
    fillSkillRows(owner, [&](int index, Node* button, Label* name, Label*) {
        const std::string picture = trap.getAttrIcon(index);
        // No picture means no feature at this index, and the row is hidden.
        if (picture.empty()) return false;
        icon(button, picture + ".png", kSkillIconSize - 8);
        name->setString(lang(trap.getAttrDesc(index).first));
        name->setPositionY(button->getPositionY() + kSkillIconSize / 2);  // it has no second line
        TapArea::over(button, live(owner, [tapped, index] { tapped(index); }));
        return true;
    });
}

// --- tutorial and quests

std::string guideStepProperty(const char* key) { return CCCommonUtils::getPropById(guideStep(), key); }

// Empty when no quest is recommended, so callers can compare the id without a null check.
std::string recommendedQuestId() {
    const QuestInfo* quest = quests().recommended();
    return quest ? quest->id : "";
}
