// Gives the records, the toolkit and the controllers the common helpers: texts, configuration, names, prices.
#include "Ext/CCCommonUtils.h"
#include "Ext/GUI/VQSkeleton.h"
#include "Ext/GUI/uiHooks.h"
#include "Ext/LocalController.h"
#include "Ext/LocalTextController.h"
#include "Ext/QJCommonUtils.h"
#include "Ext/utils/utilHooks.h"
#include "controller/platform/GATrackingController.h"
#include "engine/base/convert.h"
#include "engine/layout/layout.h"
#include "records/GlobalData.h"
#include "records/core/gameHooks.h"

using namespace CCCommonUtils;

static void changeOf(const std::string& resource, int newAmount) {
    static const std::map<std::string, void (*)(int)> changes = {
        {"food", foodChange}, {"gold", goldChange}, {"iron", ironChange}, {"stone", stoneChange}, {"wood", woodChange}};
    if (auto found = changes.find(resource); found != changes.end()) found->second(newAmount);
}

// Special troops, and all whose record names a research, wait for it.
static bool isUnitLocked(const std::string& armyId, int armyType) {
    constexpr int kSpecialTroops = 31;
    if (armyType == kSpecialTroops && !getSolderIsLock(armyId)) return true;
    const std::string needed = getPropById(armyId, "science");
    const auto& known = GlobalData::shared()->scienceInfo.scienceMap;
    const auto science = known.find(toInt(needed));
    return !needed.empty() && (science == known.end() || science->second.level < 1);
}

void registerUtilities() {
    GameHooks& game = gameHooks();
    game.amountChanges = changeOf;
    game.checkVersion = checkVersion;
    game.configGroup = [](const std::string& name) { return LocalController::shared()->getGroupByKey(name); };
    game.configRecord = [](const std::string& id) { return LocalController::shared()->getObjectByKey(id); };
    game.customPicUrl = getCustomPicUrl;
    game.effectValue = [](int number) { return getEffectValueByNum(number); };
    game.hint = [](const std::string& text) { flyHint("", "", text); };
    game.iconOf = getIcon;
    game.isCustomPic = isUseCustomPic;
    game.missileRecord = [](const std::string& id) { return LocalController::shared()->getObjectByKey(id, kXmlMissile); };
    game.nameOf = getNameById;
    game.resourceIcon = getResourceIconByType;
    game.resourceName = getResourceNameByType;
    game.tell = [](const std::string& text) { flyText(text); };
    game.text = langWith;

    UiHooks& toolkit = uiHooks();
    toolkit.freeSeconds = QJCommonUtils::getBuildingFreeTime;
    toolkit.goldForTime = getGoldByTime;
    toolkit.isPad = isPad;
    toolkit.isUnitLocked = isUnitLocked;
    toolkit.padNodeRatio = getPadNodeRatio;
    toolkit.record = getPropById;
    toolkit.soldierFigure = [](const std::string& icon) -> Node* { return getIcoSoldierSpine(icon); };
    toolkit.text = [](const std::string& key) { return lang(key); };
    toolkit.textLanguage = [] { return LocalTextController::shared()->getLanguageFileName(); };
    layoutSettings().text = toolkit.text;

    utilHooks().countChange = [](const std::string& category, const std::string& action, int value) {
        addGAEvent(category, action, value, "10001");
    };
}
