#pragma once
#include "view/kit/kit.h"

// Up to three rewards side by side, with names and counts.
class ChestUseViewCell : public LayoutCell<ChestUseViewCell> {
public:
    static constexpr Size kSize{570, 160};
    static std::vector<Rewards> rowsOf(const Rewards& rewards);

    bool init() override { return load("ChestUseViewCell"); }
    void setData(const Rewards& rewards);

private:
    BIND_ALL(m_cellChild1, m_cellChild2, m_cellChild3, m_nodeChest1, m_nodeChest2, m_nodeChest3, m_labCount1, m_labCount2, m_labCount3,
             m_labDes1, m_labDes2, m_labDes3);
    CCSafeObject<Node> m_cellChild1, m_cellChild2, m_cellChild3, m_nodeChest1, m_nodeChest2, m_nodeChest3;
    CCSafeObject<CCLabelVQ> m_labCount1, m_labCount2, m_labCount3, m_labDes1, m_labDes2, m_labDes3;
};
