#pragma once
// Shader programs by name. All take the vertex of renderer.h; `u_matrix` takes points to the picture, `u_time` is in seconds, `u_texture`
// and `u_alphaTexture` are the samplers.
#include "engine/base/ref.h"
#include <array>
#include <memory>

// Values for a program's own uniforms. Pieces that share one object can be drawn in one call.
struct Uniforms {
    struct Value {
        std::string name;
        int count;
        std::array<float, 16> values;
    };  // count: 1 to 4 floats, 9 or 16: a matrix
    std::vector<Value> values;
};

class Program : public Ref {
public:
    Program(std::string name, std::string vertex, std::string fragment)
        : name(std::move(name)), vertexText(std::move(vertex)), fragmentText(std::move(fragment)) {}
    const std::string name, vertexText, fragmentText;
    struct Store;
    std::shared_ptr<Store> store;
};

// Built in: the empty vertex text means the usual one.
namespace programs {
Program* byName(const std::string& name);                                                            // null when unknown
Program* add(const std::string& name, const std::string& fragment, const std::string& vertex = {});  // the same name again gives the first
Program* textured();                                                                                 // "textured": texture x colour
Program* withAlpha();      // "textured.alpha": colour from one texture, alpha from its twin
Program* glyphs();         // "glyphs": the texture's alpha x colour
Program* gray();           // "gray"
Program* grayWithAlpha();  // "gray.alpha"
}
