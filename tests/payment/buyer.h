#pragma once
// A player who buys, on a phone that holds no receipt yet.
#include "Ext/shorthands.h"
#include "controller/payment/PayController.h"
#include "desktop/billing.h"
#include "engine/host/files.h"
#include "records/payment/StoreState.h"
#include "tests/cityPlay.h"

inline void buyPackage(Game& game, const std::string& id) {
    PayController::getInstance()->callPayment(storeState().find(id), "test");
    game.play("wait 1.5; close; wait .5");
}

struct Buyer : Game {
    explicit Buyer(const std::string& region = "market_global") : Game(prepared(region)) {
        skip(6, 1);  // the city asks the store for old receipts by then: one that is just being paid would be sent twice
        wait(.5);
    }
    ~Buyer() { prepared("market_global"); }

    static PayController& payments() { return *PayController::getInstance(); }
    void buy(const std::string& package) {
        REQUIRE(storeState().find(package));
        REQUIRE(payments().callPayment(storeState().find(package), "test"));
        wait(.5);
    }
    void restart() {  // and what was left over is sent
        logInAgain();
        skip(6, 1);
        wait(.5);
    }
    void sellOnly(std::initializer_list<int> packs) {  // of those that take turns
        for (int pack = 9101; pack <= 9108; ++pack)
            play(fmt::format("server offer {} {}", pack, std::ranges::count(packs, pack) ? 9000 : 0));
        play("server offer 9130 0; server offer 9131 0; server offer 9140 0");  // of every week: the heroes' own, and the friends'
        wait(.2);
    }
    int gained() {  // gold, on both sides
        CHECK(gold() == server::goldOf(player()));
        return gold() - m_goldAtFirst;
    }

private:
    static Start prepared(const std::string& region) {
        [[maybe_unused]] static const bool launched = (Game(), true);
        provideBilling(region, false);
        FileUtils::remove(FileUtils::getInstance().getWritablePath() + "receipts");
        settings().setStringForKey("MUVPurchaseInfoList", "");
        settings().setStringForKey("service_terms_check", "1");  // one store asks before the login
        return {.level = 6};
    }
    int m_goldAtFirst = gold();
};
