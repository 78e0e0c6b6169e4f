#pragma once
// The one clock. It runs forward only and counts the device's sleep; time-outs and countdowns read it. Headless runs and tests
// stand still between steps, so that game and server can jump ahead together.
namespace gameClock {
double now();     // seconds since some fixed moment
double wall();    // UTC seconds as the device's clock said at the start, plus the time since and what was jumped
void useSteps();  // from now on time moves only by `step`
bool usesSteps();
void step(double seconds);
double lead();  // how far `wall` is ahead of the device's clock
void setLead(double seconds);
double processorTime();  // real seconds, for measuring, never for the game
}
