#include "deviceUtils.h"
#include "Ext/CCDevice.h"
#include "Ext/LocalController.h"
#include "Ext/LocalTextController.h"
#include "Ext/javaMethods.h"
#include "configUtils.h"
#include "engine/base/convert.h"
#include "engine/host/settings.h"
#include "engine/scene/director.h"
#include "records/GlobalData.h"
#include "records/account/accountKinds.h"
#include "records/data.h"
#include "textUtils.h"

using namespace CCCommonUtils;

static bool readsChinese() { return LocalTextController::shared()->getLanguageFileName() == "zh_CN"; }

bool CCCommonUtils::isAdriodPad() {
    int dotsAnInch = JavaBridge::getInstance().call(java::helper::getDPI, 0);
    Size pixels = Director::getInstance()->getFrameSize();
    return dotsAnInch > 0 && Vec2(pixels).length() / dotsAnInch >= 7;
}
bool CCCommonUtils::isPad() { return data().functionOn5K11 == 1 && isAdriodPad(); }
float CCCommonUtils::getPadNodeRatio() { return isAdriodPad() ? 0.8f : 1; }

std::string CCCommonUtils::getLanguage() {
    std::string chosen = UserDefault::getInstance().getStringForKey("preferred-language");
    return chosen.empty() ? LocalTextController::getLanguageFileNameBasedOnUserSystem() : chosen;
}

std::string CCCommonUtils::getLanguageFNByLocalSN(const std::string& code) { return lang(getLanguageId(code)); }

std::string CCCommonUtils::getLanguageId(const std::string& code) {
    constexpr int firstRecord = 9500;
    constexpr const char* kOther = "115601";
    std::string wanted = code;
    for (auto* chinese : {"zh_CN", "zh-Hans", "zh_TW", "zh-Hant"})
        if (code.find(chinese) != code.npos) wanted = "zh";
    Dictionary* languages = LocalController::shared()->getGroupByKey("language");
    for (int i = 0; i < int(languages->count()); ++i) {
        Dictionary* row = castDict(languages->objectForKey(std::to_string(firstRecord + i)));
        std::string part = row->getString("lang_ma");
        if (!part.empty() && !row->getString("mark").empty() && wanted.find(part) != wanted.npos) return row->getString("lang_id", kOther);
    }
    return kOther;
}

bool CCCommonUtils::checkTaiWanFlag() { return checkIsOpenByKey("ban_tw_flag") || player().regCountry != "TW"; }

std::string CCCommonUtils::changeChinaFlag(const std::string& code) {
    if (checkIsOpenByKey("ban_tw_flag")) return "CN";
    bool second = !checkTaiWanFlag() && code == "CN" && readsChinese() && data().functionOn5K4 == 1 && !player().isGameMaster();
    return second ? "CN_2" : code;
}

std::string CCCommonUtils::changeHKToChinaFlag(const std::string& code) {
    return checkTaiWanFlag() || (code == "HK" && readsChinese() && data().onOtherK1 == 1 && !player().isGameMaster()) ? "CN" : code;
}

std::string CCCommonUtils::getCountryIconByName(const std::string& code) {
    if (code.empty()) return "UN.png";
    std::string shown = code == "TW" && checkTaiWanFlag() ? "CN" : code == "HK" ? changeHKToChinaFlag(code) : code;
    return changeChinaFlag(shown) + ".png";
}

bool CCCommonUtils::isShowFlagForChinese() {
    bool chinese = player().regCountry == "CN" || readsChinese();
    return !chinese || data().functionOn5K4 != 2 || player().isGameMaster();
}

bool CCCommonUtils::accountNeedBind() { return !hasLinkedAccount() && !isMailConfirmed(); }

void CCCommonUtils::onUploadPhoto(const std::string& uid, int a, int b) { CCDevice::onUploadPhoto(toInt(uid), a, b); }
