#include "UpgradeGains.h"
#include "Ext/CCCommonUtils.h"
#include "Ext/LocalController.h"
#include "Ext/utils/written.h"
#include "controller/city/FunBuildController.h"
#include "controller/city/buildingFacts.h"
#include "engine/base/convert.h"
#include "engine/base/log.h"

using namespace buildingTypes;

namespace {
constexpr int kAnyProducer = 1;

enum Form { panel = 1, row = 2, both = panel | row };
enum Style { plain, percent, percentChange, unsignedRow, inHours };
enum From { always, ironLevel, stoneLevel };  // of the headquarters

// The value is the building's `para`; the next level's stands in "nextLevelParas" at para - 1.
struct ValueRow {
    int type;
    const char* title;
    int para;
    Form form = both;
    Style style = plain;
    From from = always;
};
constexpr ValueRow valueRows[] = {
    {kAnyProducer, "102122", 1},
    {kAnyProducer, "info_panel_capacity", 2, panel},
    {kAnyProducer, "102123", 2, row},
    {kMarket, "102219", 1},
    {kMarket, "102220", 2, both, unsignedRow},
    {kEmbassy, "102218", 1},
    {kEmbassy, "102221", 2},
    {kEmbassy, "102258", 3},
    {kDepot, "102209", 1},
    {kDepot, "102211", 4},
    {kDepot, "102210", 3, both, plain, ironLevel},
    {kDepot, "102208", 2, both, plain, stoneLevel},
    {kWarRoom, "102311", 1},
    {kSilverMine, "102122", 1, panel},
    {kSilverMine, "info_panel_capacity", 2, panel},
    {kSoldierCamp, "102213", 1},
    {kSoldierCamp, "102264", 2, both, percent},
    {kHospital, "102186", 1},
    {kWall, "102185", 1},
    {kWall, "102206", 2},
    {kLogisticsService, "102228", 1},
    {kArmory, "78000310", 1, panel, percentChange},
    {kDiner, "78000011", 1, panel},
    {kDiner, "78000025", 4, panel},
    {kDiner, "78000008", 1, row},
    {kDiner, "78000007", 2, row},
    {kDiner, "78000009", 3, row},
    {kRescueStation, "102215", 1, panel},
    {kRescueStation, "190031", 2, panel, percent},
    {kRescueStation, "190032", 3, panel, percent},
    {kRescueStation, "190033", 4, panel, percent},
};

struct Amount {
    const char* title;
    std::string now;
    std::optional<std::string> next;
    Style style = plain;
};

std::vector<Amount> tableValues(const FunBuildInfo& building, Form form) {
    const bool produces = producer(building.type);
    const int opensAt[] = {0, buildings().getIronOpenLv(), buildings().getStoneOpenLv()};
    std::vector<Amount> values;
    bool whole = true;
    for (const ValueRow& line : valueRows) {
        if (line.type != (produces ? kAnyProducer : building.type) || !(line.form & form)) continue;
        auto para = building.paraTexts.find(line.para);
        Amount value{line.title,
                     para == building.paraTexts.end() ? "" : para->second,
                     pieceAt(building.nextLevelParas, ",", line.para - 1),
                     line.style};
        if (building.type == kDiner && line.para == 4) value.now = std::to_string(building.levelInfoValue);
        whole &= !value.now.empty() && !value.next->empty();
        if (buildings().getMainCityLv() >= opensAt[line.from]) values.push_back(value);
    }
    if (whole) return values;
    if (building.level > 0 && building.level < maxBuildLevel(building.type))
        logWarn("building {} lacks values of its next level", building.type);
    if (form == row || !(produces || building.type == kSilverMine)) return {};
    // What it makes now is still worth showing.
    for (Amount& value : values) value.next.reset();
    return values;
}

// Its values stand in the table of all levels: "5,5;key,150;key,4|6,6;key,190;key,4".
std::vector<Amount> watchtowerValues(const FunBuildInfo& building) {
    const std::string now = pieceAt(building.information, "|", building.level),
                      next = pieceAt(building.information, "|", building.level + 1);
    const bool known = splitText(now, ";").size() >= 3 && splitText(next, ";").size() >= 3;
    auto cell = [known](const std::string& line, int column) { return known ? pieceAt(pieceAt(line, ";", column), ",", 1) : ""; };
    return {{"102259", cell(now, 1), cell(next, 1)}, {"102260", cell(now, 2), cell(next, 2), percent}};
}

Amount hours(const char* title, const std::string& secondsByLevel, int level) {
    const long long now = toInt(pieceAt(secondsByLevel, ";", level - 1));
    const std::string next = pieceAt(secondsByLevel, ";", level);
    const long long more = next.empty() ? 0 : (toInt(next) - now) / 3600;
    return {title, std::to_string(now / 3600), std::to_string(now / 3600 + more), inHours};
}

std::vector<Amount> valuesOf(const FunBuildInfo& building, Form form) {
    if (building.type == kWatchtower) return watchtowerValues(building);
    if (building.type == kPrison && form == panel)
        return {hours("78000103", building.prisonTime, building.level), hours("78000104", building.executableTime, building.level)};
    std::vector<Amount> values = tableValues(building, form);
    if (building.type == kRescueStation) {  // two that change, or none
        std::erase_if(values, [](const Amount& value) { return toInt(value.now) == toInt(*value.next); });
        values.resize(values.size() < 2 ? 0 : 2);
    }
    return values;
}

bool changesInPercent(const Amount& value) { return value.style == percent || value.style == percentChange; }
}

std::string getDiffStr(const std::string& from, const std::string& to, bool percent) {
    return std::to_string((long long)toInt(to) - toInt(from)) + (percent ? "%" : "");
}

std::string getDiffStrWithSign(const std::string& from, const std::string& to, bool percent, bool sign) {
    return (sign && toInt(to) >= toInt(from) ? "+" : "") + getDiffStr(from, to, percent);
}

std::string getShortNumStr(const std::string& value, bool sign) {
    const double number = toDouble(value);
    const std::string plus = sign && number >= 0 ? "+" : "";
    if (number == 0) return plus + "0";
    if (number < 1000) return plus + value;
    return plus + (number < 1e6 ? std::to_string(int(number / 1000)) + "K" : written::brief(saturated(number)));
}

std::vector<Gain> panelGains(const FunBuildInfo& building) {
    std::vector<Gain> gains;
    for (const Amount& value : valuesOf(building, panel)) {
        Gain& gain = gains.emplace_back(lang(value.title), getShortNumStr(value.now, false) + (value.style == percent ? "%" : ""));
        if (value.next && getDiffStr(value.now, *value.next, false) != "0")
            gain.change = getShortNumStr(getDiffStr(value.now, *value.next, false), true) + (changesInPercent(value) ? "%" : "");
        if (value.style == inHours) gain.now = lang("500000003", gain.now);
    }
    return gains;
}

std::vector<Gain> rowGains(const FunBuildInfo& building) {
    // "+12400" -> "+12,400"; what is no whole number stays as it came.
    auto grouped = [](const std::string& text) {
        if (text.empty() || text.find_first_not_of("+-0123456789") != text.npos) return text;
        return text[0] == '+' ? "+" + written::count(toLong(text.substr(1))) : written::count(toLong(text));
    };
    std::vector<Gain> gains;
    for (const Amount& value : valuesOf(building, row))
        gains.push_back({lang(value.title, ""),
                         grouped(value.now) + (value.style == percent && !value.now.empty() ? "%" : ""),
                         toInt(value.now) == toInt(*value.next)
                             ? ""
                             : grouped(getDiffStrWithSign(value.now, *value.next, changesInPercent(value), value.style != unsignedRow))});
    return gains;
}

bool makesUnits(int type) { return type == kTrapWorks || (type >= kInfantryBarracks && type <= kZombiePens); }

std::optional<NextUnit> nextUnit(const FunBuildInfo& building) {
    constexpr int kNever = 99999;
    if (!makesUnits(building.type)) return std::nullopt;
    for (const std::string& entry : CCCommonUtils::splitString(building.openArms, "|")) {
        const auto parts = CCCommonUtils::splitString(entry, ";");
        if (parts.size() < 2) {
            logWarn("building {} opens \"{}\", which names no unit", building.type, entry);
            continue;
        }
        const int level = toInt(parts[0]);
        if (level <= building.level) continue;
        const std::string name = parts.size() == 2 && level < kNever ? CCCommonUtils::getNameById(parts[1]) : "";
        return NextUnit{parts[1], name.empty() ? "" : lang("102262", level, name)};
    }
    return std::nullopt;
}

std::vector<std::string> nextUnlocks(const FunBuildInfo& building) {
    std::vector<std::string> ids;
    if (building.type != kHeadquarters) return ids;
    const Dictionary* opened =
        LocalController::shared()->getGroupByKey("unlock_information")->getDictionary(std::to_string(8500001 + building.level));
    for (const char* key : {"building1", "building2", "building3", "building4"})
        if (opened && !opened->getString(key).empty()) ids.push_back(opened->getString(key));
    return ids;
}

std::string nextLevelHint(const FunBuildInfo& building) {
    if (makesUnits(building.type)) return nextUnit(building).value_or(NextUnit()).hint;
    return building.type == kRadar ? building.getInfomationByLv(building.level + 1) : lang(building.tip);
}
