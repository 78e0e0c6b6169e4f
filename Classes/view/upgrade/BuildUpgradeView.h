#pragma once
// The upgrade window of most buildings, and the one that builds new ones. A row that asks for another building turns it to that one,
// so it can show every type.
#include "UpgradeWindow.h"

struct Gain;

class BuildUpgradeView : public UpgradeWindow {
public:
    static BuildUpgradeView* create(int buildId, int pos = 0) { return make<BuildUpgradeView>(buildId, pos); }
    using PopupBaseView::init;
    bool init(int buildId, int pos);
    void onShown() override;
    static float spotHeight();  // on the screen, where the city is to show the building

private:
    // The nodes of one value.
    struct GainNodes {
        CCSafeObject<Node> node;
        CCSafeObject<CCLabelVQ> title, now, change;
        void show(const Gain* gain) const;  // null: hides it
    };

    void bindLayout(const Layout& layout) override;
    void updateParasInfo(const FunBuildInfo& building) override;
    void npc() override;
    void showGains(const std::vector<Gain>& rows, const std::vector<Gain>& panels);
    void showUnlocks(const std::vector<std::string>& ids);
    void showUnit();

    std::array<GainNodes, 4> m_rows, m_panels;
    CCSafeObject<Node> m_kuang, m_requestlabel, npcNode, m_npcDialogNode;
    CCSafeObject<CCLabelVQ> m_unitLabel, m_npcDialogLable;
};
