/*
 * Checks how rewards from the server become new stock, a line of text and a single notification,
 * and how a boss's reward string is parsed. RewardTexts supplies names and goods and starts with
 * two of one item, because goods arrive as new totals while the text tells the difference.
 */
#include "tests/test.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "controller/core/RewardController.h"
#include "controller/items/ToolController.h"
#include "records/GlobalData.h"
#include "tests/ownData.h"
#include "tests/wireData.h"

struct RewardTexts {
    OwnTexts texts{"107509=EXP\n102209=Fuel\nflask=<200101>\nhelmet=<1000001>"};
    OwnConfig goods{"goods", "<Item id='200101' name='flask'/><Item id='1000001' name='helmet'/>"};
    RewardTexts() {
        GlobalData::purgeData();
        ToolController::getInstance()->addTool(itemIds::kSecondBuilder, 2, "");
    }
    // The body runs before texts and goods are destroyed, so the singletons are emptied while
    // their configuration still stands.
    ~RewardTexts() {
        ToolController::purgeData();
        GlobalData::purgeData();
    }
};

TEST_CASE("rewards set the new totals and are told with experience first") {
    RewardTexts texts;
    int updates = 0;
    auto listener = CCSafeObject<Ref>::adopt(new Ref());
    CCSafeNotificationCenter::getInstance()->add(listener, [&](Ref*) { ++updates; }, "city_resources_update");
    Array* rewards =
        wireData(R"({"r": [{"type": 0, "value": 1000, "total": 5100}, {"type": 6, "value": 50, "total": 900}, {"type": 0, "value": 5},
                                       {"type": 7, "value": {"itemId": 200101, "count": 3}}, {"type": 14, "value": {"itemId": 1000001, "count": 4}}, {"type": 99, "value": 1}]})")
            ->getArray("r");
    // Has to be asked before retReward, which raises the stock to three.
    CHECK(RewardController::getInstance()->getRewardCountInArrayByIndex(rewards, 3) == 1);  // three now, two before
    CHECK(GlobalData::shared()->resourceInfo.wood == 0);                                    // asking changes nothing
    // The second entry of type 0 has no total: it is told as 5 but leaves the stock at 5100. The
    // unknown type 99 gets no text.
    CHECK(RewardController::getInstance()->retReward(rewards, true, false) ==
          "EXP + 50  Fuel + 1,000  Fuel + 5  <200101> + 1  <1000001> + 1  ");
    CHECK(GlobalData::shared()->resourceInfo.wood == 5100);
    CHECK(GlobalData::shared()->playerInfo->exp == 900);
    CHECK(ToolController::getInstance()->getToolInfoById(itemIds::kSecondBuilder).getCNT() == 3);
    CHECK(updates == 1);
}

TEST_CASE("a boss's reward text") {
    Array* rewards = RewardController::getInstance()->getBossReward("wood,0,500|goods,200101,2|xyz,1,1|silver|gold,0,1|silver,0,3");
    // Neither "xyz", the silver without fields nor the gold leaves an entry. The indexes below
    // rely on exactly three.
    REQUIRE(rewards->count() == 3);
    CHECK(rewards->getDictionary(0)->getString("t") == "0");
    CHECK(rewards->getDictionary(1)->getString("id") == "200101");
    CHECK(rewards->getDictionary(2)->getString("v") == "3");
}
