#pragma once
// The row of a window's formations, each with its name or else its number.
#include "controller/troops/TroopsController.h"
#include "view/kit/kit.h"

class FormationTabs {
public:
    // `count` 0: up to the highest that is saved. Nothing is told of a tap while formations aren't open to the player.
    void make(Node* area, int count, std::function<void(int index)> tapped) {
        constexpr float kWidest = 154;
        constexpr int kMost = 5;
        count = std::min(kMost, count > 0 ? count : marchTroops().highestFormatIndex());
        if (!m_row) area->addChild(m_row = Node::create());
        const Size room = area->getContentSize();
        if (count != m_tabs.count()) {
            m_row->removeAllChildren();
            m_row->setContentSize({std::min(room.width, kWidest * float(count)), room.height});
            m_tabs.make(m_row, std::vector<std::string>(size_t(count)), [tapped](int tab) { tapped(tab + 1); });
            m_tabs.setGuard([](int) { return marchTroops().isOpenTeam(); });
        }
        for (int index = 1; index <= count; ++index) {
            const QJFormationInfo* formation = marchTroops().getFormatDataByIndex(index);
            CCCommonUtils::setButtonTitle(m_tabs.button(index - 1),
                                          formation && !formation->name.empty() ? formation->name : std::to_string(index));
        }
    }
    void mark(int index) { m_tabs.mark(index - 1); }  // 0: none

private:
    CCSafeObject<Node> m_row;
    Tabs m_tabs;
};
