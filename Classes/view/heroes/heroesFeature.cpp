// How this feature plugs in: its pushes, sections of the init reply, windows and scenes.
#include "controller/Features.h"

void registerHeroData();

void registerHeroes() { registerHeroData(); }
