#pragma once
// Troops or items that came: a figure in a coloured frame, "+count", and a light that sweeps it away. There is only one.
#include "Ext/GUI/FlyHint.h"

class FlyHint_new : public HintBase {
public:
    struct Gain {
        std::string icon, nameText, configId;  // soldier or item of the configuration
        int count = 0;
        bool centred = false, useDefault = false;
        float offset = 0;
    };
    static FlyHint_new* create(const Gain& gain);
    static void static_FlyHint(const std::string& icon, const std::string& title, const std::string& content, const std::string& nameText,
                               int count, const std::string& configId, bool centred, int kind, float time, float offset,
                               bool centreOnScreen = false, float heightRatio = 0, bool showTip = false);
    using Node::init;
    bool init(const Gain& gain);
    void showTipNode();
    void hideTipNode() { m_tipNode->setVisible(false); }

private:
    void bindLayout(const Layout& layout) override;
    void makeFigure(const Gain& gain);
    void sweep();
    CCSafeObject<CCLabelVQ> m_titleText, m_contentText, m_contentText_num, m_labTip;
    CCSafeObject<Node> m_picContainer, m_greennode, m_rednode, m_yelnode, m_bluenode, m_orangenode, m_tipNode, m_figure;
    CCSafeObject<Sprite> m_light_red, m_light_green, m_light_blue, m_light_orange;
    Sprite* m_light = nullptr;  // of the frame's colour
    Observers m_observers{this};
};
