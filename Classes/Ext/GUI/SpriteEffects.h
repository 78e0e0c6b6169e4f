#pragma once
// Sprites whose picture is changed while it is drawn.
#include "engine/scene/sprite.h"

class CCGraySprite : public Sprite {
public:
    static CCGraySprite* create(const std::string& file);
    static CCGraySprite* createWithSpriteFrame(SpriteFrame* frame);

    // --- for features to come; nobody uses these yet
    static CCGraySprite* createWithSpriteFrameName(const std::string& name);  // null when there is none
};

// Brightness, contrast and saturation.
class FilterSprite : public Sprite {
public:
    static FilterSprite* create(const std::string& file);
    static FilterSprite* create(const std::string& file, const Rect& rect);
    static FilterSprite* createWithSpriteFrame(SpriteFrame* frame);  // null for none
    void setParam(const Color3B& color, float brightness, float contrast, float saturation);
    void setFilterMat(const Mat4& matrix);
    const Mat4& getFilterMat() const { return m_matrix; }
    float getFilterOffset() const { return (1 - m_contrast) * 0.5f + m_brightness; }

    // --- for features to come; nobody uses these yet
    static FilterSprite* createWithSpriteFrameName(const std::string& name);

private:
    void refresh();
    Mat4 m_matrix;
    float m_brightness = 0, m_contrast = 1;
};

class SpriteBlur : public Sprite {
public:
    static SpriteBlur* create(const std::string& file);
    void setBlurSize(float pixels);
};

// Runs from one colour to another, along a vector.
class CCGradientSprite : public Sprite {
public:
    static CCGradientSprite* create(const std::string& file);
    static CCGradientSprite* createWithSpriteFrame(SpriteFrame* frame);
    using Sprite::setColor;
    virtual void setColor(const Color4B& start, const Color4B& end, const Vec2& vector);
    virtual Color3B getStartColor() const { return getColor(); }
    virtual void setStartColor(const Color3B& color) { setColor(color); }
    virtual Color3B getEndColor() const { return m_end; }
    virtual void setEndColor(const Color3B& color) { m_end = color; }
    virtual uint8_t getStartOpacity() const { return m_startOpacity; }
    virtual void setStartOpacity(uint8_t opacity) { m_startOpacity = opacity; }
    virtual uint8_t getEndOpacity() const { return m_endOpacity; }
    virtual void setEndOpacity(uint8_t opacity) { m_endOpacity = opacity; }
    virtual Vec2 getVector() const { return m_vector; }
    virtual void setVector(const Vec2& vector) { m_vector = vector; }
    virtual bool getCompressedInterpolation() const { return m_compressed; }
    virtual void setCompressedInterpolation(bool compressed) { m_compressed = compressed; }  // the corners have the pure colours
    void draw(Renderer& renderer, const Affine& transform) override;

private:
    Color3B m_end;
    uint8_t m_startOpacity = 255, m_endOpacity = 255;
    Vec2 m_vector;  // zero: the plain picture
    bool m_compressed = true;
};

// Drifting clouds, of a texture that repeats.
class CCCloudWaveSprite : public Sprite {
public:
    static CCCloudWaveSprite* create(const std::string& file);
    static CCCloudWaveSprite* create(SpriteFrame* frame);
    void draw(Renderer& renderer, const Affine& transform) override;
};

// A flag that waves from its pole, on the left.
class CCFlagWaveSprite : public Sprite {
public:
    static CCFlagWaveSprite* create(SpriteFrame* frame);
    void draw(Renderer& renderer, const Affine& transform) override;
};
