#include "SimpleNetController.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/net/UDPSession.h"
#include "Ext/net/binaryObject.h"
#include "Ext/net/iclock.h"
#include "NetController.h"
#include "commands/net/LoginCommand.h"
#include "engine/base/clock.h"
#include "records/GlobalData.h"
#include "records/core/notices.h"

SimpleNetController* SimpleNetController::shared(int) {
    static SimpleNetController* instance = new SimpleNetController(Transport::kcp,
                                                                   {
                                                                       [](Dictionary* reply) { net().handleRecieve(reply); },
                                                                       [] { postNotification(notice::connected); },
                                                                       [] { postNotification(notice::connectionLost); },
                                                                   });
    return instance;
}

void SimpleNetController::connect(const std::string& host, int port) {
    disconnect();
    m_connection = Connection::open(m_transport,
                                    host,
                                    port,
                                    {
                                        [this] {
                                            m_connected = true;
                                            m_events.connected();
                                        },
                                        [this](Dictionary* reply) {
                                            m_events.received(reply);
                                            // The login's reply and the init data change what it says.
                                            prepareHeartbeat();
                                        },
                                        [this](bool lost) {
                                            disconnect();
                                            if (lost) m_events.lost();
                                        },
                                    });
}

void SimpleNetController::disconnect() {
    m_connected = false;
    if (auto connection = std::exchange(m_connection, nullptr)) connection->close();
}

void SimpleNetController::enterBackGround() {
    if (m_connection) m_connection->setInBackground(true);
}
void SimpleNetController::enterForeGround() {
    if (m_connection) m_connection->setInBackground(false);
}

// The mark of the line, "L01": its first digit says what carries it.
static std::string nativeLine(const std::string& line) {
    for (const char* kind : {"L", "A", "E"})
        if (line.find(std::string(kind) + "0") != line.npos) return std::string(kind) + "1" + (g_retry_connect > 1 ? "9" : "1");
    return line;
}

void SimpleNetController::doLogin(LoginCommand* login, const std::string& zone) {
    if (login->getData()->has("KCPMode")) login->putParam("KCPMode", nativeLine(login->getData()->getString("KCPMode")));
    this->login(login->getUsername(), login->getPassword(), zone, login->getData());
}

void SimpleNetController::login(const std::string& user, const std::string& password, const std::string& zone, Dictionary* params) {
    transmit(SNCHelper::loginPacket(user, password, zone, params));
}
void SimpleNetController::doSend(CommandBase* request) { send(request->getCommand(), request->getData()); }
void SimpleNetController::send(const std::string& command, Dictionary* params) {
    transmit(SNCHelper::requestPacket(command, params, g_is_force_merge));
}
void SimpleNetController::doLogout() { transmit(SNCHelper::logoutPacket()); }

void SimpleNetController::transmit(std::vector<uint8_t> packet) {
    prepareHeartbeat();
    if (m_connection) m_connection->send(std::move(packet));
}

void SimpleNetController::prepareHeartbeat() {
    if (!m_connection) return;
    m_connection->setWorldTimeLead(int(GlobalData::shared()->getWorldTime() - gameClock::wall()));
    m_connection->setSecret(g_is_force_merge);
}

int SimpleNetController::pingServer(const std::string& host, int port) {
    constexpr int kPatience = 5000, kPause = 15;
    const int64_t start = iclock64();
    const auto session = UDPSession::Dial(host, port);
    if (!session) return -2;
    session->SetStreamMode(true);
    ikcp_nodelay(session->kcp(), 1, 30, 2, 1);
    const std::vector<uint8_t> handshake = SNCHelper::handshakePacket();
    session->Write(handshake.data(), int(handshake.size()));
    std::vector<uint8_t> answer;
    for (session->Update(iclock()); iclock64() - start < kPatience; session->Update(iclock())) {
        if (session->Read(answer) > 0) return int(iclock64() - start);
        session->Wait(kPause);
    }
    return -1;
}
