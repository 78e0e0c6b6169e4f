#pragma once
#include "engine/base/values.h"

class ResourceInfo {  // the city's stock
public:
    int silver = 0, food = 0, wood = 0, stone = 0, iron = 0, chip = 0, diamond = 0;

    void fill(const Dictionary& dict);
    void setResourceData(const Dictionary* dict);  // reports the change and tells the windows
};
