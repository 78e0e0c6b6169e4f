#include "clock.h"
#include <algorithm>
#include <atomic>
#include <ctime>

static std::atomic<bool> stepped{false};
static std::atomic<double> stepTime{0}, stepWall{0}, ahead{0};

static double read(clockid_t clock) {
    timespec time;
    clock_gettime(clock, &time);
    return double(time.tv_sec) + time.tv_nsec * 1e-9;
}

double gameClock::now() { return stepped ? stepTime.load() : read(CLOCK_BOOTTIME); }
double gameClock::wall() { return (stepped ? stepWall.load() : read(CLOCK_REALTIME)) + ahead; }
bool gameClock::usesSteps() { return stepped; }
double gameClock::processorTime() { return read(CLOCK_MONOTONIC); }

void gameClock::useSteps() {
    stepTime = std::max(stepTime.load(), read(CLOCK_BOOTTIME));  // it never goes back
    stepWall = read(CLOCK_REALTIME);
    stepped = true;
}

void gameClock::step(double seconds) {
    stepTime = stepTime + seconds;
    stepWall = stepWall + seconds;
}

double gameClock::lead() { return wall() - read(CLOCK_REALTIME); }
void gameClock::setLead(double seconds) { ahead = stepped ? seconds + read(CLOCK_REALTIME) - stepWall : seconds; }
