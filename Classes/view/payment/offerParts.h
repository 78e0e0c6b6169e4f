#pragma once
// What the gold store's windows are made of.
#include "Ext/utils/written.h"
#include "records/payment/StoreState.h"
#include "view/kit/Pager.h"
#include "view/kit/kit.h"

// --- a package's contents

Rewards packageRewards(const std::string& items, const std::string& equipment = "");  // each list from its last entry to its first

// A line of them: a reward, or a chance or a gift with its own words and picture.
struct PackLine {
    enum Group { kItem, kEquipment, kChance, kGift };
    Group group = kItem;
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
// What shows the gold of a package is shown anew when double gold begins or ends.
void followGold(Node* place, const GoldExchangeItem& package, std::function<void(const GoldExchangeItem& package)> show);
void showGold(Label* label, const GoldExchangeItem& package, std::function<std::string(int gold)> text = written::count);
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

// --- between the files of this folder

Node* makeOfferPage(GoldExchangeItem& package, bool isPopup);  // as large as the screen
Node* makeAdvertCarousel();
Node* makeFreshRechargeTip();
Node* makeFreshRechargeIcon();
std::string freshRechargeProgress();
PopupBaseView* openHeroOfferSample();
