// How this feature plugs in: its pushes, sections of the init reply, windows and scenes.
#include "Ext/utils/utilHooks.h"
#include "controller/Features.h"
#include "controller/city/cityHooks.h"
#include "controller/equipment/QJEquipmentController.h"
#include "controller/net/PushBase.h"
#include "controller/payment/paymentResult.h"
#include "records/equipment/MaterialMakeInfo.h"

static QJEquipmentController& equipment() { return *QJEquipmentController::getInstance(); }

static void readSettings(Ref* section, Dictionary*) {
    const auto& config = *static_cast<Dictionary*>(section);
    equipment().initMateEquipmentKey(config);
    if (const Dictionary* settings = config.getDictionary("equip_setting")) equipment().retInitConf(*settings);
}
static void readPieces(Ref*, Dictionary* init) {
    equipment().retInitData(*init, true);
    materialMakeInfo().setData(*init);
}

constexpr InitRow equipmentInit[] = {{20, "dataConfig", readSettings}, {29, "", readPieces}};
constexpr PushRow equipmentPushes[] = {
    {"push.edit.equip", withParams<[](Dictionary* params) { equipment().retInitData(*params, false); }>},
};
constexpr LogoutRow equipmentLogout[] = {{50, QJEquipmentController::purgeData}};

void registerEquipment() {
    features::add(equipmentInit);
    features::add(equipmentPushes);
    features::add(equipmentLogout);

    utilHooks().equipmentEffect = [](int effect) { return equipment().getEquipEffect(effect); };
    cityHooks().equipmentCancelled = [](const Dictionary& reply) { equipment().retCancelMakeEquip(reply); };
    cityHooks().finishEquipment = [](const std::string& queue) { equipment().startFinishCrtEquip(queue); };
    cityHooks().finishMaterial = [](const std::string& queue) { equipment().collectMaterial(queue); };
    paymentHooks().addEquipment = [](Array* pieces) { equipment().addEquip(*pieces); };
}
