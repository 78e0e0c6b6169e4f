// The mailbox, and the list of one of its folders.
#include "Ext/GUI/PopupViewController.h"
#include "MailCell.h"
#include "controller/mail/MailController.h"
#include "mail.h"
#include "mailWindows.h"
#include "records/mail/notices.h"

class MailListView : public PopupBaseView {
public:
    HudMode hudMode() const override { return HudMode::mail; }
    void onShown() override {
        setTitleName(lang(title()));
        refreshView();
    }
    void onExit() override {
        setEditing(false);
        PopupBaseView::onExit();
    }

protected:
    bool loadList() {
        if (!load("MailView")) return false;
        TapArea::over(m_listContainer, [] { postNotification(notice::mailCellsClosed); });
        m_list.make(m_listContainer,
                    {640, MailCell::kHeight},
                    [this](int index) { m_rows[index].mail ? void() : sendReloadMoreMail(); },
                    {.lengthOf = [this](int index) { return m_rows[index].mail ? MailCell::kHeight : MailCell::kLoadRowHeight; },
                     .more = [this] { sendReloadMoreMail(); },
                     .empty = "105514"});
        m_observers.on({notice::mailsChanged, notice::mailsAdded}, [this] { refreshAddList(); });
        m_observers.on(notice::mailEditing, [this](Integer* on) { setEditing(on->getValue() == 1); });
        return true;
    }

    virtual const char* title() const = 0;
    virtual std::vector<MailRow> generateDataArr() const = 0;
    virtual int listNumber() const = 0;  // for pages
    virtual int totalOnServer() const = 0;

    // What is held of these folders: the newest first, and before all the unread ones.
    static std::vector<MailRow> rowsOf(std::initializer_list<int> folders, bool unreadFirst) {
        std::vector<MailInfo*> list;
        for (auto& [uid, mail] : mailState().mailMap)
            if (mail->isListed() && std::ranges::count(folders, mail->tabType)) list.push_back(mail);
        MailController::getSortMailByTime(list);
        if (unreadFirst) std::ranges::stable_partition(list, [](const MailInfo* mail) { return mail->unreadItems() > 0; });
        std::vector<MailRow> rows;
        for (MailInfo* mail : list) rows.push_back({mail});
        return rows;
    }

    std::vector<MailRow> m_rows;
    Observers m_observers{this};

private:
    BIND_ALL(m_listContainer, m_nodeEdit, onAllSelected, onDelete, onWriteMailBtnClick, onAddSaveClick);

    int pagedCount() const {
        return int(std::ranges::count_if(m_rows, [](const MailRow& row) { return row.mail && !row.isFolder && !row.mail->isRoom(); }));
    }

    void refreshView() {
        constexpr int kScreenful = 11;
        m_rows = generateDataArr();
        const int missing = totalOnServer() - pagedCount();
        const bool hasMore = missing > 0;
        getDataContent();
        if (m_isAllSelected) selectAll();
        if (hasMore && !m_rows.empty()) m_rows.push_back({});
        m_list.setHasMore(hasMore);
        m_list.show(m_rows);
        // Once for as many, so that a page that fails isn't asked for without end.
        if (hasMore && m_rows.size() < kScreenful && !m_list.isWaiting() && std::exchange(m_missing, missing) != missing)
            sendReloadMoreMail();
    }

    // Rows show what they know meanwhile, and go on doing so when nothing comes.
    void getDataContent() {
        std::vector<MailInfo*> wanted;
        for (const MailRow& row : m_rows)
            if (!row.mail->isReadContent && m_asked.insert(row.mail->uid).second) wanted.push_back(row.mail);
        if (!wanted.empty()) mails().readMailFromServer(wanted)->withHint();
    }

    void sendReloadMoreMail() {
        if (!m_list.isWaiting()) mails().reloadMailMore(listNumber(), pagedCount(), kMailPage)->fills(m_list);
    }

    // What is new or unread comes to stand above the others: the topmost row in sight keeps its place all the same.
    void refreshAddList() {
        const int held = pagedCount();
        const float scrolled = std::max(0.f, m_list.table()->viewStart());
        const size_t before = size_t(scrolled / MailCell::kHeight);
        const CCSafeObject<MailInfo> topmost = before < m_rows.size() ? m_rows[before].mail : nullptr;
        refreshView();
        const auto row = std::ranges::find_if(m_rows, [&](const MailRow& each) { return each.mail.get() == topmost.get(); });
        if (!topmost || row == m_rows.end() || scrolled == 0 || pagedCount() <= held) return;
        m_list.table()->setViewStart(scrolled + (row - m_rows.begin() - float(before)) * MailCell::kHeight);
    }

    // --- edit mode

    void setEditing(bool editing) {
        const float bar = editing ? m_nodeEdit->getContentSize().height : 0;
        mails().IsDeleteMode = editing;
        mails().clearOpMails();
        m_isAllSelected = false;
        if (editing == m_nodeEdit->isVisible()) return;
        m_nodeEdit->setVisible(editing);
        m_list.table()->setViewSize({m_listContainer->getContentSize().width, m_listContainer->getContentSize().height - bar});
        m_list.table()->setPositionY(bar);
        postNotification(notice::mailSelectionChanged);
    }

    // Only rows that are new to it: what the player has taken out of the selection stays out.
    void selectAll() {
        for (const MailRow& row : m_rows)
            if (row.mail && m_selectedWithAll.emplace(row.uid(), row.folder()).second) mails().addToOpMails(row.uid(), row.folder());
    }

    void onAllSelected() {
        mails().clearOpMails();
        m_selectedWithAll.clear();
        if ((m_isAllSelected = !m_isAllSelected)) selectAll();
        postNotification(notice::mailSelectionChanged);
    }

    void onDelete() {
        m_isAllSelected = false;
        if (mails().canOp()) ask("2210046", [] { mails().removeAllOpMails(); });
        else toast("105599");
    }

    void onWriteMailBtnClick() { openMailWriter(); }
    void onAddSaveClick() { toast("E100008"); }

    CCSafeObject<Node> m_listContainer, m_nodeEdit;
    ListOf<MailCell> m_list;
    std::set<std::string> m_asked;  // for their contents
    std::set<std::pair<std::string, int>> m_selectedWithAll;
    int m_missing = 0;  // when a page was last asked for to fill the screen
    bool m_isAllSelected = false;
};

class MailPopUpView : public MailListView {
public:
    static MailPopUpView* create() { return make<MailPopUpView>(); }
    bool init() override {
        mails().initTranslateMails();
        return loadList();
    }
    bool onBackKey() override {
        closeAllWindows();
        return true;
    }

private:
    const char* title() const override { return "105513"; }
    int listNumber() const override { return kMainMailList; }
    int totalOnServer() const override { return mailState().mailCount.perT + mailState().mailCount.sysT; }

    std::vector<MailRow> generateDataArr() const override {
        std::vector<MailRow> rows;
        for (int folder = mailFolder::notices; folder < mailFolder::count; ++folder)
            if (const auto inside = rowsOf({folder}, folder != mailFolder::reports); !inside.empty())
                rows.push_back({inside[0].mail, true});
        std::ranges::copy(rowsOf({mailFolder::players, mailFolder::system}, true), std::back_inserter(rows));
        return rows;
    }
};

class MailSystemListPopUp : public MailListView {
public:
    static MailSystemListPopUp* create(int folder) { return make<MailSystemListPopUp>(folder); }
    using MailListView::init;
    bool init(int folder) {
        m_tabType = folder;
        // When its last mail has gone; a moment later, as that may be told while the stack is at work.
        m_observers.on(notice::mailsDeleted, [this] { m_closer.once(0.1f, [this] { closeIfEmpty(); }); });
        return loadList();
    }
    void onShown() override {
        MailListView::onShown();
        if (std::exchange(m_wasShown, true)) m_closer.once(0.5f, [this] { closeIfEmpty(); });
    }

private:
    const char* title() const override { return std::array{"105569", "103731", "105519", "132000"}.at(m_tabType - mailFolder::notices); }
    int listNumber() const override { return mailListOfFolder[m_tabType]; }
    int totalOnServer() const override { return mailState().mailCount.totalIn(m_tabType); }
    std::vector<MailRow> generateDataArr() const override { return rowsOf({m_tabType}, m_tabType != mailFolder::reports); }
    void closeIfEmpty() {
        if (m_rows.empty() && totalOnServer() == 0) closeSelf();
    }

    int m_tabType = mailFolder::notices;
    bool m_wasShown = false;
    Timer m_closer{this};
};

PopupBaseView* makeMailList() { return MailPopUpView::create(); }
PopupBaseView* makeMailFolder(int folder) { return MailSystemListPopUp::create(folder); }
