// What the GLES back end keeps with textures and programs: their GL names. Freed names wait for the next frame.
#include "stores.h"

GlNames& glNames() {
    static GlNames* names = new GlNames;
    return *names;
}

Texture::Store::~Store() {
    if (context != glNames().context) return;
    std::lock_guard lock(glNames().mutex);
    if (texture) glNames().textures.push_back(texture);
    if (frame) glNames().frames.push_back(frame);
}
Program::Store::~Store() {
    if (context != glNames().context) return;
    std::lock_guard lock(glNames().mutex);
    if (program) glNames().programs.push_back(program);
}
