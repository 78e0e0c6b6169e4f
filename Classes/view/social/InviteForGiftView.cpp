// Invitations and their gifts: the requests of friends on one tab, the player's own link and what it has brought on the other.
#include "Ext/CCDevice.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/GUI/touchTests.h"
#include "Ext/LocalController.h"
#include "Ext/serviceSettings.h"
#include "Ext/shorthands.h"
#include "commands/social/InviteCommands.h"
#include "commands/social/MineCommands.h"
#include "controller/core/GameController.h"
#include "controller/events/GCMRewardController.h"
#include "controller/mail/MailController.h"
#include "controller/social/FBUtilies.h"
#include "controller/social/linking.h"
#include "controller/social/sharing.h"
#include "engine/base/convert.h"
#include "engine/ui/edit_box.h"
#include "inviteParts.h"
#include "mineFriends.h"
#include "records/account/notices.h"
#include "records/data.h"
#include "records/items/notices.h"
#include "records/social/notices.h"
#include "social.h"
#include "socialWindows.h"

// --- a friend's request

bool RequestFriendCell::init() { return load("RequestFriendCell"); }

// Cells are used again for other requests, so m_fromId is replaced along with what is shown: the
// accept button acts on whatever was set last.
void RequestFriendCell::setData(const FriendRequest& request) {
    // Keeps the day and drops the hour: "2020-01-02T10:20:30" becomes "2020-01-02". A shorter or
    // empty time is shown as it is.
    constexpr int kDate = 10;
    m_fromId = request.fromId;
    showOutsidePicture(m_head, outsidePicture(request.fromId), 100);
    m_nameTxt->setString(request.fromName);
    m_timeTxt->setString(request.time.substr(0, kDate));
}

void RequestFriendCell::onAcceptClick() {
    if (m_fromId.empty()) return;
    // The row may show another request by then.
    ask("107094", [id = m_fromId] {
        (new InviteFBIdAcceptCommand(id))
            ->withSpinner()
            ->then([](const Dictionary&) {
                // Accepting gives the player an inviter, which changes both tabs. Opening the
                // window afresh makes it ask for the invitation info again, so nothing has to be
                // mended in place.
                closeAllWindows();
                openInvitations();
            })
            ->sendAndRelease();
    });
}

// --- all of them, with a search

class FBAppRequestFriendView : public PopupBaseView {
public:
    static FBAppRequestFriendView* create(const std::vector<FriendRequest>& requests) { return make<FBAppRequestFriendView>(requests); }
    using PopupBaseView::init;
    bool init(const std::vector<FriendRequest>& requests) {
        if (!load("FBAppRequestFriendView")) return false;
        // Kept whole, as each search starts from here.
        m_requests = requests;
        // The rows take no tap of their own, hence the nullptr; the button in the cell does the
        // work.
        m_list.make(m_listContainer, {m_listContainer->getContentSize().width, RequestFriendCell::kHeight}, nullptr, {.empty = "107104"});
        // Fills the list for the first time too: while the search box is empty, every name
        // matches.
        onSearchClick();
        return true;
    }
    void onShown() override { setTitleName(lang("107092")); }
    void onSearchClick() {
        // Filters a copy, so that a shorter search text brings back the rows a longer one had
        // removed.
        std::vector<FriendRequest> shown = m_requests;
        const std::string searched = inCapitals(m_searchBox->getText());
        std::erase_if(shown,
                      [&](const FriendRequest& request) { return inCapitals(request.fromName).find(searched) == std::string::npos; });
        m_list.show(shown);
    }

private:
    BIND_ALL(m_listContainer, m_searchBox, onSearchClick);
    std::vector<FriendRequest> m_requests;
    CCSafeObject<Node> m_listContainer;
    CCSafeObject<EditBox> m_searchBox;
    ListOf<RequestFriendCell> m_list;
};

PopupBaseView* openFriendRequests(const std::vector<FriendRequest>& requests) { return asPanel(FBAppRequestFriendView::create(requests)); }

// --- the window

class InviteForGiftView : public PopupBaseView {
public:
    // Two streams meet here. The reply of InviteInfoCommand sets the inviter, the counts and the
    // gifts, and the notice of the network brings requests, which the server sifts for known
    // players. Either may come first, so both end in methods that draw from the members as they
    // stand.
    static InviteForGiftView* create() { return make<InviteForGiftView>(); }
    bool init() override {
        if (!load("InviteForGiftView", {common(34)})) return false;
        m_tabs.use({m_giftBtn, m_inviteBtn}, [this](int) { refreshGiftTab(); });
        m_tabs.setPages({m_giftNode, m_inviteNode});
        m_list.make(m_tableViewNode, {m_tableViewNode->getContentSize().width, RequestFriendCell::kHeight}, nullptr, {.empty = "107104"});
        // The requests travel with the notice itself, so this handler takes the posted object
        // while the two below need none.
        m_observers.onAny(notice::networkFriendsToAsk, [this](Ref* posted) { readRequests(posted); });
        m_observers.on(notice::accountLinked, [this] { refreshGiftTab(); });
        m_observers.on(notice::inviteLinkCame, [this] { refreshLink(); });
        CCLabelVQ* const marks[] = {m_downBarTxt1, m_downBarTxt3, m_downBarTxt5, m_downBarTxt10, m_downBarTxt20};
        // The labels have to stand in the order of kSteps, from which their numbers are taken.
        for (size_t i = 0; i < std::size(marks); ++i) marks[i]->setString(std::to_string(kSteps[i]));
        // Drawn before any reply: nobody invited and nothing claimed, so the button is off and the
        // slots are empty.
        showTrack();
        // Comes after the callback and the pages are set, since choosing a tab makes use of both.
        m_tabs.select(kInviteTab);
        return true;
    }
    void onShown() override {
        setTitleName(lang("105075"));
        sharing::prepareLink();
        // The link may be there already. If not, the notice that it has come calls this again.
        refreshLink();
        (new InviteInfoCommand)->busy(m_rewardNode)->then(this, [this](const Dictionary& info) { readInfo(info); })->sendAndRelease();
    }
    void onExit() override {
        data().supportViewOpened = false;
        PopupBaseView::onExit();
    }

    void onFacebookClick() { signIn(); }
    void onCopyClick() {
        CCDevice::clipboardSetText(sharing::link());
        // The sign-in is handed on, because the window that opens now has the button for it but
        // this one has to be refreshed afterwards.
        openInvitationMethods(live([this] { signIn(); }));
    }
    void onMailBtnClick() { mails().openMailDialogViewFirst(m_inviterName, m_inviterUid); }
    void onRewardBtnClick() {
        // Held for the reply, which must mark the step that was asked for, even if m_claimed has
        // changed by then.
        const int step = nextStep(m_claimed);
        (new InviteRewardCommand(step))
            ->busy(m_rewardBtn)
            ->then(this,
                   [this, step] {
                       // Moves the track on: with step 3 claimed, the next one to be shown is 5.
                       m_claimed = step;
                       showTrack();
                   })
            ->then([](const Dictionary& reply) {
                // Uses nothing of the window, since the gifts have to be booked whether or not it
                // is still open.
                gcmRewards().retReward2(reply.getArray("reward"), true);
                // Posted here and on failure alike, so that those who wait for the end of it hear
                // of both.
                postNotification(notice::toolUseEnded);
            })
            ->orElse([] { postNotification(notice::toolUseEnded); })
            ->sendAndRelease();
    }

private:
    // The order must be that of the buttons and pages given to m_tabs, as the values are used as
    // tab numbers.
    enum Tab { kGiftTab, kInviteTab };
    // kLastStep has to equal the last of kSteps: nextStep falls back on it, and the bar is
    // measured by it.
    static constexpr int kSteps[] = {1, 3, 5, 10, 20}, kLastStep = 20;
    BIND_ALL(m_giftBtn, m_inviteBtn, m_giftNode, m_inviteNode, m_tableViewNode, m_fbNode, m_rewardNode, m_rewardBtn, m_progressBar,
             m_rwdPicNode1, m_rwdPicNode2, m_rwdPicNode3, m_rwdPicNode4, m_countTxt, m_downBarTxt1, m_downBarTxt3, m_downBarTxt5,
             m_downBarTxt10, m_downBarTxt20, m_mailBtn, m_copyBtn, onFacebookClick, onCopyClick, onMailBtnClick, onRewardBtnClick);

    // claimed is the friend count of the highest step taken, not the number of gifts: 0 gives 1,
    // and 5 gives 10. After 20 there is no higher step and 20 comes back, so callers have to test
    // for the end themselves.
    static int nextStep(int claimed) {
        for (int step : kSteps)
            if (step > claimed) return step;
        return kLastStep;
    }

    void refreshLink() {
        sharing::keepLink();
        // Without a link there is nothing to copy, so the button waits for one.
        m_copyBtn->setEnabled(!sharing::link().empty());
    }

    void signIn() {
        linkOutsideAccount(this, [this] { refreshGiftTab(); });
    }

    // --- requests of friends, as far as these play. A player has one inviter for ever.

    void refreshGiftTab() {
        const bool isIn = isSignedInToMine();
        // The sign-in shows only while it can still lead to something: with an inviter already
        // there, requests no longer matter.
        m_fbNode->setVisible(!isIn && !m_hasInviter);
        m_tableViewNode->setVisible(isIn || m_hasInviter);
        // Requests are fetched only when the gift tab is open and the player is signed in. They
        // come back through the notice to readRequests.
        if (m_hasInviter) showRequests();
        else if (isIn && m_tabs.selected() == kGiftTab) FBUtilies::getAppRequestList();
    }

    void readRequests(Ref* posted) {
        // Goes into the callback by value, because the reply names only ids and the requests
        // themselves are needed again then.
        const std::vector<FriendRequest> received = receivedRequests(posted);
        std::vector<std::string> ids;
        for (const FriendRequest& request : received)
            if (!request.fromId.empty()) ids.push_back(request.fromId);
        // With no sender to ask about, the server is left out, and the list is drawn from what is
        // already there.
        if (ids.empty()) return showRequests();
        (new FBCheckRequestCommand(joined(ids, ",")))
            ->fills(m_list)
            ->then(this, [this, received](const Dictionary& reply) { addPlayers(received, reply.getString("unknown")); })
            ->sendAndRelease();
    }

    // The reply names the senders who are not players, and the rest are added. The same requests
    // come again with each visit to the tab, so a sender already listed is passed over: A, B, A
    // with B unknown adds A once. The first request of a sender is the one that stays.
    void addPlayers(const std::vector<FriendRequest>& received, const std::string& unknown) {
        const auto strangers = splitText(unknown, ",");
        for (const FriendRequest& request : received)
            if (!std::ranges::count(strangers, request.fromId) && !std::ranges::count(m_requests, request.fromId, &FriendRequest::fromId))
                m_requests.push_back(request);
        showRequests();
    }

    // Having an inviter empties the list without touching m_requests, so there is nothing left to
    // accept.
    void showRequests() { m_list.show(m_hasInviter ? std::vector<FriendRequest>() : m_requests); }

    // --- what the invitees have brought

    void readInfo(const Dictionary& info) {
        m_inviterUid = info.getString("uid");
        m_inviterName = info.getString("name");
        // The reply leaves the uid empty for a player nobody has invited, and the mail button and
        // the gift tab both depend on that.
        m_hasInviter = !m_inviterUid.empty();
        m_mailBtn->setVisible(m_hasInviter);
        CCCommonUtils::setButtonTitle(m_mailBtn, lang("invite_write", m_inviterName));
        m_claimed = info.getInt("receiveCount");
        // Capped, so that the bar cannot grow beyond its full length: 27 friends count as 20.
        m_invited = std::min(info.getInt("inviteCount"), kLastStep);
        // Kept beyond the reply, as showTrack looks up another step in it after each claim.
        m_steps = info.getArray("reward");
        showTrack();
        // Has to follow the setting of m_hasInviter, which decides what the gift tab shows.
        refreshGiftTab();
    }

    void showTrack() {
        const int step = nextStep(m_claimed);
        // With 4 invited and 1 claimed, step 3 is open; once that is claimed, step 5 is not. The
        // second test ends the track: after 20 is claimed, nextStep still gives 20, and the first
        // test alone would keep the button on.
        const bool isOpen = m_invited >= step && m_claimed < kLastStep;
        Rewards rewards;
        eachDictionary(m_steps, [&](const Dictionary& entry) {
            // If no entry has this count, rewards stays empty and the slots show no gifts.
            if (entry.getInt("count") == step) rewards = rewardsOf(entry.getArray("reward"));
        });
        Node* const slots[] = {m_rwdPicNode1, m_rwdPicNode2, m_rwdPicNode3, m_rwdPicNode4};
        // A step with two gifts fills two slots and puts locks on the other two. Gifts beyond the
        // fourth are not shown, and before the info has come there are no locks either.
        for (size_t i = 0; i < std::size(slots); ++i) {
            slots[i]->removeAllChildren();
            if (i < rewards.size()) ItemCell::in(slots[i], rewards[i], 92, {.gray = !isOpen});
            else if (m_steps) icon(slots[i], "iron_lock.png", 50);
        }
        // The cast comes before the division: 5 of 20 gives 0.25, where whole numbers would give
        // 0.
        m_progressBar->setScaleX(float(m_invited) / kLastStep);
        m_countTxt->setString(std::to_string(m_invited));
        m_rewardBtn->setEnabled(isOpen);
    }

    CCSafeObject<ControlButton> m_giftBtn, m_inviteBtn, m_mailBtn, m_copyBtn, m_rewardBtn;
    CCSafeObject<Node> m_giftNode, m_inviteNode, m_tableViewNode, m_fbNode, m_rewardNode, m_progressBar, m_rwdPicNode1, m_rwdPicNode2,
        m_rwdPicNode3, m_rwdPicNode4;
    CCSafeObject<CCLabelVQ> m_countTxt, m_downBarTxt1, m_downBarTxt3, m_downBarTxt5, m_downBarTxt10, m_downBarTxt20;
    // Null until the info has come, which showTrack takes as the sign to leave the slots bare.
    CCSafeObject<Array> m_steps;
    bool m_hasInviter = false;
    std::string m_inviterUid, m_inviterName;
    int m_invited = 0, m_claimed = 0;
    std::vector<FriendRequest> m_requests;
    Tabs m_tabs;
    ListOf<RequestFriendCell> m_list;
    Observers m_observers{this};
};

PopupBaseView* openInvitations() { return asPanel(InviteForGiftView::create()); }

// --- the link has been copied: where to

class InvitationMethodView : public PopupBaseView {
public:
    static InvitationMethodView* create(std::function<void()> signIn) { return make<InvitationMethodView>(std::move(signIn)); }
    using PopupBaseView::init;
    bool init(std::function<void()> signIn) {
        if (!load("InvitationMethodView")) return false;
        m_signIn = std::move(signIn);
        closeOutside(m_touchNode);
        // A link has no spaces at which a label could break it, so it is cut into lines
        // beforehand.
        m_infoLabel1->setString(lang("105368", "\n" + inLines(sharing::link()) + "\n"));
        // Must follow the text, as the plate is sized by the height the text has come to.
        resizeOnPlate(m_touchNode, m_infoLabel1, m_infoLabel1->getTextSize().height);
        return true;
    }
    void onGoFacebookClick() {  // a sign-in belongs to the window below
        // Set before leaving for the network, and taken back when InviteForGiftView exits.
        data().supportViewOpened = true;
        if (isSignedInToMine()) FBUtilies::appInvite(service::text("appLinkPage") + "?feed_key=android_appInvite");
        else m_signIn();
    }
    void onGoTwitterClick() {
        closeSelf();
        game().goTurntoUrl(service::text("twitterHome"));
    }

private:
    BIND_ALL(m_infoLabel1, m_touchNode, onGoFacebookClick, onGoTwitterClick);
    std::function<void()> m_signIn;
    CCSafeObject<CCLabelVQ> m_infoLabel1;
    CCSafeObject<Node> m_touchNode;
};

PopupBaseView* openInvitationMethods(std::function<void()> signIn) { return asDialog(InvitationMethodView::create(std::move(signIn))); }

// --- what each step brings

class InviteStepCell : public LayoutCell<InviteStepCell> {
public:
    bool init() override { return load("InviteStepCell"); }
    void setData(const CCSafeObject<Dictionary>& step) {
        const int count = step->getInt("count");
        m_countTxt->setString(count == 1 ? lang("105064") : lang("invite_step_friends", count));
        Rewards rewards = itemRewardsOf(step->getString("rewards"));
        // The id of such an entry moves to the first field, zero takes its place, and the count
        // stays. This has to be done before the grid is drawn from the rewards.
        for (Reward& reward : rewards)  // below the items' ids stand types, as of gold
            if (reward.id <= Reward::kQueue) reward = {reward.id, 0, reward.count};
        RewardGrid::in(m_rewardNode, rewards, {.size = 92, .gap = 10, .oneLine = true});
    }

private:
    BIND_ALL(m_countTxt, m_rewardNode);
    CCSafeObject<CCLabelVQ> m_countTxt;
    CCSafeObject<Node> m_rewardNode;
};

class InviteRewardInfoView : public PopupBaseView {
public:
    static InviteRewardInfoView* create() { return make<InviteRewardInfoView>(); }
    bool init() override {
        if (!load("InviteRewardInfoView", {itemIcons()})) return false;
        closeOutside(m_touchNode);
        std::vector<CCSafeObject<Dictionary>> steps;
        // Goes through the group by id, which says nothing about the number of friends, hence the
        // sort below.
        for (auto& [id, entry] : *LocalController::shared()->getGroupByKey("invite_step"))
            steps.emplace_back(CCCommonUtils::castDict(entry));
        std::ranges::sort(steps, {}, [](auto& step) { return step->getInt("count"); });
        m_list.make(m_listNode, {m_listNode->getContentSize().width, 140});
        m_list.show(steps);
        return true;
    }

private:
    BIND_ALL(m_touchNode, m_listNode);
    CCSafeObject<Node> m_touchNode, m_listNode;
    ListOf<InviteStepCell> m_list;
};

PopupBaseView* openInviteRewardTable() { return asDialog(InviteRewardInfoView::create()); }

// --- an old hand can use a code only once: a tap beside it means no

class InviteWarningView : public PopupBaseView {
public:
    static InviteWarningView* create(std::function<void()> yes, std::function<void()> no) {
        return make<InviteWarningView>(std::move(yes), std::move(no));
    }
    using PopupBaseView::init;
    // Either action may be left empty; end tests for that before calling it.
    bool init(std::function<void()> yes, std::function<void()> no) {
        if (!load("InviteWarningView")) return false;
        m_yes = std::move(yes);
        m_no = std::move(no);
        return true;
    }
    // Claims every touch, as onTouchEnded comes only for a touch that was claimed here.
    bool onTouchBegan(Touch*, Event*) override { return true; }
    void onTouchEnded(Touch* touch, Event*) override {
        if (!isTouchInside(m_touchNode, touch)) onCancelClick();
    }
    void onOKClick() { end(m_yes); }
    void onCancelClick() { end(m_no); }

private:
    BIND_ALL(m_touchNode, onOKClick, onCancelClick);
    void end(const std::function<void()>& action) {
        // action refers to m_yes or m_no, which may go with the window on closing, so a copy is
        // made first. The window closes before the call, so that whatever the action opens comes
        // up after it has gone.
        const auto kept = action;
        closeSelf();
        // Calling an empty std::function would throw.
        if (kept) kept();
    }
    std::function<void()> m_yes, m_no;
    CCSafeObject<Node> m_touchNode;
};

PopupBaseView* openInviteWarning(std::function<void()> yes, std::function<void()> no) {
    return asDialog(InviteWarningView::create(std::move(yes), std::move(no)));
}
