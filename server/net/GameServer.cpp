#include "GameServer.h"
#include "Ext/net/iclock.h"
#include "Ext/net/messages.h"
#include "engine/base/log.h"
#include <cmath>
#include <poll.h>

using namespace SNCHelper;

namespace server {

// --- ports

std::unique_ptr<GameServer> GameServer::start(const Options& options) {
    std::unique_ptr<GameServer> server(new GameServer(options));
    for (int port : options.ports)
        if (!server->listen(port)) return nullptr;
    return server;
}

bool GameServer::listen(int port) {
    constexpr int kTries = 20;  // a free UDP port may be taken for TCP
    for (int i = 0; i < kTries; i++) {
        auto udp = UDPListener::Listen(m_options.address, port);
        if (!udp) return false;
        if (auto tcp = TcpListener::Listen(m_options.address, udp->port())) {
            connect(*udp, 2 * int(m_udp.size()));
            connect(*tcp, 2 * int(m_tcp.size()) + 1);
            m_udp.push_back(std::move(udp));
            m_tcp.push_back(std::move(tcp));
            return true;
        }
        if (port != 0) return false;
    }
    return false;
}

template <class Listener> void GameServer::connect(Listener& listener, int index) {
    const auto take = [this, &listener, index](uint64_t id, std::span<const uint8_t> bytes) {
        auto& session = m_sessions[{index, id}];
        if (!session) {
            session = std::make_unique<Session>();
            session->write = [&listener, id](std::span<const uint8_t> packet) { listener.Write(id, packet); };
            session->close = [&listener, id] { listener.Close(id); };
            session->reader.onBody = [this, s = session.get()](const std::vector<uint8_t>& body) { onMessage(*s, body); };
        }
        receive(*session, bytes);
    };
    if constexpr (std::is_same_v<Listener, UDPListener>) listener.onMessage = take;
    else listener.onData = take;
    listener.onClosed = [this, index](uint64_t id) { m_sessions.erase({index, id}); };
}

GameServer::~GameServer() {
    for (auto& listener : m_udp) listener->onClosed = nullptr;
}

void GameServer::step(double now) {
    m_now = now;
    for (auto& listener : m_tcp) listener->Update();
    for (auto& listener : m_udp) listener->Update(iclock());
    if (std::floor(now) != m_settled) settleAll();
    for (Player* player : std::exchange(m_changed, {})) m_players.save(*player);
}

void GameServer::settleAll() {
    m_settled = std::floor(m_now);
    for (auto& [id, session] : m_sessions) {
        if (!session->player) continue;
        const std::vector<Message> pushes = settle(*session->player, m_now);
        if (pushes.empty()) continue;
        if (!session->visitor) m_changed.insert(session->player);
        sendAll(*session, pushes);
    }
}

bool GameServer::isSending() const {
    const auto isBusy = [](auto& listener) { return listener->isSending(); };
    return std::any_of(m_udp.begin(), m_udp.end(), isBusy) || std::any_of(m_tcp.begin(), m_tcp.end(), isBusy);
}

void GameServer::wait(int milliseconds) {
    std::vector<pollfd> waited;
    for (auto& listener : m_udp) waited.push_back({listener->fd(), POLLIN, 0});
    poll(waited.data(), waited.size(), milliseconds);
}

// --- messages

void GameServer::send(Session& session, int controller, int action, Dictionary* params) {
    session.write(messagePacket(controller, action, params));
}

void GameServer::sendCall(Session& session, const std::string& name, Dictionary* params) {
    Dictionary* call = Dictionary::create();
    call->set("c", name);
    call->setObject(params ? params : Dictionary::create(), "p");
    send(session, kExtension, kExtensionCall, call);
}

void GameServer::sendAll(Session& session, const std::vector<Message>& pushes) {
    for (const Message& push : pushes) sendCall(session, push.name, push.params);
}

void GameServer::receive(Session& session, std::span<const uint8_t> bytes) {
    // Packets begin with a byte above 127, web requests with a letter.
    if (!session.isWeb.has_value()) session.isWeb = bytes[0] < 0x80;
    if (*session.isWeb) onWebData(session, bytes);
    else if (!session.reader.read(bytes)) session.close();
}

void GameServer::onMessage(Session& session, std::span<const uint8_t> body) {
    const CCSafeObject<Dictionary> message = readObject(body);
    if (!message) return logWarn("server: a message of {} bytes that can't be read", body.size());
    CCSafeObject<Dictionary> params = message->getDictionary("p");
    if (!params) params = Dictionary::create();
    const int controller = message->getInt("c", -1), action = message->getInt("a", -1);
    if (!session.greeted) {
        if (controller != kSystem || action != kHandshake) return;
        session.greeted = true;
        return send(session, kSystem, kHandshake, nullptr);
    }
    if (controller == kSystem && action == kLogin) return onLogin(session, *params);
    if (controller == kSystem && action == kLogout) {
        Dictionary* reply = Dictionary::create();
        reply->set("zn", m_options.zone);
        send(session, kSystem, kLogout, reply);
        session.player = nullptr;
    } else if (controller == kExtension && action == kExtensionCall) {
        const CCSafeObject<Dictionary> call = unwrapped(params->getDictionary("p"));
        onCall(session, params->getString("c"), call ? *call : *Dictionary::create());
    }
}

void GameServer::refuse(Session& session, const std::string& reason) {
    Dictionary* reply = Dictionary::create();
    reply->setObject(CCShort::create(2), "ec");
    auto* reasons = CCStringArray::create();
    reasons->addObject(String::create(reason));
    reply->setObject(reasons, "ep");
    send(session, kSystem, kLogin, reply);
}

void GameServer::onLogin(Session& session, const Dictionary& params) {
    CCSafeObject<Dictionary> device = unwrapped(params.getDictionary("p"));
    if (!device) device = Dictionary::create();
    const std::string name = params.getString("un"), visitor = "cr_";
    Dictionary* reply = Dictionary::create();
    if (name.starts_with(visitor)) {
        // Nothing proves who this is, so it sees the world and no player's own things.
        session.visitor = std::make_unique<Player>();
        session.visitor->uid = name.substr(visitor.size());
        session.visitor->isVisitor = true;
        session.player = session.visitor.get();
        reply->set("loginStatus", "0");
        Dictionary* answer = Dictionary::create();
        answer->setObject(reply, "p");
        return send(session, kSystem, kLogin, answer);
    }
    const std::string uid = name.empty() ? device->getString("gameUid") : name;
    // A newcomer has no secret yet, and may name the number that it would get anyway.
    const bool isNew = uid.empty() || (uid == m_players.nextUid() && device->getString("uuid").empty());
    Player* player = isNew ? &m_players.create(device->getString("deviceId"), m_now) : m_players.find(uid);
    if (!player || (!isNew && device->getString("uuid") != player->uuid)) return refuse(session, "E001");
    if (const std::string reason = player->state->getString("_refused"); !reason.empty()) return refuse(session, reason);
    if (Dictionary* elsewhere = player->state->getDictionary("_server")) reply->setObject(elsewhere, "serverInfo");
    namePackages(*reply);
    if (onAccepted) onAccepted(*player, *device, *reply);
    logIn(session, *player, reply);
}

void GameServer::logIn(Session& session, Player& player, Dictionary* reply) {
    Dictionary* answer = Dictionary::create();
    answer->setObject(reply, "p");
    send(session, kSystem, kLogin, answer);
    if (reply->has("serverInfo")) return;
    for (auto& [id, other] : m_sessions) {
        if (other.get() == &session || other->player != &player) continue;
        sendCall(*other, "push.user.off", nullptr);
        other->player = nullptr;
    }
    session.player = &player;
    settle(player, m_now);  // what it would push is in the init data
    m_changed.insert(&player);
    sendCall(session, "init", initData(player, m_now));
}

void GameServer::onCall(Session& session, const std::string& command, Dictionary& params) {
    if (!session.player) return;
    const std::optional<Answer> other = intercept ? intercept(command, params) : std::nullopt;
    const Answer answer = other ? *other : handle(*session.player, command, params, m_now);
    if (!answer.reply) return;
    if (!session.visitor && command != "time.heartbeat.check") m_changed.insert(session.player);
    sendCall(session, command, answer.reply);
    sendAll(session, answer.pushes);
}

bool GameServer::push(const std::string& uid, const std::string& name, Dictionary* params) {
    for (auto& [id, session] : m_sessions) {
        if (!session->player || session->player->uid != uid) continue;
        sendCall(*session, name, params);
        return true;
    }
    return false;
}

void GameServer::dropAll() {
    for (auto& [id, session] : m_sessions) {
        if (session->greeted) send(*session, kSystem, kDropped, nullptr);
        session->player = nullptr;
    }
}

}  // namespace server
