#pragma once
#include "engine/gfx/program.h"
#include "engine/gfx/texture.h"
#include <map>

// A texture may end on any thread; its GL names are freed by the next frame on the main one.
struct GlNames {
    std::mutex mutex;
    std::vector<unsigned> textures, frames, programs;
    std::atomic<unsigned> context{0};  // counts them: names of an earlier one mean nothing any more
};
GlNames& glNames();

struct Texture::Store {
    unsigned context = glNames().context, texture = 0, frame = 0;  // frame: to draw into it
    ~Store();
};
struct Program::Store {
    unsigned context = glNames().context, program = 0;
    int matrix = -1, time = -1;
    std::map<std::string, int> uniforms;
    ~Store();
};
