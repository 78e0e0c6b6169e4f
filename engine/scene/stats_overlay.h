#pragma once
// Frames a second, draw calls and corners, in the lower left corner above everything.
void setDisplayStats(bool shown);
