// How the loading scene plugs in, and how connection and login speak to the player.
#include "LoadingFlow.h"
#include "LoadingScene.h"
#include "SceneTransition.h"
#include "controller/Features.h"
#include "controller/net/netHooks.h"
#include "records/core/gameHooks.h"
#include "view/account/account.h"

constexpr SceneRow scenes[] = {
    {kLoadingScene, [](const SceneRequest&) -> Node* { return LoadingScene::create(); }, false, false, nullptr},
};

// Fills in the hooks, so that code which knows only gameHooks() and netHooks() can reach the
// loading scene's classes. It has to run before a transition is asked for.
void registerLoading() {
    features::add(scenes);
    NetHooks& hooks = netHooks();
    hooks.showAnnouncement = showAnnouncement;
    hooks.showBan = showBan;
    gameHooks().startTransition = [](const SceneRequest& request, bool save, bool cleanUp, bool animated, int extra) {
        // createTransition may give null; then nothing starts, and the caller isn't told.
        if (auto* transition = SceneTransition::createTransition(request, save, cleanUp, animated, extra)) transition->start();
    };
    gameHooks().abandonTransition = SceneTransition::abandon;
    gameHooks().isInTransition = SceneTransition::isRunning;
}
