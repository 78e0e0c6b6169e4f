#pragma once
// Draws with OpenGL ES 2. Whoever makes it has a new context current on this thread, with the frame buffer bound that is the screen.
#include "engine/gfx/renderer.h"

std::unique_ptr<DrawBackend> makeGlesBackend(int frameWidth, int frameHeight);
