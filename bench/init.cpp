// A whole init reply of a grown city: what a return to the foreground costs, and its longest step, in frames of 25 ms.
#include "Ext/CCSafeNotificationCenter.h"
#include "controller/init/InitParse.h"
#include "engine/base/clock.h"
#include "measure.h"
#include "records/GlobalData.h"
#include "tests/wireData.h"
#include <cstdio>

// Blows up a sample init message to a grown city's size and times InitParse::start on it 30 times,
// printing medians. repeat lengthens the lists, and an observer of the progress notice splits each
// parse into steps and keeps the longest.
static void repeat(Dictionary& init, const char* key, int count, const char* id) {
    Array* sample = init.getArray(key);
    Array* list = Array::create();
    for (int i = 0; i < count; ++i) {
        // Goes round the sample, which needs at least one entry: with three, i = 4 copies the
        // second and gets the id 1004.
        auto* entry = autoreleased(new Dictionary(*sample->getDictionary(i % sample->count())));
        entry->set(id, std::to_string(1000 + i));
        list->addObject(entry);
    }
    // Comes last, as the loop still reads the old list.
    init.setObject(list, key);
}

int main() {
    CCSafeObject<Dictionary> init = wireFile(SOURCE_DIR "/tests/files/init.json");
    repeat(*init, "army", 120, "id");
    repeat(*init, "fort", 40, "id");
    repeat(*init, "hospital", 120, "id");
    repeat(*init, "userHero", 60, "heroId");
    repeat(*init, "exchange", 300, "id");
    repeat(*init, "status", 200, "effNum");
    repeat(*init, "stage_select_data", 500, "stage");

    auto watcher = CCSafeObject<Ref>::adopt(new Ref());
    double last = 0, longest = 0;
    int step = -1, longestStep = -1;
    CCSafeNotificationCenter::getInstance()->add(
        watcher,
        [&](Ref*) {
            double now = gameClock::processorTime();
            // The first notice of a run has step -1 and only starts the clock; otherwise the pause
            // since the run before would count as a step.
            if (step >= 0 && now - last > longest) {
                longest = now - last;
                longestStep = step;
            }
            last = now;
            ++step;
        },
        "msg_loading_init_progress");

    std::vector<double> totals, steps;
    for (int run = 0; run < 30; ++run) {
        longest = 0;
        step = -1;
        totals.push_back(secondsOf([&] { InitParse::start(init); }));
        steps.push_back(longest);
        AutoreleasePool::current().drain();
    }
    std::ranges::sort(totals);
    std::ranges::sort(steps);
    printf("whole parse   %.3f frames\n", totals[totals.size() / 2] / kFrame);
    // The step's number is from the last run, the time is the median of all 30.
    printf("longest step  %.3f frames (step %d)\n", steps[steps.size() / 2] / kFrame, longestStep);
}
