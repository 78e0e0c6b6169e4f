#pragma once
// A picture: a frame of a sheet, a file, or a part of a texture. Missing ones show white, with one log line.
#include "engine/gfx/renderer.h"
#include "engine/gfx/sprite_frame.h"
#include "engine/scene/node.h"

class Sprite : public Node {
public:
    static Sprite* create() { return createNode<Sprite>(); }
    static Sprite* create(const std::string& file);
    static Sprite* createWithSpriteFrameName(const std::string& name);
    static Sprite* createWithSpriteFrame(SpriteFrame* frame);
    static Sprite* createWithTexture(Texture* texture);
    static Sprite* createWithTexture(Texture* texture, const Rect& rect);

    bool init() override;
    virtual bool initWithTexture(Texture* texture, const Rect& rect, bool rotated = false);
    virtual bool initWithSpriteFrame(SpriteFrame* frame);

    virtual void setTexture(Texture* texture);
    Texture* getTexture() const { return m_texture; }
    // Pixels from the texture's upper left corner. Larger than the texture: it repeats, if it was told to.
    virtual void setTextureRect(const Rect& rect, bool rotated = false, Size untrimmed = {});
    const Rect& getTextureRect() const { return m_rect; }
    virtual void setSpriteFrame(SpriteFrame* frame);
    void setSpriteFrame(const std::string& name);
    SpriteFrame* getSpriteFrame() const { return m_frame; }

    void setFlippedX(bool flipped) { m_flipX = flipped; }
    void setFlippedY(bool flipped) { m_flipY = flipped; }
    bool isFlippedX() const { return m_flipX; }

    void setBlendFunc(BlendFunc blend) { m_blend = blend; }
    void setProgram(Program* program) { m_program = program; }  // null: the usual one
    void setUniforms(std::shared_ptr<const Uniforms> uniforms) { m_uniforms = std::move(uniforms); }
    void setGray(bool gray);
    bool isGray() const { return m_gray; }
    void setCulling(bool on) { m_culling = on; }  // off for what draws beyond its own rectangle

    void draw(Renderer& renderer, const Affine& transform) override;

protected:
    DrawState drawState() const { return {m_texture, m_program, m_blend, m_uniforms ? &m_uniforms : nullptr}; }
    Rect picturePlace() const;  // the trimmed picture within the content, in points
    Rect picturePart() const;   // of the texture, 0 to 1, flips included
    void fillCorners(Vertex* corners, const Affine& transform, uint32_t color) const;

    CCSafeObject<Texture> m_texture;
    CCSafeObject<SpriteFrame> m_frame;
    CCSafeObject<Program> m_program;
    std::shared_ptr<const Uniforms> m_uniforms;
    Rect m_rect;
    Vec2 m_trim;  // of the picture's middle from the content's middle
    BlendFunc m_blend = kBlendNormal;
    bool m_rotated = false, m_flipX = false, m_flipY = false, m_gray = false, m_culling = true;

private:
    friend class ProgressTimer;  // shows a part of one
    struct Edges;
    void fill(Vertex* corners, const Edges& edges, uint32_t color) const;
};
