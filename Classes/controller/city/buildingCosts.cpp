#include "buildingCosts.h"
#include "Ext/CCCommonUtils.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/GUI/YesNoDialog.h"
#include "Ext/tell.h"
#include "records/city/FunBuildInfo.h"
#include "records/core/notices.h"
#include "records/data.h"

bool canPay(const FunBuildInfo& costs, int gold) {
    const ResourceInfo& stock = data().resourceInfo;
    const bool isShort = stock.wood < costs.wood || stock.food < costs.food || stock.stone < costs.stone || stock.iron < costs.iron;
    if (gold < 1 && isShort) {
        tell("102197");
        return false;
    }
    if (!costs.isUnLock()) {
        tell("102196");
        return false;
    }
    if (gold >= 1 && player().gold < gold) {
        YesNoDialog::gotoPayTips();
        return false;
    }
    return true;
}

void deduct(const FunBuildInfo& costs) {
    ResourceInfo& stock = data().resourceInfo;
    auto lower = [](int& amount, int cost, void (*report)(int)) {
        const int left = std::max(0, amount - cost);
        report(left);
        amount = left;
    };
    lower(stock.wood, costs.wood, CCCommonUtils::woodChange);
    lower(stock.food, costs.food, CCCommonUtils::foodChange);
    lower(stock.iron, costs.iron, CCCommonUtils::ironChange);
    lower(stock.stone, costs.stone, CCCommonUtils::stoneChange);
    postNotification(notice::resourcesChanged);
}
