#pragma once
// What the player sees as a place or a show. The scene switch (controller/core/SceneController.h) and the sheets of pictures go by these.

enum SceneId {
    kLoadingScene = 0,
    kCityScene = 1,
    kReplayScene = 2,       // of a battle
    kSecondCityScene = 10,  // the city as well
    kWorldScene = 11,
    kSiegeScene = 12,  // the first battle, which is only a show
    kIslandScene = 13,
    kStageMapScene = 14,
    kComicScene = 15,
    kHelicopterScene = 16,
};
