// How this feature plugs in: its pushes, sections of the init reply, windows and scenes.
#include "controller/Features.h"

void registerWorldData();

void registerMarches() { registerWorldData(); }
