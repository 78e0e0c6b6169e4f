// Speeds one march up, by items that the player holds or buys. All windows close when the march has arrived.
#include "Ext/GUI/PopupViewController.h"
#include "Ext/QJCommonUtils.h"
#include "Ext/utils/written.h"
#include "commands/marches/MarchCommands.h"
#include "controller/world/WorldController.h"
#include "storeKit.h"

// On its way out a rally is sped up as a whole; on the way home each march is its own again.
static CommandBase* speedUpMarch(const std::pair<std::string, int>& use) {
    const auto& [uuid, itemId] = use;
    const MarchInfo* march = world().getMarchInfo(uuid);
    // The march may have ended while the item was being bought; no request is made then, and the
    // item stays unused.
    if (!march) return nullptr;
    const bool asTeam = march->method == kRallyMarch && !march->team.empty() && march->state == kMarchGoing;
    return (new WorldMarchSpeedUpCommand(asTeam ? march->team : uuid, toolOf(itemId).uuid))
        ->sendAndRelease()
        ->then(holding(itemId, tellItemUsed));
}

// Lists the speed-up items for one march and follows its remaining time. The march is looked up by
// its id each time it is needed and no pointer is kept, so its disappearance shows as 0 seconds
// left.
class UseCDToolView : public ItemListWindow {
public:
    static UseCDToolView* create(const std::string& marchUuid) { return make<UseCDToolView>(marchUuid); }
    using PopupBaseView::init;
    bool init(const std::string& marchUuid) {
        if (!load("UseCDToolView", {itemIcons()})) return false;
        m_uuid = marchUuid;
        // Times are in milliseconds: a march from 10,000 to 70,000 gives 60 seconds. If there is
        // no such march the total stays 0, and the first tick closes the windows.
        if (const MarchInfo* march = world().getMarchInfo(m_uuid)) m_total = (march->endTime - march->startTime) / 1000;
        makeList();
        m_tick.every(0.25f, [this] { onEnterFrame(); });
        return true;
    }
    HudMode hudMode() const override { return HudMode::store; }
    void onShown() override {
        setTitleName(lang("104903"));
        showTime();
        refreshItems();
    }
    void use(int itemId) override { waitFor(speedUpMarch({m_uuid, itemId})); }
    // The item is bought first and used when that has succeeded. The march's id and the item
    // travel as one pair, which is why speedUpMarch takes them that way.
    void buy(int itemId) override {
        confirmOneItem(itemId, live([this, itemId] {
                           if (CommandBase* request = waitFor(sendItemPurchase(itemId, 1, "UseCDToolView")))
                               request->then(holding(std::pair(m_uuid, itemId), speedUpMarch));
                       }));
    }

private:
    BIND_ALL(m_infoList, m_bar, m_timeLabel);
    // Who waits for a rally has arrived, and has the rally's times.
    int secondsLeft() const {
        const MarchInfo* march = world().getMarchInfo(m_uuid);
        // A missing or staying march and a time already past give 0. Fractions are cut off: 1,900
        // milliseconds count as 1 second and 900 as 0, so the windows close within the last
        // second.
        return march && march->state != kMarchStaying ? std::max(0, int((march->endTime - worldNow()) / 1000)) : 0;
    }
    void showTime() {
        // With 15 of 60 seconds left the bar stands at 1 - 0.25 = 0.75. The divisor of at least 1
        // avoids dividing by zero, and the cap at 1 keeps the scale from going negative if more
        // time is left than the total.
        m_bar->setScaleX(float(1 - std::min(1., secondsLeft() / std::max(m_total, 1.))));
        m_timeLabel->setString(written::countdown(secondsLeft()));
    }
    void onEnterFrame() {
        if (secondsLeft() > 0) showTime();
        else closeAllWindows();
    }
    std::vector<int> listedItems() override {
        constexpr int kForMarches = 2;
        std::vector<int> ids;
        std::ranges::copy_if(tools().typeMap[ToolInfo::kSpeedUp], std::back_inserter(ids), [](int id) {
            const ToolInfo& item = toolOf(id);
            // An item is listed if the player holds it or could buy it; those of the merger kind
            // also need a merge server.
            return item.type2 == kForMarches && (item.getCNT() > 0 || item.price > 0) &&
                   (QJCommonUtils::isInMergeServer() || !QJCommonUtils::isMergerSpedItem(id));
        });
        const MarchInfo* march = world().getMarchInfo(m_uuid);
        const auto sold = std::ranges::find_if(ids, [](int id) { return toolOf(id).getCNT() < 1; });
        // The recall row is placed right behind the first item that is not held: with 21 held and
        // 22 and 23 not, the rows become 21, 22, recall, 23. If everything listed is held, there
        // is no such row.
        if (march && march->state == kMarchReturning && sold != ids.end()) ids.insert(sold + 1, kRecallSkillRow);
        return ids;
    }

    std::string m_uuid;
    // Taken once at opening, so a speed-up makes the bar jump forward instead of rescaling it.
    double m_total = 0;  // seconds
    CCSafeObject<Node> m_bar;
    CCSafeObject<CCLabelVQ> m_timeLabel;
    Timer m_tick{this};
};

PopupBaseView* openMarchSpeedUp(const std::string& marchUuid) { return asPanel(UseCDToolView::create(marchUuid)); }
