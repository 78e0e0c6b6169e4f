#pragma once
// What the windows of a building say about it.
#include "engine/base/geometry.h"
#include <string>
#include <vector>

class FunBuildInfo;

constexpr Color3B kGoodColor{0xa6, 0xdc, 0x5a}, kBadColor{0xff, 0x7a, 0x64};

std::string levelText(const FunBuildInfo& building);  // "Lv. 30(MAX)"

// What a mine makes more by the hour while its boost runs; bonuses don't count for it.
int boostOf(const FunBuildInfo& mine);

// A line of the details.
struct BuildingFact {
    std::string name, value;
    std::string bonus;           // "+120"
    const char* help = nullptr;  // text key
    std::string icon;
    enum Tone { plain, good, bad } tone = plain;
    bool operator==(const BuildingFact&) const = default;
};
std::vector<BuildingFact> detailsOf(const FunBuildInfo& building);  // from the top
std::string buildingNote(int type);                                 // for those that have no figures to show; else ""
