#pragma once
// What holds for every building of a type.
#include <string>

int maxBuildLevel(int type);
std::string buildingPicture(int type);  // its frame in the city's art set
