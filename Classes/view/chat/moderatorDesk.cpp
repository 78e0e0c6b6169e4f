// A moderator's pay, and how their chief appoints others.
#include "chatWindows.h"
#include "commands/chat/ModCommands.h"
#include "controller/chat/ModController.h"
#include "controller/world/WorldController.h"
#include "engine/base/convert.h"
#include "engine/ui/edit_box.h"
#include "records/data.h"
#include "records/fillRecord.h"
#include "records/world/notices.h"
#include "records/world/worldRecords.h"

using FoundLord = CCSafeObject<Dictionary>;  // as the server describes him

class MODCell : public LayoutCell<MODCell> {
public:
    bool init() override { return load("MODCellCCB"); }
    void setData(const FoundLord& lord) {
        const LordFace face = LordFace::from(*lord);
        const double exp = lord->getDouble("exp"), most = std::max(1., lord->getDouble("maxExp"));
        PlayerHead::in(m_head, face, 100);
        m_searchNameText->setString(face.nameWithTag());
        m_serverTxt->setString(lang("108755") + std::to_string(lord->getInt("serverId")));
        m_levelTxt->setString(written::level(lord->getInt("level")));
        m_expTxt->setString(written::count((long long)exp) + "/" + written::count(lord->getLong("maxExp")));
        m_expBar->setContentSize({float(std::max(8., 435 * std::min(1., exp / most))), m_expBar->getContentSize().height});
    }

private:
    BIND_ALL(m_head, m_searchNameText, m_serverTxt, m_levelTxt, m_expTxt, m_expBar);
    CCSafeObject<Node> m_head, m_expBar;
    CCSafeObject<CCLabelVQ> m_searchNameText, m_serverTxt, m_levelTxt, m_expTxt;
};

class ModServerCell : public LayoutCell<ModServerCell> {
public:
    bool init() override { return load("ModServerCell"); }
    void setData(const ServerListInfo& server) {
        CCCommonUtils::setButtonTitle(m_btn, server.name);
        m_btn->setTouchEnabled(false);  // the list hears the tap
        m_btn->setEnabled(server.id != moderators().selectedServer);
    }

private:
    BIND_ALL(m_btn);
    CCSafeObject<ControlButton> m_btn;
};

class MODManagerPopUpView : public PopupBaseView {
public:
    static MODManagerPopUpView* create(int tab) { return make<MODManagerPopUpView>(tab); }
    using PopupBaseView::init;
    bool init(int tab) {
        if (!load("MODMangerPopUpView")) return false;
        moderators().selectedServer = -1;
        m_kingdom.listenForNumber(m_kingdomBox, 6);
        m_nameBox->setMaxLength(25);
        m_kingdomBox->setText(std::to_string(player().serverId));
        m_assignmentBtn->setVisible(false);
        m_servers.make(m_listContainer, {202, 66}, [this](int index) { showModeratorsOf(index); }, {.horizontal = true});
        m_moderators.make(m_modContainer, {608, 144}, nullptr, {.empty = "mod_nobody"});
        m_observers.on(notice::serversCame, [this] { showServers(); });
        m_tabs.make(m_tabNode, {"132009", "132024"}, [this](int chosen) {
            if (chosen == 1) showServers();
        });
        m_tabs.setPages({m_tabNode1, m_tabNode2});
        m_tabs.mark(tab);
        return true;
    }
    void onShown() override {
        setTitleName(lang("132009"));
        m_tabs.select(m_tabs.selected());
    }

private:
    BIND_ALL(m_tabNode, m_tabNode1, m_tabNode2, m_kingdomBox, m_nameBox, m_infoNode, m_assignmentBtn, m_listContainer, m_modContainer,
             onClickSearch, onClickAssignment);

    void onClickSearch() {
        const int server = toInt(m_kingdomBox->getText());
        if (m_nameBox->getText().empty()) return toast("132014");
        if (server <= 0) return toast("132013");
        (new MODGetUserInfoCommand(server, m_nameBox->getText()))
            ->busy(m_infoNode)
            ->then(this, [this](const Dictionary& lord) { showFound(lord); })
            ->sendAndRelease();
    }

    void showFound(const Dictionary& lord) {
        toast("132016");
        m_found = const_cast<Dictionary*>(&lord);
        m_infoNode->removeAllChildren();
        MODCell* card = MODCell::create();
        card->setData(m_found);
        m_infoNode->addChild(card);
        m_assignmentBtn->setVisible(true);
    }

    void onClickAssignment() {
        if (m_found) (new MODSetCommand(m_found->getInt("serverId"), m_found->getString("uid")))->busy(m_assignmentBtn)->sendAndRelease();
    }

    void showServers() {
        const auto& servers = world().serverList;
        if (servers.empty()) return world().getServerList();
        m_servers.show(servers);
        showModeratorsOf(m_chosen);
    }

    void showModeratorsOf(int index) {
        m_chosen = index;
        const int server = world().serverList.at(index).id;
        moderators().selectedServer = server;
        m_servers.refresh();
        (new MODGetServerModInfoCommand(server))
            ->fills(m_moderators)
            ->then(this,
                   [this](const Dictionary& reply) {
                       std::vector<FoundLord> lords;
                       eachDictionary(reply.getArray("result"), [&](Dictionary& lord) { lords.emplace_back(&lord); });
                       m_moderators.show(lords, false);
                   })
            ->sendAndRelease();
    }

    CCSafeObject<Node> m_tabNode, m_tabNode1, m_tabNode2, m_infoNode, m_listContainer, m_modContainer;
    CCSafeObject<EditBox> m_kingdomBox, m_nameBox;
    BoxListener m_kingdom;
    CCSafeObject<ControlButton> m_assignmentBtn;
    FoundLord m_found;
    int m_chosen = 0;  // of the kingdoms
    Tabs m_tabs;
    ListOf<ModServerCell> m_servers;
    ListOf<MODCell> m_moderators;
    Observers m_observers{this};
};

class MODView : public PopupBaseView {
public:
    static MODView* create() { return make<MODView>(); }
    bool init() override {
        if (!load("MODView")) return false;
        for (Node* button : {m_managerBtn.get(), m_listBtn.get()}) button->setVisible(player().gmFlag == staff::kChiefModerator);
        m_rewardBtn->setEnabled(false);
        return true;
    }
    void onShown() override {
        setTitleName(lang("132005"));
        askForPay();
    }

private:
    BIND_ALL(m_timeText, m_rewardBtn, m_managerBtn, m_listBtn, onClickReward, onClickMODManager, onClickMODList);

    void askForPay() {
        (new MODRewardInfoCommand)->then(this, [this] { showPay(); })->sendAndRelease();
    }

    void showPay() {
        const double next = data().changeTime(moderators().rewardTime / 1000);
        const bool isDue = next <= data().getWorldTime();
        m_rewardBtn->setEnabled(isDue);
        m_timeText->setString("");
        if (!isDue)
            m_payTime.start([this](int left) { m_timeText->setString(lang("132006", written::countdown(left), moderators().goldAmount)); },
                            next,
                            [this] { showPay(); });
    }

    void onClickReward() {
        (new MODRewardCommand)->busy(m_rewardBtn)->then(this, [this] { askForPay(); })->sendAndRelease();
    }
    void onClickMODManager() { openPanel(MODManagerPopUpView::create(0)); }
    void onClickMODList() { openPanel(MODManagerPopUpView::create(1)); }

    CCSafeObject<CCLabelVQ> m_timeText;
    CCSafeObject<ControlButton> m_rewardBtn, m_managerBtn, m_listBtn;
    Countdown m_payTime{this};
};

PopupBaseView* openModeratorDesk() { return asPanel(MODView::create()); }
PopupBaseView* openModeratorManager(int tab) { return asPanel(MODManagerPopUpView::create(tab)); }
