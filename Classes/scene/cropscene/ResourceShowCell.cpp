#include "ResourceShowCell.h"
#include "Ext/GUI/screenOwner.h"
#include "Ext/GUI/touchTests.h"
#include "Ext/utils/written.h"
#include "controller/city/FunBuildController.h"
#include "controller/platform/GATrackingController.h"
#include "engine/base/convert.h"
#include "records/GlobalData.h"
#include "records/troops/TroopState.h"
#include "records/tutorial/notices.h"
#include "view/city/MainCityView.h"
#include "view/troops/troops.h"

std::string ResourceShowCell::numberChange(int amount) {
    const long long size = std::abs(static_cast<long long>(amount));
    const char sign = amount < 0 ? '-' : '+';
    if (size <= 1000) return sign + written::count(size);
    return size <= 1000000 ? fmt::format("{}{:.1f}K", sign, size / 100 / 10.) : fmt::format("{}{:.1f}M", sign, size / 100000 / 10.);
}

std::string ResourceShowCell::troopsText(long long soldiers) {
    if (soldiers <= 99999) return written::count(soldiers);
    return soldiers / 1000 <= 9999 ? written::count(soldiers / 1000) + "K" : written::count(soldiers / 1000000) + "M";
}

bool ResourceShowCell::init(Kind kind) {
    if (!load("ResourceShowCell")) return false;
    m_kind = kind;
    m_hlabel->setString(written::perHourUnit());
    m_hourly.fill(INT_MAX);  // the first figures are no rise
    if (kind == soldiers) play("solder");
    updateResShow();
    m_refresh.every(0.2f, [this] { updateResShow(); });
    auto showFigures = [this](bool shown) {
        for (Node* node : std::initializer_list<Node*>{m_food, m_wood, m_stell, m_stone, m_hlabel}) node->setVisible(shown);
    };
    m_observers.on(notice::storyOver, [showFigures](Ref* finished) {
        auto* number = dynamic_cast<Integer*>(finished);
        showFigures(number && number->getValue() == 1);
    });
    return true;
}

void ResourceShowCell::bindLayout(const Layout& layout) {
    BIND_MEMBERS(m_food, m_foodLabel, m_wood, m_woodLabel, m_stell, m_stellLabel, m_stone, m_stoneLabel, m_hlabel, m_solderLabel,
                 m_touchNode);
}

void ResourceShowCell::showOpenStores() {
    m_mainLevel = buildings().getMainCityLv();
    play(m_mainLevel >= buildings().getStoneOpenLv() ? "four" : m_mainLevel >= buildings().getIronOpenLv() ? "three" : "two");
}

void ResourceShowCell::updateResShow() {
    if (m_kind == soldiers) {
        long long all = 0;
        for (auto& [id, army] : troopState().armyMap) all += army.free + static_cast<long long>(army.march);
        return m_solderLabel->setString(troopsText(all));
    }
    const struct {
        int resource;
        Label* label;
        const char* rise;
    } rows[] = {
        {3, m_foodLabel, "showfood"},
        {0, m_woodLabel, "showwood"},
        {2, m_stellLabel, "showiron"},
        {1, m_stoneLabel, "showstone"},
    };
    const char* rise = nullptr;
    for (auto& row : rows) {
        const int hourly = saturated(hourlyIncome(row.resource));
        row.label->setString(numberChange(hourly));
        if (m_hourly[row.resource] < hourly && !rise) rise = row.rise;
        m_hourly[row.resource] = hourly;
    }
    if (rise) play(rise, [this] { showOpenStores(); });
    else if (m_mainLevel != buildings().getMainCityLv()) showOpenStores();
}

bool ResourceShowCell::takeTap(Touch* touch) {
    if (!isTouchInside(m_touchNode, touch) || isInTutorial()) return false;
    if (m_kind == stores) openPanel(MainCityView::create(buildingIds::kHeadquarters));
    else openTroops();
    tracking().changeScreen(m_kind == stores ? "BoardRsrc" : "BoardTroops");
    return true;
}
