// For game masters: the States with one's own games there, a way to any server's address, and an account's id by hand.
#include "Ext/CCDevice.h"
#include "Ext/GUI/YesNoDialog.h"
#include "Ext/serviceSettings.h"
#include "Ext/shorthands.h"
#include "Ext/tell.h"
#include "Ext/utils/written.h"
#include "accountWindows.h"
#include "commands/net/LoginCommand.h"
#include "commands/net/LogoutCommand.h"
#include "controller/account/accountSwitch.h"
#include "controller/core/GameController.h"
#include "controller/net/NetController.h"
#include "engine/base/convert.h"
#include "engine/host/http.h"
#include "engine/host/json.h"
#include "engine/ui/edit_box.h"
#include "records/account/AccountState.h"
#include "records/account/AccountStore.h"
#include "records/core/notices.h"
#include "records/data.h"

// Asks for the list without a signature: it names servers, and proves nothing.
static void askForServers(const service::Query& query, Node* window, std::function<void(const Value& reply)> answered) {
    auto* request = autoreleased(new HttpRequest);
    request->setUrl(service::page("listHost", "webPort", "/gameservice/getserverlist.php", query));
    request->setRequestType(HttpRequest::Type::post);
    request->setConnectTimeout(10);
    request->setResponseCallback(live(window, [answered](HttpClient*, HttpResponse* response) {
        const Value reply = response->isSucceed() ? Value::parse(response->getText()) : Value();
        if (reply["serverList"].size() == 0) toast("E100048");
        answered(reply);
    }));
    HttpClient::getInstance().send(request);
}

static ServerInfo serverOf(const Value& entry) {
    constexpr std::pair<const char*, const char*> keys[] = {
        {"id", "id"},
        {"port", "port"},
        {"new", "bNew"},
        {"name", "name"},
        {"recommend", "bRecommend"},
        {"zone", "zone"},
        {"gameUserName", "nickName"},
        {"ip", "ip"},
        {"gameUserLevel", "level"},
        {"gameUid", "gameUid"},
    };
    Dictionary* dict = Dictionary::create();
    for (auto& [sent, kept] : keys)
        if (const std::string value = entry[sent].asString(); !value.empty()) dict->set(kept, value);
    return ServerInfo(dict);
}

// --- the States

// Several States may share an address, and two games a State.
static bool isConnectedTo(const ServerInfo& server) {
    return server.ip == net().getIp() && (server.gameUid.empty() ? server.id == player().serverId : server.gameUid == player().uid);
}

class ServerListCell : public LayoutCell<ServerListCell> {
public:
    bool init() override { return load("servercell"); }
    void setData(const ServerInfo& server) {
        m_server = server;
        setName("server:" + server.zone);
        m_ipText->setString(server.name);
        m_levelText->setString(server.level < 0 ? "" : written::level(server.level));
        m_currentSpr->setVisible(isConnectedTo(server));
        centreBlock({m_ipText, m_levelText});
    }

private:
    // Counts from the next start. The other settings stay: the server knows this device.
    void onBtnClick() {
        if (isConnectedTo(m_server)) return;
        const std::pair<const char*, std::string> kept[] = {{"account_ip", m_server.ip},
                                                            {"account_zone", m_server.zone},
                                                            {"account_port", std::to_string(m_server.port)},
                                                            {"game_uid", m_server.gameUid}};
        for (auto& [key, value] : kept) {
            settings().setStringForKey(key, value);
            settings().setScrambledForKey(key, value);
        }
        settings().flush();
        net().setIp(m_server.ip);
        net().setPort(m_server.port);
        net().setZone(m_server.zone);
        YesNoDialog::showVariableTitle(lang("dialog_message_exit_confirm"), CallFunc::create([] { game().quitGame(); }), "OK", true);
    }
    BIND_ALL(m_ipText, m_levelText, m_currentSpr, onBtnClick);
    CCSafeObject<CCLabelVQTTF> m_ipText;
    CCSafeObject<CCLabelVQ> m_levelText;
    CCSafeObject<Node> m_currentSpr;
    ServerInfo m_server{nullptr};
};

class LoginServiceView : public PopupBaseView {
public:
    static LoginServiceView* create() { return make<LoginServiceView>(); }
    bool init() override {
        if (!load("LoginService")) return false;
        m_list.make(m_listNode, {608, 100});
        if (!accountState().servers.empty()) {
            showTableView();
            return true;
        }
        m_busy.show(m_listNode);
        askForServers({{"uuid", CCDevice::getDeviceUid()}, {"loginFlag", std::to_string(player().gmFlag)}, {"loginFlag", "0"}},
                      this,
                      [this](const Value& reply) {
                          m_busy.hide();
                          data().selectedServerId = reply["country"].asInt();
                          for (size_t i = 0; i < reply["serverList"].size(); ++i)
                              accountState().servers.push_back(serverOf(reply["serverList"][i]));
                          showTableView();
                      });
        return true;
    }
    void onShown() override { setTitleName(lang("105212")); }

private:
    void showTableView() {
        const auto& servers = accountState().servers;
        const auto current = std::ranges::find_if(servers, isConnectedTo);
        if (current != servers.end()) {
            ServerListCell* cell = ServerListCell::create();
            cell->setData(*current);
            m_recentNode->addChild(cell);
        }
        m_list.show(servers);
    }
    void onNewAccountBtnClick() {
        closeSelf();
        LogoutCommand::leaveNow();
    }
    BIND_ALL(m_listNode, m_recentNode, onNewAccountBtnClick);
    CCSafeObject<Node> m_listNode, m_recentNode;
    ListOf<ServerListCell> m_list;
    Busy m_busy;
};

PopupBaseView* openServerChoice() { return asPanel(LoginServiceView::create()); }

// --- any server

class ServerGroupCell : public LayoutCell<ServerGroupCell> {
public:
    struct Group {
        ServerInfo server;
        bool isChosen;
    };
    bool init() override { return load("ServerGroupCell"); }
    void setData(const Group& group) {
        m_nameText->setString(group.server.name);
        m_chosenSpr->setVisible(group.isChosen);
    }

private:
    BIND_ALL(m_nameText, m_chosenSpr);
    CCSafeObject<CCLabelVQTTF> m_nameText;
    CCSafeObject<Node> m_chosenSpr;
};

class ChangeServeView : public PopupBaseView {
public:
    using PopupBaseView::init;
    static ChangeServeView* create(bool beforeLogin) { return make<ChangeServeView>(beforeLogin); }
    bool init(bool beforeLogin) {
        if (!load("ChangeSeverView")) return false;
        m_beforeLogin = beforeLogin;
        m_continueBtn->setVisible(beforeLogin);
        if (!beforeLogin) m_changeBtn->setPositionX(getContentSize().width / 2);
        m_ipEdit->setPlaceHolder("IP");
        m_portEdit->setPlaceHolder("PORT");
        m_zoneEdit->setPlaceHolder("ZONE");
        m_uidEdit->setPlaceHolder("GAME UID");
        CCCommonUtils::setButtonTitle(m_changeBtn, "change");
        CCCommonUtils::setButtonTitle(m_continueBtn, "continue");
        m_list.make(m_listNode, {202, 76}, [this](int index) { choose(index); }, {.columns = 3});
        showCurrent();
        askForServers({{"gmFlag", std::to_string(player().gmFlag)}}, this, [this](const Value& reply) {
            for (size_t i = 0; i < reply["serverList"].size(); ++i) m_groups.push_back({groupOf(reply["serverList"][i]), false});
            m_list.show(m_groups);
            showCurrent();
        });
        return true;
    }
    void onShown() override { setTitleName("ChangeServer"); }

private:
    static ServerInfo groupOf(const Value& entry) {
        ServerInfo server = serverOf(entry);
        constexpr int kTestServer = 9999;
        if (server.id == kTestServer) server.zone = "MUV";
        if (server.id == kTestServer || server.port < 1) server.port = CCTypeDefinition::getServerPort();
        return server;
    }
    void showCurrent() {  // its name, once the list is there
        const Account now = AccountStore::load();
        const auto group =
            std::ranges::find_if(m_groups, [&](auto& each) { return each.server.ip == now.ip && each.server.zone == now.zone; });
        m_currentText->setString(fmt::format("curServer:{}\ncurIP:{}\ncurPort:{}\ncurZone:{}\ncurGameUid:{}",
                                             group == m_groups.end() ? "" : group->server.name,
                                             now.ip,
                                             now.port,
                                             now.zone,
                                             now.uid));
    }
    void choose(int index) {
        for (size_t i = 0; i < m_groups.size(); ++i) m_groups[i].isChosen = int(i) == index;
        m_list.show(m_groups);
        const ServerInfo& server = m_groups[index].server;
        m_ipEdit->setText(server.ip);
        m_portEdit->setText(std::to_string(server.port));
        m_zoneEdit->setText(server.zone);
    }
    void onChangeClick() {
        Account account;
        account.ip = m_ipEdit->getText();
        account.port = toInt(m_portEdit->getText());
        account.zone = m_zoneEdit->getText();
        account.uid = m_uidEdit->getText();
        account.serverId = serverIdOfZone(account.zone);
        account.uuid = CCDevice::getDeviceUid();
        forgetSocialLogin();
        if (!m_beforeLogin) {
            LoginCommand::byGameMaster = true;
            return reloadAs(account);
        }
        AccountStore::save(account);
        net().setServer(account);
        closeSelf();
        postNotification(notice::startGame);
    }
    void onContinueClick() {
        closeSelf();
        postNotification(notice::reloadGame);
    }
    BIND_ALL(m_listNode, m_currentText, m_ipEdit, m_portEdit, m_zoneEdit, m_uidEdit, m_changeBtn, m_continueBtn, onChangeClick,
             onContinueClick);
    CCSafeObject<Node> m_listNode;
    CCSafeObject<CCLabelVQTTF> m_currentText;
    CCSafeObject<EditBox> m_ipEdit, m_portEdit, m_zoneEdit, m_uidEdit;
    CCSafeObject<ControlButton> m_changeBtn, m_continueBtn;
    std::vector<ServerGroupCell::Group> m_groups;
    ListOf<ServerGroupCell> m_list;
    bool m_beforeLogin = false;
};

PopupBaseView* openServerSwitch(bool beforeLogin) { return asPanel(ChangeServeView::create(beforeLogin)); }

// --- an account's id by hand. The password is only compared.

class RegisterView : public PopupBaseView {
public:
    static RegisterView* create() { return make<RegisterView>(); }
    bool init() override {
        if (!load("RegisterDialog")) return false;
        for (EditBox* box : {m_pwdEdit.get(), m_pwdAgainEdit.get()}) box->setPassword(true);
        return true;
    }

private:
    void keyPressedBtnOk() {
        if (m_pwdEdit->getText() != m_pwdAgainEdit->getText()) return void(tellText("password error!"));
        settings().setStringForKey("custom_uid", m_idEdit->getText());
        settings().flush();
        closeSelf();
    }
    void keyPressedBtnCancel() { closeSelf(); }
    BIND_ALL(m_idEdit, m_pwdEdit, m_pwdAgainEdit, keyPressedBtnOk, keyPressedBtnCancel);
    CCSafeObject<EditBox> m_idEdit, m_pwdEdit, m_pwdAgainEdit;
};

extern const std::vector<WindowRow> serverWindowRows = {
    {"ChangeServeView", [] { return openServerSwitch(false); }},
    {"ChangeServeView.first", [] { return openServerSwitch(true); }},
    {"LoginServiceView", openServerChoice},
    {"RegisterView", [] { return asDialog(RegisterView::create()); }},
};
