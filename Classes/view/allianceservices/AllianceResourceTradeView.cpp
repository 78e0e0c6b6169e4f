// Resources for an ally: whom to send them to, and how much.
#include "Ext/utils/written.h"
#include "commands/marches/MarchCommands.h"
#include "commands/world/PlaceCommands.h"
#include "controller/city/FunBuildController.h"
#include "controller/core/SceneController.h"
#include "controller/world/WorldController.h"
#include "engine/scene/actions.h"
#include "records/alliance/notices.h"
#include "records/alliance/tradeRules.h"
#include "records/core/notices.h"
#include "records/data.h"
#include "servicesKit.h"

namespace {

using MemberRef = CCSafeObject<AllianceInfoMember>;

// These numbers leave the program: they go to the server as "t" and into getResourceLoadByType.
// Reordering the names would send other goods than the row shows.
enum { kFuel, kAlloy, kSteel, kFood };
// The order of the rows on screen, which differs from that of the numbers above. An index into
// this table is also the index into m_rows, and the limits, the load and the sent goods all rely
// on that match.
constexpr struct {
    int resource;
    const char *icon, *name;
} tradedGoods[] = {{kFuel, "ui_wood.png", "102209"},
                   {kFood, "ui_food.png", "102211"},
                   {kSteel, "ui_iron.png", "102210"},
                   {kAlloy, "ui_stone.png", "102208"}};

// The main city level a resource needs; 0 for fuel and food, which have no such condition.
int opensAt(int resource) {
    return resource == kSteel ? buildings().getIronOpenLv() : resource == kAlloy ? buildings().getStoneOpenLv() : 0;
}
// Maps the traded numbers to the fields of the stock. Any number without a case reads as food.
int stockOf(int resource) {
    const ResourceInfo& stock = data().resourceInfo;
    switch (resource) {
        case kFuel: return stock.wood;
        case kAlloy: return stock.stone;
        case kSteel: return stock.iron;
        default: return stock.food;
    }
}

class AllianceResourceCell : public LayoutCell<AllianceResourceCell> {
public:
    bool init() override { return load("AllianceTradeCell"); }
    // `lock` says why nothing can be chosen.
    void setUp(int index, const std::string& lock, std::function<void()> changed) {
        const int resource = tradedGoods[index].resource;
        // The resource number makes the node names differ between rows: the food row is goods:3
        // and its slider slider:3.
        for (auto [node, name] :
             {std::pair<Node*, const char*>{this, "goods"}, {m_editNode, "amount"}, {m_barNode, "slider"}, {m_btnAdd, "plus"}})
            node->setName(fmt::format("{}:{}", name, resource));
        m_nameTxt->setString(lang(tradedGoods[index].name));
        icon(m_resNode, tradedGoods[index].icon, 52);
        // The cover also serves as the mark of a locked row. setMost reads its visibility, so
        // setUp has to come before setMost.
        m_coverNode->setVisible(!lock.empty());
        m_coverTxt->setString(lock);
        m_sliderNode->setVisible(lock.empty());
        // The callback drops the new amount, because the view reads the amounts of all rows
        // anyway.
        m_amount.make({m_barNode, m_editNode}, [changed = std::move(changed)](int) { changed(); });
    }
    int amount() const { return m_amount.amount(); }
    void setAmount(int amount) { m_amount.setAmount(amount); }
    // A locked row gets the range 0 to 0, so it can't add to the load whatever the stock is.
    void setMost(int most) { m_amount.setRange(0, m_coverNode->isVisible() ? 0 : most); }
    // Shows what arrives after tax, while amount() stays what is sent and what counts towards the
    // load.
    void showReceived(int taxPercent) { m_valueTxt->setString(written::count(tradeRules::received(amount(), taxPercent))); }

private:
    void onAddClick() { m_amount.add(1); }
    void onReduceClick() { m_amount.add(-1); }
    BIND_ALL(m_nameTxt, m_valueTxt, m_coverTxt, m_resNode, m_coverNode, m_sliderNode, m_barNode, m_editNode, m_btnAdd, onAddClick,
             onReduceClick);
    CCSafeObject<CCLabelVQ> m_nameTxt, m_valueTxt, m_coverTxt;
    CCSafeObject<Node> m_resNode, m_coverNode, m_sliderNode, m_barNode, m_editNode, m_btnAdd;
    AmountPicker m_amount;
};

// The chosen amounts live in the rows, and the view holds the limit they share. A change in any
// row runs onAmountChanged, which cuts that row to the room left by the others and then has
// showTotal refresh the texts and the button. A new stock comes in through onShown, which sets the
// range of each row again.
class AllianceResourceTradeView : public PopupBaseView {
public:
    static AllianceResourceTradeView* create(AllianceInfoMember* receiver) { return make<AllianceResourceTradeView>(receiver); }
    using PopupBaseView::init;
    bool init(AllianceInfoMember* receiver) {
        if (!load("AllianceResourceTrade", {common(14), common(101)})) return false;
        m_receiver = receiver;
        // Has to run before onShown, whose mostOf divides m_limit among the weights.
        readMarket();
        m_tradePlayerTxt->setString(lang("115073", receiver->name));
        const double time = world().getMarchTime(world().getSelfCityIndex(), receiver->pointId, kCityTile, kTradeMarch, true);
        // The march time is divided by 1000 and cut to whole seconds: 90500 becomes 90.
        m_timeTxt->setString(written::countdown(int(time / 1000)));
        const float top = m_infoList->getContentSize().height;
        for (size_t i = 0; i < std::size(tradedGoods); ++i) {
            auto* row = AllianceResourceCell::create();
            // Rows are stacked downwards from the upper edge. In a list 400 high with rows of 100
            // they stand at 300, 200, 100 and 0.
            row->setPosition(0, top - (i + 1) * row->getContentSize().height);
            m_infoList->addChild(row);
            const int level = opensAt(tradedGoods[i].resource);
            // Both cities must have reached the level. The player's own is looked at first, so
            // when both are too low he reads about his own. An empty text means the row is open.
            const std::string lock = buildings().getMainCityLv() < level ? lang("115088")
                                     : receiver->mainCityLv < level      ? lang("115083")
                                                                         : "";
            // Comes before setUp, because the callback given there looks the row up in m_rows. For
            // the last row the size check in onAmountChanged no longer holds such a call back.
            m_rows.push_back(row);
            row->setUp(int(i), lock, [this, i] { onAmountChanged(i); });
        }
        m_observers.on(notice::resourcesChanged, [this] { onShown(); });
        return true;
    }
    void onShown() override {
        setTitleName(lang("115070"));
        m_wood->setString(written::count(stockOf(kFuel)));
        m_food->setString(written::count(stockOf(kFood)));
        m_iron->setString(written::count(stockOf(kSteel)));
        m_stone->setString(written::count(stockOf(kAlloy)));
        for (size_t i = 0; i < m_rows.size(); ++i) m_rows[i]->setMost(mostOf(tradedGoods[i].resource));
        showTotal();
    }

private:
    // The most of one resource if nothing else were sent. With 5000 in stock, a limit of 1000 and
    // a weight of 4 it is 250; what the other rows take is left to onAmountChanged.
    int mostOf(int resource) const { return std::min(stockOf(resource), m_limit / weightOf(resource)); }
    // The lower bound of 1 keeps the divisions by weight from dividing by zero.
    static int weightOf(int resource) { return std::max(1, CCCommonUtils::getResourceLoadByType(resource)); }

    // Sets the load limit and the tax percentage. Without a market the two constants stand;
    // otherwise texts 1 and 2 of the highest market give the base values, and the player's effects
    // are worked in by tradeRules.
    void readMarket() {
        constexpr int kLimitWithout = 1000, kTaxWithout = 22;
        m_limit = kLimitWithout;
        m_tax = kTaxWithout;
        const FunBuildInfo* market = buildings().getFunbuildById(buildings().getMaxLvBuildByType(buildingTypes::kMarket));
        if (!market) return;
        const auto para = [market](int number) {
            const auto found = market->paraTexts.find(number);
            // A missing text counts as 0, as does one that doesn't start with a number.
            return found == market->paraTexts.end() ? 0. : std::atof(found->second.c_str());
        };
        m_limit = tradeRules::loadLimit(para(1), CCCommonUtils::getEffectValueByNum(effectIds::kTradeLoad));
        m_tax = tradeRules::taxPercent(para(2), CCCommonUtils::getEffectValueByNum(effectIds::kLowerTradeTax));
    }

    // Adds up amount times weight over all rows but the given one. An index past the end leaves
    // none out, which is how showTotal gets the whole load. The product is widened first so that
    // large amounts don't overflow an int.
    long long loadWithout(size_t row) const {
        long long load = 0;
        for (size_t i = 0; i < m_rows.size(); ++i)
            if (i != row) load += (long long)m_rows[i]->amount() * weightOf(tradedGoods[i].resource);
        return load;
    }

    // What the others leave room for is the most of this one.
    void onAmountChanged(size_t row) {
        if (m_rows.size() < std::size(tradedGoods)) return;  // they are being made
        // With a limit of 1000, 700 taken by the others and a weight of 4, the room is 300 / 4 =
        // 75 units. If the others already exceed the limit, it is 0 and not negative.
        const int room = int(std::max(0LL, m_limit - loadWithout(row)) / weightOf(tradedGoods[row].resource));
        if (m_rows[row]->amount() > room) {
            m_rows[row]->setAmount(room);  // which ends here again
            // The load text swells briefly to show that the limit was met. showTotal isn't needed
            // here, as the call set off by setAmount has passed the check and run it.
            return void(m_loadTxt->runAction(Sequence::create(ScaleTo::create(0.1f, 1.1f), ScaleTo::create(0.1f, 1))));
        }
        showTotal();
    }

    void showTotal() {
        const long long total = loadWithout(m_rows.size());
        for (auto& row : m_rows) row->showReceived(m_tax);
        m_rateTxt->setString(lang("115072", fmt::format("{}%", m_tax)));
        m_loadTxt->setString(lang("115074", written::count(total) + "/" + written::count(m_limit)));
        // Needs something to carry and no request under way. As every refresh passes through here,
        // a change of stock can't switch the button on while an answer is awaited.
        m_btnTrade->setEnabled(total > 0 && !m_isAsking);
    }

    void onBtnTradeClick() {
        // Looked at on the press, since the number of marches can change while the window is open.
        // The chosen amounts stay as they are.
        if (world().getCurrentMarchCount() >= world().getMaxMarchCount()) return world().showMarchAlert(world().getMaxMarchCount());
        Array* goods = Array::create();
        // Every row is sent, those with an amount of 0 too, with "v" for the amount and "t" for
        // the resource.
        for (size_t i = 0; i < m_rows.size(); ++i) {
            Dictionary* entry = Dictionary::create();
            entry->set("v", m_rows[i]->amount());
            entry->set("t", tradedGoods[i].resource);
            goods->addObject(entry);
        }
        // Must be set before showTotal, which reads it to switch the button off. Only a failure
        // clears it; after a success the windows close.
        m_isAsking = true;
        showTotal();
        (new WorldMarchCommand({.target = placeAt(m_receiver->pointId), .method = kTradeMarch, .resources = goods}))
            ->sentFrom(this)
            ->busy(m_btnTrade)
            ->then([](const Dictionary&) {
                // If this window is still observing, the notice runs its onShown. m_isAsking is
                // still true then, so the button stays off until the window closes.
                postNotification(notice::resourcesChanged);
                flyHintOf(lang("115089"), 1);
            })
            ->then(this,
                   [] {
                       closeAllWindows();
                       goToWorld();
                   })
            ->orElse(this,
                     [this] {
                         // The rows keep their amounts, so the player can send the same load
                         // again.
                         m_isAsking = false;
                         showTotal();
                     })
            ->sendAndRelease();
    }

    BIND_ALL(m_infoList, m_wood, m_food, m_iron, m_stone, m_rateTxt, m_loadTxt, m_timeTxt, m_tradePlayerTxt, m_btnTrade, onBtnTradeClick);
    CCSafeObject<Node> m_infoList;
    CCSafeObject<CCLabelVQ> m_wood, m_food, m_iron, m_stone, m_rateTxt, m_loadTxt, m_timeTxt, m_tradePlayerTxt;
    CCSafeObject<ControlButton> m_btnTrade;
    MemberRef m_receiver;
    std::vector<CCSafeObject<AllianceResourceCell>> m_rows;
    int m_limit = 0, m_tax = 0;
    bool m_isAsking = false;
    Observers m_observers{this};
};

// --- whom to send them to

class AllianceMarketCell : public LayoutCell<AllianceMarketCell> {
public:
    bool init() override { return load("AllianceMarketCell"); }
    void setData(AllianceInfoMember* member) {
        setName("lord:" + member->name);
        m_member = member;
        m_nameTxt->setString(member->name);
        m_powerTxt->setString(lang("115029", written::count(member->power)));
        PlayerHead::in(m_head, {member->uid, member->name, member->abbr, member->pic, member->picVer}, 78);
    }

private:
    // Nothing needs to be done with the result: it is null when trade can't be opened, and this
    // list then simply stays.
    void onBtnHelpClick() { openAllianceTrade(m_member); }
    BIND_ALL(m_nameTxt, m_powerTxt, m_head, onBtnHelpClick);
    CCSafeObject<CCLabelVQ> m_nameTxt, m_powerTxt;
    CCSafeObject<Node> m_head;
    MemberRef m_member;
};

// Lists the allies that can be sent resources. Each showing asks the server for the members, and
// showMembers filters, sorts and hands them to the list; a press on a row goes on to
// openAllianceTrade.
class AllianceMarketView : public PopupBaseView {
public:
    static AllianceMarketView* create() { return make<AllianceMarketView>(); }
    bool init() override {
        if (!load("AllianceMarket")) return false;
        m_list.make(m_infoList, {608, 110}, nullptr, {.empty = "115085"});
        // A change within the alliance needs new members alone. Joining one goes through onShown,
        // which also hides the node for players without an alliance.
        m_observers.on(notice::allianceChanged, [this] { askForMembers(); });
        m_observers.on(notice::allianceJoined, [this] { onShown(); });
        return true;
    }
    void onShown() override {
        setTitleName(lang("115066"));
        m_noAllianeNode->setVisible(!player().isInAlliance());
        askForMembers();
    }

private:
    void askForMembers() {
        // Without an alliance there is no id to ask with, so no request is made.
        if (player().isInAlliance())
            (new GetAllianceMembersCommand(player().getAllianceId()))
                ->fills(m_list)
                ->then(this, [this](const Dictionary& params) { showMembers(params); })
                ->sendAndRelease();
    }
    void showMembers(const Dictionary& params) {
        std::vector<MemberRef> members;
        eachDictionary(params.getArray("list"), [&](const Dictionary& each) {
            // The player is a member as well, but can't be his own receiver.
            if (each.getString("uid") != player().uid) members.push_back(AllianceInfoMember::create(each, player().getAllianceId()));
        });
        // Lower ranks come first, and equal ranks go by uid, so the order doesn't depend on how
        // the server lists them.
        std::ranges::stable_sort(members, {}, [](const MemberRef& member) { return std::pair(member->rank, member->uid); });
        m_list.show(members);
    }
    void openJoinAlliance() { leaveForLobby(); }
    BIND_ALL(m_infoList, m_noAllianeNode, openJoinAlliance);
    CCSafeObject<Node> m_infoList, m_noAllianeNode;
    ListOf<AllianceMarketCell> m_list;
    Observers m_observers{this};
};
}

PopupBaseView* openTradingPartners() { return asPanel(AllianceMarketView::create()); }

// Gives null when no window opens: without a market, after a hint, or when mayMarchTo refuses the
// receiver's place. The market comes first, so a player without one isn't put through the march
// check. Callers have to expect null.
PopupBaseView* openAllianceTrade(AllianceInfoMember* receiver) {
    if (!buildings().getMaxLvBuildByType(buildingTypes::kMarket)) flyHintOf(lang("115075"));
    else if (world().mayMarchTo(placeAt(receiver->pointId))) return asPanel(AllianceResourceTradeView::create(receiver));
    return nullptr;
}
