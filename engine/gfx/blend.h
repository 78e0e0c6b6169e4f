#pragma once
#include <cstdint>

// Factors with GL's numbers. Colours are premultiplied, so "source alpha" of a file's blend becomes `one` (see blendFromFile).
struct BlendFunc {
    uint16_t source, destination;
    constexpr bool operator==(const BlendFunc&) const = default;
};
constexpr uint16_t kZero = 0, kOne = 1, kSourceAlpha = 0x302, kOneMinusSourceAlpha = 0x303, kDestinationAlpha = 0x304;
constexpr BlendFunc kBlendNormal{kOne, kOneMinusSourceAlpha};
constexpr BlendFunc kBlendAdd{kOne, kOne};
constexpr BlendFunc kBlendCut{kZero, kOneMinusSourceAlpha};  // cuts a hole
constexpr BlendFunc blendFromFile(uint16_t source, uint16_t destination) { return {source == kSourceAlpha ? kOne : source, destination}; }
