#pragma once
// Two small windows about what the city doesn't have yet. A tap beside them closes them.
#include "Ext/GUI/WindowKit.h"

std::string unlockPicture(const std::string& id);  // the frame of a building, soldier, trap or other thing that a level opens

// What a locked building or special thing of the city is, and which buildings open it.
class Show424000TipView : public PopupBaseView {
public:
    static Show424000TipView* create(int id) { return make<Show424000TipView>(id); }  // a building type, or a special thing's id
    using PopupBaseView::init;
    bool init(int id);

private:
    void bindLayout(const Layout& layout) override;
    void initInforBuilding(int type);
    void initInforNotBuilding(int id);

    CCSafeObject<Node> m_sprBG;
    CCSafeObject<CCLabelVQ> m_lockLabel, m_desLabel;
};

// Picture, name and description of one thing that a level opens.
class UpgradeUnlockDetailView : public PopupBaseView {
public:
    static UpgradeUnlockDetailView* create(const std::string& id, int mode) {
        return make<UpgradeUnlockDetailView>(id, mode);
    }  // mode 1: with the troops' pictures
    using PopupBaseView::init;
    bool init(const std::string& id, int mode);

private:
    void bindLayout(const Layout& layout) override;
    void showPicture(const std::string& id);

    CCSafeObject<Node> m_iconNode, m_touchNode, m_bgNode;
    CCSafeObject<CCLabelVQ> m_nameLable, m_desLable;
};
