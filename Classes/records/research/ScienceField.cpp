#include "ScienceField.h"
#include "Ext/CCCommonUtils.h"
#include "Ext/LocalController.h"
#include "Ext/utils/written.h"
#include "ScienceInfo.h"
#include "engine/base/convert.h"
#include "records/city/FunBuildInfo.h"
#include "records/city/buildingTypes.h"

ScienceField::ScienceField(int id) : m_id(id), m_row(LocalController::shared()->getObjectByKey(std::to_string(id))) {}

std::string ScienceField::name() const { return CCCommonUtils::getNameById(std::to_string(m_id)); }
std::string ScienceField::icon() const { return CCCommonUtils::getIcon(std::to_string(m_id)); }

std::vector<ScienceItemInfo*> ScienceField::sciences() const {
    std::vector<ScienceItemInfo*> all;
    for (const std::string& id : CCCommonUtils::splitString(text("science"), ";"))
        if (ScienceItemInfo* science = scienceInfo().find(toInt(id))) all.push_back(science);
    return all;
}

bool ScienceField::Condition::isMet() const {
    return science ? scienceInfo().hasReached(science + level) : FunBuildInfo::stands(buildingTypes::kInstitute, level);
}

// "1;11|794103": the institute at level 11, and science 794100 at level 3.
std::vector<ScienceField::Condition> ScienceField::conditions() const {
    std::vector<Condition> all;
    for (const std::string& condition : CCCommonUtils::splitString(text("lock"), "|")) {
        const auto parts = CCCommonUtils::splitString(condition, ";");
        if (parts.size() > 1) all.push_back({0, toInt(parts[1]), parts.size() == 2 && parts[0] == "1"});
        else if (const int value = toInt(condition); value >= 100) all.push_back({value - value % 100, value % 100});
    }
    return all;
}

ScienceField::Access ScienceField::checkScienceStatus() const {
    if (const std::string version = text("needvision"); !version.empty() && !CCCommonUtils::checkVersion(version)) return Access::oldApp;
    if (!CCCommonUtils::isOnlineServerId(text("needserver"))) return Access::otherServer;
    const auto locks = [](const Condition& condition) { return condition.counts && !condition.isMet(); };
    return std::ranges::any_of(conditions(), locks) ? Access::locked : Access::open;
}

float ScienceField::percent() const {
    int levels = 0, most = 0;
    for (const ScienceItemInfo* science : sciences()) {
        levels += std::max(0, science->level);
        most += std::max(0, science->maxLevel);
    }
    return most > 0 ? 100.f * levels / most : 0;
}

// "KEY:5:0;KEY:300:1": a text, a value, and 1 unless that is per cent.
std::string ScienceField::bonusLines() const {
    std::string lines;
    for (const std::string& entry : CCCommonUtils::splitString(text("maxDescription"), ";"))
        if (const auto parts = CCCommonUtils::splitString(entry, ":"); parts.size() >= 3) {
            const std::string gain = parts[2] == "1" ? written::count(toInt(parts[1])) : parts[1] + "%";
            lines += (lines.empty() ? "" : "\n") + lang(parts[0]) + "  +" + gain;
        }
    return lines;
}
