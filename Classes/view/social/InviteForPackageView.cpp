// A package that friends earn: so many of them must come into the game.
#include "Ext/GUI/PopupViewController.h"
#include "Ext/GUI/YesNoDialog.h"
#include "Ext/utils/written.h"
#include "commands/social/InviteCommands.h"
#include "controller/payment/PayController.h"
#include "controller/platform/ECServiceNative.h"
#include "controller/platform/loadingRecords.h"
#include "controller/social/FBUtilies.h"
#include "controller/social/linking.h"
#include "mineFriends.h"
#include "records/core/notices.h"
#include "records/data.h"
#include "records/payment/StoreState.h"
#include "records/social/notices.h"
#include "social.h"
#include "socialWindows.h"

class FriendCell : public LayoutCell<FriendCell> {
public:
    bool init() override { return load("InviteFacebookCell"); }
    // Eight letters are the limit, but cutName leaves a name of nine whole and adds dots only from
    // the tenth letter on.
    void setData(const OutsideFriend& person) {
        showOutsidePicture(m_head, person.picture, 80);
        m_nameTxt->setString(cutName(person.name, 8));
    }

private:
    BIND_ALL(m_head, m_nameTxt);
    CCSafeObject<Node> m_head;
    CCSafeObject<CCLabelVQ> m_nameTxt;
};

class InviteForPackageView : public PopupBaseView {
public:
    static InviteForPackageView* create(const std::string& packageId) { return make<InviteForPackageView>(packageId); }
    using PopupBaseView::init;
    bool init(const std::string& packageId) {
        // A refresh of the store frees the package itself.
        m_id = packageId;
        // Only the id is kept, so the package is looked up here and again at each use. If the
        // store doesn't hold it, the window refuses to open.
        if (!package() || !load("InviteFacebookView", {common(34), common(23)})) return false;
        m_list.make(m_tableNode, {115, m_tableNode->getContentSize().height}, nullptr, {.horizontal = true, .empty = "package_nobody"});
        // Reward and bar start at nothing, because the number of friends is known only once the
        // server has replied to onShown.
        m_rewardBtn->setEnabled(false);
        m_progressBar->setScaleX(0);
        // Only the first notice after pickFriends finds m_waitsForPeople set and opens the picker.
        // The exchange clears it at once, so a further notice merely hides the busy sign.
        m_observers.onAny(notice::networkFriendsToInvite, [this](Ref* posted) {
            m_busy.hide();
            if (std::exchange(m_waitsForPeople, false)) openFriendPicker(invitableFriends(posted), kInvites);
        });
        m_observers.on(notice::dayTurned, [this] { onShown(); });  // a new week's package counts anew
        return true;
    }
    void onShown() override {
        setTitleName(lang("105052"));
        // Shown before the reply, so that the time doesn't wait for the server; readFriends calls
        // it again once the friends are known.
        showTime();
        m_tick.every(1, [this] { showTime(); });
        (new InviteFacebookCommand(m_id))
            ->busy(m_tableNode)
            ->then(this, [this](const Dictionary& reply) { readFriends(reply); })
            ->sendAndRelease();
    }
    void onExit() override {
        // Set in pickFriends before the network is asked, and taken back here when the window
        // goes.
        data().supportViewOpened = false;
        PopupBaseView::onExit();
    }

    void onBtnInvite() {
        // With enough friends the first press only asks whether he wants more; saying yes calls
        // this method again, which then finds m_hasAsked set and goes on. The exchange stands
        // last, so the flag stays untouched until enough friends have come. If he declines, the
        // next press invites without a question.
        if (m_needed > 0 && int(m_friends.size()) >= m_needed && !std::exchange(m_hasAsked, true))
            return ask("171041", [this] { onBtnInvite(); });
        CCCommonUtils::recordStepByHttp("12", "function");
        if (isSignedInToMine()) pickFriends();
        else linkOutsideAccount(this, [this] { pickFriends(); });
    }
    void onBtnReceive() {
        // Needs no check of its own: showTime enables the button only while the offer runs, enough
        // friends came and nothing was taken.
        payments().getFacebookReward(m_id);
        closeAllWindows();
    }
    void onInfoBtnClick() { CCCommonUtils::showSingleFAQ("45213"); }

private:
    BIND_ALL(m_rewardBtn, m_inviteBtn, m_tableNode, m_timeLabel, m_inviteLabel1, m_progressBar, m_valueText, onBtnInvite, onBtnReceive,
             onInfoBtnClick);

    // Null once the store no longer holds the id, so each caller must test it. Don't keep the
    // pointer beyond the call.
    GoldExchangeItem* package() const { return storeState().find(m_id); }

    void pickFriends() {
        // Set before the network is asked, so that even an immediate answer finds it.
        m_waitsForPeople = true;
        m_busy.show(m_inviteBtn);
        data().supportViewOpened = true;
        FBUtilies::inviteFriends();
    }

    void readFriends(const Dictionary& reply) {
        // The reply is the whole list, and it comes anew after a day's turn; without clearing,
        // friends would count twice.
        m_friends.clear();
        eachDictionary(reply.getArray("friend"), [&](const Dictionary& entry) {
            m_friends.push_back({entry.getString("id"), entry.getString("name"), outsidePicture(entry.getString("id"))});
        });
        m_needed = reply.getInt("amount");
        m_isRewarded = reply.getBool("rewarded");
        // With an amount of 5 and 3 friends the label says 2 are missing and the value reads
        // "3/5". With 7 friends the missing stay at 0, while the value reads "7/5".
        const int came = int(m_friends.size());
        const GoldExchangeItem* offer = package();
        m_inviteLabel1->setString(
            lang("171031", std::max(0, m_needed - came), offer ? PayController::getDollarText(offer->dollar, offer->product_id) : ""));
        m_valueText->setString(fmt::format("{}/{}", came, m_needed));
        m_progressBar->setScaleX(shareOf(came, m_needed));
        m_list.show(m_friends);
        // Must follow the new numbers, since the reward button depends on them.
        showTime();
    }

    void showTime() {
        const GoldExchangeItem* offer = package();
        // -1 stands for a package that is gone. Exactly 0 seconds don't yet count as over, unless
        // hasEnded says so.
        const int left = offer ? offer->secondsLeft(offer->time) : -1;
        const bool isOver = left < 0 || !offer || offer->hasEnded();
        m_timeLabel->setString(isOver ? lang("171037") : written::countdown(left));
        // m_needed > 0 matters before the first reply: 0 friends of 0 needed would otherwise pass
        // as enough.
        m_rewardBtn->setEnabled(!isOver && m_needed > 0 && int(m_friends.size()) >= m_needed && !m_isRewarded);
    }

    std::string m_id;
    std::vector<OutsideFriend> m_friends;  // who counts
    int m_needed = 0;
    bool m_isRewarded = false, m_hasAsked = false, m_waitsForPeople = false;
    CCSafeObject<ControlButton> m_rewardBtn, m_inviteBtn;
    CCSafeObject<Node> m_tableNode, m_progressBar;
    CCSafeObject<CCLabelVQ> m_timeLabel, m_inviteLabel1, m_valueText;
    ListOf<FriendCell> m_list;
    Busy m_busy;
    Timer m_tick{this};
    Observers m_observers{this};
};

PopupBaseView* openInviteForPackage(const std::string& packageId) {
    PopupBaseView* view = InviteForPackageView::create(packageId);
    return view ? asPanel(view) : nullptr;
}
