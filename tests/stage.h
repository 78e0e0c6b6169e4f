#pragma once
// A running scene in a window of 640 x 852 (or higher) whose pictures are only recorded.
#include "engine/scene/director.h"

struct Stage {
    Director* director = Director::getInstance();
    CCSafeObject<Scene> scene;
    RecorderBackend* recorder = nullptr;
    explicit Stage(Size window = {640, 852}) {
        director->setFrameSize(window);
        auto backend = std::make_unique<RecorderBackend>();
        recorder = backend.get();
        director->setBackend(std::move(backend));
        scene = Scene::create();
        director->runWithScene(scene);
    }
    ~Stage() {
        director->runWithScene(nullptr);
        director->setBackend(nullptr);
        scene = nullptr;
        AutoreleasePool::current().drain();
    }
    void run(double seconds, double frame = 0.025) {
        for (int i = 0, frames = int(std::round(seconds / frame)); i < frames; ++i) director->mainLoop(frame);
    }
    void tap(Vec2 point) {
        auto& dispatcher = EventDispatcher::getInstance();
        dispatcher.dispatchTouches(TouchPhase::began, {{1, point}});
        dispatcher.dispatchTouches(TouchPhase::ended, {{1, point}});
    }
};
