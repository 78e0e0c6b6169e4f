#pragma once
// What the gold store's windows are made of.
#include "Ext/GUI/Touchable.h"
#include "records/payment/StoreState.h"
#include "view/kit/kit.h"

// --- a package's contents

Rewards packageRewards(const std::string& items, const std::string& equipment = "");  // each list from its last entry to its first

// A line of them: a reward, or a chance or a gift with its own words and picture.
struct PackLine {
    Reward reward = {};
    std::string name = {}, picture = {};
    int quality = 0;
};
std::vector<PackLine> packLinesOf(const GoldExchangeItem& package);

class GoldExchangeMoreListCell : public LayoutCell<GoldExchangeMoreListCell> {
public:
    static constexpr Size kSize{520, 72};
    bool init() override { return load("RechargeLargeCell"); }
    void setData(const PackLine& line);

private:
    BIND_ALL(m_iconNode, m_nameLabel, m_numLabel);
    CCSafeObject<Node> m_iconNode;
    CCSafeObject<CCLabelVQ> m_nameLabel, m_numLabel;
};

// --- selling one

std::string priceOf(const GoldExchangeItem& package);
std::string oldPriceOf(const GoldExchangeItem& package);
std::string descriptionOf(const GoldExchangeItem& package);
int goldFactor();    // 2 while double gold runs
bool sellsOffers();  // some store channels have none
void addButtonLight(Node* button);
// Of what is on sale and passes the test: the highest "popup" first.
std::vector<std::string> offersWhere(const std::function<bool(const GoldExchangeItem&)>& test);
bool isAdvertised(const GoldExchangeItem& package);

// A page that sells one package. It keeps the id: the records are made anew after each purchase.
class OfferNode : public Node, public LayoutView {
public:
    void onExit() override;

protected:
    GoldExchangeItem* package() const { return storeState().find(m_packageId); }
    void startCountdown(Label* label, int period);                          // when the offer ends, all windows close
    bool buy(const char* source, std::function<void()> success = nullptr);  // false: it isn't on sale, or another purchase runs

    std::string m_packageId;

private:
    Timer m_ticks{this};
};

// Pages side by side, which follow the finger, snap, and go round. Only those in sight and their neighbours are made.
class OfferPager : public Node {
public:
    struct Options {
        Size size;
        float deadZone = 10, swipe = 20;  // a finger moves the pages from here on, and turns one from there on
        float turnsAfter = 0;             // seconds; 0: only by hand
        float dotsY = 0, dotStep = 30;
        std::function<Node*(const std::string& id)> makePage;
        std::function<void(const std::string& id)> shown = {};
    };
    static OfferPager* create(Options options) { return createNode<OfferPager>(std::move(options)); }
    using Node::init;
    bool init(Options options);

    void show(const std::vector<std::string>& ids, const std::string& firstId = "");  // without one, it keeps its place
    std::string current() const { return m_ids.empty() ? "" : m_ids[realPage(m_place)]; }
    Node* currentPage() const { return m_pages.contains(m_place) ? m_pages.at(m_place).get() : nullptr; }
    void setTurning(bool turns);

private:
    class Finger;
    int realPage(int place) const { return (place % int(m_ids.size()) + int(m_ids.size())) % int(m_ids.size()); }
    void turnTo(int place, float seconds);
    void arrange();

    Options m_options;
    std::vector<std::string> m_ids;
    int m_place = 0;                            // counts on past the last page and back before the first
    std::map<int, CCSafeObject<Node>> m_pages;  // by place
    CCSafeObject<Node> m_band, m_dots;
    Timer m_turning{this};
};

// --- between the files of this folder

Node* makeOfferPage(GoldExchangeItem& package, bool isPopup);  // as large as the screen
Node* makeAdvertCarousel();
Node* makeFreshRechargeTip();
Node* makeFreshRechargeIcon();
std::string freshRechargeProgress();
PopupBaseView* openHeroOfferSample();
