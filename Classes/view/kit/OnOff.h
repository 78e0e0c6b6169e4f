#pragma once
// The game's one switch. A finger that goes down on it flips it when it lifts, wherever that is.
//     OnOff::in(m_musicNode, isMusicOn, [](bool on) { setMusic(on); });
#include "Ext/GUI/Touchable.h"

class Sprite;

class OnOff : public Touchable<Node> {
public:
    // In the holder's middle, in place of the one that it has. A finger that drifts further than `slop` flips nothing; 0: it may go
    // anywhere.
    static OnOff* in(Node* holder, bool isOn, std::function<void(bool on)> flipped, float slop = 0);
    using Node::init;
    bool init(std::function<void(bool)> flipped, float slop);
    void show(bool on);  // tells nobody
    bool isOn() const { return m_isOn; }

    bool onTouchBegan(Touch* touch, Event*) override;
    void onTouchEnded(Touch* touch, Event*) override;

private:
    bool m_isOn = false;
    float m_slop = 0;
    std::function<void(bool)> m_flipped;
    CCSafeObject<Sprite> m_plate, m_knob;
};
