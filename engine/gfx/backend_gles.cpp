/*
 * Carries out a list of draw commands with OpenGL ES 2 and reads pictures back from the screen or
 * from a texture. execute() uploads the list's vertices at once, then takes the commands in order,
 * sets target, clip, program, uniforms, blend and textures as needed, and draws with 16-bit
 * indices. What GL was told last is kept in members and forgotten at the start of a list, so a GL
 * state changed past these members within a list goes unnoticed. Textures and programs get their
 * GL objects on first use, and again once a new backend has counted the context number up.
 */
#include "backend_gles.h"
#include "decoders.h"
#include "engine/base/log.h"
#include "stores.h"
#define GL_GLEXT_PROTOTYPES
#include <GLES2/gl2.h>
#include <GLES2/gl2ext.h>

namespace {
constexpr GLsizei kQuadsInCall = 16384;  // as many as 16-bit indices reach

// A shader that does not compile is logged and still returned, so the caller has a name to attach
// and delete in either case.
GLuint compileShader(GLenum kind, const std::string& text, const std::string& name) {
    GLuint shader = glCreateShader(kind);
    const char* source = text.c_str();
    glShaderSource(shader, 1, &source, nullptr);
    glCompileShader(shader);
    GLint fine = 0;
    glGetShaderiv(shader, GL_COMPILE_STATUS, &fine);
    if (!fine) {
        char message[500] = "";
        glGetShaderInfoLog(shader, sizeof message, nullptr, message);
        logError("shader {}: {}", name, message);
    }
    return shader;
}

// Deletes the GL names that have gathered in glNames(), holding its mutex while it does. It needs
// the context current, which is why execute() calls it on the drawing thread before it makes new
// objects.
void freeNames() {
    GlNames& names = glNames();
    std::lock_guard lock(names.mutex);
    if (!names.textures.empty()) glDeleteTextures(GLsizei(names.textures.size()), names.textures.data());
    if (!names.frames.empty()) glDeleteFramebuffers(GLsizei(names.frames.size()), names.frames.data());
    for (unsigned program : names.programs) glDeleteProgram(program);
    names.textures.clear();
    names.frames.clear();
    names.programs.clear();
}

// Reads from whichever frame buffer the caller has bound. GL hands over the lowest row first,
// while Pixels start with the top row, so the rows are copied in reverse: for a height of 3 the
// loop takes rows 2, 1 and 0.
std::shared_ptr<Pixels> readPixels(int width, int height) {
    auto pixels = std::make_shared<Pixels>();
    pixels->width = width;
    pixels->height = height;
    size_t row = size_t(width) * 4;
    std::vector<uint8_t> upward(row * height);
    glPixelStorei(GL_PACK_ALIGNMENT, 1);
    glReadPixels(0, 0, width, height, GL_RGBA, GL_UNSIGNED_BYTE, upward.data());
    pixels->bytes.reserve(upward.size());
    for (int y = height; y-- > 0;) pixels->bytes.insert(pixels->bytes.end(), &upward[y * row], &upward[y * row] + row);
    return pixels;
}
}

// Belongs to one GL context, which must be current when it is made, used and destroyed, as the
// destructor deletes buffers in it.
class GlesBackend : public DrawBackend {
public:
    GlesBackend(int width, int height) : m_width(width), m_height(height) {
        {
            GlNames& names = glNames();
            std::lock_guard lock(names.mutex);
            // The new number makes isKnown() fail for stores of earlier contexts, so their
            // textures and programs are built again when next used.
            ++names.context;
            // Dropped without deleting: the names came from an earlier context, and in this one
            // the same numbers may come to stand for other objects.
            names.textures.clear();
            names.frames.clear();
            names.programs.clear();
        }
        GLint screen = 0;
        // The screen need not be frame buffer 0, so the one bound at this moment is remembered and
        // bound again later.
        glGetIntegerv(GL_FRAMEBUFFER_BINDING, &screen);
        m_screen = GLuint(screen);
        glGetIntegerv(GL_MAX_TEXTURE_SIZE, &m_longestSide);
        auto* extensions = reinterpret_cast<const char*>(glGetString(GL_EXTENSIONS));
        m_takesEtc1 = extensions && std::strstr(extensions, "GL_OES_compressed_ETC1_RGB8_texture");

        std::vector<uint16_t> corners;
        // Each quad is two triangles that share corners 1 and 2, so its vertices must come in
        // zigzag order. The second quad gets 4 5 6 6 5 7, and the last one starts at 65532 and
        // ends at 65535, the highest 16-bit index.
        for (int i = 0; i < kQuadsInCall * 4; i += 4)
            for (int corner : {0, 1, 2, 2, 1, 3}) corners.push_back(uint16_t(i + corner));
        glGenBuffers(1, &m_quadIndices);
        glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, m_quadIndices);
        glBufferData(GL_ELEMENT_ARRAY_BUFFER, GLsizeiptr(corners.size() * 2), corners.data(), GL_STATIC_DRAW);
        glGenBuffers(1, &m_vertices);
    }
    ~GlesBackend() override {
        glDeleteBuffers(1, &m_quadIndices);
        glDeleteBuffers(1, &m_vertices);
    }
    // Only stores the values. The viewport follows at the next execute(), which forgets the target
    // and so sets it anew; readScreen() uses the surface size, not the picture.
    void resize(Size surface, Rect picture) override {
        m_width = int(surface.width);
        m_height = int(surface.height);
        m_picture = picture;
    }

    // The list must stay alive and unchanged until this returns, since m_list points to it for the
    // helpers.
    void execute(DrawList& list, Size) override {
        freeNames();
        m_list = &list;
        forgetState();
        glBindBuffer(GL_ARRAY_BUFFER, m_vertices);
        glBufferData(GL_ARRAY_BUFFER, GLsizeiptr(list.vertices.size() * sizeof(Vertex)), list.vertices.data(), GL_STREAM_DRAW);
        for (const DrawCommand& command : list.commands) {
            // The target comes before the clip: it sets the scale that useClip() needs and makes
            // it set the scissor box again. Both come before the command itself, as glClear()
            // keeps to the scissor box too.
            useTarget(command.target);
            useClip(command);
            switch (command.kind) {
                case DrawCommand::quads:
                    useState(command);
                    drawQuads(command);
                    break;
                case DrawCommand::triangles:
                    useState(command);
                    drawTriangles(command);
                    break;
                case DrawCommand::clear:
                    glClearColor(command.color.r, command.color.g, command.color.b, command.color.a);
                    glClear(GL_COLOR_BUFFER_BIT);
                    break;
                // From here until stencilContent, what is drawn leaves no colour and writes 1 into
                // the stencil, which marks the shape.
                case DrawCommand::stencilBegin:
                    glEnable(GL_STENCIL_TEST);
                    glClear(GL_STENCIL_BUFFER_BIT);
                    glStencilFunc(GL_ALWAYS, 1, 1);
                    glStencilOp(GL_KEEP, GL_KEEP, GL_REPLACE);
                    glColorMask(false, false, false, false);
                    // For this kind of command the count is no number of vertices but tells
                    // whether to draw outside the shape instead of inside.
                    m_isInverted = command.count;
                    break;
                case DrawCommand::stencilContent:
                    // Content passes where the stencil holds 1, or where it does not if inverted.
                    // The stencil is kept as it is, so overlapping content does not change the
                    // shape.
                    glStencilFunc(m_isInverted ? GL_NOTEQUAL : GL_EQUAL, 1, 1);
                    glStencilOp(GL_KEEP, GL_KEEP, GL_KEEP);
                    glColorMask(true, true, true, true);
                    break;
                case DrawCommand::stencilEnd: glDisable(GL_STENCIL_TEST); break;
            }
        }
        // Leaves the screen bound for whoever comes next. It has to precede the reset of m_list,
        // in which useTarget() looks up the target.
        useTarget(0);
        m_list = nullptr;
    }

    std::shared_ptr<Pixels> readScreen() override {
        glBindFramebuffer(GL_FRAMEBUFFER, m_screen);
        auto pixels = readPixels(m_width, m_height);
        // Cut holes show what is behind the window: nothing.
        for (size_t i = 3; i < pixels->bytes.size(); i += 4) pixels->bytes[i] = 255;
        return pixels;
    }

    std::shared_ptr<Pixels> readTexture(Texture* texture) override {
        // A texture that is no target needs no GL here: its pixels are returned if still held,
        // otherwise its file is decoded again, since upload() lets go of pixels that have a file.
        // With neither, the result is null.
        if (!texture->m_target) return texture->pixels ? texture->pixels : texture->file.empty() ? nullptr : decodeFile(texture->file);
        if (!isKnown(texture)) return nullptr;  // nothing was drawn into it yet
        glBindFramebuffer(GL_FRAMEBUFFER, texture->store->frame);
        auto pixels = readPixels(texture->m_width, texture->m_height);
        glBindFramebuffer(GL_FRAMEBUFFER, m_screen);
        return pixels;
    }

private:
    // What GL was told last, so that it is told only what changes.
    void forgetState() {
        m_program = nullptr;
        m_uniforms = nullptr;
        m_bound[0] = m_bound[1] = nullptr;
        // 0xFFFF is no blend factor and a negative number is no index of a target or space, so the
        // first command that needs one of them sets it.
        m_blend = {0xFFFF, 0xFFFF};
        m_clip = m_target = m_space = -2;
        // Larger than the first vertex of a command, so drawQuads() sets the vertex pointers
        // before its first call.
        m_firstVertex = UINT32_MAX;
        // Other code may have used the context since the last list, so the switches this class
        // relies on are set again each time.
        glDisable(GL_DEPTH_TEST);
        glDisable(GL_CULL_FACE);
        glDisable(GL_DITHER);
        glDisable(GL_STENCIL_TEST);
        glColorMask(true, true, true, true);
        glEnable(GL_BLEND);
        glBindBuffer(GL_ARRAY_BUFFER, m_vertices);
        glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, m_quadIndices);
        // The same numbers 0 to 2 are given to the shader inputs in useProgram() and to the
        // pointers in countFrom().
        for (GLuint i = 0; i < 3; ++i) glEnableVertexAttribArray(i);
    }

    // A store from an earlier context is still there but its names mean nothing in this one, so
    // having a store is not enough.
    bool isKnown(const Texture* texture) const { return texture->store && texture->store->context == glNames().context; }

    void useTarget(int target) {
        if (m_target == target) return;
        m_target = target;
        // Scissor boxes are in pixels of the target, so the same clip number gives another box
        // after a switch.
        m_clip = -2;
        Texture* texture = m_list->targets[target];
        // m_points is the target's size in the units of the clips, m_pixels its size in pixels;
        // useClip() scales by their ratio.
        m_points = m_list->targetSizes[target];
        if (!texture) {
            glBindFramebuffer(GL_FRAMEBUFFER, m_screen);
            m_corner = m_picture.origin;
            m_pixels = m_picture.size;
            glViewport(int(m_corner.x), int(m_corner.y), int(m_pixels.width), int(m_pixels.height));
            return;
        }
        // Made on first use, or made again and blank after the context was replaced.
        if (!isKnown(texture)) makeTarget(texture);
        glBindFramebuffer(GL_FRAMEBUFFER, texture->store->frame);
        glViewport(0, 0, texture->m_width, texture->m_height);
        m_corner = {};
        m_pixels = texture->getContentSize();
    }

    // Gives the texture a new store with a frame buffer that draws into it. The texture ends up
    // bound to unit 0.
    void makeTarget(Texture* texture) {
        auto store = std::make_shared<Texture::Store>();
        texture->store = store;
        glGenTextures(1, &store->texture);
        bind(0, texture);
        // Zeros make the target start out transparent; without data its content would be
        // undefined.
        std::vector<uint8_t> clear(size_t(texture->m_width) * texture->m_height * 4);
        glTexImage2D(GL_TEXTURE_2D, 0, GL_RGBA, texture->m_width, texture->m_height, 0, GL_RGBA, GL_UNSIGNED_BYTE, clear.data());
        setSampling(texture);
        // useTexture() can get here while another target is being drawn into, so the frame buffer
        // bound before is put back.
        GLint before = 0;
        glGetIntegerv(GL_FRAMEBUFFER_BINDING, &before);
        glGenFramebuffers(1, &store->frame);
        glBindFramebuffer(GL_FRAMEBUFFER, store->frame);
        glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, store->texture, 0);
        glBindFramebuffer(GL_FRAMEBUFFER, GLuint(before));
    }

    void useClip(const DrawCommand& command) {
        if (m_clip == command.clip) return;
        m_clip = command.clip;
        if (m_clip < 0) {
            glDisable(GL_SCISSOR_TEST);
            return;
        }
        const Rect& clip = m_list->clips[m_clip];
        // With 480 points across 960 pixels x is 2, and a clip from 10 to 50 becomes a left edge
        // of 20 and a width of 80.
        float x = m_pixels.width / m_points.width, y = m_pixels.height / m_points.height;
        // The edges are rounded, not the width, so that clips side by side meet without gap or
        // overlap: at a scale of 1.5 a shared edge at 1 becomes 2 for both.
        int left = int(std::lround(clip.getMinX() * x)), low = int(std::lround(clip.getMinY() * y));
        glEnable(GL_SCISSOR_TEST);
        // The corner moves the box along with the picture's place on the screen. Sizes are held at
        // 0 or more because GL rejects negative ones; an empty box lets nothing through.
        glScissor(int(m_corner.x) + left,
                  int(m_corner.y) + low,
                  std::max(0, int(std::lround(clip.getMaxX() * x)) - left),
                  std::max(0, int(std::lround(clip.getMaxY() * y)) - low));
    }

    void useState(const DrawCommand& command) {
        // Must come first: uniforms go to the program in use, and useProgram() resets m_space and
        // m_uniforms so that the steps below send them again.
        if (m_program != command.program.get()) useProgram(command.program);
        if (m_space != command.space) {
            m_space = command.space;
            glUniformMatrix4fv(m_program->store->matrix, 1, false, m_list->spaces[m_space].m.data());
        }
        // Blocks are told apart by address, so one must not change while the list is carried out.
        // A command without a block leaves the program's values as they are.
        if (command.uniforms && m_uniforms != command.uniforms.get()) {
            m_uniforms = command.uniforms.get();
            setUniforms();
        }
        if (m_blend != command.blend) {
            m_blend = command.blend;
            glBlendFunc(m_blend.source, m_blend.destination);
        }
        // The units match the samplers set in useProgram(): 0 for colour, 1 for the separate
        // alpha.
        if (Texture* alpha = command.texture->getAlphaTexture()) useTexture(1, alpha);
        useTexture(0, command.texture);
    }

    void useProgram(Program* program) {
        if (!program->store || program->store->context != glNames().context) {
            auto store = std::make_shared<Program::Store>();
            program->store = store;
            store->program = glCreateProgram();
            GLuint shaders[] = {compileShader(GL_VERTEX_SHADER, program->vertexText, program->name),
                                compileShader(GL_FRAGMENT_SHADER, program->fragmentText, program->name)};
            const char* inputs[] = {"a_position", "a_texture", "a_color"};
            // Places of inputs take effect at linking, so they must be bound before
            // glLinkProgram().
            for (GLuint i = 0; i < 3; ++i) glBindAttribLocation(store->program, i, inputs[i]);
            for (GLuint shader : shaders) {
                glAttachShader(store->program, shader);
                // An attached shader is only marked here and goes away together with the program.
                glDeleteShader(shader);
            }
            glLinkProgram(store->program);
            store->matrix = glGetUniformLocation(store->program, "u_matrix");
            store->time = glGetUniformLocation(store->program, "u_time");
            // glUniform1i() acts on the program in use. The samplers stay with the program, so
            // setting them once is enough, and GL ignores the place -1 of one that the shader does
            // not have.
            glUseProgram(store->program);
            glUniform1i(glGetUniformLocation(store->program, "u_texture"), 0);
            glUniform1i(glGetUniformLocation(store->program, "u_alphaTexture"), 1);
        }
        m_program = program;
        // Matrix and uniforms are kept by GL for each program, so what was last sent to another
        // one says nothing about this one.
        m_uniforms = nullptr;
        m_space = -1;
        glUseProgram(program->store->program);
        // The time is sent whenever the program is switched to; the place is -1 if the shader does
        // not use it.
        if (program->store->time >= 0) glUniform1f(program->store->time, m_list->time);
    }

    void setUniforms() {
        auto& places = m_program->store->uniforms;
        for (const Uniforms::Value& value : m_uniforms->values) {
            // Each name is looked up once per program. A name the shader lacks is remembered as
            // -1, which GL ignores without an error.
            auto [known, isNew] = places.try_emplace(value.name, -1);
            if (isNew) known->second = glGetUniformLocation(m_program->store->program, value.name.c_str());
            const float* numbers = value.values.data();
            // The number of values alone decides the type: 9 and 16 are taken as matrices, and a
            // count without a case is logged and not sent.
            switch (value.count) {
                case 1: glUniform1fv(known->second, 1, numbers); break;
                case 2: glUniform2fv(known->second, 1, numbers); break;
                case 3: glUniform3fv(known->second, 1, numbers); break;
                case 4: glUniform4fv(known->second, 1, numbers); break;
                case 9: glUniformMatrix3fv(known->second, 1, false, numbers); break;
                case 16: glUniformMatrix4fv(known->second, 1, false, numbers); break;
                default: logWarn("uniform {} with {} values", value.name, value.count);
            }
        }
    }

    // --- textures

    void bind(int unit, Texture* texture) {
        // The unit stays active afterwards, so the glTex calls that follow reach this texture.
        glActiveTexture(GL_TEXTURE0 + unit);
        glBindTexture(GL_TEXTURE_2D, texture->store->texture);
        m_bound[unit] = texture;
    }

    // Leaves at once if the texture is bound and has nothing new. Otherwise a texture unknown to
    // this context is made and filled, and a known one gets its changed sampling and waiting
    // patches.
    void useTexture(int unit, Texture* texture) {
        bool isCurrent = isKnown(texture);
        if (isCurrent && m_bound[unit] == texture && !texture->m_changed && texture->m_patches.empty()) return;
        if (!isCurrent) {
            // Shown before anything was drawn into it.
            if (texture->m_target) return makeTarget(texture);
            texture->store = std::make_shared<Texture::Store>();
            glGenTextures(1, &texture->store->texture);
            bind(unit, texture);
            upload(texture);
            setSampling(texture);
            return;
        }
        // Needed even if the texture is bound already, since another unit may be the active one.
        bind(unit, texture);
        if (texture->m_changed) setSampling(texture);
        writePatches(texture);
    }

    // Works on the texture bound to the active unit. A new texture needs it too: GL's default
    // filter expects mipmaps, which are not made here, and the texture could not be sampled.
    void setSampling(Texture* texture) {
        GLint filter = texture->m_smooth ? GL_LINEAR : GL_NEAREST, wrap = texture->m_wrap == Texture::repeat ? GL_REPEAT : GL_CLAMP_TO_EDGE;
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, filter);
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, filter);
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_S, wrap);
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_T, wrap);
        texture->m_changed = false;
    }

    // Takes the pixels held, else the decoded file, else plain white, so that drawing can go on
    // when a file cannot be read. What the card does not take is converted first.
    void upload(Texture* texture) {
        auto pixels = texture->pixels;
        if (!pixels && !texture->file.empty()) pixels = decodeFile(texture->file);
        if (!pixels) pixels = Texture::white()->pixels;
        if (pixels->kind == Pixels::etc1 && !m_takesEtc1) pixels = withoutEtc1(*pixels);
        // Keeps the proportions: with a limit of 2048, a picture of 4096 x 1024 becomes 2048 x
        // 512. Blocks of ETC1 are unpacked on the way.
        if (pixels->width > m_longestSide || pixels->height > m_longestSide) pixels = scaledDown(*pixels, m_longestSide, m_longestSide);
        // Rows lie without gaps. With GL's default of 4, a row of 5 alpha bytes would be read as
        // 8.
        glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
        if (pixels->kind == Pixels::etc1) {
            glCompressedTexImage2D(
                GL_TEXTURE_2D, 0, GL_ETC1_RGB8_OES, pixels->width, pixels->height, 0, GLsizei(pixels->bytes.size()), pixels->bytes.data());
        } else {
            GLenum format = pixels->kind == Pixels::alpha ? GL_ALPHA : GL_RGBA;
            glTexImage2D(GL_TEXTURE_2D, 0, GLint(format), pixels->width, pixels->height, 0, format, GL_UNSIGNED_BYTE, pixels->bytes.data());
        }
        // Saves memory, as the file can be decoded again. Pixels without a file are kept, being
        // the only source for a new context.
        if (!texture->file.empty()) texture->pixels = nullptr;
        texture->m_patches.clear();  // they are in the pixels already
    }

    // Patches are written in the order they came, so the later one wins where two overlap.
    void writePatches(Texture* texture) {
        if (texture->m_patches.empty()) return;
        glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
        GLenum format = texture->pixels && texture->pixels->kind == Pixels::alpha ? GL_ALPHA : GL_RGBA;
        for (auto& patch : texture->m_patches)
            glTexSubImage2D(GL_TEXTURE_2D, 0, patch.x, patch.y, patch.width, patch.height, format, GL_UNSIGNED_BYTE, patch.bytes.data());
        texture->m_patches.clear();
    }

    // --- calls

    // 16-bit indices count from here.
    void countFrom(uint32_t vertex) {
        if (m_firstVertex == vertex) return;
        m_firstVertex = vertex;
        // With a buffer bound to GL_ARRAY_BUFFER the pointer is a byte offset into it, so
        // m_vertices must be bound here.
        auto at = [vertex](size_t member) { return reinterpret_cast<const void*>(vertex * sizeof(Vertex) + member); };
        glVertexAttribPointer(0, 2, GL_FLOAT, false, sizeof(Vertex), at(offsetof(Vertex, x)));
        glVertexAttribPointer(1, 2, GL_FLOAT, false, sizeof(Vertex), at(offsetof(Vertex, u)));
        // The four colour bytes reach the shader as 0 to 1 instead of 0 to 255.
        glVertexAttribPointer(2, 4, GL_UNSIGNED_BYTE, true, sizeof(Vertex), at(offsetof(Vertex, color)));
    }

    void drawQuads(const DrawCommand& command) {
        // One setting of the pointers reaches 65536 vertices. If the pointers start at 0, 16
        // vertices from 65528 are drawn as 8, then the pointers move to 65536 for the other 8.
        constexpr uint32_t most = kQuadsInCall * 4;
        for (uint32_t first = command.first, end = command.first + command.count; first < end;) {
            // The pointers are moved only if the quad lies before them, out of reach, or not a
            // whole number of quads after them, as can happen once drawTriangles() has moved them.
            if (m_firstVertex > first || first - m_firstVertex >= most || (first - m_firstVertex) % 4) countFrom(first);
            uint32_t skipped = first - m_firstVertex, count = std::min(end - first, most - skipped);
            // Skips whole quads in the index buffer: 6 indices of 2 bytes for every 4 vertices.
            glDrawElements(
                GL_TRIANGLES, GLsizei(count / 4 * 6), GL_UNSIGNED_SHORT, reinterpret_cast<const void*>(uintptr_t(skipped / 4 * 6 * 2)));
            first += count;
        }
    }

    void drawTriangles(const DrawCommand& command) {
        // Without an index buffer bound, glDrawElements() reads the indices from m_indices in
        // memory.
        glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, 0);
        const uint32_t *index = &m_list->indices[command.first], *end = index + command.count;
        while (index != end) {
            // As many triangles as lie within reach of 16 bits.
            const uint32_t* next = index;
            uint32_t low = UINT32_MAX, high = 0;
            for (; next != end; next += 3) {
                auto [least, most] = std::minmax({next[0], next[1], next[2]});
                // Checked before low and high take the triangle in. With low at 10, vertex 65545
                // still fits, as the distance is 65535; 65546 ends the batch.
                if (std::max(high, most) - std::min(low, least) > UINT16_MAX) break;
                low = std::min(low, least);
                high = std::max(high, most);
            }
            // One triangle wider than that: nobody makes such.
            if (next == index) {
                index += 3;
                continue;
            }
            countFrom(low);
            m_indices.clear();
            // Indices become distances from low, where countFrom() has just put vertex 0.
            for (; index != next; ++index) m_indices.push_back(uint16_t(*index - low));
            glDrawElements(GL_TRIANGLES, GLsizei(m_indices.size()), GL_UNSIGNED_SHORT, m_indices.data());
        }
        // drawQuads() counts on its own indices being bound.
        glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, m_quadIndices);
    }

    int m_width, m_height;
    // The whole surface until resize() is called. It is initialised from m_width and m_height,
    // which must therefore be declared before it.
    Rect m_picture{0, 0, float(m_width), float(m_height)};
    Vec2 m_corner;  // of what is drawn to now, in pixels
    GLint m_longestSide = 2048;
    bool m_takesEtc1 = false, m_isInverted = false;
    GLuint m_screen = 0, m_quadIndices = 0, m_vertices = 0;
    std::vector<uint16_t> m_indices;

    // Set only while execute() runs.
    DrawList* m_list = nullptr;
    Program* m_program = nullptr;
    const Uniforms* m_uniforms = nullptr;
    // Compared by address and used for nothing else; forgetState() clears them before each list.
    Texture* m_bound[2]{};
    BlendFunc m_blend{};
    int m_clip = -2, m_target = -2, m_space = -2;
    uint32_t m_firstVertex = 0;
    Size m_points, m_pixels;  // of what is drawn into
};

std::unique_ptr<DrawBackend> makeGlesBackend(int width, int height) { return std::make_unique<GlesBackend>(width, height); }
