// How this feature plugs in: its pushes, sections of the init reply, windows and scenes.
#include "Ext/utils/utilHooks.h"
#include "controller/Features.h"
#include "controller/city/FunBuildController.h"
#include "controller/city/cityHooks.h"
#include "controller/equipment/QJEquipmentController.h"
#include "equipmentParts.h"
#include "records/equipment/MaterialMakeInfo.h"
#include "records/equipment/notices.h"

static void readSettings(Ref* section, Dictionary*) {
    const auto& config = *CCCommonUtils::castDict(section);
    equipment().initMateEquipmentKey(config);
    if (const Dictionary* settings = config.getDictionary("equip_setting")) equipment().retInitConf(*settings);
}
static void readPieces(Ref*, Dictionary* init) {
    equipment().retInitData(*init, true);
    materialMakeInfo().setData(*init);
}

constexpr InitRow equipmentInit[] = {
    {20, "dataConfig", readSettings},
    {29, "", readPieces},
};
constexpr PushRow equipmentPushes[] = {
    {"push.edit.equip", [](Dictionary* params) { equipment().retInitData(*params, false); }},
};
constexpr NoticeRow equipmentNews[] = {
    {notice::pieceForged,
     [](Ref* posted) {
         if (const auto* uuid = dynamic_cast<String*>(posted)) flyNewPiece(uuid->getCString());
     }},
};
constexpr LogoutRow equipmentLogout[] = {{50, QJEquipmentController::purgeData}};

constexpr int kHammer = 1201210;
constexpr const char* kWorn = "server as me user.equip {\"method\": 20, \"suitId\": 2999001, \"heroId\": 1}; login";
constexpr const char* kForging =
    "server as me user.equip {\"method\": 1, \"makeId\": 1209021, \"mataerialIds\": [220010, 220011, 220020]}; "
    "server as me user.equip {\"method\": 22, \"itemId\": \"220010|220020\", \"suitId\": \"2999001\"}; login";
static int sampleArmory() { return buildings().getMaxLvBuildByType(buildingTypes::kArmory); }
static std::string samplePiece(int position) {
    const auto pieces = equipment().findEquipmentsByType(position);
    return pieces.empty() ? "" : pieces.front();
}

constexpr WindowRow equipmentWindows[] = {
    {"EquipListView", [] { return openEquipmentList(1); }},
    {"EquipListView.suit", [] { return openSuitEquipmentList("2999001"); }},
    {"EquipMaterialsPlugInRandomListView", [] { return openSupply(Supply::materials); }},
    {"EquipMaterialsPlugInRandomListView.item", [] { return openSupply(Supply::item, itemIds::kForgingOil); }},
    {"EquipWareroomView", [] { return openWardrobe(1); }},
    {"EquipWareroomView.worn", [] { return openWardrobe(5); }, kWorn, 25},
    {"EquipmentInfoPromptView", [] { return openPiece(samplePiece(2)); }},
    {"EquipmentManufactureView", [] { return openForge(kHammer + 5); }},
    {"EquipmentSplitInfoPromptView", [] { return openScrapping(samplePiece(2)); }},
    {"EquipmentSynthesisGemView", [] { return openMerging(9, itemIds::kGem); }},
    {"EquipmentSynthesisView", [] { return openMerging(7, itemIds::kSteelPlate); }},
    {"GainEquipPopupView", [] { return openNewPiece(samplePiece(3)); }},
    {"MaterialSynthesisView", [] { return openMaterialMaking(); }},
    {"MaterialSynthesisView.busy", [] { return openMaterialMaking(); }, kForging},
    {"QJEquipDescriptionView", [] { return openSuitDescription(2999001); }, kWorn, 25},
    {"QJEquipMaterialsWareroom", [] { return openWarehouse(false); }},
    {"QJEquipMaterialsWareroom.materials", [] { return openWarehouse(false, true); }},
    {"QJEquipmentSetView", [] { return openEquipmentSets(sampleArmory()); }, kForging},
    {"QJEquipmentSetView.places", [] { return openEquipmentSets(sampleArmory(), false); }},
};

static int s_lastForge = 0;  // the armory whose windows were opened last: the HUD leads back to it
void openForgeOf(int armory) { openEquipmentSets(s_lastForge = armory); }
void openMaterialsOf(int armory) {
    s_lastForge = armory;
    openWarehouse(false);
}
void openWorkshopOf(int armory) {
    s_lastForge = armory;
    openMaterialMaking();
}
PopupBaseView* openLastForge() { return s_lastForge > 0 ? openEquipmentSets(s_lastForge) : nullptr; }

void registerEquipment() {
    features::add(equipmentInit);
    features::add(equipmentPushes);
    features::add(equipmentNews);
    features::add(equipmentLogout);
    features::add(equipmentWindows);

    utilHooks().equipmentEffect = [](int effect) { return equipment().getEquipEffect(effect); };
    cityHooks().isEquipmentListOpen = isEquipmentListOpen;
}
