#pragma once
// What other features tell the world map. Gone at logout.
#include "records/GlobalData.h"

// What the tutorial and the help pages want of the map. It is read as tiles come and are drawn.
struct WorldLesson {
    bool fieldMonster = false;  // a horde that no server knows stands near the city, and every tap means it
    bool firstEntry = false;    // likewise a camp of drifters
    std::string step;
    bool findsMonster = false, findsResource = false;  // asks the server for one, once
    bool huntsMonster = false;                         // goes to the next horde to beat, once
    int gathersResource = -1;                          // goes to a field of this resource, once
    std::vector<int> targets;                          // tiles that the map has chosen for the arrow
    bool holdsData = false;                            // an answer would wipe the scripted tiles, so nothing is asked
};
inline WorldLesson& worldLesson() { return GlobalData::state<WorldLesson>(); }
