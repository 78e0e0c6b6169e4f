// The alliance's group purchase: the grades that the members' shares reach, and the two buttons that buy some.
#include "Ext/GUI/YesNoDialog.h"
#include "Ext/tell.h"
#include "Ext/utils/configUtils.h"
#include "Ext/utils/written.h"
#include "allianceevents.h"
#include "commands/alliance/AllianceServiceCommands.h"
#include "controller/chat/ChatController.h"
#include "controller/events/ActivityController.h"
#include "controller/payment/PayController.h"
#include "controller/platform/ECServiceNative.h"
#include "engine/base/convert.h"
#include "engine/scene/actions.h"
#include "records/allianceevents/AllianceExchangeInfo.h"
#include "records/allianceevents/notices.h"
#include "records/data.h"
#include "records/payment/StoreState.h"
#include "view/kit/kit.h"

namespace {
constexpr int kGroupPurchase = 20;  // the event's type

const AllianceExchangeInfo& purchase() { return allianceExchangeInfo(); }
const allianceGroupPurchaseObj* gradeAt(int index) {  // null: there is no such grade
    return index >= 0 && index < int(purchase().groupPurchases.size()) ? &purchase().groupPurchases[index] : nullptr;
}
bool isRunning() {
    const ActivityEventObj* event = events().firstOfType(kGroupPurchase);
    return event && event->endTime > data().getWorldTime();
}
std::string gradeName(const allianceGroupPurchaseObj& grade) { return rewardName(Reward::item(toInt(grade.goodsId))); }

int gradesReached() {
    const auto& grades = purchase().groupPurchases;
    const int shares = purchase().getTotalGetCount();
    return int(std::ranges::find_if(grades, [&](auto& grade) { return grade.times > shares; }) - grades.begin());
}

Rewards contentsOf(const allianceGroupPurchaseObj& grade) {
    Rewards rewards;
    for (const RewardInfo& reward : grade.rewards) rewards.push_back(Reward::item(toInt(reward.id), reward.num));
    return rewards;
}

// --- all grades, or one

class GradeRow : public LayoutCell<GradeRow> {
public:
    static float heightOf(int index) { return 62 + RewardGrid::heightOf(gradeAt(index)->rewards.size(), kWidth, look()); }
    bool init() override { return load("AllianceExchangeRewardCell1"); }
    void setData(int index) {
        const allianceGroupPurchaseObj* grade = gradeAt(index);
        if (!grade) return;
        setContentSize({getContentSize().width, heightOf(index)});
        m_plate->setContentSize({getContentSize().width - 8, heightOf(index) - 6});
        m_panelTitleNode->setPositionY(heightOf(index) - 50);
        m_rewardNode->setPositionY(heightOf(index) - 50);
        m_titleText1->setString(index == 0 ? lang("171815") : lang("171816", grade->times));
        m_titleText2->setString(gradeName(*grade));
        RewardGrid::in(m_rewardNode, contentsOf(*grade), look());
    }

private:
    static constexpr float kWidth = 560;
    static GridLook look() { return {.size = 86, .gap = 22, .item = {.named = true}}; }
    BIND_ALL(m_plate, m_panelTitleNode, m_titleText1, m_titleText2, m_rewardNode);
    CCSafeObject<Node> m_plate, m_panelTitleNode, m_rewardNode;
    CCSafeObject<CCLabelVQ> m_titleText1, m_titleText2;
};

class AllianceExchangeRewardView : public PopupBaseView {
public:
    static constexpr int kAllGrades = -1;
    static AllianceExchangeRewardView* create(int grade) { return make<AllianceExchangeRewardView>(grade); }
    using PopupBaseView::init;
    bool init(int grade) {
        if (!load("AllianceExchangeRewardView", {itemIcons()})) return false;
        closeOutside(m_sprBG);
        const allianceGroupPurchaseObj* only = gradeAt(grade);
        const int first = only ? grade : 0, count = only ? 1 : grade == kAllGrades ? int(purchase().groupPurchases.size()) : 0;
        m_titleLable->setString(only ? gradeName(*only) : lang("171813"));
        m_list.make(m_infoNode,
                    {m_infoNode->getContentSize().width, 200},
                    nullptr,
                    {.lengthOf = [first](int row) { return GradeRow::heightOf(first + row); }, .plate = m_sprBG});
        m_list.show(count, [first](GradeRow* cell, int row) { cell->setData(first + row); });
        return true;
    }

private:
    BIND_ALL(m_sprBG, m_infoNode, m_titleLable, onCloseClick, onPopupBtnHelp);
    void onPopupBtnHelp() { CCCommonUtils::showHelpShiftFAQ("9828"); }
    void onCloseClick() { closeSelf(); }
    CCSafeObject<Node> m_sprBG, m_infoNode;
    CCSafeObject<CCLabelVQ> m_titleLable;
    ListOf<GradeRow> m_list;
};

// --- the event's window

class AllianceExchangePopupView : public PopupBaseView {
public:
    static AllianceExchangePopupView* create() { return make<AllianceExchangePopupView>(); }
    bool init() override {
        if (!load("AllianceExchangePopupView", {common(20), itemIcons()})) return false;
        if (!CCCommonUtils::checkIsOpenByKey("switch_alliance_invite")) {
            m_inviteFriendBtn->setVisible(false);
            m_rewardBtn->setPositionX(getContentSize().width / 2);
        }
        m_leftX = m_leftNode->getPositionX();
        m_rightX = m_rightNode->getPositionX();
        m_tickerHeight = m_infoBg->getContentSize().height;
        m_ticker = addText(m_infoNode, "", Vec2(m_infoNode->getContentSize()) / 2, {.anchor = 0.5f, .max = 560});
        m_observers.on(notice::groupPurchaseChanged, [this] { onShown(); });
        return true;
    }
    void onShown() override {
        showPacks();
        showGrades();
        showPurchaseInfo();
    }

private:
    BIND_ALL(m_packageLevelTxt, m_inviteFriendBtn, m_rewardBtn, m_rewardIcon1, m_rewardIcon2, m_levelTxt1, m_levelTxt2, m_upgradeTxt,
             m_upgradeTip, m_infoBg, m_infoNode, m_leftNode, m_midNode, m_rightNode, m_costBtn_1, m_costBtn_5, m_cost_1, m_cost_5,
             m_exchange_1, m_exchange_5, onClickCostBtn, onClickCostFiveBtn, onRewardBtn, onCloseClick, onPopupBtnHelp, onInviteFriendBtn);

    void showPacks() {
        const struct {
            Node* group;
            CCLabelVQ *count, *price;
        } buttons[] = {{m_exchange_1, m_costBtn_1, m_cost_1}, {m_exchange_5, m_costBtn_5, m_cost_5}};
        for (size_t i = 0; i < std::size(buttons); ++i) {
            buttons[i].group->setVisible(i < purchase().exchange.size());
            if (i >= purchase().exchange.size()) continue;
            buttons[i].count->setString(lang("171824", purchase().exchange[i].count));
            if (const GoldExchangeItem* pack = storeState().find(purchase().exchange[i].id))
                buttons[i].price->setString(payments().getDollarText(pack->dollar, pack->product_id));
        }
    }

    void showGrade(Node* holder, CCLabelVQ* name, int index) {
        const allianceGroupPurchaseObj* grade = gradeAt(index);
        const int own = purchase().getPlayerBuyCount();
        holder->removeAllChildren();
        name->setString(grade ? gradeName(*grade) + (own > 0 ? " " + written::times(own) : "") : "");
        if (grade) ItemCell::in(holder, Reward::item(toInt(grade->goodsId), 0), 120, {.tapped = [index] { openGrade(index); }});
    }
    static void openGrade(int index) { openDialog(AllianceExchangeRewardView::create(index)); }

    void showGrades() {
        const int reached = gradesReached(), own = purchase().getSCount() + purchase().getPlayerBuyCount();
        const allianceGroupPurchaseObj* next = gradeAt(reached);
        showGrade(m_rewardIcon1, m_levelTxt1, reached - 1);
        showGrade(m_rewardIcon2, m_levelTxt2, reached);
        m_packageLevelTxt->setString(reached > 0 ? lang("171830") : "");
        m_midNode->setVisible(next && reached > 0);
        m_rightNode->setVisible(next);
        // The only one stands in the middle.
        m_leftNode->setPositionX(next ? m_leftX : m_midNode->getPositionX());
        m_rightNode->setPositionX(reached > 0 ? m_rightX : m_midNode->getPositionX());
        m_upgradeTxt->setString(next ? lang("171812") : "");
        std::string text = own > 0 ? lang("171810", own, purchase().getMax()) : lang("171829");
        if (next) text += "\n" + lang("171811", next->times - purchase().getTotalGetCount(), gradeName(*next));
        m_upgradeTip->setString(text);
    }

    // The members' purchases take turns, the player's own after the last.
    void showPurchaseInfo() {
        m_ticker->stopAllActions();
        m_tick.stop();
        std::vector<PurchaseInfo> entries = purchase().others;
        if (purchase().self.count > 0) entries.push_back(purchase().self);
        std::erase_if(entries, [](auto& entry) { return entry.count < 1; });
        m_infoBg->setVisible(!entries.empty());
        resizeOnPlate(m_infoBg->getParent(), m_infoBg, entries.empty() ? 0 : m_tickerHeight);
        m_ticker->setOpacity(255);
        m_ticker->setString(entries.empty() ? "" : textOf(entries[m_shownEntry % entries.size()]));
        if (entries.size() > 1) m_tick.every(6.2f, [this, entries] { slideIn(textOf(entries[++m_shownEntry % entries.size()])); });
    }
    static std::string textOf(const PurchaseInfo& entry) { return lang("171809", entry.name, entry.count); }
    void slideIn(const std::string& text) {
        const Vec2 middle = Vec2(m_infoNode->getContentSize()) / 2;
        m_ticker->setString(text);
        m_ticker->setPosition(middle - Vec2(0, 16));
        m_ticker->setOpacity(0);
        m_ticker->runAction(Spawn::create(MoveTo::create(0.2f, middle), FadeIn::create(0.2f)));
    }

    void onBuyExchangeGift(size_t option) {
        const auto& packs = purchase().exchange;
        if (!isRunning()) return tell("171828");
        if (option >= packs.size()) return;
        const int own = purchase().getPlayerBuyCount() + purchase().getSCount(), most = purchase().getMax();
        if (own + packs[option].count > most)
            return option > 0 && own + packs[0].count <= most ? tell("171834", most, packs[0].count) : tell("171818");
        GoldExchangeItem* pack = storeState().find(packs[option].id);
        if (!pack) return tell("171828");
        payments().callPayment(pack, "", [] { YesNoDialog::showYesDialog(lang("171823")); });
    }
    void onClickCostBtn() { onBuyExchangeGift(0); }
    void onClickCostFiveBtn() { onBuyExchangeGift(1); }
    void onRewardBtn() { openGrade(AllianceExchangeRewardView::kAllGrades); }
    void onPopupBtnHelp() { CCCommonUtils::showHelpShiftFAQ("9828"); }
    void onCloseClick() { closeSelf(); }
    void onInviteFriendBtn() {
        const int shares = purchase().getTotalGetCount();
        if (shares < 1) return tell("171837");
        ask("group_purchase_invite", [shares] {
            chats().sendCountryChat(lang("171836", shares), chatChannel::alliance, chatPost::remark)->then([](const Dictionary&) {
                tell("171236");
            });
        });
    }

    CCSafeObject<Node> m_rewardIcon1, m_rewardIcon2, m_infoBg, m_infoNode, m_leftNode, m_midNode, m_rightNode, m_exchange_1, m_exchange_5,
        m_inviteFriendBtn, m_rewardBtn;
    CCSafeObject<CCLabelVQ> m_packageLevelTxt, m_levelTxt1, m_levelTxt2, m_upgradeTxt, m_upgradeTip, m_costBtn_1, m_costBtn_5, m_cost_1,
        m_cost_5, m_ticker;
    float m_leftX = 0, m_rightX = 0, m_tickerHeight = 0;
    size_t m_shownEntry = 0;
    Timer m_tick{this};
    Observers m_observers{this};
};
}

int sharesInPurchase(const std::string& uid) { return isRunning() ? purchase().getBuyCountWithUID(uid) : 0; }

PopupBaseView* openGroupPurchase() {
    if (!player().isInAlliance()) {
        tell("171831");
        return nullptr;
    }
    // His alliance may be another since the login.
    (new AllianceExchangeCommand)->sendAndRelease();
    return asDialog(AllianceExchangePopupView::create());
}
