#pragma once
// Bars show an amount on a fixed track.
#include "engine/scene/clip.h"
#include "engine/scene/nine_slice.h"
#include "engine/ui/control_slider.h"

// A fill that grows from the left; a second one may shine through below it.
class CCProgressBar : public Node {
public:
    static CCProgressBar* create(Node* fill, Node* secondFill, Node* background, Size size);
    void setData(Node* fill, Node* secondFill, Node* background, Size size);
    void changeProgressBar(float width);                               // points of the fill that show
    void setBarOff(float x, float y) { m_window->setPosition(x, y); }  // from the background

private:
    CCSafeObject<ClipNode> m_window;
    Size m_whole;
};

// The game's slider: the progress picture stretches to the value.
class CCSliderBar : public ControlSlider {
public:
    static CCSliderBar* createSlider(Scale9Sprite* track, Sprite* progress, Sprite* thumb);
    void setProgressScaleX(float scale);  // at the greatest value; 0: as wide as the track

protected:
    void needsLayout() override;

private:
    float m_progressScale = 0;
};

// A row of stars; the last of those that are lit glows, and a new one pops.
class CCStarBar : public Node {
public:
    static CCStarBar* createStarBar(int count, bool centred);
    void setProgress(int stars, int value, bool full);
    bool isLit(int star) const { return m_holders[star]->isVisible(); }
    void onEnter() override;
    void onExit() override;

private:
    static constexpr int kEffects = 99;  // tag of a star's particle host
    void setInitAnim();
    void setOneStarUpAnim();

    int m_current = 0;  // 0: not set yet
    float m_value = 0;
    bool m_full = false;
    std::vector<CCSafeObject<Sprite>> m_lit;
    std::vector<CCSafeObject<Node>> m_holders;
};
