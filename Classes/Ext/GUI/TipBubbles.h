#pragma once
// Bubbles that explain something next to the thing itself.
#include "CCLabelVQ.h"
#include "LayoutView.h"

// A plain box with rich text that opens beside a point, on the side where it fits the window.
class CCAutoTipsNode : public Node {
public:
    static CCAutoTipsNode* create() { return createNode<CCAutoTipsNode>(); }
    bool show(const Vec2& point, Node* node = nullptr);  // in the node's points, without one in the window's; false: the text has no size
    void onEnter() override;

    const std::string& getContent() const { return m_content; }
    void setContent(const std::string& markup) { m_content = markup; }
    float getFontSize() const { return m_fontSize; }
    void setIsAutoHide(bool hide) { m_autoHide = hide; }  // after 2 seconds

    // --- for features to come; nobody uses these yet
    void setFontSize(float points) { m_fontSize = points; }
    Color4B getBackColor() const { return m_backColor; }
    void setBackColor(Color4B color) { m_backColor = color; }
    Color3B getFontColor() const { return m_fontColor; }
    void setFontColor(Color3B color) { m_fontColor = color; }
    Vec2 getPaddingLeftRight() const { return m_leftRight; }
    void setPaddingLeftRight(Vec2 padding) { m_leftRight = padding; }
    Vec2 getPaddingTopBottom() const { return m_topBottom; }
    void setPaddingTopBottom(Vec2 padding) { m_topBottom = padding; }
    bool getIsAutoHide() const { return m_autoHide; }

private:
    std::string m_content;
    float m_fontSize = 20;
    Color4B m_backColor{255, 255, 255, 255};
    Color3B m_fontColor{0, 0, 0};
    Vec2 m_leftRight{20, 20}, m_topBottom{20, 20};
    bool m_autoHide = false;
};

// Where the bubble lies, seen from its arrow.
enum AllianceIntroTip_Direction { kTipAbove = 0, kTipBelow = 1, kTipLeft = 2, kTipRight = 3 };

// A speech bubble with an arrow.
class AllianceIntroTip : public Node, public LayoutView {
public:
    // Of the layout's fixed size; the arrow points left when turned, else right.
    static AllianceIntroTip* create(bool arrowTurned, const Vec2& arrowPosition, const std::string& text) {
        return make<AllianceIntroTip>(arrowTurned, arrowPosition, text);
    }
    // As large as its text, with the arrow at the node's position. Width 0: one line. The offset moves the arrow along the edge.
    static AllianceIntroTip* createAutoAdjust(int direction, const std::string& text, float width = 0, float arrowOffset = 0);
    using Node::init;
    bool init(bool arrowTurned, const Vec2& arrowPosition, const std::string& text);

    void setText(const std::string& text);
    void setAnimationAndPlay(int hiddenSeconds, int shownSeconds);  // comes and goes for ever, beginning shown
    void playAnimation();
    void playAnimationOnetime(float seconds);                                                           // then it fades, and stays unseen
    void setAutoChangeText(const std::vector<std::string>& keys, int hiddenSeconds, int shownSeconds);  // one of them each time
    void changeText();
    void autoAjustLayout();  // the bubble beside its arrow
    void onExit() override;

private:
    void bindLayout(const Layout& layout) override;
    void initAutoAdjust(float width, float arrowOffset);
    void runOnParts(const std::function<Action*()>& action);
    CCSafeObject<Node> m_bg, m_arrow;
    CCSafeObject<CCLabelVQ> m_tip;
    std::vector<std::string> m_keys;
    int m_direction = kTipAbove, m_hiddenSeconds = 0, m_shownSeconds = 0;
    bool m_autoAdjusted = false;
};
