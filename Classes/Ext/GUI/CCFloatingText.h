#pragma once
// A text that rises or sinks, fades and is gone: what a value changed by.
#include "CCLabelVQ.h"
#include "engine/scene/sprite.h"

enum FloatingTypeEnum { kFloatPlain = 0, kFloatGrowing = 1, kFloatBordered = 2, kFloatSinking = 3, kFloatBorderedSinking = 4 };

class CCFloatingText : public Sprite {
public:
    static CCFloatingText* create() { return createNode<CCFloatingText>(); }
    static CCFloatingText* create(const std::string& text, int fontSize);
    bool initWithString(const std::string& text);
    void setBG(const std::string& pictureName);
    void setColor(const Color3B& color) override;  // the text's
    void startAnimation();
    void removeObject() { removeFromParentAndCleanup(true); }

    // Of the types 0 and 1; the others have times of their own.
    virtual float getDuration() const { return m_duration; }
    virtual void setDuration(float seconds) { m_duration = seconds; }
    virtual float getActionScale() const { return m_actionScale; }
    virtual void setActionScale(float scale) { m_actionScale = scale; }
    virtual float getFadeOut() const { return m_fadeOut; }
    virtual void setFadeOut(float seconds) { m_fadeOut = seconds; }
    virtual float getDelay() const { return m_delay; }
    virtual void setDelay(float seconds) { m_delay = seconds; }
    virtual Vec2 getMoveBy() const { return m_moveBy; }
    virtual void setMoveBy(Vec2 offset) { m_moveBy = offset; }
    virtual FloatingTypeEnum getFloatingType() const { return m_type; }
    virtual void setFloatingType(FloatingTypeEnum type) { m_type = type; }

    // --- for features to come; nobody uses these yet
    void setCurValueStr(const std::string& text) { initWithString(text); }

private:
    std::string m_text;
    int m_fontSize = 32;
    CCSafeObject<CCLabelVQ> m_label;
    float m_duration = 0.5f, m_actionScale = 1.8f, m_fadeOut = 0.8f, m_delay = 0.5f;
    Vec2 m_moveBy{0, 30};
    FloatingTypeEnum m_type = kFloatPlain;
};
