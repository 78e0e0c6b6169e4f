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
    void setCurValueStr(const std::string& text) { initWithString(text); }
    void setBG(const std::string& pictureName);
    void setColor(const Color3B& color) override;  // the text's
    void startAnimation();
    void removeObject() { removeFromParentAndCleanup(true); }

    void setFloatingType(FloatingTypeEnum type) { m_type = type; }

private:
    std::string m_text;
    int m_fontSize = 32;
    CCSafeObject<CCLabelVQ> m_label;
    FloatingTypeEnum m_type = kFloatPlain;
};
