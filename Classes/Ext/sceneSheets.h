#pragma once
// Pictures of a scene, decoded in the background before it is built.
#include "engine/gfx/texture.h"

std::vector<std::string> sheetsOfScene(int scene);
std::vector<std::string> sheetsOfWorldMap();  // which it shares with other scenes and windows

// `then` gets those that weren't loaded yet. Whoever keeps them until the sheets are used spares these the decoding.
void prepareSheets(const std::vector<std::string>& paths, std::function<void(const std::vector<CCSafeObject<Texture>>&)> then);
