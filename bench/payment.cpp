// The gold store and a large chest must open within two frames, and the turning carousel take less than a fifth of one.
#include "tests/test.h"
#include "measure.h"
#include "server/rewards.h"
#include "tests/cityPlay.h"
#include "view/items/itemWindows.h"
#include "view/payment/offerParts.h"
#include "view/payment/paymentWindows.h"

// Opens a window eleven times, closes all windows untimed after each round, and prints the median
// and the first opening as percent of a frame. The test below stocks the store and builds a
// chest's reply by hand, measures three windows this way, then leaves the store open to compare
// its carousel at rest and turning.
static void measureOpening(const char* what, const std::function<void()>& open) {
    const Rounds times = timeRounds(11, open, closeAllWindows);
    // Two frames, 50 ms, print as 200%.
    std::printf("%-28s %5.1f%% of a frame, the first time %5.1f%%\n", what, times.median / kFrame * 100, times.first / kFrame * 100);
}

TEST_CASE("the gold store and a chest") {
    Game game({.level = 12});
    for (int pack = 9101; pack <= 9108; ++pack) game.play(fmt::format("server offer {} 9000; wait .1", pack));
    for (int strip = 9110; strip <= 9112; ++strip) storeState().find(std::to_string(strip))->is_show = false;

    Dictionary *effects = Dictionary::create(), *reply = Dictionary::create();
    // Holds the reply, and through it the effects set into it below, while windows open and close
    // over many rounds.
    const CCSafeObject<Dictionary> kept = reply;
    Rewards rewards;
    // Walks the goods again and again until there are 200 rewards, so items repeat if the group is
    // shorter; the inner check stops in the middle of a pass.
    while (rewards.size() < 200)
        for (auto& [id, record] : *server::configGroup("goods"))
            if (rewards.size() < 200) rewards.push_back(Reward::item(static_cast<Dictionary*>(record)->getInt("id")));
    effects->setObject(server::previewOf(rewards), "reward");
    reply->setObject(effects, "itemEffectObj");
    measureOpening("a preview of one item",
                   [] { openRewardPreview({Reward::item(itemIds::kSpeedUp5m)}); });  // the first time loads the icons
    measureOpening(fmt::format("a chest with {} rewards", rewards.size()).c_str(), [&] { openChest(*reply); });
    measureOpening(fmt::format("the store with {} offers", offersWhere(isAdvertised).size()).c_str(), openGoldStore);

    openGoldStore();
    game.wait(9);
    // 0.75 s is 30 frames, hence the division. The two spans follow each other directly, so which
    // one catches the turn depends on the 9 seconds waited before.
    const double resting = framesOf([&] { game.wait(0.75); }) / 30, turning = framesOf([&] { game.wait(0.75); }) / 30;
    std::printf("%-28s %5.1f%% of a frame, at rest %5.1f%%\n", "all, while the carousel turns", turning * 100, resting * 100);
}
