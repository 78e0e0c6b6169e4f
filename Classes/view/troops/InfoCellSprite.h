#pragma once
// The card of a type of soldier or trap, around its position. A tap on one that is touchable tells of the type.
#include "view/kit/kit.h"

class InfoCellSprite : public Node, public LayoutView {
public:
    static InfoCellSprite* create(int level, const std::string& unitId, const std::string& countText, bool locked, bool touchable,
                                  int unlockLevel) {
        return make<InfoCellSprite>(level, unitId, countText, locked, touchable, unlockLevel);
    }
    using Node::init;
    bool init(int level, const std::string& unitId, const std::string& countText, bool locked, bool touchable, int unlockLevel);

private:
    BIND_ALL(m_touchNode, m_colorNode, m_picHead, m_levelFont, m_armsIcon, m_airSolderIcon, m_marchName, m_marchNum);
    void addFigure(const Dictionary& unit, bool locked);

    CCSafeObject<Node> m_touchNode, m_colorNode, m_picHead, m_armsIcon, m_airSolderIcon;
    CCSafeObject<CCLabelVQ> m_levelFont, m_marchName, m_marchNum;
};
