#include "GameServer.h"
#include "Ext/net/iclock.h"
#include "Ext/net/messages.h"
#include "address.h"
#include "engine/base/clock.h"
#include "engine/base/find.h"
#include "engine/base/log.h"
#include "engine/host/files.h"
#include "proof.h"
#include "server/account/notices.h"
#include "server/account/secrets.h"
#include <poll.h>

using namespace SNCHelper;

namespace server {

// Clients say little. What they take from us may be far longer.
constexpr size_t kLongestOfStranger = 16 << 10, kLongestOfPlayer = 256 << 10;

// --- ports

static Realm::Options realmOptions(const GameServer::Options& options) {
    FileUtils::makeFolder(options.players);
    return {options.players + "/kingdom.db", options.players, options.sampleLevel, options.neighbours, options.leadsNewPlayers};
}

GameServer::GameServer(const Options& options)
    : m_options(options), m_realm(realmOptions(options), gameClock::wall()), m_now(m_realm.time()) {
    m_publicKey = publicKeyOf(keyIn(m_options.players, true));
    m_realm.deliver = [this](const Id& address, const Message& message) { push(address, message.name, message.params); };
}

std::unique_ptr<GameServer> GameServer::start(const Options& options) {
    std::unique_ptr<GameServer> server(new GameServer(options));
    if (!server->m_realm.isOpen()) return nullptr;
    const auto listenOn = [&](const std::vector<int>& ports) {
        server->m_udp.clear();
        server->m_tcp.clear();
        return std::ranges::all_of(ports, [&](int port) { return server->listen(port); });
    };
    if (listenOn(options.ports)) return server;
    if (options.takesAnyPort && listenOn({0})) {
        logWarn("another game has the usual ports, so this one's server has port {}, for letters too", server->port());
        return server;
    }
    if (UDPListener::Listen(options.address, 0))
        logError("the game server's ports at {} can't be had: is another one running?", options.address);
    else logError("this machine has no address {}: \"ip address\" lists those that it has", options.address);
    return nullptr;
}

bool GameServer::listen(int port) {
    constexpr int kTries = 20;  // a free UDP port may be taken for TCP
    for (int i = 0; i < kTries; i++) {
        auto udp = UDPListener::Listen(m_options.address, port);
        if (!udp) return false;
        if (auto tcp = TcpListener::Listen(m_options.address, udp->port())) {
            // Between two commands of a driver, a minute may be no time at all.
            udp->endsSilent = tcp->endsSilent = !gameClock::usesSteps();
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
            session->close = [&listener, id, s = session.get()] {
                s->isOver = true;
                listener.Close(id);
            };
            session->host = [&listener, id] { return listener.addressOf(id); };
            session->reached = [&listener, id] { return listener.ownAddressOf(id); };
            session->setStanding = [&listener, id](PeerPlace::Standing standing) { listener.setStanding(id, standing); };
            session->reader.onBody = [this, s = session.get()](const std::vector<uint8_t>& body) { onMessage(*s, body); };
            session->reader.longest = kLongestOfStranger;
            if (std::is_same_v<Listener, UDPListener>) session->isWeb = false;
        }
        if (!session->isOver) receive(*session, bytes);
    };
    listener.isReady = [this, index](uint64_t id) {
        const auto session = m_sessions.find({index, id});
        return session == m_sessions.end() || !session->second->isBehind;
    };
    if constexpr (std::is_same_v<Listener, UDPListener>) listener.onMessage = take;
    else listener.onData = take;
    listener.onClosed = [this, index](uint64_t id) {
        if (auto session = m_sessions.extract({index, id})) leave(*session.mapped());
    };
}

GameServer::~GameServer() {
    for (auto& listener : m_udp) listener->onClosed = nullptr;
}

void GameServer::logOutAll() {
    for (auto& [id, session] : m_sessions) leave(*session);
}

void GameServer::step(double now) {
    m_now = now;
    {
        const AutoreleasePool::Inner pool;
        m_realm.advance(now);
    }
    std::erase_if(m_sessions, [this](auto& entry) {
        if (entry.second->isOver) leave(*entry.second);
        return entry.second->isOver;
    });
    workOffAll();
    for (auto& listener : m_tcp) listener->Update(iclock());
    for (auto& listener : m_udp) listener->Update(iclock());
}

bool GameServer::isSending() const {
    const auto isBusy = [](auto& listener) { return listener->isSending(); };
    return std::ranges::any_of(m_sessions, [](auto& entry) { return entry.second->isBehind; }) ||
           std::any_of(m_udp.begin(), m_udp.end(), isBusy) || std::any_of(m_tcp.begin(), m_tcp.end(), isBusy);
}

void GameServer::wait(int milliseconds) {
    std::vector<pollfd> waited;
    for (auto& listener : m_udp) waited.push_back({listener->fd(), POLLIN, 0});
    const bool isBehind = std::ranges::any_of(m_sessions, [](auto& entry) { return entry.second->isBehind; });
    poll(waited.data(), waited.size(), isBehind ? 0 : milliseconds);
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

void GameServer::receive(Session& session, std::span<const uint8_t> bytes) {
    // Packets begin with a byte above 127, web requests with a letter.
    if (!session.isWeb.has_value()) session.isWeb = bytes[0] < 0x80;
    if (*session.isWeb) session.web.append(bytes.begin(), bytes.end());
    else session.reader.add(bytes);
    workOff(session);
}

// Who sends without a pause, as one or as many, must not keep the others waiting. Lords and strangers, visitors too, have a share each.
void GameServer::workOff(Session& session) {
    const bool isStranger = session.address.empty() || session.visitor;
    const double share = isStranger ? 0.005 : 0.02;  // seconds of a step
    double& spent = isStranger ? m_strangersSpent : m_lordsSpent;
    for (session.isBehind = true; spent < share && !session.isOver;) {
        const AutoreleasePool::Inner pool;
        session.lastTurn = ++m_turns;
        const double start = gameClock::processorTime();
        PacketReader::Next next = PacketReader::Next::none;
        if (*session.isWeb) onWebData(session);
        else next = session.reader.handOnNext();
        spent += gameClock::processorTime() - start;
        if (next == PacketReader::Next::tooLong) session.close();
        if (next == PacketReader::Next::leftOut) warnOfStranger("a message that doesn't uncompress");
        if (next == PacketReader::Next::none) break;
    }
    session.isBehind = spent >= share && !session.isOver;
}

// First comes whose last turn is longest ago.
void GameServer::workOffAll() {
    m_lordsSpent = m_strangersSpent = 0;
    std::vector<Session*> behind;
    for (auto& [id, session] : m_sessions)
        if (session->isBehind) behind.push_back(session.get());
    std::ranges::sort(behind, {}, &Session::lastTurn);
    for (Session* session : behind) workOff(*session);
}

// Whatever they send, and however often, it must not fill the log.
void GameServer::warnOfStranger(const std::string& what) {
    constexpr double kPause = 60;
    ++m_oddities;
    if (m_now < m_nextWarning) return;
    m_nextWarning = m_now + kPause;
    logWarn("server: {}{}", what, m_oddities > 1 ? fmt::format(", and {} other oddities since the last one", m_oddities - 1) : "");
    m_oddities = 0;
}

void GameServer::onMessage(Session& session, std::span<const uint8_t> body) {
    const CCSafeObject<Dictionary> message = readObject(body);
    if (!message) return warnOfStranger(fmt::format("a message of {} bytes that can't be read", body.size()));
    CCSafeObject<Dictionary> params = message->getDictionary("p");
    if (!params) params = Dictionary::create();
    const int controller = message->getInt("c", -1), action = message->getInt("a", -1);
    if (!session.greeted) {
        if (controller != kSystem || action != kHandshake) return;
        session.greeted = true;
        session.setStanding(PeerPlace::kClient);
        return send(session, kSystem, kHandshake, nullptr);
    }
    if (controller == kSystem && action == kLogin) return onLogin(session, *params);
    if (controller == kSystem && action == kLogout) {
        Dictionary* reply = Dictionary::create();
        reply->set("zn", session.zone);
        send(session, kSystem, kLogout, reply);
        leave(session);
    } else if (controller == kExtension && action == kExtensionCall) {
        const CCSafeObject<Dictionary> call = unwrapped(params->getDictionary("p"), session.reader.longest);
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
    CCSafeObject<Dictionary> device = unwrapped(params.getDictionary("p"), session.reader.longest);
    if (!device) device = Dictionary::create();
    const std::string name = params.getString("un"), visitor = "cr_";
    if (name.starts_with(visitor)) return onVisit(session, name.substr(visitor.size()), params.getString("zn"));
    Dictionary* reply = Dictionary::create();
    const std::string uid = name.empty() ? device->getString("gameUid") : name;
    // A newcomer has no secret yet, and may name the number that it would get anyway.
    const std::string secret = device->getString("uuid"), phone = device->getString("deviceId");
    bool isNew = uid.empty() || (uid == m_realm.nextUid() && secret.empty());
    Player* known = isNew ? nullptr : m_realm.find(uid);
    if (isNew && !mayBegin(phone)) {
        // Nobody is locked out for that: he goes on where he last played.
        known = m_realm.lastEverOn(phone);
        isNew = !known;
    }
    if (isNew)
        m_realm.turn(m_now, [&] {
            beginNextIn(phone, params.getString("zn"));
            return true;
        });
    Player* player = isNew ? m_realm.create(phone, m_now) : known;
    if (!player) return refuse(session, isNew ? m_realm.whyNotSaved() : "E001");
    std::string refused;
    m_realm.turn(m_now, [&] {
        refused = isNew || mayPlay(*player, secret, phone) ? player->state->getString("_refused") : "E001";
        if (refused.empty()) refused = banOf(*player, phone);
        if (refused.empty()) playsOn(lord(player->uid), secret, phone);
        return true;
    });
    if (!refused.empty()) return refuse(session, refused);
    if (Dictionary* elsewhere = player->state->getDictionary("_server")) reply->setObject(elsewhere, "serverInfo");
    for (const auto& [told, kept] : {std::pair{"pf", "_region"}, {"lang", "_language"}})
        if (const std::string value = device->getString(told).substr(0, 32); value != player->state->getString(kept))
            m_realm.turn(m_now, [&] {
                lord(player->uid).state->set(kept, value);
                return true;
            });
    namePackages(*reply);
    if (onAccepted) onAccepted(*player, *device, *reply);
    logIn(session, *player, reply);
}

bool GameServer::mayBegin(const std::string& device) {
    bool may = true;
    m_realm.turn(m_now, [&] {
        may = mayBeginOn(device);
        return true;
    });
    return may;
}

void GameServer::accept(Session& session, Dictionary* reply) {
    Dictionary* answer = Dictionary::create();
    answer->setObject(reply, "p");
    send(session, kSystem, kLogin, answer);
}

void GameServer::logIn(Session& session, Player& player, Dictionary* reply) {
    if (reply->has("serverInfo")) return accept(session, reply);
    leave(session);
    enter(session, player, reply);
}

// Nothing proves who this is, so it sees the world and no player's own things.
void GameServer::onVisit(Session& session, const Id& uid, const std::string& zone) {
    leave(session);
    session.visitor = std::make_unique<Player>();
    session.visitor->uid = uid;
    session.visitor->isVisitor = true;
    for (const KingdomInfo& kingdom : kingdoms)
        if (zone == kingdom.zone) session.visitor->section("user").set("serverId", kingdom.id);
    Dictionary* reply = Dictionary::create();
    reply->set("loginStatus", "0");
    enter(session, *session.visitor, reply);
}

void GameServer::enter(Session& session, Player& player, Dictionary* reply) {
    for (auto& [id, other] : m_sessions) {
        if (other->address != player.address()) continue;
        other->isPutOut = true;
        sendCall(*other, "push.user.off", nullptr);
        leave(*other);
    }
    const std::vector<Message> messages = m_realm.logIn(player, m_now);
    if (messages.empty() && !player.isVisitor) return refuse(session, m_realm.whyNotSaved());
    accept(session, reply);
    session.address = player.address();
    session.isPutOut = false;
    session.reader.longest = kLongestOfPlayer;
    session.setStanding(player.isVisitor ? PeerPlace::kClient : PeerPlace::kPlayer);
    for (const KingdomInfo& kingdom : kingdoms)
        if (kingdom.id == player.kingdom()) session.zone = kingdom.zone;
    for (const Message& message : messages) sendCall(session, message.name, message.params);
}

Player* GameServer::playerOf(Session& session) { return session.visitor ? session.visitor.get() : m_realm.playerOf(session.address); }

void GameServer::leave(Session& session) {
    Player* player = playerOf(session);
    session.address.clear();
    if (player) {
        m_realm.logOut(*player, m_now);
        session.setStanding(PeerPlace::kLeft);
    }
    session.visitor = nullptr;
}

// Through a forwarded port, this machine's own address leads nowhere. A game that joins asks for a page first.
void GameServer::setAddressFor(const Session& session) {
    const std::string* asked = findIn(m_asked, session.host());
    serverAddress = {asked ? asked->substr(0, asked->rfind(':')) : session.reached(), port(), m_publicKey};
}

void GameServer::onCall(Session& session, const std::string& command, Dictionary& params) {
    Player* player = playerOf(session);
    // In the background it hears no push.
    if (!player && session.isPutOut) return sendCall(session, "push.user.off", nullptr);
    if (!player) return;
    setAddressFor(session);
    const std::optional<Answer> other = intercept ? intercept(command, params) : std::nullopt;
    const Answer answer = other ? *other : m_realm.request(*player, command, params, m_now);
    for (const Message& push : answer.pushes)
        if (push.isAhead) sendCall(session, push.name, push.params);
    if (answer.reply) sendCall(session, command, answer.reply);
    for (const Message& push : answer.pushes)
        if (!push.isAhead) sendCall(session, push.name, push.params);
}

bool GameServer::push(const std::string& uid, const std::string& name, Dictionary* params) {
    for (auto& [id, session] : m_sessions) {
        if (session->address != uid) continue;
        sendCall(*session, name, params);
        return true;
    }
    return false;
}

void GameServer::dropAll() {
    for (auto& [id, session] : m_sessions) {
        if (session->greeted) send(*session, kSystem, kDropped, nullptr);
        leave(*session);
    }
}

}  // namespace server
