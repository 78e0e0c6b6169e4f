#pragma once
// The local game server: sessions over KCP and TCP on a few ports, web requests on the same TCP ports. For playing and testing on one
// machine. One thread: whoever runs it calls `step` often and says what time it is.
#include "Ext/net/Packet.h"
#include "Ext/net/UDPListener.h"
#include "TcpListener.h"
#include "server/Realm.h"
#include <map>
#include <optional>

namespace server {

struct WebRequest {
    std::string method, path;
    std::map<std::string, std::string> query;
    std::string host;     // where it comes from
    std::string reached;  // the address of this machine that it was sent to
};

class GameServer {
public:
    struct Options {
        std::string address = "127.0.0.1";
        std::vector<int> ports = {9933, 8099, 8088};  // each for UDP and TCP; 0: a free one
        bool takesAnyPort = false;                    // when those are taken
        std::string players;                          // folder of the store
        std::string files;                            // folder of packages to download; "": none
        bool neighbours = false;                      // a home without them gets its sample lords
        int sampleLevel = 0;                          // above 0: new players get a grown city of this level
        bool leadsNewPlayers = false;                 // by the tutorial, but for those
    };
    static std::unique_ptr<GameServer> start(const Options& options);  // null: a port is taken, or the store; the log says which
    ~GameServer();

    int port(size_t index = 0) const { return m_udp[index]->port(); }
    void step(double now);  // UTC seconds
    double time() const { return m_now; }
    bool isSending() const;       // something is on its way to a client, or waits for its answer
    void wait(int milliseconds);  // returns early when something has come

    // To a player who is there, as the rules do it by themselves.
    bool push(const std::string& uid, const std::string& name, Dictionary* params);
    void dropAll();    // all clients, as before a maintenance
    void logOutAll();  // without a word to them, before the server ends
    Realm& realm() { return m_realm; }

    // For tests: sees each request before the rules do. An answer stands in for theirs; one without a reply is never sent.
    std::function<std::optional<Answer>(const std::string& name, Dictionary& params)> intercept;
    std::function<std::optional<std::string>(const WebRequest&)> interceptWeb;  // likewise; the answer is all that goes out, head included
    std::function<void(Player&, const Dictionary& device, Dictionary& reply)> onAccepted;  // a login, before its reply and init data go out

private:
    struct Session {
        std::function<void(std::span<const uint8_t>)> write;
        std::function<void()> close;
        std::function<std::string()> host;     // where it comes from
        std::function<std::string()> reached;  // the address of this machine that it has dialled
        std::function<void(PeerPlace::Standing)> setStanding;
        SNCHelper::PacketReader reader;
        Id address;  // of who is logged in; "": nobody
        std::string zone = kingdoms[0].zone;
        std::unique_ptr<Player> visitor;  // of another kingdom
        std::string web;                  // what came of a web request
        size_t webLength = 0;             // of all of it; 0: its head isn't whole yet
        std::optional<bool> isWeb;        // its first byte tells
        bool greeted = false;
        bool isPutOut = false;  // by a login from elsewhere: whatever it asks, it is told so
        uint64_t lastTurn = 0;  // when something of it was read, counted over all
        bool isBehind = false;  // more has come than its share of a step allows, and is read on when that is worked off
        bool isOver = false;
    };
    explicit GameServer(const Options& options);
    Player* playerOf(Session& session);
    void setAddressFor(const Session& session);
    void leave(Session& session);
    void onVisit(Session& session, const Id& uid, const std::string& zone);
    bool listen(int port);
    template <class Listener> void connect(Listener& listener, int index);
    void receive(Session& session, std::span<const uint8_t> bytes);
    void workOff(Session& session);
    void workOffAll();
    void onMessage(Session& session, std::span<const uint8_t> body);
    void onLogin(Session& session, const Dictionary& params);
    void onCall(Session& session, const std::string& command, Dictionary& params);
    void logIn(Session& session, Player& player, Dictionary* reply);
    void warnOfStranger(const std::string& what);  // in the log, once a minute
    void refuse(Session& session, const std::string& reason);
    void send(Session& session, int controller, int action, Dictionary* params);
    void sendCall(Session& session, const std::string& name, Dictionary* params);
    void accept(Session& session, Dictionary* reply);
    void enter(Session& session, Player& player, Dictionary* reply);
    bool mayBegin(const std::string& device);

    void onWebData(Session& session);
    bool playsFrom(const Id& uid, const std::string& host) const;
    bool mayRead(const struct PageRow& page, const WebRequest& request) const;
    size_t longestRequest(const WebRequest& request) const;
    std::string answerWeb(const WebRequest& request);
    std::string serverList(const WebRequest& request);
    class Value listEntry(const KingdomInfo& kingdom) const;
    std::optional<std::string> packageFile(const std::string& path) const;
    void namePackages(Dictionary& reply) const;  // in the reply to a login: the fields of "login.json" among the packages

    Options m_options;
    std::string m_publicKey;  // by which clients know it, wherever it is
    Realm m_realm;
    std::vector<std::unique_ptr<UDPListener>> m_udp;
    std::vector<std::unique_ptr<TcpListener>> m_tcp;
    std::map<std::pair<int, uint64_t>, std::unique_ptr<Session>> m_sessions;  // by listener and its id
    std::map<std::string, std::string> m_asked;     // by each address: the "HOST:PORT" at which it has sought a page last
    double m_lordsSpent = 0, m_strangersSpent = 0;  // seconds of this step
    uint64_t m_turns = 0;
    double m_now, m_nextWarning = 0;
    int m_oddities = 0;  // since the last warning
};

}  // namespace server
