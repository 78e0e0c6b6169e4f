// The month card: what it brings, buying it and claiming its days; and its owner's switches for badge and bubble.
#include "Ext/GUI/PopupViewController.h"
#include "Ext/GUI/TipsView.h"
#include "Ext/GUI/fireBorder.h"
#include "Ext/GUI/touchTests.h"
#include "Ext/utils/dailyReset.h"
#include "Ext/utils/written.h"
#include "commands/payment/PaymentCommands.h"
#include "controller/payment/MonthCardController.h"
#include "controller/payment/PayController.h"
#include "controller/platform/ECServiceNative.h"
#include "engine/base/log.h"
#include "paymentWindows.h"
#include "records/data.h"
#include "records/payment/StoreState.h"
#include "records/payment/notices.h"
#include "view/store/storeKit.h"

namespace {
constexpr const char* kMonthCardId = "9007";
constexpr int kHeroExpWelfare = 4, kSpeedUpWelfare = 5, kBadgeWelfare = 6;

struct Welfare {
    const char *name, *description, *tip, *icon;
    bool hasAmount = false;
};
// clang-format off
constexpr Welfare welfares[] = {  // by type, from 1
    {"100905", "100913", "100935", "building_icon.png"},
    {"100906", "100914", "100936", "science_icon.png"},
    {"100907", "100915", "100934", "ui_gold_big.png", true},
    {"100908", "100916", "100931", "icon_exp.png",    true},
    {"100909", "100917", "100927", "icon_time.png",   true},
    {"100910", "100918", "100932", "vip_bubble.png"},
    {"100911", "100920", "100938", "allianceYuanYun.png"},
    {"100912", "100919", "100939", "boxclose.png",    true},
};
// clang-format on

MonthCardInfo* monthCard() { return monthCards().getMonthCardInfo(kMonthCardId); }

std::string welfareAmount(const MonthCardInfo& card, int type) {
    if (type == kHeroExpWelfare) return written::times(card.getTotalExp());
    if (type == kSpeedUpWelfare) return lang("100926", written::count(card.getTotalTime()));
    long long sum = 0;
    for (const Reward& reward : rewardsOf(card.getReward(type))) sum += reward.count;
    return written::times(sum);
}

std::string welfareTip(const MonthCardInfo& card, int type) {
    std::string tip = lang(welfares[type - 1].tip);
    if (type != kHeroExpWelfare && type != kSpeedUpWelfare) return tip;
    tip += type == kHeroExpWelfare ? "\n\n" + lang("100937") : "\n";
    Rewards rewards = rewardsOf(card.getReward(type));
    std::ranges::stable_sort(rewards, {}, [](const Reward& reward) { return toolOf(reward.id).orderNum; });
    for (const Reward& reward : rewards)
        if (reward.isThing()) tip += "\n" + rewardInWords(reward);
    return tip;
}
}

class MonthCardCell : public LayoutCell<MonthCardCell> {
public:
    bool init() override { return load("MonthCardCell"); }
    void setData(int type, bool highlight) {
        const Welfare& welfare = welfares[(m_type = type) - 1];
        setName("welfare" + std::to_string(type));
        icon(m_iconNode, welfare.icon, 92);
        m_nameLabel->setString(lang(welfare.name));
        m_desLabel->setString(lang(welfare.description));
        m_numLabel->setString(welfare.hasAmount && monthCard() ? welfareAmount(*monthCard(), type) : "");
        m_select->setVisible(highlight);
        fireBorder(m_select, highlight);
    }

private:
    BIND_ALL(m_select, m_iconNode, m_nameLabel, m_desLabel, m_numLabel, onTipClick);
    void onTipClick() {
        if (monthCard()) openDialog(TipsView::create(welfareTip(*monthCard(), m_type)));
    }
    int m_type = 1;
    CCSafeObject<Node> m_select, m_iconNode;
    CCSafeObject<CCLabelVQ> m_nameLabel, m_desLabel, m_numLabel;
};

class MonthCardArmsCell : public LayoutCell<MonthCardArmsCell> {
public:
    bool init() override { return load("MonthCardArmsCell"); }
    void setData(const Rewards& gifts) {
        RewardGrid::in(m_itemNode1, gifts, {.size = 108, .gap = 32, .centred = true, .item = {.named = true}});
    }

private:
    BIND_ALL(m_itemNode1);
    CCSafeObject<Node> m_itemNode1;
};

class MonthCardMainView : public PopupBaseView {
public:
    static MonthCardMainView* create(int highlighted) { return make<MonthCardMainView>(highlighted); }
    using PopupBaseView::init;
    bool init(int highlighted);
    void onShown() override {
        showRows();
        updateCtrlText();
    }
    void onCommonTopCloseBtn() override { closeSelf(); }
    void onCommonTopHelpBtn() override { CCCommonUtils::showSingleFAQ("45216"); }

private:
    BIND_ALL(m_infoNode, m_costTips, m_rewardNum, m_dividerSp, m_costBtn, onClickCostBtn);
    int showRows();  // answers the highlighted one; -1: none
    void updateCtrlText();
    void showClaim(const MonthCardInfo& card);
    void setButtonText(const std::string& text) { m_costBtn->setTitleForState(text, ControlState::normal); }
    void onClickCostBtn();

    int m_highlighted = 0;
    CCSafeObject<Node> m_infoNode, m_dividerSp;
    CCSafeObject<CCLabelVQ> m_costTips, m_rewardNum;
    CCSafeObject<ControlButton> m_costBtn;
    MixedList m_list;
    Countdown m_nextClaim{this};
    Observers m_observers{this};
};

bool MonthCardMainView::init(int highlighted) {
    if (!load("MonthCardMainView", {itemIcons(), general(100)})) return false;
    m_highlighted = highlighted;
    setCommonToTitelText(lang("100900"));
    m_list.make(m_infoNode, {608, 124});
    m_list.scrollTo(showRows(), false);
    m_observers.on(notice::monthCardsChanged, [this] { onShown(); });
    return true;
}

int MonthCardMainView::showRows() {
    constexpr size_t kMostGifts = 4;
    const MonthCardInfo* card = monthCard();
    if (!card) return -1;
    Rewards gifts = itemRewardsOf(fmt::format("{}", fmt::join(card->firstItemIds, "|")));
    gifts.resize(std::min(gifts.size(), kMostGifts));
    int rows = 0, highlighted = -1;
    if (!gifts.empty()) {
        m_list.add<MonthCardArmsCell>(225, gifts);
        ++rows;
    }
    for (int type : card->getShowList()) {
        if (type < 1 || type > int(std::size(welfares))) continue;
        if (type == m_highlighted) highlighted = rows;
        m_list.add<MonthCardCell>(124, type, type == m_highlighted);
        ++rows;
    }
    m_list.show();
    m_dividerSp->setVisible(gifts.empty());
    return highlighted;
}

void MonthCardMainView::updateCtrlText() {
    const MonthCardInfo* card = monthCard();
    const auto package = storeState().goldExchangeMap.find(kMonthCardId);
    if (!card || package == storeState().goldExchangeMap.end()) return;
    const int days = card->getCount() < 1 ? 30 : card->getCount();
    const std::string price = PayController::getDollarText(package->second->dollar, package->second->product_id);
    const PriceParts parts = PriceParts::of(price);
    m_costTips->setString(lang("100902", fmt::format("{}{:.2f}{}", parts.before, parts.amount / days, parts.after)));
    m_rewardNum->setVisible(card->canReward());
    m_rewardNum->setString(lang("100960", days - card->getTimes(), days));
    centreBlock({m_costTips, m_rewardNum});
    m_costBtn->setEnabled(!card->canReward() || card->getCanTimes() > 0);
    m_nextClaim.stop();
    if (card->canReward()) showClaim(*card);
    else setButtonText(price);
}

void MonthCardMainView::showClaim(const MonthCardInfo& card) {
    auto show = [this, claims = card.getCanTimes()](int left) {
        setButtonText(claims > 0 ? lang("77004019") + " " + written::times(claims) : lang("101285") + "  " + written::countdown(left));
    };
    m_nextClaim.start(show, data().changeTime(nextDailyReset()), [this] { updateCtrlText(); });
}

void MonthCardMainView::onClickCostBtn() {
    if (!monthCards().isBuyMonthCard(kMonthCardId)) return CCCommonUtils::buyMonthCard(kMonthCardId);
    if (CommandBase* request = monthCards().rewardMonthCard(kMonthCardId)) request->busy(m_costBtn);
}

PopupBaseView* openMonthCard(int benefit) {
    if (monthCard() && storeState().goldExchangeMap.contains(kMonthCardId)) return asDialog(MonthCardMainView::create(benefit));
    logWarn("the month card {} or its package is unknown", kMonthCardId);
    return nullptr;
}

// --- badge and bubble

class MonthCardBrandPopUp : public PopupBaseView {
public:
    static MonthCardBrandPopUp* create(bool canChoose, int cardType) { return make<MonthCardBrandPopUp>(canChoose, cardType); }
    using PopupBaseView::init;
    bool init(bool canChoose, int cardType);

private:
    BIND_ALL(m_bgNode, m_switch1, m_switch2, m_unSelect1, m_unSelect2, m_contentBg3, m_contentBg4, m_useBtn, onUseClick);
    void saveAndClose();
    void onUseClick() {
        closeAllWindows();
        openMonthCard(kBadgeWelfare);
    }
    std::string m_cardId;  // empty: there is nothing to save
    CCSafeObject<Node> m_bgNode, m_switch1, m_switch2, m_unSelect1, m_unSelect2, m_contentBg3, m_contentBg4;
    CCSafeObject<ControlButton> m_useBtn;
};

bool MonthCardBrandPopUp::init(bool canChoose, int cardType) {
    if (!load("MonthCardBrandPopUp")) return false;
    if (const MonthCardInfo* card = canChoose ? CCCommonUtils::getBuyMonthCard(cardType) : nullptr) m_cardId = card->itemId;
    m_unSelect1->setVisible(m_cardId.empty() || player().getMonthCardBubble() != 1);
    m_unSelect2->setVisible(m_cardId.empty() || player().getMonthCardBrand() != 1);
    for (auto [box, cover] : {std::pair(m_switch1.get(), m_unSelect1.get()), {m_switch2, m_unSelect2}}) {
        box->setVisible(canChoose);
        TapArea::over(box, [cover] { cover->setVisible(!cover->isVisible()); });
    }
    m_contentBg4->setVisible(canChoose);
    if (canChoose) resizeOnPlate(m_bgNode, m_contentBg4, 60);  // no button below
    m_contentBg3->setVisible(!canChoose);
    m_useBtn->setVisible(!canChoose);
    CCCommonUtils::setButtonTitle(m_useBtn, lang(CCCommonUtils::isBuyMonthCard(kMonthCardId) ? "100933" : "100924"));
    setModelLayerTouchCallback([this](Touch* touch) {
        if (!isClosingNow() && !isPointInsideNode(m_bgNode, touch->getStartLocation())) saveAndClose();
    });
    return true;
}

void MonthCardBrandPopUp::saveAndClose() {
    if (!m_cardId.empty()) (new MonthCardChangeUserBB(m_cardId, !m_unSelect2->isVisible(), !m_unSelect1->isVisible()))->sendAndRelease();
    closeSelf();
}

PopupBaseView* openMonthCardBrand(bool canChoose, int cardType) { return asDialog(MonthCardBrandPopUp::create(canChoose, cardType)); }
