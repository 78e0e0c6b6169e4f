#pragma once
// A button. Each state may have a background, a title, its colour and a label; what a state lacks it takes from the normal one.
#include "engine/scene/nine_slice.h"
#include "engine/text/label.h"
#include "engine/ui/control.h"
#include <optional>

class ControlButton : public Control {
public:
    static ControlButton* create() { return createNode<ControlButton>(); }
    static ControlButton* create(Scale9Sprite* background);
    static ControlButton* create(Node* titleLabel, Scale9Sprite* background);
    static ControlButton* create(const std::string& title, const std::string& font, float fontSize);
    bool init() override;

    void setBackgroundSpriteForState(Scale9Sprite* sprite, ControlState state);

    void setTitleForState(const std::string& title, ControlState state);
    std::string getTitleForState(ControlState state) const { return shown(&Look::title, state).value_or(""); }
    void setTitleColorForState(Color3B color, ControlState state);
    Color3B getTitleColorForState(ControlState state) const { return shown(&Look::color, state).value_or(Color3B()); }
    void setTitleFontSize(float points);
    // A label of one's own. A `Label` gets the button's titles, others keep the text that they have.
    void setTitleLabelForState(Node* label, ControlState state);
    Node* getTitleLabelForState(ControlState state) const;  // null while it has neither label nor title
    Node* getTitleLabel() const { return getTitleLabelForState(getState()); }

    void setPreferredSize(const Size& size);  // 0: as large as background and title need
    const Size& getPreferredSize() const { return m_preferred; }
    void setContentSize(const Size& size) override { setPreferredSize(size); }
    void setAdjustBackgroundImage(bool fit);  // off: without a preferred size the background keeps its own, whatever the title
    void setEffectStr(const std::string& name) { m_sound = name; }  // played when pressed; empty: none
    static std::function<void(const std::string& name)> playSound;

    bool onTouchBegan(Touch*, Event*) override;
    void onTouchMoved(Touch*, Event*) override;
    void onTouchEnded(Touch*, Event*) override;
    void onTouchCancelled(Touch*, Event*) override;
    void onExit() override;
    void visit(Renderer& renderer, const Affine& parent, bool parentMoved) override;

protected:
    void needsLayout() override;

private:
    struct Look {
        CCSafeObject<Scale9Sprite> background;
        Size backgroundSize;  // its own
        CCSafeObject<Node> label;
        std::optional<std::string> title;
        std::optional<Color3B> color;
    };
    Look& look(ControlState state) { return m_looks[int(state) / 2]; }
    const Look& look(ControlState state) const { return m_looks[int(state) / 2]; }
    template <class T> const T& shown(T Look::* part, ControlState state) const {
        return look(state).*part ? look(state).*part : m_looks[0].*part;
    }
    Label* ownLabel();
    void show(CCSafeObject<Node>& place, Node* next, int z);
    void setPressed(bool pressed);
    void zoom(float seconds);

    Look m_looks[3];                           // by state / 2
    CCSafeObject<Node> m_background, m_title;  // those on show
    CCSafeObject<Label> m_ownLabel;            // for titles without a label of their own
    Size m_preferred;
    std::string m_font = "Helvetica_border.fnt", m_sound;
    float m_fontSize = 26, m_zoom = 1, m_drawnZoom = 1;
    bool m_fitBackground = true, m_pressed = false;
};
