#include "GameApplication.h"

Application* makeApplication() {
    static GameApplication* game = new GameApplication;
    return game;
}
