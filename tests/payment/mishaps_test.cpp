// What follows a purchase, refused and lost.
#include "tests/mishaps.h"
#include "buyer.h"
#include "controller/payment/FreshRechargeController.h"

TEST_CASE("the first purchases' reward waits until it has come") {
    Buyer game;
    game.buy("9001");
    game.play("close; open FreshRechargeView; wait .5");
    strike(game, "fresh.recharge.reward", "tap m_rwdBtn; wait .5", [&] {
        CHECK(FreshRechargeController::getInstance()->getCanExchangeCnt() == 1);
        if (!game.find("FreshRechargeView")) game.play("close; open FreshRechargeView; wait .5");
    });
    game.play("tap m_rwdBtn; wait 1");
    CHECK(FreshRechargeController::getInstance()->getCanExchangeCnt() == 0);
    checkSameStock(game);
}
