#pragma once
// What the answer to an item's use does, by a key of its "itemEffectObj". Features add the keys that are theirs.
#include "records/items/ToolInfo.h"
#include <span>

struct UseEffectRow {
    const char* key;
    void (*apply)(const ToolInfo& tool, const Dictionary& effects);
};
void addUseEffects(std::span<const UseEffectRow> rows);
