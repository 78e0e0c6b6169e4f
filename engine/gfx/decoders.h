#pragma once
// One function for each kind of picture; the table in decode.cpp tells them apart. All answer null for a damaged picture.
#include "engine/gfx/texture.h"
#include <span>

using PictureData = std::span<const uint8_t>;
using Picture = std::shared_ptr<Pixels>;

Picture decodePng(PictureData data);
Picture decodeJpeg(PictureData data);
Picture decodePacked(PictureData data);         // our own, made by the data tools: premultiplied pixels in an LZ4 block
Picture packedSize(const std::string& path);    // without its pixels; null for other kinds
Picture decodeEtc1(PictureData data);           // ".pkm"
Picture decodeCompressedPvr(PictureData data);  // ".pvr.ccz"

// An empty picture of that size, or null when that is too large.
Picture roomFor(uint32_t width, uint32_t height, Pixels::Kind kind = Pixels::rgba);
void premultiply(Pixels& pixels);

constexpr size_t etc1Size(size_t width, size_t height) { return (width + 3) / 4 * ((height + 3) / 4) * 8; }
Picture withoutEtc1(const Pixels& blocks);  // as RGBA, for graphics chips that don't read the blocks

// Gives textures the pixels of their files, all at once.
void fetchPixels(std::vector<Texture*> textures);
