#pragma once
// What holds for every building of a type, and what its next level takes.
#include <string>

class FunBuildInfo;

int maxBuildLevel(int type);
int buildSeconds(const FunBuildInfo& building);  // of its next level, with speed effects
std::string buildingPicture(int type);           // its frame in the city's art set
