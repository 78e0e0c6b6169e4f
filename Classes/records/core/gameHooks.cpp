#include "gameHooks.h"

GameHooks& gameHooks() {
    static GameHooks hooks;
    return hooks;
}
