// The lord's outfit in a row, as his own and his heroes' windows show it.
#include "Ext/CCCommonUtils.h"
#include "Ext/tell.h"
#include "controller/platform/SoundController.h"
#include "equipmentParts.h"
#include "records/city/buildingTypes.h"
#include "view/quests/quests.h"
#include "view/upgrade/UpgradeNeeds.h"

static constexpr int kPlaces = 8, kAccessory = 5;  // from there on, all places hold accessories

static void openPlace(int place, bool isAway) {
    sounds().playEffects("ui_confirm");
    if (isAway) return toast("77100080");
    if (place == kPlaces && !equipment().isEighthOpen) return toast("77100000");
    const int kind = std::min(place, kAccessory);
    if (!equipment().findEquipmentsByType(kind).empty()) return void(openWardrobe(place));
    if (const std::string lock = lockOf(buildingTypes::kArmory); !lock.empty())
        return void(CCCommonUtils::flyHint("", CCCommonUtils::getNameById(std::to_string(buildingTypes::kArmory)), lock));
    constexpr const char* questions[] = {"77100090", "77100091", "77100092", "77100093", "77100094"};
    confirm(lang(questions[kind - 1]), [] { goToBuildingOf(buildingTypes::kArmory); });
}

void showOutfit(Node* row, bool isAway) {
    constexpr float kSize = 70;
    row->removeAllChildren();
    const QJEquipmentController::Worn worn = equipment().getSelfEquipPosList();
    const Size size = row->getContentSize();
    for (int place = 1; place <= kPlaces; ++place) {
        const auto addHolder = [](Node* parent, Vec2 position) {
            Node* holder = Node::create();
            holder->setPosition(position);
            parent->addChild(holder);
            return holder;
        };
        Node* holder = addHolder(row, {size.width / kPlaces * (float(place) - 0.5f), size.height / 2});
        holder->setName(fmt::format("m_equipNode{}", place));
        const auto uuid = worn.find(place);
        const QJEquipmentInfo* piece = uuid == worn.end() ? nullptr : equipment().getEquipmentInfoByUuid(uuid->second);
        const bool isClosed = place == kPlaces && !equipment().isEighthOpen;
        if (piece) {
            ItemCell::in(holder, pieceReward(piece->id), kSize, {.counted = false, .tip = false, .gray = isAway});
            addLevelNeeded(holder, *piece, kSize);
        } else {
            icon(addHolder(holder, {}), "bgKuang_3.png", kSize);
            if (!isClosed) icon(addHolder(holder, {}), fmt::format("equip_place_{}.png", std::min(place, kAccessory)), 44)->setOpacity(80);
        }
        if (isClosed) icon(addHolder(holder, {}), "general_equipment_lock.png", 36);
        else if (!piece && !isAway && !equipment().findEquipmentsByType(std::min(place, kAccessory)).empty())
            Badge::on(addHolder(holder, {26, 26}), 1, Badge::dot);
        TapArea::over(holder, {-36, -40, 72, 80}, [place, isAway] { openPlace(place, isAway); });
    }
}
