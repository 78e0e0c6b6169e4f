// The ways into an alliance: the lobby, founding one, and the prompts that lead there.
#include "Ext/LocalTextController.h"
#include "allianceKit.h"
#include "commands/core/smallCommands.h"
#include "controller/chat/ChatController.h"
#include "controller/platform/GATrackingController.h"
#include "records/alliance/notices.h"
#include "records/data.h"

namespace {

// For those without an alliance: it closes once the player is in one, however he came there.
class OutsiderWindow : public PopupBaseView {
public:
    OutsiderWindow() {
        closeWithout([] { return !player().isInAlliance(); });
        m_observers.on(notice::allianceJoined, [this] {
            if (isOutlived()) closeSelf();
        });
    }

protected:
    Observers m_observers{this};
};

class JoinAlliaceCell : public LayoutCell<JoinAlliaceCell> {
public:
    bool init() override {
        if (!load("JoinAllianceCell")) return false;
        TapArea::over(this, nullptr)->held = [this](bool isDown) {
            if (m_facts.flag()) m_facts.flag()->setDimmed(isDown);
        };
        return true;
    }
    void setData(const AllianceRef& alliance) {
        setName("alliance:" + alliance->abbr);
        m_facts.show(*alliance, 100);
        m_appNode->setVisible(alliance->applied);
        m_facts.language()->getParent()->setVisible(!alliance->applied);
    }

private:
    void bindLayout(const Layout& layout) override {
        BIND_MEMBERS(m_appNode);
        m_facts.bind(layout);
    }
    CCSafeObject<Node> m_appNode;
    AllianceFacts m_facts;
};

class JoinAllianceView : public OutsiderWindow {
public:
    static JoinAllianceView* create() { return make<JoinAllianceView>(); }
    bool init() override {
        if (!load("JoinAllianceCCB")) return false;
        if (player().isInAlliance()) {
            const Size size = m_allianceList->getContentSize();
            m_allianceList->setContentSize({size.width, size.height + m_allianceList->getPositionY()});
            m_allianceList->setPositionY(0);
        }
        m_list.make(m_allianceList,
                    {608, 125},
                    [this](int row) { openAlliancePage(m_rows[row]); },
                    {.more = [this] { askForPage("", m_pages + 1, GetAllianceListCommand::kBrowse); }, .empty = "115204"});
        m_search.listen(m_searchBox, 512, {});
        m_observers.on(notice::applicationRefused, [this] { m_list.refresh(); });
        alliances().searchedAlliances.clear();
        alliances().allianceListDirty = true;
        return true;
    }

    void onShown() override {
        setTitleName(lang("115008"));
        m_bottomNode->setVisible(!player().isInAlliance());
        showFoundingPrice(m_createBtnCost, m_iconGold);
        m_list.refresh();
        if (!std::exchange(alliances().allianceListDirty, false)) return;
        m_searchBox->setText("");
        askForPage("", 1, GetAllianceListCommand::kBrowse);
    }

    void onExit() override {
        alliances().skipAllianceWelcome = false;
        PopupBaseView::onExit();
    }

private:
    void askForPage(const std::string& key, int page, int type) {
        (new GetAllianceListCommand(key, page, type))
            ->fills(m_list)
            ->then(this, [=, this](const Dictionary& params) { showPage(params, page, type == GetAllianceListCommand::kBrowse); })
            ->sendAndRelease();
    }

    void showPage(const Dictionary& params, int page, bool isBrowsing) {
        if (page == 1) m_rows.clear();
        m_pages = page;
        eachDictionary(params.getArray("list"), [this](Dictionary& each) {
            const AllianceRef alliance = AllianceInfo::create(each);
            if (std::ranges::none_of(m_rows, [&](auto& row) { return row->uid == alliance->uid; })) m_rows.push_back(alliance);
            alliances().searchedAlliances[alliance->uid] = alliance;
        });
        m_list.setHasMore(isBrowsing && int(m_rows.size()) < params.getInt("total"));
        m_list.show(m_rows, page > 1);
        if (params.getInt("createFreeFlag") == 1) openAllianceFounding();
        else if (page == 1) askForWelcome();
    }

    void askForWelcome() {
        if (player().isFirstJoin != 1 || alliances().skipAllianceWelcome || player().isInAlliance() || !m_isWelcomePending) return;
        (new GetWelcomeInfoCommand)->then(this, [this](const Dictionary& params) { chooseOrCreate(params); })->sendAndRelease();
    }

    void chooseOrCreate(const Dictionary& params) {
        enum { kFoundOne = 1, kChooseOne = 2 };
        if (!params.has("showType") || !m_isWelcomePending) return;
        m_isWelcomePending = false;
        if (!isRunning()) return;
        const int type = params.getInt("showType");
        const Array* list = params.getArray("allianceList");
        if (type == kChooseOne && list && list->count()) openSuggestedAlliances(list);
        else if (type == kFoundOne || type == kChooseOne) openAllianceFounding();
    }

    void onSearchClick() {
        const std::string key = m_searchBox->getText();
        askForPage(key, 1, key.empty() ? GetAllianceListCommand::kBrowse : GetAllianceListCommand::kSearch);
    }
    void createAlliacne() {
        if (!isBarredByWar()) openAllianceFounding();
    }

    BIND_ALL(m_allianceList, m_bottomNode, m_iconGold, m_createBtnCost, m_searchBox, onSearchClick, createAlliacne);
    CCSafeObject<Node> m_allianceList, m_bottomNode, m_iconGold;
    CCSafeObject<CCLabelVQ> m_createBtnCost;
    CCSafeObject<EditBox> m_searchBox;
    BoxListener m_search;
    std::vector<AllianceRef> m_rows;
    ListOf<JoinAlliaceCell> m_list;
    int m_pages = 0;
    bool m_isWelcomePending = true;
};

// --- founding

class QJCreateAllianceView : public OutsiderWindow {
public:
    static QJCreateAllianceView* create() { return make<QJCreateAllianceView>(); }
    bool init() override {
        if (!load("QJAllianceCreateAllianceView")) return false;
        closeOutside(m_sprBG);
        m_name.listen(m_nameBox, kLongestAllianceName, [this] { m_check.examine(m_nameBox->getText()); });
        m_introBox->setMaxLength(kLongestIntro);
        showFoundingPrice(m_createCost, m_diamend);
        showCheck({});
        return true;
    }

private:
    void showCheck(NameCheck::Verdict verdict) {
        showVerdict(m_nameOkNode, verdict);
        m_btnCreate->setEnabled(verdict.isUsable);
        m_step1ContentLabel->setString(lang(verdict.fault ? verdict.fault : "115010"));
        m_step1ContentLabel->setColor(verdict.fault ? palette::red : palette::dim);
    }

    void onClickCreate() {
        const std::string name = m_nameBox->getText();
        if (name.empty()) return;
        m_nameBox->setText("");
        m_check.forget();
        showCheck({});
        (new CreateAllianceCommand(
             name, m_introBox->getText(), CCCommonUtils::getLanguageId(LocalTextController::shared()->getLanguageFileName())))
            ->busy(m_sprBG)
            ->then([](const Dictionary&) { createSuccess(); })
            ->sendAndRelease();
    }

    static void createSuccess() {
        closeAllWindows();
        if (!player().isInAlliance()) return;
        hintOfKind(lang("115012", ownAlliance().name), 0);
        chats().sayAutomatically(lang("115217", ownAlliance().name), chatChannel::country, chatPost::founding);
        openAllianceHome();
    }

    void onCancelClick() { closeSelf(); }

    BIND_ALL(m_sprBG, m_nameOkNode, m_diamend, m_createCost, m_step1ContentLabel, m_nameBox, m_introBox, m_btnCreate, onClickCreate,
             onCancelClick);
    CCSafeObject<Node> m_sprBG, m_nameOkNode, m_diamend;
    CCSafeObject<CCLabelVQ> m_createCost, m_step1ContentLabel;
    CCSafeObject<EditBox> m_nameBox, m_introBox;
    CCSafeObject<ControlButton> m_btnCreate;
    BoxListener m_name;
    NameCheck m_check{this, [this](NameCheck::Verdict verdict) { showCheck(verdict); }};
};

// --- prompts

class QJAlertAddAllianceCell : public LayoutCell<QJAlertAddAllianceCell> {
public:
    bool init() override { return load("QJAlertAddAllianceCell"); }
    void setData(const AllianceRef& alliance) {
        m_facts.show(*alliance, 92);
        m_uid = alliance->uid;
    }

private:
    void onJoinClick() {
        if (isBarredByWar()) return;
        (new ApplyAllianceCommand(m_uid, ApplyAllianceCommand::kJoin))
            ->withSpinner()
            ->then([](const Dictionary&) {
                if (!player().isInAlliance()) return;
                CCCommonUtils::addGAEvent("join", "alliance", 1, "");
                YesNoDialog::showAllianceConfirm(lang("115024", ownAlliance().name), lang("confirm").c_str());
            })
            ->sendAndRelease();
    }
    void bindLayout(const Layout& layout) override {
        BIND_MEMBERS(onJoinClick);
        m_facts.bind(layout);
    }
    AllianceFacts m_facts;
    std::string m_uid;
};

class QJAlertAddAllianceView : public OutsiderWindow {
public:
    static QJAlertAddAllianceView* create(const Array* list) { return make<QJAlertAddAllianceView>(list); }
    using PopupBaseView::init;
    bool init(const Array* list) {
        constexpr float kRow = 120;
        if (!load("QJAlertAddAllianceView")) return false;
        closeOutside(m_sprBG);
        std::vector<AllianceRef> rows;
        eachDictionary(list, [&](Dictionary& each) { rows.push_back(AllianceInfo::create(each)); });
        m_list.make(m_allianceList, {m_allianceList->getContentSize().width, kRow});
        m_list.show(rows);
        return true;
    }
    void onExit() override {
        alliances().skipAllianceWelcome = false;
        PopupBaseView::onExit();
    }

private:
    void onClickClose() { closeSelf(); }
    BIND_ALL(m_sprBG, m_allianceList, onClickClose);
    CCSafeObject<Node> m_sprBG, m_allianceList;
    ListOf<QJAlertAddAllianceCell> m_list;
};

class QJAddAllianceTip : public OutsiderWindow {
public:
    static QJAddAllianceTip* create() { return make<QJAddAllianceTip>(); }
    bool init() override { return load("QJAddAllianceTip") && (closeOutside(m_touchNode), true); }

private:
    void onJoinClick() {
        closeSelf();
        openAllianceLobby();
    }
    void onClickClose() { closeSelf(); }
    BIND_ALL(m_touchNode, onJoinClick, onClickClose);
    CCSafeObject<Node> m_touchNode;
};

class AlertAddAllianceView : public OutsiderWindow {
public:
    static AlertAddAllianceView* create() { return make<AlertAddAllianceView>(); }
    bool init() override {
        if (!load("AlertAddAllianceView")) return false;
        closeOutside(m_clickNode);
        m_txt2->setString(lang("115169", kFirstJoinGold));
        return true;
    }
    void onExit() override {
        postNotification("msg_alert_alliance_view_close");
        PopupBaseView::onExit();
    }

private:
    void onJoinBtnClick() {
        if (isBarredByWar()) return;
        (new ApplyAllianceCommand("", ApplyAllianceCommand::kJoin))
            ->then([](const Dictionary&) {
                CCCommonUtils::addGAEvent("fast join", "alliance", 1, "");
                if (player().isInAlliance()) openAllianceHome();
            })
            ->sendAndRelease();
        closeSelf();
    }
    void onCloseBtnClick() { closeSelf(); }
    BIND_ALL(m_clickNode, m_txt2, onJoinBtnClick, onCloseBtnClick);
    CCSafeObject<Node> m_clickNode;
    CCSafeObject<CCLabelVQ> m_txt2;
};
}

PopupBaseView* openAllianceLobby() { return asPanel(JoinAllianceView::create()); }
PopupBaseView* openAllianceFounding() { return asDialog(QJCreateAllianceView::create()); }
PopupBaseView* openSuggestedAlliances(const Array* list) { return asDialog(QJAlertAddAllianceView::create(list)); }
PopupBaseView* openJoinPrompt() { return asDialog(QJAddAllianceTip::create()); }
PopupBaseView* openJoinSuggestion() { return asDialog(AlertAddAllianceView::create()); }
