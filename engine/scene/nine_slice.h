#pragma once
// A picture that stretches: its corners keep their size, its edges grow one way, its middle both.
#include "engine/scene/sprite.h"

class Scale9Sprite : public Sprite {
public:
    static Scale9Sprite* create() { return createNode<Scale9Sprite>(); }
    static Scale9Sprite* create(const std::string& file, const Rect& capInsets = {});
    static Scale9Sprite* createWithSpriteFrame(SpriteFrame* frame, const Rect& capInsets = {});

    void setSpriteFrame(SpriteFrame* frame) override;  // keeps the size
    using Sprite::setSpriteFrame;
    // The middle part in pixels of the full picture, from its upper left corner; empty: thirds.
    void setCapInsets(const Rect& insets) { m_insets = insets; }
    void setInsets(float left, float right, float top, float bottom);
    void setPreferredSize(const Size& size) { setContentSize(size); }
    const Size& getPreferredSize() const { return getContentSize(); }
    void draw(Renderer& renderer, const Affine& transform) override;

    // --- for features to come; nobody uses these yet
    static Scale9Sprite* createWithSpriteFrameName(const std::string& name, const Rect& capInsets = {});

private:
    Rect m_insets;
    Size m_original;  // of the picture
};
