#include "PrayerCommands.h"
#include "Ext/CCCommonUtils.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "controller/city/FunBuildController.h"
#include "records/GlobalData.h"
#include "records/city/notices.h"
#include "records/core/notices.h"
#include "records/items/SacrificeInfo.h"

void SacrificeGetCommand::onReply(const Dictionary& params) { sacrificeInfo().parse(params); }

SacrificeBuyCommand::SacrificeBuyCommand(int resource, int gold, int num) : CommandBase("user.pray") {
    putParam("gold", gold);
    putParam("resource", resource);
    putParam("num", num);
}

void SacrificeBuyCommand::onReply(const Dictionary& params) {
    constexpr struct {
        const char* key;
        int ResourceInfo::* amount;
        void (*report)(int);
    } totals[] = {
        {"WOOD", &ResourceInfo::wood, CCCommonUtils::woodChange},
        {"FOOD", &ResourceInfo::food, CCCommonUtils::foodChange},
        {"IRON", &ResourceInfo::iron, CCCommonUtils::ironChange},
        {"STONE", &ResourceInfo::stone, CCCommonUtils::stoneChange},
        {"SILVER", &ResourceInfo::silver, nullptr},
    };
    sacrificeInfo().parse(params);
    FunBuildController::setGold(params, "goldRemain");
    for (auto& [key, amount, report] : totals) {
        if (!params.has(key)) continue;
        if (report) report(params.getInt(key));
        GlobalData::shared()->resourceInfo.*amount = params.getInt(key);
    }
    Dictionary* luck = Dictionary::create();
    if (params.has("hit")) {
        luck->set("hint", params.getString("hit"));
        luck->set("resource", params.getString("resource"));
        luck->set("num", params.getString("num"));
    }
    postNotification(notice::resourcesChanged);
    postNotification(notice::prayed, luck);
}
