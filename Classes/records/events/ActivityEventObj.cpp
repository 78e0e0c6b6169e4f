#include "ActivityEventObj.h"
#include "Ext/LocalController.h"
#include "Ext/utils/configUtils.h"
#include "records/allianceevents/AllianceExchangeInfo.h"
#include "records/allianceevents/LaunchCentre.h"
#include "records/fillRecord.h"
#include "records/holidays/HalloweenActivityInfo.h"

using E = ActivityEventObj;
constexpr Field<E> configFields[] = {
    SAME_NAMES(E, Advertise_pic, activity_pic, activityid, desc, desc_info, new_logic, num, sort, story, tips_desc, tips_pic, type),
};
constexpr Field<E> serverFields[] = {
    {"activityid", &E::activityid},
    {"endTime", &E::endTime, worldSeconds},
    {"exchange", &E::exchange},
    {"lastTime", &E::lastTime, worldSeconds},
    {"name", &E::activityName},
    {"popup", &E::popup},
    {"preTime", &E::preTime, worldSeconds},
    {"reward", &E::reward},
    {"startTime", &E::startTime, worldSeconds},
};

void ActivityEventObj::parse(Dictionary* dict) {
    if (!dict) return;
    id = dict->getString("id");
    name = CCCommonUtils::getNameById(id);
    fillRecord(*this, configFields, *LocalController::shared()->getObjectByKey(id));
    descDia = desc;
    fillRecord(*this, serverFields, *dict);

    if (type == kHalloween) halloweenActivityInfo().parse(*dict);
    else if (type == kLaunchCentre) launchCentre().parse(*dict);
    else if (const Dictionary* purchase = type == kGroupPurchase ? dict->getDictionary("activityInfo") : nullptr)
        allianceExchangeInfo().parseInfo(*purchase);
}

bool ActivityEventObj::isRunning() const {
    const int now = GlobalData::shared()->getWorldTime();
    return startTime < now && now < endTime;
}

Dictionary* ActivityEventObj::toDic() const {
    Dictionary* dict = Dictionary::create();
    const std::pair<const char*, const std::string&> texts[] = {
        {"name", name},
        {"id", id},
        {"desc", desc},
        {"descDia", descDia},
        {"desc_info", desc_info},
        {"activityid", activityid},
        {"activityName", activityName},
        {"Advertise_pic", Advertise_pic},
        {"exchange", exchange},
        {"story", story},
        {"num", num},
        {"tips_desc", tips_desc},
        {"tips_pic", tips_pic},
        {"activity_pic", activity_pic},
    };
    for (auto& [key, text] : texts) dict->set(key, text);
    for (auto [key, number] : {std::pair("type", type),
                               {"startTime", startTime},
                               {"endTime", endTime},
                               {"sort", sort},
                               {"popup", popup},
                               {"new_logic", new_logic}})
        dict->set(key, std::to_string(number));
    if (preTime) dict->set("preTime", std::to_string(preTime));
    if (lastTime) dict->set("lastTime", std::to_string(lastTime));
    return dict;
}
