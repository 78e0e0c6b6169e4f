#pragma once
// The clock of the connections. It only runs forward, whatever the player does to the time of day, and goes on while the
// device sleeps. Unlike the game's clock it can't be stepped: datagrams travel in real time.
#include <cstdint>

// Fills what is given.
void itimeofday(long* seconds, long* microseconds);
// Milliseconds.
int64_t iclock64();
// Its low 32 bits: the time that KCP works with.
uint32_t iclock();
