#pragma once
// A button. Each state may have a background, a title, its colour and a label; what a state lacks it takes from the normal one.
#include "engine/ui/control.h"
#include "engine/scene/nine_slice.h"

class ControlButton : public Control {
public:
    static ControlButton* create() { return createNode<ControlButton>(); }
    static ControlButton* create(Scale9Sprite* background);
    static ControlButton* create(Node* titleLabel, Scale9Sprite* background);
    static ControlButton* create(const std::string& title, const std::string& font, float fontSize);
    bool init() override;

    void setBackgroundSpriteForState(Scale9Sprite* sprite, ControlState state);
    void setBackgroundSpriteFrameForState(SpriteFrame* frame, ControlState state);
    Scale9Sprite* getBackgroundSpriteForState(ControlState state) const;

    void setTitleForState(const std::string& title, ControlState state);
    const std::string& getTitleForState(ControlState state) const;
    const std::string& getCurrentTitle() const { return getTitleForState(getState()); }
    void setTitleColorForState(Color3B color, ControlState state);
    Color3B getTitleColorForState(ControlState state) const;
    void setTitleFont(const std::string& font);  // a bitmap font's file or a face, for all states
    void setTitleFontSize(float points);
    float getTitleFontSize() const { return m_fontSize; }
    // A label of one's own. A `Label` gets the button's titles, others keep the text that they have.
    void setTitleLabelForState(Node* label, ControlState state);
    Node* getTitleLabelForState(ControlState state) const;
    Node* getTitleLabel() const { return getTitleLabelForState(getState()); }

    void setPreferredSize(const Size& size);  // 0: as large as background and title need
    const Size& getPreferredSize() const { return m_preferred; }
    void setContentSize(const Size& size) override { setPreferredSize(size); }
    void setAdjustBackgroundImage(bool fit);  // off: the background keeps its own size, whatever the title
    void setZoomOnTouchDown(bool zoom) { m_zoom = zoom; }
    void setEffectStr(const std::string& name) { m_sound = name; }  // played when pressed; empty: none
    const std::string& getEffectStr() const { return m_sound; }
    static std::function<void(const std::string& name)> playSound;

    void setEnabled(bool enabled) override;
    void setHighlighted(bool highlighted) override;
    bool onTouchBegan(Touch*, Event*) override;
    void onTouchMoved(Touch*, Event*) override;
    void onTouchEnded(Touch*, Event*) override;
    void onTouchCancelled(Touch*, Event*) override;
    void onExit() override;

protected:
    void needsLayout() override;

private:
    struct Look {
        CCSafeObject<Scale9Sprite> background;
        CCSafeObject<Node> label;
        std::string title;
        Color3B color;
        bool hasTitle = false, hasColor = false;
    };
    Look& look(ControlState state) { return m_looks[int(state) / 2]; }
    const Look& look(ControlState state) const { return m_looks[int(state) / 2]; }
    void show(Node* shown, CCSafeObject<Node>& place, int z);
    void zoom(bool in);

    Look m_looks[3];  // by state / 2
    CCSafeObject<Node> m_face;   // what zooms: background and title
    CCSafeObject<Node> m_background, m_title;  // those shown
    Size m_preferred;
    std::string m_font, m_sound;
    float m_fontSize = 26;
    bool m_zoom = true, m_fitBackground = true, m_pressed = false;
};
