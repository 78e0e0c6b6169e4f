#pragma once
// What a march that is over leaves behind.
#include "records/marches/MarchInfo.h"

void removeMarchRow(const std::string& uuid);  // among the queues
void eraseMarchDrawing(MarchInfo& march);      // on the map, if that is shown
