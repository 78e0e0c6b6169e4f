/*
 * Walks the registered hooks of a running game and names those nobody answers.
 */
#include "Ext/hook.h"
#include "tests/game.h"
#include "tests/test.h"

TEST_CASE("each hook is answered by some feature") {
    Game game;
    CHECK(AnyHook::all().size() > 50);
    for (const AnyHook* hook : AnyHook::all()) CHECK_MESSAGE(bool(*hook), "nobody answers ", hook->name());
}
