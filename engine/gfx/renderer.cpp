/*
 * Gathers a frame's drawing in one list and hands it to a back end. After begin(), drawing goes
 * through command(), which lengthens the last command or appends one with the current clip, space
 * and target; finish() then sorts, has missing pixels read and executes. Commands name clips,
 * spaces and targets by their places in the frame's lists. So a pop just restores the earlier
 * place and leaves the entry for the commands that use it.
 */
#include "renderer.h"
#include "decoders.h"
#include <algorithm>

// The vertices are left out on purpose: begin() sets their count to 0 and room() hands out the old
// memory again.
void DrawList::clearAll() {
    indices.clear();
    commands.clear();
    clips.clear();
    spaces.clear();
    targets.clear();
    targetSizes.clear();
}

void Renderer::begin(Size window, const Mat4& view, float time) {
    m_list.clearAll();
    m_list.time = time;
    m_vertexCount = 0;
    // Place 0 of sizes, spaces and targets is the screen with its plain view; `m_space` and
    // `m_target` start there.
    m_list.targetSizes.push_back(window);
    m_list.spaces.push_back(view);
    m_list.targets.emplace_back();
    m_window = window;
    m_clips.clear();
    m_spaces.clear();
    m_targets.clear();
    m_clip = -1;
    m_space = m_target = 0;
    m_goesOn = false;
    m_globalZ = 0;
    m_sorted = true;
}

void Renderer::finish(DrawBackend& backend) {
    // Stable, so that commands of equal z stay in the order they were drawn. They can move freely,
    // because `first` and `count` say where their vertices or indices lie.
    if (!m_sorted)
        std::stable_sort(m_list.commands.begin(), m_list.commands.end(), [](const DrawCommand& a, const DrawCommand& b) {
            return a.globalZ < b.globalZ;
        });
    // Quads and triangles stand first in the enum, so stencil steps and clears are not counted.
    m_drawCalls =
        int(std::count_if(m_list.commands.begin(), m_list.commands.end(), [](auto& c) { return c.kind <= DrawCommand::triangles; }));
    // room() stretches the vector to its whole capacity; the back end should see just what was
    // filled.
    m_list.vertices.resize(m_vertexCount);
    std::vector<Texture*> missing;
    for (const DrawCommand& command : m_list.commands) {
        Texture* texture = command.texture;
        texture->lastDrawn = m_list.time;
        // A texture can stand here several times, once for each command that shows it;
        // fetchPixels() drops the repeats.
        if (!texture->isHeld() && !texture->file.empty()) missing.push_back(texture);
    }
    if (!missing.empty()) fetchPixels(std::move(missing));
    backend.execute(m_list, m_window);
    m_list.commands.clear();  // lets go of the textures
    m_list.targets.clear();
}

DrawCommand& Renderer::command(DrawCommand::Kind kind, const DrawState& state) {
    // Ends the short cut in quads(), which would otherwise add vertices to a command that is no
    // longer the last. beginQuads() opens it again afterwards.
    m_goesOn = false;
    Texture* texture = state.texture ? state.texture : Texture::white();
    Program* program = state.program ? state.program : texture->getAlphaTexture() ? programs::withAlpha() : programs::textured();
    const Uniforms* uniforms = state.uniforms ? state.uniforms->get() : nullptr;
    // What is drawn into a texture comes before all that may show it, then the screen is cleared.
    float globalZ = m_target ? -1000 : kind == DrawCommand::clear ? -999 : m_globalZ;
    // Comparing with the last command is enough: z values 0, 2, 1 clear the flag at the 1, and one
    // such step makes finish() sort.
    if (!m_list.commands.empty() && m_list.commands.back().globalZ > globalZ) m_sorted = false;
    if (!m_list.commands.empty() && kind <= DrawCommand::triangles) {
        // Joining works because pieces of the same kind lie one behind the other in the vertices
        // or indices. Uniforms are compared by address, so equal values in two objects still make
        // two commands.
        DrawCommand& last = m_list.commands.back();
        if (last.kind == kind && last.texture.get() == texture && last.blend == state.blend && last.program.get() == program &&
            last.clip == m_clip && last.space == m_space && last.target == m_target && last.globalZ == globalZ &&
            last.uniforms.get() == uniforms)
            return last;
    }
    DrawCommand& next = m_list.commands.emplace_back();
    next.kind = kind;
    next.blend = state.blend;
    next.globalZ = globalZ;
    next.clip = m_clip;
    next.space = m_space;
    next.target = m_target;
    next.texture = texture;
    next.program = program;
    if (uniforms) next.uniforms = *state.uniforms;
    // Read before the caller adds its vertices or indices, so command() has to come before room().
    next.first = uint32_t(kind == DrawCommand::triangles ? m_list.indices.size() : m_vertexCount);
    return next;
}

void Renderer::beginQuads(const DrawState& state, int count) {
    command(DrawCommand::quads, state).count += uint32_t(4 * count);
    m_lastState = state;
    m_lastZ = m_globalZ;
    m_goesOn = true;
}

void Renderer::quad(const DrawState& state, const Affine& t, const Rect& place, const Rect& part, uint32_t color) {
    Vertex* corner = quads(state);
    // The origin takes the whole transform, the two edges just its turning and scaling.
    // Untransformed, a place at 10,20 of size 30 x 40 gives the corners 10,20, 40,20, 10,60 and
    // 40,60. The lower ones take `low`, because v counts downwards.
    Vec2 origin = t * place.origin;
    Vec2 right{t.a * place.size.width, t.b * place.size.width}, up{t.c * place.size.height, t.d * place.size.height};
    float left = part.getMinX(), top = part.getMinY(), far = part.getMaxX(), low = part.getMaxY();
    corner[0] = {origin.x, origin.y, left, low, color};
    corner[1] = {origin.x + right.x, origin.y + right.y, far, low, color};
    corner[2] = {origin.x + up.x, origin.y + up.y, left, top, color};
    corner[3] = {origin.x + right.x + up.x, origin.y + right.y + up.y, far, top, color};
}

void Renderer::triangles(const DrawState& state, std::span<const Vertex> vertices, std::span<const uint16_t> indices) {
    command(DrawCommand::triangles, state).count += uint32_t(indices.size());
    // Indices come counted from the caller's own first vertex. With 8 vertices in the list, 0 1 2
    // become 8 9 10; the count must be taken before room() raises it.
    uint32_t first = uint32_t(m_vertexCount);
    std::copy(vertices.begin(), vertices.end(), room(vertices.size()));
    for (uint16_t index : indices) m_list.indices.push_back(first + index);
}

void Renderer::clear(Color4F color) { command(DrawCommand::clear, {}).color = color; }

void Renderer::pushClip(const Rect& rect) {
    m_clips.push_back(m_clip);
    // Stored already cut by the clip around it, so a command needs a single place and no walk
    // through the stack.
    m_list.clips.push_back(m_clip < 0 ? rect : rect.intersection(m_list.clips[m_clip]));
    m_clip = int(m_list.clips.size()) - 1;
    m_goesOn = false;
}

void Renderer::popClip() {
    // Needs its push: back() of an empty vector is undefined. The same goes for the other pops.
    m_clip = m_clips.back();
    m_goesOn = false;
    m_clips.pop_back();
}

// `count` carries the flag here, 1 for inverted, and not a number of vertices.
void Renderer::beginStencil(bool inverted) { command(DrawCommand::stencilBegin, {}).count = inverted; }
void Renderer::beginStencilContent() { command(DrawCommand::stencilContent, {}); }
void Renderer::endStencil() { command(DrawCommand::stencilEnd, {}); }

void Renderer::pushSpace(const Mat4& toPlane) {
    m_spaces.push_back(m_space);
    m_list.spaces.push_back(m_list.spaces[m_space] * toPlane);
    m_space = int(m_list.spaces.size()) - 1;
    m_goesOn = false;
}

void Renderer::popSpace() {
    m_space = m_spaces.back();
    m_goesOn = false;
    m_spaces.pop_back();
}

void Renderer::pushTarget(Texture* target, Size points) {
    m_targets.push_back(m_target);
    m_list.targets.emplace_back(target);
    m_list.targetSizes.push_back(points);
    m_target = int(m_list.targets.size()) - 1;
    m_clips.push_back(m_clip);
    // Window clips mean nothing inside a texture, and the new space is not multiplied with the
    // outer one. Clip and space go on their stacks as well, so whatever is pushed inside must be
    // popped before popTarget().
    m_clip = -1;
    m_spaces.push_back(m_space);
    m_list.spaces.push_back(Mat4::orthographic(points.width, points.height));
    m_space = int(m_list.spaces.size()) - 1;
    m_goesOn = false;
}

void Renderer::popTarget() {
    m_target = m_targets.back();
    m_goesOn = false;
    m_targets.pop_back();
    popClip();
    popSpace();
}

// A copy, because finish() empties the commands and targets of its own list right afterwards.
void RecorderBackend::execute(DrawList& list, Size) { last = list; }
int RecorderBackend::drawCalls() const {
    return int(
        std::count_if(last.commands.begin(), last.commands.end(), [](const DrawCommand& c) { return c.kind <= DrawCommand::triangles; }));
}
