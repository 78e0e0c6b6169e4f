#pragma once
// A running scene in a window of 640 x 852 whose pictures are only recorded, on a clock that moves only with its frames.
#include "engine/base/clock.h"
#include "engine/scene/director.h"

struct Stage {
    static constexpr double kFrame = 0.025;
    Director* director = Director::getInstance();
    CCSafeObject<Scene> scene;
    RecorderBackend* recorder = nullptr;

    explicit Stage(Size window = {640, 852}) {
        gameClock::useSteps();
        gameClock::step(1);  // the last stage's taps are long past
        director->setFrameSize(window);
        auto backend = std::make_unique<RecorderBackend>();
        recorder = backend.get();
        director->setBackend(std::move(backend));
        scene = Scene::create();
        director->runWithScene(scene);
    }
    ~Stage() {
        EventDispatcher::getInstance().cancelTouches();
        director->runWithScene(nullptr);
        director->setBackend(nullptr);
        scene = nullptr;
        AutoreleasePool::current().drain();
    }
    void run(double seconds, double frame = kFrame) {
        for (int i = 0, frames = int(std::round(seconds / frame)); i < frames; ++i) {
            gameClock::step(frame);
            director->mainLoop(frame);
        }
    }
    void finger(TouchPhase phase, Vec2 point, int id = 1) { EventDispatcher::getInstance().dispatchTouches(phase, {{id, point}}); }
    void drag(Vec2 from, Vec2 to, double seconds) {
        finger(TouchPhase::began, from);
        int frames = std::max(1, int(std::round(seconds / kFrame)));
        for (int i = 1; i <= frames; ++i) {
            run(kFrame);
            if (from != to) finger(TouchPhase::moved, from.lerp(to, float(i) / frames));
        }
        finger(TouchPhase::ended, to);
    }
    void tap(Vec2 point) { drag(point, point, 0.05); }
};
