#pragma once
// Banners that report a result or an error: they open, stay a few seconds and fold away. Above windows and HUD; they take no touches.
// Features show them by `toast` (Ext/tell.h), or with a picture and more by `CCCommonUtils::flyHint` and its like (Ext/utils/uiUtils.h).
#include "CCLabelVQ.h"
#include "LayoutView.h"
#include "OnScreen.h"

class HintBase : public Node, public LayoutView {
public:
    void removeSelf();  // before its time

protected:
    void place(float y);                            // on the level of hints, in the middle
    void openAndFold(FiniteTimeAction* meanwhile);  // then it goes
    // Above the last touch, or as far below where the screen ends.
    static float besideTouch(float distance, float offset = 0);
};

// A heading, a text, and a picture or a player's own.
class TextHint : public HintBase {
public:
    std::string content() const { return m_contentText->getString(); }

protected:
    void setTexts(const std::string& title, const std::string& content);
    void addPicture(Node* holder, const std::string& icon, bool useDefault, int type = 0);  // without an icon, none
    void addHead(Node* holder, const std::string& url);                                     // likewise
    void stayFor(float seconds);
    CCSafeObject<CCLabelVQTTF> m_titleText, m_contentText;
};

// The common hint. A new one takes the place of the one of the same kind. A colour before the text ("#FF0000", "#FFFF00" or
// "#00FF00") picks the frame.
class FlyHint : public TextHint {
public:
    // Null while the chat screen covers the game: it shows the hint itself.
    static FlyHint* create(const std::string& icon, const std::string& title, const std::string& content, int kind, float time,
                           float offset, bool useDefault, const std::string& headUrl);
    using Node::init;
    bool init(const std::string& icon, const std::string& title, const std::string& content, bool useDefault, const std::string& headUrl);

private:
    void bindLayout(const Layout& layout) override;
    void show(float time, float offset);
    int m_kind = 0;
    CCSafeObject<Node> m_picContainer, m_greennode, m_rednode, m_yelnode;
    CCSafeObject<Sprite> m_flyHeadSpr;
};

// The plainer one: it replaces nothing.
class FlyHintNew : public TextHint {
public:
    static FlyHintNew* create(const std::string& icon, const std::string& title, const std::string& content, float time, bool useDefault,
                              const std::string& headUrl);
    using Node::init;
    bool init(const std::string& icon, const std::string& title, const std::string& content, bool useDefault, const std::string& headUrl);

private:
    void bindLayout(const Layout& layout) override;
    CCSafeObject<Node> m_picNode;
};
