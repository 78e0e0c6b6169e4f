#include "tests/cityPlay.h"
#include "controller/dailyrewards/PortActController.h"
#include "controller/events/GCMRewardController.h"
#include "desktop/screen_names.h"
#include "tests/wireData.h"

static std::string listed(const Array* flights) {
    std::string text;
    for (size_t i = 0; i < flights->count(); ++i) text += flights->getString(i) + " ";
    return text;
}

TEST_CASE("new totals become the player's, and their gains fly") {
    Game game;
    GCMRewardController& rewards = *GCMRewardController::getInstance();
    const int before = gold(), hours = held(itemIds::kSpeedUp1h);
    const Dictionary& totals =
        *wireData(fmt::format(R"({{"gold": {}, "goods": [{{"itemId": 200202, "count": {}, "uuid": "u"}}]}})", before + 70, hours + 2));
    CHECK(listed(rewards.retReward(totals, false)) == "gold 70 ");
    CHECK((gold() == before && held(itemIds::kSpeedUp1h) == hours));
    CHECK(rewards.withGains(totals.getArray("goods"))->getDictionary(0)->getInt("rewardAdd") == 2);

    rewards.flyReward(rewards.retReward(totals, true));
    CHECK((gold() == before + 70 && held(itemIds::kSpeedUp1h) == hours + 2));
    game.wait(0.1);
    CHECK(game.find(" + 70"));
    game.wait(2);
    CHECK_FALSE(game.find("flying reward"));

    CHECK(rewards.retReward(*wireData(R"({"errorCode": "E100085", "gold": 1})"), true)->count() == 0);
    CHECK(gold() == before + 70);
}

TEST_CASE("a list of rewards is looked at without a change, or taken") {
    Game game;
    GCMRewardController& rewards = *GCMRewardController::getInstance();
    const Array* list = wireData(R"({"list": [{"type": 0, "value": 5, "total": 777}, {"type": 99}, 4,
                                              {"type": 7, "value": {"itemId": 200202, "count": 9, "uuid": "u"}}]})")
                            ->getArray("list");
    CHECK(rewards.getFlyArr(list)->count() == 3);
    CHECK(data().resourceInfo.wood != 777);
    CHECK(listed(rewards.retReward2(list, false)) == "wood 5 ");
    CHECK((data().resourceInfo.wood == 777 && held(itemIds::kSpeedUp1h) == 9));
}

TEST_CASE("five items fly out side by side, past one that brings nothing, until a touch ends it") {
    Game game;
    std::string items;
    for (int gain : {1, 2, 0, 3, 4, 5})
        items += fmt::format(R"({}{{"value": {{"itemId": 200202, "rewardAdd": {}}}}})", items.empty() ? "" : ",", gain);
    PortActController::flyToolReward(wireData(fmt::format(R"({{"list": [{}]}})", items))->getArray("list"), false);
    game.wait(0.7);
    std::vector<int> places;
    for (const Node* item : findNodes("flying reward")) places.push_back(int(item->getPositionX()));
    std::ranges::sort(places);
    CHECK(places == std::vector{73, 196, 320, 443, 566});
    game.play("tap 320,60; wait .1");
    CHECK_FALSE(game.find("flying reward"));
}
