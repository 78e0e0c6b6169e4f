#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/GUI/YesNoDialog.h"
#include "Ext/utils/utilHooks.h"
#include "controller/core/GameController.h"
#include "controller/core/SceneController.h"
#include "controller/core/TimerController.h"
#include "controller/payment/PayController.h"
#include "controller/payment/paymentResult.h"
#include "engine/host/settings.h"
#include "records/GlobalData.h"
#include "records/core/gameHooks.h"
#include "records/payment/StoreState.h"
#include "records/world/worldClock.h"
#include "tests/ownData.h"
#include "tests/stage.h"
#include "tests/test.h"
#include "tests/wireData.h"

namespace {
GlobalData& data() { return *GlobalData::shared(); }

// A client in its city, whose calls to other features are noted by name.
struct City {
    Stage stage;
    GameHooks hooks = gameHooks();
    UtilHooks helpers = utilHooks();
    OwnTexts texts{"110003={0} in {1} minutes\n110004={0} in {1} seconds\n77003001=War\nE100042=No"};
    PaymentHooks payments = paymentHooks();
    std::vector<std::string> calls;

    City() {
        GlobalData::purgeData();
        GameController::purgeData();
        GameController::getInstance();
        SceneController::getInstance()->currentSceneId = kCityScene;
        data().setWorldTime(1600000000, 0);
        data().playerInfo->uid = "100";
        utilHooks().systemBanner = [this](double, bool, const std::string& text, int, const std::string&) { calls.push_back(text); };
        paymentHooks().openRewards = [this](auto&&...) {
            calls.push_back("rewards");
            return true;
        };
        openWindow();
    }
    ~City() {
        PopupViewController::getInstance()->forceClearAll(false);
        SceneController::getInstance()->currentSceneId = kLoadingScene;
        gameHooks() = hooks;
        utilHooks() = helpers;
        paymentHooks() = payments;
        GameController::purgeData();
        TimerController::purgeData();
        GlobalData::purgeData();
    }
    void openWindow() {
        auto* window = autoreleased(new PopupBaseView());
        window->init();
        PopupViewController::getInstance()->addPopupView(window);
    }
    int windows() { return PopupViewController::getInstance()->getCurrViewCount(); }
    int count(const std::string& call) { return int(std::count(calls.begin(), calls.end(), call)); }
};
}

TEST_CASE("a lost reply doesn't block the screen for ever") {
    City city;
    auto* game = GameController::getInstance();
    auto spinners = [] { return Director::getInstance()->getNotificationNode()->getChildrenCount(); };
    game->showWaitInterface();
    city.stage.run(10);
    game->showWaitInterface();  // the one that is there keeps its time
    CHECK(spinners() == 1);
    city.stage.run(4.9);
    CHECK(spinners() == 1);
    city.stage.run(0.2);
    CHECK(spinners() == 0);
    game->showWaitInterface();
    game->removeWaitInterface();
    CHECK(spinners() == 0);
}

TEST_CASE("a war is announced at its minutes, each once") {
    City city;
    double start = (1600000000 + 905.5) * 1000;
    updateWorldActivityTime(kFirstFacilityActivity, {1, start, start + 1e7});
    TimerController::getInstance();
    city.stage.run(910, 0.027);  // frames that don't divide a second
    CHECK(city.calls == std::vector<std::string>{"War in 15 minutes", "War in 10 minutes", "War in 5 minutes", "War in 59 seconds"});
}

TEST_CASE("results of a purchase") {
    City city;
    data().playerInfo->gold = 70;
    data().playerInfo->payTotal = 0;
    auto result = [](const std::string& json) { return payParseData(wireData(json), false); };
    auto sold = CCSafeObject<GoldExchangeItem>::adopt(new GoldExchangeItem(wireData(R"({"id": "9001", "type": "5", "name": "n"})")));
    storeState().goldExchangeMap["9001"] = sold;

    SUBCASE("refused") {
        CHECK(result(R"({"status": 1, "orderId": "o", "gold": 0})") == 1);
        CHECK_FALSE(PayController::checkPurchaseSuccessed("o"));
        CHECK(city.windows() == 2);  // the old one stays, under the box that says so
        CHECK(dynamic_cast<YesNoDialog*>(PopupViewController::getInstance()->getCurrentPopupView()));
    }
    SUBCASE("unknown status") {
        CHECK(result(R"({"status": 7, "gold": 900})") == 0);
        CHECK(city.calls.empty());
    }
    SUBCASE("the first purchase closes all windows, and absent totals stay") {
        CHECK(result(R"({"status": 0, "orderId": "n", "payTotal": 500, "itemId": "9001"})") == 1);
        CHECK(data().playerInfo->gold == 70);
        CHECK(city.windows() == 1);  // the thanks
        CHECK(sold->bought);
        CHECK(storeState().monthCardMap["9001"]->buy);
        city.openWindow();
        result(R"({"status": 0, "orderId": "p", "payTotal": 900, "gold": 570, "itemId": "9001"})");
        CHECK(data().playerInfo->gold == 570);
        CHECK(city.windows() == 3);
    }
    SUBCASE("rewards of an unknown package are granted all the same") {
        result(R"({"status": 0, "itemId": "x", "payTotal": 0, "reward": [{"type": 0, "value": 5, "total": 55}]})");
        CHECK(data().resourceInfo.wood == 55);
        CHECK(city.count("rewards") == 0);
    }
}
