#include "NetControllerAdvanced.h"
#include "Ext/CCDevice.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/DebugHelper.h"
#include "Ext/net/JavaNet.h"
#include "Ext/serviceSettings.h"
#include "engine/base/convert.h"
#include "engine/host/settings.h"
#include "engine/scene/scheduler.h"
#include "records/GlobalData.h"
#include "records/account/AccountStore.h"
#include "records/data.h"

static NetControllerAdvanced* s_advanced = nullptr;
static constexpr const char* kReconnect = "NetControllerAdvanced_DoConnect";

NetControllerAdvanced* NetControllerAdvanced::shared(int) {
    if (!s_advanced) s_advanced = new NetControllerAdvanced;
    return s_advanced;
}

void NetControllerAdvanced::purgeShared(int) {
    if (NetControllerAdvanced* old = std::exchange(s_advanced, nullptr)) {
        old->disconnect();
        Scheduler::getInstance().unscheduleAllForTarget(old);
        CCSafeNotificationCenter::getInstance()->removeAllObserver(old);
        old->release();
    }
}

NetControllerAdvanced::NetControllerAdvanced() {
    auto* bus = CCSafeNotificationCenter::getInstance();
    bus->addObserver(this, &NetControllerAdvanced::onConnectionLost, "NConnectionLost_Advanced");
    bus->addObserver(this, &NetControllerAdvanced::onLoginFinish, "NLoginFinish_Advanced");
}

// --- where to

bool NetControllerAdvanced::isIran() const { return GlobalData::shared()->fromCountry == "IR" || CCDevice::getLanguage() == "ar"; }
bool NetControllerAdvanced::isChina() const {
    return GlobalData::shared()->fromCountry == "CN" || GlobalData::shared()->fromCountry == "cn";
}
std::string NetControllerAdvanced::getIpByType() const { return UserDefault::getInstance().getStringForKey("account_ip_advanced"); }

void NetControllerAdvanced::initConnectionList() {
    m_servers.clear();
    m_attempt = 0;
    const auto add = [this](const std::string& host, bool proxy) {
        for (int port :
             {CCTypeDefinition::getServerPort(), CCTypeDefinition::getServerSocketPort(), CCTypeDefinition::getServerSocketPort_80()})
            m_servers.push_back({host, port, proxy});
    };
    if (isIran()) return add(service::text("iranProxy"), true);
    add("", false);
    if (isChina()) add(service::text("chinaProxy"), true);
}

bool NetControllerAdvanced::prepareIpAndPort() {
    if (m_servers.empty()) return false;
    const tagServerInfo& server = m_servers[m_attempt++ % m_servers.size()];
    const std::string domain = service::text("serverDomain");
    // Without a domain there is one server for all kingdoms.
    if (server.proxy) setIp(server.host);
    else
        setIp(domain.empty() ? CCTypeDefinition::getServerIP()
                             : "s" + UserDefault::getInstance().getScrambledForKey("na_sid") + "." + domain);
    setPort(server.port);
    if (server.proxy) setPort(getRealPort(true));
    return !getIp().empty();
}

// A proxy has a port for each kingdom and line.
int NetControllerAdvanced::getRealPort(bool proxy) const {
    if (!proxy || !(isChina() || isIran())) return getPort();
    const int line = getPort() == 8080 ? 2 : getPort() == 9933 ? 3 : 1;
    const int kingdom = getZone().empty() ? 1 : toInt(serverIdOfZone(getZone()));
    const int base = kingdom <= 7999 ? 1000 : kingdom <= 899999 ? -3000 : -894000;
    return (kingdom + base) * 10 + line;
}

// --- the line

bool NetControllerAdvanced::isConnected() const { return JavaNet::advanced().isConnected(); }

void NetControllerAdvanced::connect() {
    if (!isConnected()) doConnect();
}

void NetControllerAdvanced::doConnect(Ref*) {
    if (!prepareIpAndPort() || !JavaNet::advanced().isThere()) return;
    m_ended = false;
    m_connecting = true;
    CCSafeNotificationCenter::getInstance()->addObserver(this, &NetControllerAdvanced::onConnection, "NConnected_Advanced");
    Scheduler::getInstance().unschedule(this, &NetControllerAdvanced::checkSFSConnectTimeout);
    Scheduler::getInstance().schedule(this, &NetControllerAdvanced::checkSFSConnectTimeout, 0, 0, 5);
    printDebugKeyValue("Server_Port", getIp() + " " + std::to_string(getPort()));
    JavaNet::advanced().connect(getIp(), getPort(), getZone());
}

void NetControllerAdvanced::disconnect() {
    m_ended = true;
    m_connecting = m_loggedIn = false;
    Scheduler::getInstance().unschedule(this, kReconnect);
    Scheduler::getInstance().unschedule(this, &NetControllerAdvanced::checkSFSConnectTimeout);
    JavaNet::advanced().disconnect();
}

void NetControllerAdvanced::checkSFSConnectTimeout(float) {
    if (!isConnected()) postNotification("NConnectionLost_Advanced");
}

void NetControllerAdvanced::onConnection(Ref*) {
    CCSafeNotificationCenter::getInstance()->removeObserver(this, "NConnected_Advanced");
    Scheduler::getInstance().unschedule(this, &NetControllerAdvanced::checkSFSConnectTimeout);
    m_loggedIn = false;
    resume();
}

void NetControllerAdvanced::onConnectionLost(Ref*) {
    m_connecting = m_loggedIn = false;
    if (m_ended || m_servers.empty()) return;
    Scheduler::getInstance().unschedule(this, kReconnect);
    Scheduler::getInstance().schedule(this, kReconnect, [this](float) { doConnect(); }, 0, 0, isConnectedToNetwork() ? 0.2f : 5);
}

void NetControllerAdvanced::onLoginFinish(Ref*) {
    if (m_pending.empty()) m_pending = m_special;
    if (!m_pending.empty()) drainSoon();
}

void NetControllerAdvanced::doJoinRoom() {
    JavaNet::advanced().joinRoom(player().roomName.empty() ? std::to_string(player().country) : player().roomName);
}

// --- requests

void NetControllerAdvanced::handleRecieve(Dictionary* reply) {
    constexpr const char* kMark = "IsFromCrossObserver";
    if (!reply) return;
    reply->set(kMark, "1");
    // All that the handlers of pushes see.
    if (Dictionary* params = reply->getDictionary("params")) params->set(kMark, "1");
    RequestRoad::handleRecieve(reply);
}

void NetControllerAdvanced::addSpecialCommand(CommandBase* request) {
    if (request) m_special.emplace_back(request);
}

void NetControllerAdvanced::transmit(CommandBase& request) {
    if (auto* login = dynamic_cast<LoginCrossServerCommand*>(&request))
        JavaNet::advanced().login(login->getData(), login->getUsername(), login->getPassword());
    else if (request.getCommand() == "logout") JavaNet::advanced().logout();
    else JavaNet::advanced().send(request.getCommand(), request.getData());
}

CommandBase* NetControllerAdvanced::makeLogin() {
    auto* login = new LoginCrossServerCommand;
    login->setDefaultUserName();
    login->setFailCallback(CallFunc::createWithObject(this, &NetControllerAdvanced::onLoginFailed));
    return login;
}

void NetControllerAdvanced::onLoginFailed(Ref* result) {
    auto* failure = dynamic_cast<NetResult*>(result);
    if (failure && failure->getErrorCode() == 6) setIsLogout(6);
}

void NetControllerAdvanced::doReconnection() { makeLogin()->sendAndRelease(); }

// --- the visitor's login

void LoginCrossServerCommand::setDefaultUserName() {
    // Written when the player chose the kingdom.
    const UserDefault& settings = UserDefault::getInstance();
    m_username = settings.getScrambledForKey("na_uid");
    putParam("uid", m_username);
    putParam("sid", toInt(settings.getScrambledForKey("na_sid")));
    putParam("loginType", toInt(settings.getScrambledForKey("na_loginType")));
    putParam("appVersion", CCDevice::getVersionName());
    putParam("versionCode", CCDevice::getVersionCode());
}

bool LoginCrossServerCommand::handleRecieve(Dictionary* reply) {
    NetControllerAdvanced& net = *NetControllerAdvanced::shared();
    const Dictionary* params = reply->getDictionary("params");
    if (params && !params->has("errorMessage") && params->getString("loginStatus") == "0") {
        net.setIsLogout(0);
        net.setIsLogin(true);
        postNotification("NLoginFinish_Advanced");
        return true;
    }
    net.disconnect();
    net.clearRequestQueue();
    net.clearSpecialCommand();
    return true;
}
