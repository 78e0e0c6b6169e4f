#include "configUtils.h"
#include "Ext/LocalController.h"
#include "engine/base/convert.h"
#include "engine/host/settings.h"
#include "records/GlobalData.h"
#include "records/data.h"
#include "textUtils.h"
#include "utilHooks.h"

using namespace CCCommonUtils;

Dictionary* CCCommonUtils::castDict(Ref* object) {
    auto* dictionary = dynamic_cast<Dictionary*>(object);
    return dictionary ? dictionary : Dictionary::create();
}

std::string CCCommonUtils::getPropById(const std::string& id, const std::string& key) {
    return LocalController::shared()->getProperty(id, key);
}
std::string CCCommonUtils::getDiscoveryPropById(const std::string& id, const std::string& key) {
    return LocalController::shared()->getProperty(id, key, kXmlDiscovery);
}

std::string CCCommonUtils::getNameById(const std::string& id) {
    if (auto item = utilHooks().item(toInt(id))) return item->name;
    return lang(getPropById(id, "name"));
}

std::string CCCommonUtils::getIcon(const std::string& id) { return getPropById(id, "icon") + ".png"; }

Dictionary* CCCommonUtils::getDictionaryData(const std::string& groupId, int type) {
    return groupId.empty() ? nullptr : LocalController::shared()->getGroupByKey(groupId, std::max(type, 0));
}

Dictionary* CCCommonUtils::getDictionaryData(const std::string& groupId, const std::string& itemId, int type) {
    return groupId.empty() || itemId.empty() ? nullptr : castDict(getDictionaryData(groupId, type)->objectForKey(itemId));
}

bool CCCommonUtils::checkIsOpenByKey(const std::string& key) {
    auto& switches = GlobalData::shared()->serverSwitchMap;
    auto found = switches.find(key);
    return found != switches.end() && found->second == "1";
}

bool CCCommonUtils::isSwitchOn(const std::string& serverList) {
    if (serverList == "close" || serverList == "all") return serverList == "all";
    int zone = 0;
    if (sscanf(UserDefault::getInstance().getStringForKey("account_zone").c_str(), "MUV%d", &zone) != 1) return false;
    for (std::string_view piece : splitText(serverList, ";")) {
        int first = 0, last = 0;
        int numbers = sscanf(std::string(piece).c_str(), "%d-%d", &first, &last);
        if (numbers == 2 ? first <= zone && zone <= last : zone == first) return true;
    }
    return false;
}

bool CCCommonUtils::isOnlineServerId(const std::string& serverList) {
    if (serverList.empty() || serverList == "all") return true;
    int server = player().serverId;
    if (serverList == "close") return false;
    if (server <= 0) return true;
    // A list without any number is open to all.
    bool open = true;
    for (auto& piece : splitString(serverList, ",")) {
        std::vector<std::string> ends = splitString(piece, "-");
        open = ends.empty() || (toInt(ends[0]) <= server && server <= toInt(ends.size() > 1 ? ends[1] : ends[0]));
        if (open && !ends.empty()) return true;
    }
    return open;
}
