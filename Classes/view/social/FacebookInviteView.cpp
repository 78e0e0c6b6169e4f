// Friends from the social network, to be invited or called for help: a page of fifty at a time, and the next once they have been asked.
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/GUI/game/ParticleFireAni.h"
#include "Ext/shorthands.h"
#include "controller/city/FunBuildController.h"
#include "controller/social/FBUtilies.h"
#include "controller/social/sharing.h"
#include "engine/base/convert.h"
#include "engine/ui/edit_box.h"
#include "inviteParts.h"
#include "mineFriends.h"
#include "records/data.h"
#include "records/social/notices.h"
#include "socialWindows.h"

namespace {

// The ticks live with the person and not with the cell, since one cell shows different people in
// turn. isSelected counts only for the page on show, while wasAsked stays set until the window is
// gone and keeps the person off later pages.
struct Candidate : OutsideFriend {
    bool isSelected = false, wasAsked = false;
};
}

// Only the plain letters a to z are changed, so the bytes of accented or non-Latin letters pass
// through as they are, and a search tells their small and capital forms apart.
std::string inCapitals(std::string text) {
    for (char& letter : text)
        if (letter >= 'a' && letter <= 'z') letter -= 'a' - 'A';
    return text;
}

// Cuts by length alone, with a break before each piece but the first: a link of 100 characters
// becomes pieces of 44, 44 and 12. An empty link gives an empty text.
std::string inLines(const std::string& link) {
    constexpr size_t kLine = 44;
    std::string lines;
    for (size_t at = 0; at < link.size(); at += kLine) lines += (at ? "\n" : "") + link.substr(at, kLine);
    return lines;
}

class FriendPicCell : public LayoutCell<FriendPicCell> {
public:
    bool init() override { return load("InviteFriendsCell"); }
    void setData(const Candidate& person) {
        m_selectNode->setVisible(person.isSelected);
        m_nameTxt->setString(cutName(person.name, 8));
        // Each tap on a row refreshes the list, so a picture that is already there is left alone.
        // The count of children matters too: an empty head is filled even if the address is the
        // same.
        if (m_picture == person.picture && m_head->getChildrenCount() > 0) return;
        showOutsidePicture(m_head, m_picture = person.picture, 92);
    }

private:
    BIND_ALL(m_head, m_selectNode, m_nameTxt);
    std::string m_picture;
    CCSafeObject<Node> m_head, m_selectNode;
    CCSafeObject<CCLabelVQTTF> m_nameTxt;
};

// Works on indices: m_people holds everybody for as long as the window lives, and m_page points
// into it. A send notes the ids in m_asked, the notice of the network marks those people as asked,
// and turnPage then gathers the next ones.
class FacebookInviteView : public PopupBaseView {
public:
    static FacebookInviteView* create(const std::vector<OutsideFriend>& people, PickerUse use) {
        return make<FacebookInviteView>(people, use);
    }
    using PopupBaseView::init;
    bool init(const std::vector<OutsideFriend>& people, PickerUse use) {
        if (!load("InviteFriendsView")) return false;
        m_use = use;
        for (const OutsideFriend& each : people) m_people.push_back({each});
        CCCommonUtils::setButtonTitle(m_sendBtn, lang(titleKey()));
        m_list.make(m_listContainer, {120, 145}, [this](int index) { toggle(index); }, {.columns = 5});
        for (Node* place : {m_fireNode1.get(), m_fireNode2.get()}) place->addChild(ParticleFireAni::create());
        m_observers.on(notice::networkRequestSent, [this] { onSent(); });
        turnPage();
        return true;
    }
    void onShown() override { setTitleName(lang(titleKey())); }
    void onExit() override {
        data().supportViewOpened = false;
        PopupBaseView::onExit();
    }

    void onSearchClick() { turnPage(); }
    void onSellectClick() {
        // One button works both ways: with 3 of 50 ticked, a tap clears the 3, and the next tap
        // ticks all 50.
        const bool all = !hasSelected();
        for (size_t person : m_page) m_people[person].isSelected = all;
        refresh();
    }

    void onSendClick() {
        std::vector<std::string> ids;
        for (size_t person : m_page)
            if (m_people[person].isSelected) ids.push_back(m_people[person].id);
        if (ids.empty()) return;
        // Kept apart from the ticks, which the player may change, or search anew, before the
        // answer comes.
        m_asked = ids;
        data().supportViewOpened = true;
        FBUtilies::postFBSelectedFriendList(ids, lang("107087"), std::to_string(m_use));
        FBUtilies::appEventShareLog(std::to_string(player().serverId), player().level, buildings().getMainCityLv(), "107087");
        if (m_use == kCallsForHelp) publishCall();
    }

private:
    BIND_ALL(m_listContainer, m_sendBtn, m_selectBtn, m_searchBox, m_fireNode1, m_fireNode2, m_tip, onSendClick, onSellectClick,
             onSearchClick);

    const char* titleKey() const { return m_use == kInvites ? "105075" : "107057"; }
    bool hasSelected() const {
        return std::ranges::any_of(m_page, [&](size_t person) { return m_people[person].isSelected; });
    }

    // Those who have yet to be asked, and whose name holds what is searched for. All are chosen at first.
    void turnPage() {
        constexpr size_t kMost = 50;
        // An empty search is found at the start of every name, so it lets everybody through.
        const std::string searched = inCapitals(m_searchBox->getText());
        m_page.clear();
        for (size_t i = 0; i < m_people.size() && m_page.size() < kMost; ++i)
            if (Candidate& person = m_people[i]; !person.wasAsked && inCapitals(person.name).find(searched) != std::string::npos) {
                // A new page starts with everybody ticked, so ticks taken away by hand do not
                // outlast a search.
                person.isSelected = true;
                m_page.push_back(i);
            }
        refresh();
    }

    void refresh() {
        m_list.show(int(m_page.size()), [this](FriendPicCell* cell, int index) { cell->setData(m_people[m_page[index]]); });
        m_tip->setVisible(m_page.empty());
        m_sendBtn->setEnabled(hasSelected());
        m_selectBtn->setEnabled(!m_page.empty());
    }

    void toggle(int index) {
        // Two steps lead from the row to the person: the index in the list, then the index in
        // m_people.
        bool& isSelected = m_people[m_page[index]].isSelected;
        isSelected = !isSelected;
        refresh();
    }

    // Without a request's id the player has called it off.
    void onSent() {
        // Leaving here keeps the page and its ticks as they were, so the same people can be sent
        // to again.
        if (settings().getStringForKey("FB_RequestId").empty()) return;
        toast("105552");
        // The mark is only ever added, so those asked in earlier rounds stay marked.
        for (Candidate& person : m_people) person.wasAsked |= std::ranges::count(m_asked, person.id) > 0;
        m_asked.clear();
        m_searchBox->setText("");  // the next page is of all
        turnPage();
    }

    // Also as a post, but not too often.
    static void publishCall() {
        constexpr const char *kPost = "call_for_help", *kLastTime = "facebookCallForHelpTime";
        if (!sharing::mayPublish(kPost)) return;
        const double last = toDouble(settings().getStringForKey(kLastTime)), now = data().getWorldTime();
        // With a Limit of 3600 and a last post at 10000, a call at 12000 is dropped and one at
        // 13600 goes out. The test for last above zero lets the first post through when no time is
        // stored.
        if (last > 0 && now < last + sharing::record(kPost)->getDouble("Limit")) return;
        // The time is stored before the post is made, so the wait begins with the attempt,
        // whatever comes of it.
        settings().setStringForKey(kLastTime, fmt::format("{:.0f}", now));
        settings().flush();
        sharing::publish(kPost, linkedOutsideName(), 1);
    }

    PickerUse m_use = kInvites;
    std::vector<Candidate> m_people;
    std::vector<size_t> m_page;        // of m_people
    std::vector<std::string> m_asked;  // the network has yet to tell what became of it
    CCSafeObject<Node> m_listContainer, m_fireNode1, m_fireNode2, m_tip;
    CCSafeObject<ControlButton> m_sendBtn, m_selectBtn;
    CCSafeObject<EditBox> m_searchBox;
    ListOf<FriendPicCell> m_list;
    Observers m_observers{this};
};

PopupBaseView* openFriendPicker(const std::vector<OutsideFriend>& people, PickerUse use) {
    return asPanel(FacebookInviteView::create(people, use));
}
