// What the bag's buttons do with an item: the first rule that applies ends it.
#include "Ext/GUI/PopupViewController.h"
#include "Ext/GUI/YesNoDialog.h"
#include "Ext/GUI/screenOwner.h"
#include "Ext/tell.h"
#include "StoreBagView.h"
#include "commands/alliance/AllianceCommands.h"
#include "commands/world/PlaceCommands.h"
#include "controller/chat/ChatController.h"
#include "controller/city/FunBuildController.h"
#include "controller/core/SceneController.h"
#include "controller/queue/QueueController.h"
#include "engine/base/find.h"
#include "records/alliance/AllianceInfo.h"
#include "records/data.h"
#include "records/items/notices.h"
#include "view/items/itemWindows.h"

namespace {
// What the rules and the delayed steps pass along. The item is looked up by id at each call, so a
// step that runs after a question sees the count of that moment, and the button is held weakly
// because the bag may have closed by then.
struct BagUse {
    int id;
    WeakObject<Node> button;
    const ToolInfo& item() const { return toolOf(id); }
};

// An id, when given, decides alone. Otherwise the type must match, and type2 as well unless it is
// negative: a row with just type 32 fits that type whatever its type2.
struct ItemMatch {
    int id = 0, type = 0, type2 = -1;
    bool fits(const ToolInfo& item) const { return id ? id == item.itemId : type == item.type && (type2 < 0 || type2 == item.type2); }
};

std::vector<ItemWay>& itemWays() {
    // Built at the first call, so the list exists however early addItemWay is used.
    static std::vector<ItemWay> ways;
    return ways;
}

void hintOfBag(const std::string& text, int kind = 2) { CCCommonUtils::flyHint("", "", text, kind); }
bool isAllied() { return player().isInAlliance(); }
bool leadsAlliance() { return isAllied() && player().allianceInfo->leaderUid == player().uid; }

// The first fitting row wins. The pointer leads into the vector, so it must not be kept across a
// call to addItemWay, which moves the rows.
const ItemWay* wayOf(const ToolInfo& item) {
    return firstWhere(itemWays(), [&](const ItemWay& row) { return ItemMatch{row.id, row.type, row.type2}.fits(item); });
}

void goByWay(const BagUse& use) {
    if (const ItemWay* way = wayOf(use.item())) way->use(use.id);
    else YesNoDialog::showYesDialog(lang("E100008"));
}

void goByWayOfAllies(const BagUse& use, const char* withoutAlliance, int kind) {
    // Membership is tested before the sound, so a refused tap gives just the hint.
    if (!isAllied()) return hintOfBag(lang(withoutAlliance), kind);
    playTapSound();
    goByWay(use);
}

// --- once the player has said yes

void usePlainly(const BagUse& use) {
    CommandBase* request = sendItemUse(use.id, 1);
    // The busy sign needs both a request and a button that still exists; the use itself goes ahead
    // without the button.
    if (request && use.button) request->busy(use.button.get());
}

void moveAnywhere(const BagUse& use) {
    // The windows stay open when the move reports failure, so the player is still in the bag.
    if (moveCityByItem(0, use.id)) closeAllWindows();
}

void moveToAllies(const BagUse&) {
    // The bag's rules test this before asking, but the alliance may be left while the question is
    // open, so it is tested again.
    if (isAllied()) (new QJAlPointFindCommand(3))->sendAndRelease();
    else tell("114411");
}

void moveBuilding(const BagUse&) {
    if (sceneSwitch().currentSceneId != kCityScene) return hintOfBag(lang("108895"));
    closeAllWindows();
    buildings().OpenMoveBuild();
}

// Pairs items with a step of their own after the player's consent. Items without a row here fall
// back to their registered way, or else to a plain use of one piece.
struct ConfirmedUse {
    ItemMatch items;
    void (*run)(const BagUse&);
};
constexpr ConfirmedUse confirmedUses[] = {
    {{itemIds::kRandomRelocation}, moveAnywhere},
    {{itemIds::kAllianceRelocation}, moveToAllies},
    {{itemIds::kNameCard}, goByWay},      // a new name
    {{itemIds::kPortraitCard}, goByWay},  // a new picture
    {{itemIds::kMovingPermit}, moveBuilding},
    {{.type = 32}, [](const BagUse& use) { goByWayOfAllies(use, "79011202", 2); }},
    {{.type = 36}, [](const BagUse& use) { goByWayOfAllies(use, "79011200", 2); }},
};

void sureToUseTool(const BagUse& use) {
    // The count is read again, since the last piece may have gone while the question was open.
    // With none left, the guide is not told either.
    if (use.item().getCNT() < 1) return;
    const auto* own = std::ranges::find_if(confirmedUses, [&](const ConfirmedUse& row) { return row.items.fits(use.item()); });
    if (own != std::end(confirmedUses)) own->run(use);
    else if (wayOf(use.item())) goByWay(use);
    else usePlainly(use);
    // Told after any of the three ways, even if the step ended in a mere hint.
    tellGuide("GD_use");
}

// The text names the item, and a copy of the use is kept until the player agrees; sureToUseTool
// then starts from the current records.
void askToUse(const BagUse& use, const char* key) { confirm(lang(key, use.item().getName()), holding(use, sureToUseTool)); }

// --- before that

void giveRedPacket(const BagUse& use) {
    // With the switch off, a tap does nothing and shows no message.
    if (!data().redPacketSwitch) return;
    // The main building must reach the item's limit: with a limit of 10, level 8 gets the hint and
    // level 10 passes.
    if (buildings().getMainCityLv() < use.item().lvLimit) hintOfBag(lang("104917", use.item().lvLimit, use.item().getName()), 0);
    else goByWay(use);
}

int boostedTypeOf(int itemId) {
    const auto* row = std::ranges::find(buildingTypes::boosters, itemId, &buildingTypes::Booster::item);
    // Zero stands for an item that boosts no building, which is what the rule for boosters tests.
    return row != std::end(buildingTypes::boosters) ? row->type : 0;
}

void onBoostBuild(const std::pair<BagUse, int>& boost) {
    const auto& [use, buildingId] = boost;
    FunBuildInfo* building = buildings().getFunbuildById(buildingId);
    // The building is tested first, so no piece is taken when it no longer exists. A result of 0
    // from taking the piece ends it as well, before a request is made.
    if (!building || tools().takeLocally(use.id, 1) == 0) return;
    CommandBase* request = buildings().boost(*building, use.item().uuid);
    if (use.button) request->busy(use.button.get());
    // Both outcomes post the same notice, so listeners learn that the use is over; success adds
    // the item's id and failure carries none. The handlers are attached before the request is
    // sent.
    request->orElse([] { postNotification(notice::toolUseEnded); })->then(holding(use.id, [](int id) {
        tellItemUsed(id);
        postNotification(notice::toolUseEnded, Integer::create(id));
    }));
    request->sendAndRelease();
}

void offerBoost(const BagUse& use) {
    const int type = boostedTypeOf(use.id), id = buildings().getCanBoostBuild(type);
    // The question shows the building's present level and name, but the answer carries only its
    // id, and onBoostBuild looks the building up again. Without a suitable building the hint names
    // the type.
    if (const FunBuildInfo* building = buildings().getFunbuildById(id))
        confirm(lang("104920", building->level, lang(building->name)), holding(std::pair(use, id), onBoostBuild));
    else hintOfBag(lang("104925", CCCommonUtils::getNameById(std::to_string(type))));
}

bool isForHeroOrLord(const ToolInfo& item) { return item.type == ToolInfo::kResource && (item.type2 == 14 || item.type2 == 16); }

void useInQuantity(const BagUse& use) {
    // Chests, and items that carry extra entries, go to the chest window first, even if they would
    // also fit the next test. Whatever is left gets the choice of a number.
    if (use.item().type == ToolInfo::kKeyChest || !use.item().extraMap.empty()) openChestUse(use.id);
    else if (isForHeroOrLord(use.item())) goByWay(use);
    else openToolNumSelect(use.id);
}

// The order of the table is part of its meaning, as the first rule that applies ends the search.
// Alliance relocation shows this: players without an alliance and leaders are turned away by
// earlier rows, so the later row that asks needs no such tests. The last row applies to anything
// and must stay last.
struct BagRule {
    bool (*applies)(const ToolInfo&);
    void (*run)(const BagUse&);
};
// Makes a plain function for each id, which fits the table's function pointer without a capture.
template <int id> bool isItem(const ToolInfo& item) { return item.itemId == id; }
bool isShield(const ToolInfo& item) { return tools().isProtectTool(item.itemId); }
// clang-format off
constexpr BagRule bagRules[] = {
    {[](auto& item) { return isShield(item) && QueueController::checkMarchStatus(); }, [](auto&) { hintOfBag(lang("101439")); }},
    {[](auto& item) { return item.itemId == itemIds::kLoudspeaker && !chats().isNoticeOpen; }, [](auto&) {}},
    {isItem<itemIds::kLoudspeaker>,                                   goByWay},  // a word to the whole state
    {isItem<itemIds::kGiftBox>,                                       goByWay},  // a gift by mail
    {isItem<itemIds::kRedPacket>,                                     giveRedPacket},
    {[](auto& item) { return item.useall == 1 && item.getCNT() > 0; }, useInQuantity},
    {isItem<itemIds::kWelcomeCrate>,                                  sureToUseTool},  // the tutorial's
    {[](auto& item) { return item.itemId == itemIds::kAllianceRelocation && !isAllied(); }, [](auto&) { hintOfBag(lang("170441"), 0); }},
    {[](auto& item) { return item.itemId == itemIds::kAllianceRelocation && leadsAlliance(); }, [](auto&) { hintOfBag(lang("relocation_of_leader"), 0); }},
    {isItem<itemIds::kAllianceRelocation>,                            [](auto& use) { askToUse(use, "170338"); }},
    {isItem<itemIds::kPresentForAlly>,                                [](auto& use) { goByWayOfAllies(use, "79011086", 0); }},
    {[](auto& item) { return isShield(item) && holdsPrisoners(); },   [](auto& use) { askToUse(use, "78000190"); }},
    {[](auto& item) { return boostedTypeOf(item.itemId) > 0; },       offerBoost},
    {isForHeroOrLord,                                                 goByWay},
    {[](auto&) { return true; },                                      [](auto& use) { askToUse(use, "104955"); }},
};
// clang-format on
}

// Puts the new row in front, so for an item that several rows fit, the one added last wins.
void addItemWay(const ItemWay& way) { itemWays().insert(itemWays().begin(), way); }

void useFromBag(int itemId, Node* button) {
    const ToolInfo& item = toolOf(itemId);
    // Items marked as belonging to a newer version are ignored without a message, before any rule
    // is tried.
    if (ToolController::isNewVersionGoods(item.version)) return;
    // The result is used without comparing it to the end, which relies on the last rule accepting
    // whatever item reaches it.
    std::ranges::find_if(bagRules, [&](const BagRule& rule) { return rule.applies(item); })->run({itemId, button});
}

void fuseFromBag(int itemId) {
    // Fusing has the same version test as using, so such an item does not reach the fusion window
    // either.
    if (!ToolController::isNewVersionGoods(toolOf(itemId).version)) openFusion(itemId);
}
