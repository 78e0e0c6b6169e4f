#pragma once
// The upgrade window of the buildings whose adviser has a word to say each time; a frame beside him shows what the next level brings.
#include "UpgradeWindow.h"
#include "engine/scene/nine_slice.h"

class BuildUpgradeView2 : public UpgradeWindow {
public:
    static BuildUpgradeView2* create(int buildId, int pos = 0) { return make<BuildUpgradeView2>(buildId, pos); }
    static bool isFor(int type);  // the others open `BuildUpgradeView`
    using PopupBaseView::init;
    bool init(int buildId, int pos);

private:
    void bindLayout(const Layout& layout) override;
    void updateParasInfo(const FunBuildInfo& building) override;
    void npc() override;
    void setKuang(int lines, bool withHint);

    CCSafeObject<Node> m_npc, m_DialogueNode;
    CCSafeObject<CCLabelVQ> m_txtNPC;
    CCSafeObject<Scale9Sprite> m_CenterSprite;
};
