#include "buildingTexts.h"
#include "Ext/CCCommonUtils.h"
#include "Ext/QJCommonUtils.h"
#include "Ext/utils/written.h"
#include "controller/city/FoodShopController.h"
#include "controller/city/FunBuildController.h"
#include "controller/city/buildingFacts.h"
#include "controller/troops/ArmyController.h"
#include "controller/troops/TroopsController.h"
#include "engine/base/convert.h"
#include "records/GlobalData.h"

using namespace buildingTypes;
using namespace CCCommonUtils;
using Building = const FunBuildInfo&;
using Facts = std::vector<BuildingFact>;

static float effect(int number) { return getEffectValueByNum(number); }
static std::string paraText(Building b, int number) { return b.paraTexts.contains(number) ? b.paraTexts.at(number) : "0"; }
static int para(Building b, int number) { return toInt(paraText(b, number)); }
static std::string plus(double amount) { return written::change(saturated(amount)); }
static std::string percent(const std::string& number) { return lang("102205", number); }

std::string levelText(Building b) { return written::level(b.level) + (b.level >= maxBuildLevel(b.type) ? lang("102183") : ""); }

static BuildingFact figure(const char* name, long long value, std::string bonus = "", const char* help = nullptr) {
    return {lang(name), written::count(value), std::move(bonus), help};
}
static BuildingFact of(int resource, BuildingFact fact) {
    fact.icon = getResourceIconByType(resource);
    return fact;
}

static std::string heroIn(Building b) { return b.heroId ? std::to_string(b.heroId) : ""; }

// Cells of a row of "information"; row 0 is the header.
static std::vector<std::string> cells(Building b, int row) {
    const std::vector<std::string> rows = splitString(b.information, "|");
    return row >= 0 && row < int(rows.size()) ? splitString(rows[row], ";") : std::vector<std::string>();
}

static Facts depot(Building b) {
    const int level = buildings().getMainCityLv();
    const struct {
        int resource, para, opens;
    } kept[] = {{0, 1, 0}, {3, 4, 0}, {2, 3, buildings().getIronOpenLv()}, {1, 2, buildings().getStoneOpenLv()}};
    Facts facts;
    for (auto& row : kept) {
        const double amount = para(b, row.para),
                     more = (amount + int(effect(effectIds::kHidden))) * (100. + effect(effectIds::kHiddenPercent)) / 100 - amount;
        if (level >= row.opens)
            facts.push_back(of(row.resource, {getResourceNameByType(row.resource), written::count(int(amount)), plus(more)}));
    }
    return facts;
}

static Facts tower(Building b) {
    const std::vector<std::string> values = cells(b, b.level);
    auto value = [&](size_t cell) {
        const auto parts = splitString(cell < values.size() ? values[cell] : "", ",");
        return parts.size() == 2 ? lang(parts[0], written::count(toInt(parts[1]))) : "";
    };
    return {{lang("102259"), value(1), "", nullptr, "attack_icon.png"}, {lang("102260"), value(2), "", nullptr, "attack_icon.png"}};
}

int boostOf(Building b) {
    const bool isBoosted = b.effectTime > GlobalData::shared()->getWorldTime();
    return isBoosted ? int(para(b, 1) * (long long)buildings().buildingBase[FunBuildController::kBoostPercent] / 100) : 0;
}

static Facts mine(Building b) {
    const auto* producer = buildingTypes::producer(b.type);
    const int resource = b.type == kSilverMine ? 4 : producer->resource < 0 ? 22 : producer->resource;
    const double more = producer && producer->effect ? para(b, 1) * double(effect(producer->effect)) / 100 : 0;
    // A boost fills it sooner, but makes it no larger.
    const long long store = para(b, 2);
    return {of(resource, figure("102122", (long long)para(b, 1) + boostOf(b), plus(more))),
            of(resource, figure("102123", store, plus(store * double(effect(effectIds::kStorage)) / 100), "102111"))};
}

static Facts hospital(Building b) {
    const int beds = armies().getMaxNumByType(ArmyController::kBeds, true),
              all = armies().getMaxNumByType(ArmyController::kBeds, false, heroIn(b));
    return {figure("102215", para(b, 1)), figure("102217", beds, plus(all - beds), "102165")};
}

static Facts logistics(Building b) { return {figure("102228", para(b, 1), plus(marchTroops().getMaxSoilder() - para(b, 1)))}; }

static Facts rescue(Building b) {
    auto share = [&](const char* name, int number, int bonus) {
        return BuildingFact{lang(name), percent(paraText(b, number)), written::percentChange(std::round(effect(bonus))), "102166"};
    };
    const int places = para(b, 1);
    return {
        figure(
            "102215", places, plus(int((places + effect(effectIds::kRescueRoom)) * (effect(effectIds::kRescueRoom) / 100 + 1)) - places)),
        share("190031", 2, 256),
        share("190032", 3, 257),
        share("190033", 4, 258)};
}

static Facts diner(Building b) {
    const int upKeep = armies().getTotalUpKeep();
    BuildingFact eaten = of(3, figure("78000003", upKeep));
    eaten.tone = foodShops().isInState() ? BuildingFact::good : BuildingFact::bad;
    const BuildingFact state = foodShops().isInState() ? BuildingFact{lang("78000004"), written::countdown(foodShops().getCountDownTime())}
                                                       : figure("78000005", std::max(0, upKeep - b.para1));
    return {eaten, of(3, state), of(3, figure("78000025", b.levelInfoValue))};
}

// What the nearest level that opens something opens: "open_arms" is "4;107001|7;107002,107102".
static Facts nextUnits(Building b) {
    Facts facts;
    int nearest = b.type == kHireCamp ? INT_MAX : 31;
    for (auto& entry : splitString(b.openArms, "|")) {
        const auto parts = splitString(entry, ";");
        if (parts.size() != 2 || toInt(parts[0]) <= b.level || toInt(parts[0]) >= nearest) continue;
        nearest = toInt(parts[0]);
        facts.clear();
        for (auto& id : splitString(parts[1], ",")) {
            const std::string name = b.type == kMissileSilo ? lang(QJCommonUtils::getMissilePropById(id, "name")) : getNameById(id);
            if (!name.empty()) facts.push_back({lang("102262", nearest, name)});
        }
    }
    return facts;
}

static Facts wishes(Building b) {
    const std::vector<std::string> names = cells(b, 0), values = cells(b, b.level);
    if (names.size() < 6 || values.size() < 6) return {};
    constexpr int resources[] = {0, 3, 2, 1};
    Facts facts;
    for (int cell = 1; cell <= 5; ++cell) {
        const auto parts = splitString(values[cell], ",");
        const BuildingFact fact = figure(names[cell].c_str(), parts.size() > 1 ? toInt(parts[1]) : 0);
        facts.push_back(cell < 5 ? of(resources[cell - 1], fact) : fact);
    }
    return facts;
}

constexpr struct {
    int type;
    Facts (*facts)(Building);
} kinds[] = {
    {kMarket,
     [](Building b) -> Facts {
         return {figure("102219", para(b, 1), plus(effect(effectIds::kTradeLoad))),
                 {lang("102220"), percent(paraText(b, 2)), written::percentChange(-int(effect(effectIds::kLowerTradeTax))), "102166"}};
     }},
    {kEmbassy,
     [](Building b) -> Facts {
         return {figure("102218", para(b, 1)),
                 figure("102221", para(b, 2), plus(effect(effectIds::kHelpSeconds) + effect(504) * 0.01 * para(b, 2))),
                 figure("102258", para(b, 3), plus(effect(effectIds::kReinforcementRoom)))};
     }},
    {kDepot, depot},
    {kWarRoom, [](Building b) -> Facts { return {figure("102311", para(b, 1), plus(effect(144)))}; }},
    {kSilverMine, mine},
    {kSoldierCamp,
     [](Building b) -> Facts {
         return {figure("102213", para(b, 1)), figure("102214", armies().getMaxNumByType(ArmyController::kBatch, true), "", "102181")};
     }},
    {kHospital, hospital},
    {kAlloyMine, mine},
    {kOilWell, mine},
    {kSteelMill, mine},
    {kFarm, mine},
    {kTrapWorks, nextUnits},
    {kWatchtower, tower},
    {kWall,
     [](Building b) -> Facts {
         const int room = armies().getMaxNumByType(ArmyController::kTrapRoom, false, heroIn(b));
         return {figure("102223", para(b, 1), plus(room - para(b, 1))), figure("102206", para(b, 2), plus(effect(effectIds::kDefence)))};
     }},
    {kInfantryBarracks, nextUnits},
    {kVehicleFactory, nextUnits},
    {kGunneryRange, nextUnits},
    {kZombiePens, nextUnits},
    {kLogisticsService, logistics},
    {kAssistanceCentre, wishes},
    {kArmory, [](Building b) -> Facts { return {{lang("78000310"), percent(CC_ITOA(b.para1))}}; }},
    {kDiner, diner},
    {kChipWorks, mine},
    {kMissileSilo, nextUnits},
    {kRescueStation, rescue},
    {kHireCamp, nextUnits},
};

// Lines that have no picture of their own show what the building is for.
static Facts withIcon(Facts facts, int type) {
    constexpr std::pair<int, const char*> icons[] = {
        {kMarket, "alliances_trade.png"},
        {kEmbassy, "alliances_help.png"},
        {kWarRoom, "jijie.png"},
        {kHospital, "hospital_icon.png"},
        {kTrapWorks, "icon_trap.png"},
        {kWall, "cityDef_icon.png"},
        {kLogisticsService, "march_icon.png"},
        {kAssistanceCentre, "icon_sacrifice.png"},
        {kArmory, "icon_forging01.png"},
        {kMissileSilo, "2_missileIcon.png"},
        {kRescueStation, "rescue_icon.png"},
    };
    const auto* own = std::ranges::find(icons, type, &std::pair<int, const char*>::first);
    for (BuildingFact& fact : facts)
        if (fact.icon.empty()) fact.icon = own == std::end(icons) ? "force_icon.png" : own->second;
    return facts;
}

Facts detailsOf(Building b) {
    for (auto& kind : kinds)
        if (kind.type == b.type) return withIcon(kind.facts(b), b.type);
    return {};
}

std::string buildingNote(int type) {
    constexpr std::pair<int, const char*> notes[] = {
        {kHeadquarters, "102025"}, {kInstitute, "102078"}, {kHeroHall, "108648"}, {kRadar, "102255"}, {kCloneLab, "78000201"}};
    for (auto [which, key] : notes)
        if (which == type) return lang(key);
    return std::ranges::any_of(kinds, [type](auto& kind) { return kind.type == type; }) ? "" : lang("78000106");
}
