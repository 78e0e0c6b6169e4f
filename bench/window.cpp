// The engine with nothing but a window and one sprite, for ten seconds: for measuring the time to the first picture, and the memory then.
#include "engine/gfx/backend_gles.h"
#include "engine/host/view.h"
#include "engine/scene/director.h"
#include "engine/scene/sprite.h"
#include <thread>

int main() {
    const auto view = View::openWindow("Bare window", 640, 1136);
    if (!view) return 1;
    const Size frame = view->getFrameSize();
    Director* director = Director::getInstance();
    director->setFrameSize(frame);
    director->setBackend(makeGlesBackend(int(frame.width), int(frame.height)));
    Scene* scene = Scene::create();
    Sprite* sprite = Sprite::createWithTexture(Texture::white(), {{}, director->getWinSize()});
    sprite->setAnchorPoint({});
    scene->addChild(sprite);
    director->runWithScene(scene);
    for (int i = 0; i < 400; ++i) {
        director->mainLoop(0.025);
        view->present();
        std::this_thread::sleep_for(std::chrono::milliseconds(25));
    }
    director->setBackend(nullptr);  // while its context lives
}
