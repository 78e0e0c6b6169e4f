/*
 * Keeps shader programs under their names and makes the built-in ones on the first lookup. A
 * program made here is just its texts: the shared head goes before the fragment text, so that can
 * use the samplers, the time and the varyings without declaring them. Nothing here takes a program
 * out again or replaces it, so the getters at the end can keep plain pointers.
 */
#include "program.h"
#include "engine/base/find.h"
#include "engine/base/safe_object.h"
#include <map>

namespace {
constexpr const char* plainVertex = R"(
attribute vec2 a_position;
attribute vec2 a_texture;
attribute vec4 a_color;
uniform mat4 u_matrix;
varying vec2 v_texture;
varying vec4 v_color;
void main() {
    gl_Position = u_matrix * vec4(a_position, 0.0, 1.0);
    v_texture = a_texture;
    v_color = a_color;
}
)";

// Fragment texts begin after this head.
constexpr const char* head = R"(
#ifdef GL_FRAGMENT_PRECISION_HIGH  // half floats can't name each pixel of a large sheet
precision highp float;
#else
precision mediump float;
#endif
uniform sampler2D u_texture;
uniform sampler2D u_alphaTexture;
uniform float u_time;
varying vec2 v_texture;
varying vec4 v_color;
)";

struct Row {
    const char* name;
    const char* fragment;
};
// The ".alpha" rows read colour that is not premultiplied and the alpha from the twin's red
// channel. They multiply the two before the premultiplied vertex colour comes in: 0.8 with alpha
// 0.5 becomes 0.4. The weights of gray add up to 1, so white stays white.
constexpr Row builtIn[] = {
    {"textured", "void main() { gl_FragColor = texture2D(u_texture, v_texture) * v_color; }"},
    {"textured.alpha",
     "void main() { float a = texture2D(u_alphaTexture, v_texture).r;"
     " gl_FragColor = vec4(texture2D(u_texture, v_texture).rgb * a, a) * v_color; }"},
    {"glyphs", "void main() { gl_FragColor = v_color * texture2D(u_texture, v_texture).a; }"},
    {"gray",
     "void main() { vec4 c = texture2D(u_texture, v_texture) * v_color;"
     " gl_FragColor = vec4(vec3(dot(c.rgb, vec3(0.299, 0.587, 0.114))), c.a); }"},
    {"gray.alpha",
     "void main() { float a = texture2D(u_alphaTexture, v_texture).r; vec4 c = vec4(texture2D(u_texture, v_texture).rgb * a, a) * v_color;"
     " gl_FragColor = vec4(vec3(dot(c.rgb, vec3(0.299, 0.587, 0.114))), c.a); }"},
};

std::map<std::string, CCSafeObject<Program>>& table() {
    static auto* all = new std::map<std::string, CCSafeObject<Program>>;
    return *all;
}
}

Program* programs::byName(const std::string& name) {
    // add() comes through here first. Otherwise a program added early would leave the table
    // filled, and the built-in ones would never get in.
    if (table().empty())
        for (const Row& row : builtIn)
            table()[row.name] = CCSafeObject<Program>::adopt(new Program(row.name, plainVertex, std::string(head) + row.fragment));
    return objectIn(table(), name);
}

Program* programs::add(const std::string& name, const std::string& fragment, const std::string& vertex) {
    if (Program* known = byName(name)) return known;
    // The head comes first, so a fragment text can't bring a #version line, which GLSL wants
    // before everything else. A vertex text of one's own must write `v_texture` and `v_color` if
    // the fragment reads them.
    return table()[name] = CCSafeObject<Program>::adopt(new Program(name, vertex.empty() ? plainVertex : vertex, head + fragment));
}

Program* programs::textured() {
    static Program* program = byName("textured");
    return program;
}
Program* programs::withAlpha() {
    static Program* program = byName("textured.alpha");
    return program;
}
Program* programs::glyphs() {
    static Program* program = byName("glyphs");
    return program;
}
Program* programs::gray() {
    static Program* program = byName("gray");
    return program;
}
Program* programs::grayWithAlpha() {
    static Program* program = byName("gray.alpha");
    return program;
}
