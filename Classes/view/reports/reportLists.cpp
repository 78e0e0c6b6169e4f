// Reports that come so often that all of a kind are one mail: its list, which is saved and deleted as a whole.
#include "ReportCard.h"
#include "controller/chat/ChatServiceNative.h"
#include "records/data.h"
#include "records/mail/notices.h"
#include "reportWindows.h"
#include <numeric>

struct ReportListKind {
    int type;
    const char *title, *picture;
    const char* channel;        // of the Java module, where that holds the mails
    bool tellsChannel = false;  // which list is on screen
};
constexpr ReportListKind reportListKinds[] = {
    {mailType::gathering, "105516", "Mail_caiji.png", "resource"},
    {mailType::resourceHelp, "114121", "Mail_caiji.png", ""},
    {mailType::hunt, "103715", "Mail_monster.png", "monster"},
    {mailType::battle, "133053", "Mail_monster.png", "knight", true},
    {mailType::missile, "109516", "Mail_missile.png", "missile", true},
};

class ReportGroupView : public PopupBaseView {
public:
    void onShown() override { refresh(); }
    void onEnter() override {
        PopupBaseView::onEnter();
        if (m_kind->tellsChannel) ChatServiceNative::setChannelPopupOpen(m_kind->channel);
    }
    void onExit() override {
        if (m_kind->tellsChannel) ChatServiceNative::setChannelPopupOpen("");
        PopupBaseView::onExit();
    }

protected:
    bool loadGroup(MailGroupInfo& group) {
        if (!load("NEW_MailResourceCCB", {itemIcons(), equipIcons()})) return false;
        m_group = &group;
        m_kind = std::ranges::find(reportListKinds, group.kind().type, &ReportListKind::type);
        showEventPicture(m_battlePicNode, m_kind->picture, 600);
        m_titleText->setString(lang(m_kind->title));
        m_list.make(
            m_infoList,
            {640, 400},
            nullptr,
            {.lengthOf = [this](int index) { return m_lengths[index]; }, .more = [this] { askForMore(); }, .empty = "report_empty"});
        m_observers.on(notice::mailsAdded, [this] { refresh(); });
        m_observers.on(notice::mailsChanged, [this] { showNewest(); });
        m_observers.on(notice::mailsDeleted, [this] {
            refresh();
            // A mail that holds none would leave the list, with those still on the server.
            if (count() == 0) askForMore();
        });
        return true;
    }
    virtual size_t count() const = 0;
    virtual ReportCardData cardAt(size_t index) const = 0;

    void onRemoveAnimationPlayBack(bool closed) override {
        if (!m_group->isSharedCopy) mails().markRead(*m_group);
        PopupBaseView::onRemoveAnimationPlayBack(closed);
    }

    CCSafeObject<MailGroupInfo> m_group;

private:
    BIND_ALL(m_titleText, m_infoList, m_battlePicNode, m_addSaveBtn, m_unSaveBtn, m_deleteBtn, onAddSaveClick, onDeleteClick);

    void refresh() {
        setTitleName(lang(m_kind->title));
        const bool hasOwn = !m_group->isSharedCopy && count() > 0;
        m_addSaveBtn->setVisible(hasOwn && m_group->save);
        m_unSaveBtn->setVisible(hasOwn && !m_group->save);
        m_deleteBtn->setVisible(hasOwn);
        m_lengths.clear();
        for (size_t i = 0; i < count(); ++i) m_lengths.push_back(ReportCard::heightOf(cardAt(i)));
        m_list.setHasMore(int(count()) < m_group->totalCount);
        m_list.show(int(count()), [this](ReportCard* card, int index) { card->setData(cardAt(index)); });
    }

    // New ones stand above the others, which keep their places once the list is scrolled.
    void showNewest() {
        const float scrolled = m_list.table()->viewStart();
        const int added = int(count()) - m_list.count();
        refresh();
        if (scrolled > 0 && added > 0)
            m_list.table()->setViewStart(std::accumulate(m_lengths.begin(), m_lengths.begin() + added, scrolled));
    }

    void askForMore() {
        if (int(count()) >= m_group->totalCount) return;
        if (mails().getIsNewMailListEnable() && *m_kind->channel) ChatServiceNative::loadMoreMailFromAndroid(m_kind->channel);
        else mails().reloadMailMore(m_group->kind().list, int(count()), kMailPage)->fills(m_list);
    }

    void onAddSaveClick() {
        if (CommandBase* request = mails().toggleSave(*m_group))
            request->busy(m_group->save ? m_addSaveBtn : m_unSaveBtn)->then(this, [this] { refresh(); });
    }
    void onDeleteClick() {
        if (CommandBase* request = mails().removeMail(*m_group)) request->busy(m_deleteBtn)->then(this, [this] { closeSelf(); });
    }

    const ReportListKind* m_kind = nullptr;
    std::vector<float> m_lengths;
    ListOf<ReportCard> m_list;
    CCSafeObject<CCLabelVQ> m_titleText;
    CCSafeObject<Node> m_infoList, m_battlePicNode;
    CCSafeObject<ControlButton> m_addSaveBtn, m_unSaveBtn, m_deleteBtn;
    Observers m_observers{this};
};

template <class View, class GroupInfo> class GroupViewOf : public ReportGroupView {
public:
    using Group = GroupInfo;
    static View* create(Group& group) { return make<View>(group); }
    using ReportGroupView::init;
    bool init(Group& group) { return loadGroup(group); }

protected:
    const Group& group() const { return static_cast<const Group&>(*m_group); }
    size_t count() const override { return group().reports.size(); }
    ReportCardData cardAt(size_t index) const override { return cardOf(*group().reports[index], *m_group); }
};
// The phone's log knows them by these names.
class MailResourcePopUpView : public GroupViewOf<MailResourcePopUpView, MailResourceCellInfo> {};
class MailResourceHelpView : public GroupViewOf<MailResourceHelpView, MailResourceHelpCellInfo> {};
class MailHeiqishiListView : public GroupViewOf<MailHeiqishiListView, MailHeiqishiCellInfo> {};
class MailMonsterListView : public GroupViewOf<MailMonsterListView, MailMonsterCellInfo> {};
class MailMissileListView : public GroupViewOf<MailMissileListView, MailMissileCellInfo> {};

template <class View> static PopupBaseView* makeList(MailInfo& mail) {
    auto* group = dynamic_cast<typename View::Group*>(&mail);
    return group ? View::create(*group) : nullptr;
}
PopupBaseView* makeHarvestList(MailInfo& mail) { return makeList<MailResourcePopUpView>(mail); }
PopupBaseView* makeGoodsList(MailInfo& mail) { return makeList<MailResourceHelpView>(mail); }
PopupBaseView* makeHuntList(MailInfo& mail) { return makeList<MailMonsterListView>(mail); }
PopupBaseView* makeWaveList(MailInfo& mail) { return makeList<MailHeiqishiListView>(mail); }
PopupBaseView* makeMissileList(MailInfo& mail) { return makeList<MailMissileListView>(mail); }
