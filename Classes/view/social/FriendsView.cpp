// The friends in the game: who asks, the starred ones, the others. A tap on one opens what can be done with him.
#include "Ext/GUI/InputFieldMultiLine.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/notices.h"
#include "Ext/utils/timeUtils.h"
#include "controller/mail/MailController.h"
#include "controller/social/FriendsController.h"
#include "records/core/textLimits.h"
#include "records/data.h"
#include "records/social/notices.h"
#include "social.h"
#include "view/kit/kit.h"
#include "view/mail/mail.h"

namespace {

// Headings and friends share one flat list, and the empty uid alone tells them apart: it decides
// the look of the cell, its height and what a tap does.
struct FriendRow {
    Contact group;
    std::string uid;  // "": the group's heading
    FriendsController::Count count = {};
    bool isOpen = true;
};

// The order here is the order on the screen. refreshView walks this table, so people whose group
// is not in it do not appear at all.
constexpr struct {
    Contact group;
    const char* key;
} friendGroups[] = {{Contact::asksMe, "132104"}, {Contact::starred, "132105"}, {Contact::friendly, "132106"}};

}

// Keeps only the uid and looks the friend up at each drawing, so that no pointer to a contact
// outlives a change of the contacts.
class FriendsCell : public LayoutCell<FriendsCell> {
public:
    static constexpr float kHeadingHeight = 50, kHeight = 138;
    bool init() override { return load("FriendsListCell"); }

    void setData(const FriendRow& row) {
        m_uid = row.uid;
        m_titleNode->setVisible(row.uid.empty());
        m_infoNode->setVisible(!row.uid.empty());
        row.uid.empty() ? showHeading(row) : showFriend();
    }
    void onClickAcceptBtn() {
        // Off at once, so that a second tap cannot send the same answer again. showFriend turns it
        // on when the cell is next drawn for somebody who asks.
        m_acceptBtn->setEnabled(false);
        popups().restUnderFinger();  // the next one comes up here
        friends().startAcceptApply(m_uid);
    }
    void onClickCancelBtn() {
        m_cancelBtn->setEnabled(false);
        friends().startRejectApply(m_uid);
    }

private:
    BIND_ALL(m_infoNode, m_titleNode, m_iconNode, m_nameLabel, m_onlineLabel, m_groupLabel, m_numLabel, m_acceptBtn, m_cancelBtn,
             m_arrowSpr, onClickAcceptBtn, onClickCancelBtn);

    void showHeading(const FriendRow& row) {
        for (auto& group : friendGroups)
            if (group.group == row.group) m_groupLabel->setString(lang(group.key));
        // Online first, then all: 2 of 7 friends online reads "2/7". Those who ask get no numbers.
        m_numLabel->setString(row.group == Contact::asksMe ? "" : fmt::format("{}/{}", row.count.online, row.count.total));
        m_arrowSpr->setRotation(row.isOpen ? 0 : -90);
    }

    void showFriend() {
        // May be null when the contact has gone since the rows were built. The row then stays
        // blank, with no head, text or buttons.
        const FriendInfo* info = friends().find(m_uid);
        const bool asksMe = info && info->contact() == Contact::asksMe;
        // Enabled as well as shown, which undoes what a tap on either button has switched off.
        for (ControlButton* button : {m_acceptBtn.get(), m_cancelBtn.get()}) {
            button->setVisible(asksMe);
            button->setEnabled(asksMe);
        }
        m_iconNode->removeAllChildren();
        // The player's own note goes before the name, and the name with its server is used only
        // where there is no note.
        m_nameLabel->setString(!info ? "" : info->description.empty() ? info->nameWithServer() : info->description);
        m_onlineLabel->setString("");
        if (asksMe) m_nameLabel->setPositionY(104);  // above the buttons
        else centreBlock({m_nameLabel});
        if (!info) return;
        PlayerHead::in(m_iconNode, {info->uid, info->name, info->abbr, info->pic, info->picVer}, 104);
        if (asksMe) return;
        const bool isOnline = info->online > 0;
        // The stored time is divided by 1000 and cut to a whole number before changeTime, so 90500
        // counts as 90. The difference to the world time is how long he has been away.
        const double away = data().getWorldTime() - data().changeTime(std::trunc(info->offLineTime / 1000));
        m_onlineLabel->setString(isOnline ? lang("115242") : CCCommonUtils::getLanguageFormatTime(away));
        m_onlineLabel->setColor(isOnline ? palette::green : palette::dim);
        // Centred once more, now as a block of two, because the height of the second label is
        // known only after its text is set.
        centreBlock({m_nameLabel, m_onlineLabel}, 10);
    }

    std::string m_uid;
    CCSafeObject<Node> m_infoNode, m_titleNode, m_iconNode;
    CCSafeObject<CCLabelVQ> m_nameLabel, m_onlineLabel, m_groupLabel, m_numLabel;
    CCSafeObject<ControlButton> m_acceptBtn, m_cancelBtn;
    CCSafeObject<Sprite> m_arrowSpr;
};

// Every change takes the same way: a notice or a tap calls refreshView, which builds m_rows anew
// from the contacts and hands them to the list. Only m_closed is carried over from one build to
// the next, so folded groups stay folded while the window is open.
class FriendsView : public PopupBaseView {
public:
    static FriendsView* create() { return make<FriendsView>(); }
    bool init() override {
        if (!load("FriendsListView", {common(6), common(23)})) return false;
        friends().m_inFriendsView = true;
        // The heights are read from m_rows by index, so m_rows has to be filled before the list is
        // shown, as refreshView does.
        m_list.make(
            m_listNode,
            {m_listNode->getContentSize().width, FriendsCell::kHeight},
            [this](int index) { onTapped(index); },
            {.lengthOf = [this](int index) { return m_rows[index].uid.empty() ? FriendsCell::kHeadingHeight : FriendsCell::kHeight; }});
        // No notice is handled by itself. Whatever has happened, failure included, the rows are
        // rebuilt, which also brings back buttons that were switched off by a tap.
        m_observers.on({notice::friendRequestFailed,
                        notice::friendsLoaded,
                        notice::friendAsked,
                        notice::friendDeleted,
                        notice::friendRejected,
                        notice::friendAccepted,
                        notice::friendStarred,
                        notice::friendUnstarred,
                        notice::friendNoted,
                        notice::friendAcceptedMe,
                        notice::friendAsksMe,
                        notice::friendDeletedMe},
                       [this] { refreshView(); });
        return true;
    }
    ~FriendsView() override { friends().m_inFriendsView = false; }

    void onShown() override {
        setTitleName(lang("132103"));
        friends().resetLocalSeenApply();
        // Draws what is already known, so the window need not stand empty while the request below
        // is under way.
        refreshView();
        friends().startGetFriendsData();  // nothing else tells who has come or gone
    }

private:
    BIND_ALL(m_listNode, m_tipLabel);

    void refreshView() {
        // The pointers serve only within this call. The rows take the uid instead, since the
        // contacts may change before the next tap.
        std::map<Contact, std::vector<const FriendInfo*>> members;
        for (auto& [uid, info] : friends().m_contactDict) members[info->contact()].push_back(info);
        const auto counts = friends().getNumByGroup();
        m_rows.clear();
        int total = 0;
        for (auto& [group, key] : friendGroups) {
            const auto count = counts.find(group);
            // Counted before the group can be skipped or found folded, so folding all the groups
            // does not bring up the tip for having no friends.
            total += int(members[group].size());
            if (members[group].empty() && group != Contact::friendly) continue;  // the plain friends' heading always stands
            const bool isOpen = !m_closed.contains(group);
            m_rows.push_back({group, "", count == counts.end() ? FriendsController::Count() : count->second, isOpen});
            // A folded group leaves just its heading, which is enough to open it again.
            if (!isOpen) continue;
            // Those online come first, and within each half the shown name decides: an online Z
            // stands before an offline A. Equal entries must give false both ways, as the sort
            // requires.
            std::ranges::sort(members[group], [](const FriendInfo* a, const FriendInfo* b) {
                if ((a->online > 0) != (b->online > 0)) return a->online > 0;
                return a->shownName() < b->shownName();
            });
            for (const FriendInfo* info : members[group]) m_rows.push_back({group, info->uid});
        }
        m_list.show(m_rows);
        m_tipLabel->setString(total ? "" : lang("132116"));
    }

    void onTapped(int index) {
        // A copy, because m_rows is cleared by each refresh and a reference into it would then
        // point to nothing.
        const FriendRow row = m_rows[index];
        if (!row.uid.empty()) return void(openFriendMenu(row.uid));
        // erase tells how many it took out: one means the group was folded and is now open, none
        // means it was open and has to be folded.
        if (!m_closed.erase(row.group)) m_closed.insert(row.group);
        refreshView();
    }

    CCSafeObject<Node> m_listNode;
    CCSafeObject<CCLabelVQ> m_tipLabel;
    std::vector<FriendRow> m_rows;
    std::set<Contact> m_closed;  // groups that are folded
    ListOf<FriendsCell> m_list;
    Observers m_observers{this};
};

PopupBaseView* openFriends() { return asPanel(FriendsView::create()); }

// --- what can be done with a friend

class FriendPopupView : public PopupBaseView {
public:
    static FriendPopupView* create(const std::string& uid) { return make<FriendPopupView>(uid); }
    using PopupBaseView::init;
    bool init(const std::string& uid) {
        // Whoever is no friend, or is no longer known, makes init fail. openFriendMenu then
        // returns null, so its callers must reckon with that.
        const FriendInfo* info = friends().isMyFriend(uid) ? friends().find(uid) : nullptr;
        if (!info || !load("FriendPopUpView2", {common(6), common(100)})) return false;
        m_uid = uid;
        // Copied for talk and writeMail, which run long after info was fetched and may not rely on
        // it.
        m_name = info->name;
        closeOutside(m_touchNode);
        PlayerHead::in(m_picNode, {info->uid, info->name, info->abbr, info->pic, info->picVer}, 112);
        m_nameLabel1->setString(info->description);
        m_nameLabel2->setString(info->nameWithServer());
        if (info->description.empty()) {  // it stands alone beside the picture
            // With the anchor at the left edge and half the height, the label's middle meets the
            // middle of the picture.
            m_nameLabel2->setAnchorPoint({0, 0.5f});
            m_nameLabel2->setPositionY(m_picNode->getPositionY());
            m_nameLabel2->setColor(palette::amber);
        }
        const bool isStarred = info->contact() == Contact::starred;
        icon(m_iconNode1, isStarred ? "friend_pop_unstar.png" : "friend_pop_star.png", 40);
        m_label1->setString(lang(isStarred ? "132108" : "132107"));
        // The first area goes with m_iconNode1 and m_label1, which were set above to match
        // changeStar. A new action needs its area in the layout and a pair here.
        const std::pair<Node*, void (FriendPopupView::*)()> ways[] = {{m_nodeClick1, &FriendPopupView::changeStar},
                                                                      {m_nodeClick2, &FriendPopupView::writeNote},
                                                                      {m_nodeClick3, &FriendPopupView::talk},
                                                                      {m_nodeClick4, &FriendPopupView::writeMail},
                                                                      {m_nodeClick5, &FriendPopupView::remove}};
        // The check for a friend who has left is made once around all five, so the methods
        // themselves can take him for present.
        for (auto [area, act] : ways)
            TapArea::over(area, [this, act] {
                if (friends().find(m_uid)) (this->*act)();  // he may have left meanwhile
            });
        return true;
    }

private:
    BIND_ALL(m_touchNode, m_picNode, m_nameLabel1, m_nameLabel2, m_iconNode1, m_label1, m_nodeClick1, m_nodeClick2, m_nodeClick3,
             m_nodeClick4, m_nodeClick5);

    void changeStar() {
        // Asked again at the tap and not remembered from init, as the star may have changed while
        // the menu stood open.
        friends().isMyStarFriend(m_uid) ? friends().startDownToNormalFriend(m_uid) : friends().startUpToStarFriend(m_uid);
        closeSelf();
    }
    void writeNote() {
        closeSelf();
        openFriendNote(m_uid);
    }
    void talk() {
        closeSelf();
        mails().openMailDialogViewFirst(m_name, m_uid);
    }
    void writeMail() {
        closeSelf();
        openGiftWriter(m_name);
    }
    void remove() {
        closeSelf();
        // Nothing is taken from the list here. FriendsView draws itself anew when the notice of
        // the deletion comes.
        friends().startDeleteFriend(m_uid);
    }

    std::string m_uid, m_name;
    CCSafeObject<Node> m_touchNode, m_picNode, m_iconNode1, m_nodeClick1, m_nodeClick2, m_nodeClick3, m_nodeClick4, m_nodeClick5;
    CCSafeObject<CCLabelVQ> m_nameLabel1, m_nameLabel2, m_label1;
};

// asDialog is called only for a menu that was really made; otherwise the null goes on to the
// caller.
PopupBaseView* openFriendMenu(const std::string& uid) {
    PopupBaseView* view = FriendPopupView::create(uid);
    return view ? asDialog(view) : nullptr;
}

// --- the player's own note on him

class FriendChangeDesView : public PopupBaseView {
public:
    static FriendChangeDesView* create(const std::string& uid) { return make<FriendChangeDesView>(uid); }
    using PopupBaseView::init;
    bool init(const std::string& uid) {
        m_uid = uid;
        // Any known contact will do here, while the menu asks for a friend.
        if (!friends().find(uid) || !load("FriendChangeDesView", {common(502)})) return false;
        closeOutside(m_bg);
        m_input = InputFieldMultiLine::create(m_nameNode->getContentSize(), "01_24.png", 24);
        m_input->setLineNumber(1);
        m_input->setMaxChars(textLimits::kFriendNote);
        m_input->setcalCharLen(true);
        m_input->setFontColor(palette::bone);
        m_input->setOnlySingleLine(true);
        m_input->setPlaceHolder(lang("105214"));
        m_nameNode->addChild(m_input);
        // The notice does not say which field was typed in, so the text is read from this one. OK
        // can be pressed only while there is something to save.
        m_observers.on(notice::textTyped, [this] { m_okBtn->setEnabled(!m_input->getText().empty()); });
        // Set by hand, since no notice comes before the first letter is typed.
        m_okBtn->setEnabled(false);
        return true;
    }
    void onOkBtnClick() {
        // An empty text is not sent and leaves the present note as it is. The window closes either
        // way.
        if (const std::string note = m_input->getText(); !note.empty()) friends().startChangeDescription(m_uid, note);
        closeSelf();
    }

private:
    BIND_ALL(m_bg, m_nameNode, m_okBtn, onOkBtnClick);
    std::string m_uid;
    CCSafeObject<Node> m_bg, m_nameNode;
    CCSafeObject<ControlButton> m_okBtn;
    CCSafeObject<InputFieldMultiLine> m_input;
    Observers m_observers{this};
};

PopupBaseView* openFriendNote(const std::string& uid) {
    PopupBaseView* view = FriendChangeDesView::create(uid);
    return view ? asDialog(view) : nullptr;
}
