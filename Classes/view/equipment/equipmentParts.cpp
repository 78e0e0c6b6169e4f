#include "equipmentParts.h"
#include "engine/base/convert.h"
#include "records/data.h"
#include "records/equipment/forging.h"

constexpr int kShownFrom = 5;  // a lower level asks for nothing worth telling

static std::string valueText(int effect, float value) {
    return forging::isPlainNumber(effect) ? fmt::format(" {:+}", int(value)) : CCCommonUtils::getFormatValue(value) + "%";
}

std::vector<AttributeLine> attributeLines(const EQUIP_ON_INFO& piece) {
    std::vector<AttributeLine> lines;
    const QJEquipmentInfo* record = equipment().getEquipmentInfoByItemId(piece.itemId);
    if (!record) return lines;
    if (record->heroLevelLimit >= kShownFrom) {
        const bool isReached = player().level >= record->heroLevelLimit;
        lines.push_back({lang("77100072"), std::to_string(record->heroLevelLimit), isReached ? palette::green : palette::red});
    }
    for (auto& [slot, show] : record->shows)
        if (const auto value = piece.slotValues.find(slot); !show.empty() && value != piece.slotValues.end())
            lines.push_back({lang(show), valueText(record->getEffectId(slot), value->second)});
    for (int part : piece.parts) {
        const QJEquipmentPartsInfo* gem = equipment().getPartInfo(part);
        std::string show;
        float value = 0;
        if (gem && gem->getPartDiasValues(show, value))
            lines.push_back({lang(show), valueText(gem->getEffectId(1), value), palette::green});
    }
    return lines;
}

void QJEquipmentInfoCell::setCellSize(Size size) {
    setContentSize(size);
    m_bg->setContentSize({size.width, size.height - 4});
    m_bg->setPosition(Vec2(size) / 2);
    m_msg1Label->setPosition(12, size.height / 2);
    m_msg2Label->setPosition(size.width - 12, size.height / 2);
}

void QJEquipmentInfoCell::setData(const AttributeLine& line) {
    m_msg1Label->setString(line.name);
    m_msg2Label->setString(line.value);
    m_msg2Label->setColor(line.color);
}

void addLevelNeeded(Node* cell, const QJEquipmentInfo& record, float size) {
    if (record.heroLevelLimit < kShownFrom) return;
    const Color3B color = player().level < record.heroLevelLimit ? palette::bone : palette::amber;
    addText(cell, "level", {-size / 2 + 8, -size / 2 + 16}, {.font = 18, .color = color})->setString(lang("115422", record.heroLevelLimit));
}

void showPiece(Node* holder, const std::string& uuid, float size, std::function<void()> tapped) {
    const QJEquipmentInfo* record = equipment().getEquipmentInfoByUuid(uuid);
    holder->removeAllChildren();
    if (!record) return;
    Node* cell = ItemCell::in(holder, pieceReward(record->id), size, {.counted = false, .tip = !tapped, .tapped = std::move(tapped)});
    if (player().level < record->heroLevelLimit) CCCommonUtils::setAllColor(cell, palette::red);
    addLevelNeeded(cell, *record, size);
    if (!equipment().isEquippedByUuid(uuid)) return;
    Sprite* tick = Sprite::createWithSpriteFrameName("EqNew_green_yes.png");
    CCCommonUtils::setSpriteMaxSize(tick, int(size / 3), true);
    tick->setName("worn");
    tick->setPosition(size / 2 - size / 6, -size / 2 + size / 6);
    cell->addChild(tick, 5);
}

void EquipMateCell::setData(const FourThings& row) {
    constexpr float kSize = 128;
    Node* const places[] = {m_itemNode1, m_itemNode2, m_itemNode3, m_itemNode4};
    const size_t count = std::max(row.uuids.size(), row.items.size());
    for (size_t place = 0; place < std::size(places); ++place) {
        Node* node = places[place];
        node->removeAllChildren();
        node->setVisible(place < count);
        if (place >= count) continue;
        auto tapped = [tap = row.tapped, place] { tap(int(place)); };
        if (!row.uuids.empty()) showPiece(node, row.uuids[place], kSize, tapped);
        else ItemCell::in(node, Reward::item(row.items[place], goods(row.items[place]).getCNT()), kSize, {.tapped = tapped});
    }
    m_selectSpr->setVisible(row.chosen >= 0);
    if (row.chosen >= 0) m_selectSpr->setPosition(places[row.chosen]->getPosition());
}
