#include "clock.h"
#include <algorithm>
#include <atomic>
#include <ctime>

static double read(clockid_t clock) {
    timespec time;
    clock_gettime(clock, &time);
    return double(time.tv_sec) + time.tv_nsec * 1e-9;
}

static std::atomic<bool> stepped{false};
static std::atomic<double> stepTime{0}, ahead{0};
// Taken once: a device's clock that is put right in the midst of a game would move every countdown.
static std::atomic<double> wallAtZero{read(CLOCK_REALTIME) - read(CLOCK_BOOTTIME)};

double gameClock::now() { return stepped ? stepTime.load() : read(CLOCK_BOOTTIME); }
double gameClock::wall() { return wallAtZero + now() + ahead; }
bool gameClock::usesSteps() { return stepped; }
double gameClock::processorTime() { return read(CLOCK_MONOTONIC); }

void gameClock::useSteps() {
    stepTime = std::max(stepTime.load(), read(CLOCK_BOOTTIME));  // it never goes back
    wallAtZero = read(CLOCK_REALTIME) - stepTime;
    stepped = true;
}

void gameClock::step(double seconds) { stepTime = stepTime + seconds; }

double gameClock::lead() { return wall() - read(CLOCK_REALTIME); }
void gameClock::setLead(double seconds) { ahead = seconds + read(CLOCK_REALTIME) - wallAtZero - now(); }
