#pragma once
// Banners that report a result or an error: they open, stay a few seconds and fold away. Above windows and HUD; they take no touches.
#include "CCLabelVQ.h"
#include "LayoutView.h"
#include "OnScreen.h"

// What the three kinds share.
class HintBase : public Node, public LayoutView {
public:
    void removeSelf();  // before its time

protected:
    void place(float y);                            // on the level of hints, in the middle
    void openAndFold(FiniteTimeAction* meanwhile);  // then it goes
    Node* makePicture(const std::string& icon, bool useDefault, int type);
};

// The common hint. A new one takes the place of the one of the same kind. A colour before the text ("#FF0000", "#FFFF00" or
// "#00FF00") picks the frame.
class FlyHint : public HintBase {
public:
    // Null while the chat screen covers the game: it shows the hint itself.
    static FlyHint* create(const std::string& icon, const std::string& title, const std::string& content, int kind, float time,
                           float offset, bool useDefault, const std::string& headUrl);
    using Node::init;
    bool init(const std::string& icon, const std::string& title, const std::string& content, bool useDefault, const std::string& headUrl);
    int kind() const { return m_kind; }
    std::string content() const { return m_contentText->getString(); }

private:
    void bindLayout(const Layout& layout) override;
    void show(float time, float offset);
    int m_kind = 0;
    CCSafeObject<CCLabelVQTTF> m_titleText, m_contentText;
    CCSafeObject<Node> m_picContainer, m_greennode, m_rednode, m_yelnode;
    CCSafeObject<Sprite> m_flyHeadSpr;
};

// The plainer one: it replaces nothing.
class FlyHintNew : public HintBase {
public:
    static FlyHintNew* create(const std::string& icon, const std::string& title, const std::string& content, float time, bool useDefault,
                              const std::string& headUrl);
    using Node::init;
    bool init(const std::string& icon, const std::string& title, const std::string& content, bool useDefault, const std::string& headUrl);

private:
    void bindLayout(const Layout& layout) override;
    CCSafeObject<CCLabelVQTTF> m_titleText, m_contentText;
    CCSafeObject<Node> m_picNode;
};

// Troops or items that came: a figure in a coloured frame, "+count", and a light that sweeps it away. There is only one.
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

// As features call them. The first stands at 80 % of the window's height.
FlyHint* flyHint(const std::string& icon, const std::string& title, const std::string& content, int kind = 0, float time = 3,
                 float offset = 0, const std::string& headUrl = "");
FlyHint* flyHintWithDefault(const std::string& icon, const std::string& title, const std::string& content, int kind = 0, float time = 3,
                            float offset = 0);
FlyHintNew* flyHintNew(const std::string& icon, const std::string& title, const std::string& content, float time = 3, float heightRatio = 0,
                       const std::string& headUrl = "");
