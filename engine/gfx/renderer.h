#pragma once
// Takes what nodes draw and joins neighbours of the same texture, program and blend into one call.
// Nodes hand over corners that are transformed already; a back end executes the finished list: GLES, or a recorder without any GL.
#include "engine/base/geometry.h"
#include "engine/gfx/blend.h"
#include "engine/gfx/program.h"
#include "engine/gfx/texture.h"
#include <span>

struct Vertex {
    float x, y;      // points of the current space
    float u, v;      // of the texture, from its upper left corner
    uint32_t color;  // red lowest; premultiplied
};
inline uint32_t packColor(Color3B c, uint8_t alpha) {
    if (alpha == 255) return c.r | uint32_t(c.g) << 8 | uint32_t(c.b) << 16 | 0xFF000000;
    auto part = [alpha](uint8_t value) { return uint32_t(value * alpha + 127) / 255; };
    return part(c.r) | part(c.g) << 8 | part(c.b) << 16 | uint32_t(alpha) << 24;
}

struct DrawState {
    Texture* texture = nullptr;  // null: white
    Program* program = nullptr;  // null: textured, or with alpha when the texture has a twin
    BlendFunc blend = kBlendNormal;
    const std::shared_ptr<const Uniforms>* uniforms = nullptr;
    bool operator==(const DrawState&) const = default;
};

struct DrawCommand {
    enum Kind : uint8_t { quads, triangles, stencilBegin, stencilContent, stencilEnd, clear };
    Kind kind = quads;
    BlendFunc blend = kBlendNormal;
    float globalZ = 0;
    int clip = -1, space = 0, target = 0;  // places in the frame's lists; clip -1: none
    uint32_t first = 0, count = 0;         // vertices of quads, indices of triangles
    Color4F color;                         // of clear
    CCSafeObject<Texture> texture;
    CCSafeObject<Program> program;
    std::shared_ptr<const Uniforms> uniforms;
};

struct DrawList {
    std::vector<Vertex, Unfilled<Vertex>> vertices;
    std::vector<uint32_t> indices;  // of triangles
    std::vector<DrawCommand> commands;
    std::vector<Rect> clips;                     // window points
    std::vector<Mat4> spaces;                    // to clip coordinates; 0 is the plain view
    std::vector<CCSafeObject<Texture>> targets;  // 0, null: the screen
    std::vector<Size> targetSizes;               // points
    float time = 0;                              // seconds, for shaders
    void clearAll();
};

class DrawBackend {
public:
    virtual ~DrawBackend() = default;
    virtual void execute(DrawList& list, Size window) = 0;
    virtual std::shared_ptr<Pixels> readScreen() { return nullptr; }
    virtual std::shared_ptr<Pixels> readTexture(Texture*) { return nullptr; }
    virtual void resize(Size /*surface*/, Rect /*picture*/) {}  // pixels; what the picture leaves of the surface are bars
};

// Remembers the last frame's commands; for tests and measurements without GL.
class RecorderBackend : public DrawBackend {
public:
    void execute(DrawList& list, Size) override;
    int drawCalls() const;
    DrawList last;
};

class Renderer {
public:
    void begin(Size window, const Mat4& view, float time = 0);
    void finish(DrawBackend& backend);

    // Room for 4 vertices a quad, to be filled in place before the next call: lower left, lower right, upper left, upper right.
    Vertex* quads(const DrawState& state, int count = 1) {
        // Most pieces follow one of their own kind.
        if (m_goesOn && state == m_lastState && m_globalZ == m_lastZ) m_list.commands.back().count += uint32_t(4 * count);
        else beginQuads(state, count);
        return room(4 * size_t(count));
    }
    void quad(const DrawState& state, const Affine& t, const Rect& place, const Rect& part, uint32_t color);  // `part` from 0 to 1
    void triangles(const DrawState& state, std::span<const Vertex> vertices, std::span<const uint16_t> indices);
    void clear(Color4F color);

    // Nested ones intersect. Window points.
    void pushClip(const Rect& rect);
    void popClip();
    const Rect* clip() const { return m_clip < 0 ? nullptr : &m_list.clips[m_clip]; }

    // What is drawn between begin and content is the mask; not nested.
    void beginStencil(bool inverted);
    void beginStencilContent();
    void endStencil();

    // A space of its own for what is turned out of the plane.
    void pushSpace(const Mat4& toPlane);
    void popSpace();
    bool isPlain() const { return m_space == 0; }

    // Draws into a texture until popTarget; its points begin at the lower left corner.
    void pushTarget(Texture* target, Size points);
    void popTarget();

    // -1 draws under everything else. Of the node's own commands; not inherited.
    void setGlobalZ(float z) { m_globalZ = z; }

    // False for what lies wholly outside window and clip. In a space or a target of its own everything counts as visible.
    bool isVisible(const Rect& bounds) const {
        if (m_space != 0) return true;
        return bounds.intersectsRect({{}, m_window}) && (m_clip < 0 || bounds.intersectsRect(m_list.clips[size_t(m_clip)]));
    }

    int drawCalls() const { return m_drawCalls; }  // of the last finished frame
    size_t vertexCount() const { return m_vertexCount; }

private:
    DrawCommand& command(DrawCommand::Kind kind, const DrawState& state);
    void beginQuads(const DrawState& state, int count);
    Vertex* room(size_t count) {
        size_t first = m_vertexCount;
        m_vertexCount += count;
        auto& vertices = m_list.vertices;  // cut to size at the end, which leaves their memory
        if (m_vertexCount > vertices.size())
            vertices.resize(m_vertexCount <= vertices.capacity() ? vertices.capacity() : 2 * m_vertexCount);
        return m_list.vertices.data() + first;
    }
    DrawList m_list;
    DrawState m_lastState;
    float m_lastZ = 0;
    bool m_goesOn = false;  // the last command is one of quads, and nothing but its state decides whether more may join
    Size m_window;
    std::vector<int> m_clips, m_spaces, m_targets;  // stacks of what was there before
    int m_clip = -1, m_space = 0, m_target = 0;
    float m_globalZ = 0;
    bool m_sorted = true;
    int m_drawCalls = 0;
    size_t m_vertexCount = 0;
};
