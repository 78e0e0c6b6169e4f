#pragma once
// Draws with OpenGL ES 2. Whoever makes it has a context current on this thread.
#include "engine/gfx/renderer.h"

std::unique_ptr<DrawBackend> makeGlesBackend(int frameWidth, int frameHeight);
