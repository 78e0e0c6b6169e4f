#pragma once
// What the equipment's windows show alike.
#include "controller/equipment/QJEquipmentController.h"
#include "controller/items/ToolController.h"
#include "equipment.h"
#include "records/data.h"
#include "view/kit/kit.h"

inline const ToolInfo& goods(int id) { return tools().getToolInfoById(id); }

// An attribute of a piece, or the level that it takes.
struct AttributeLine {
    std::string name, value;
    Color3B color = palette::bone;
};
std::vector<AttributeLine> attributeLines(const EQUIP_ON_INFO& piece);

class QJEquipmentInfoCell : public LayoutCell<QJEquipmentInfoCell> {
public:
    bool init() override { return load("QJEquipMsgCell"); }
    void setCellSize(Size size);
    void setData(const AttributeLine& line);

private:
    BIND_ALL(m_bg, m_msg1Label, m_msg2Label);
    CCSafeObject<Node> m_bg;
    CCSafeObject<CCLabelVQ> m_msg1Label, m_msg2Label;
};

// A piece that the player owns: its slot is red while his level is too low, and what he wears has a tick.
void showPiece(Node* holder, const std::string& uuid, float size, std::function<void()> tapped = nullptr);
void addLevelNeeded(Node* cell, const QJEquipmentInfo& record, float size);  // in its corner; the lowest levels aren't told
inline Reward pieceReward(int itemId) { return {Reward::kEquip, itemId, 1}; }

// Up to four things side by side; of these one may be chosen.
struct FourThings {
    std::vector<std::string> uuids;  // of pieces,
    std::vector<int> items;          // or items
    int chosen = -1;
    std::function<void(int place)> tapped;
};
class EquipMateCell : public LayoutCell<EquipMateCell> {
public:
    static constexpr float kHeight = 150;
    bool init() override { return load("EquipMateCell"); }
    void setData(const FourThings& row);

private:
    BIND_ALL(m_itemNode1, m_itemNode2, m_itemNode3, m_itemNode4, m_selectSpr);
    CCSafeObject<Node> m_itemNode1, m_itemNode2, m_itemNode3, m_itemNode4, m_selectSpr;
};
