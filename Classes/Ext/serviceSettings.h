#pragma once
// Where the game's servers are, and what they share with the client. Whoever starts the game may set any of them: a test its ports, the
// desktop program its own server.
#include <string>
#include <utility>
#include <vector>

namespace service {
std::string text(const std::string& name);   // a host or a key; "": there is no such service, and whatever needs it is skipped
std::string usual(const std::string& name);  // as it comes with the app, outside the regions that have their own
int port(const std::string& name);
void set(const std::string& name, const std::string& value);  // for all store channels; the table in serviceSettings.cpp has the names
void useServer(const std::string& host, int port);            // one server for everything, by this port unless it is 0 or the usual one
std::string address(const std::string& host, const std::string& port);  // "http://HOST:PORT" of two names; "" without a host
// A page there with its query, whose values may hold anything; "" without a host.
using Query = std::vector<std::pair<const char*, std::string>>;
std::string page(const std::string& host, const std::string& port, const std::string& path, const Query& query);
std::string pageAt(const std::string& base, const std::string& path, const Query& query);  // `base` names a "https://HOST"
}

class CCTypeDefinition {
public:
    static std::string getServerIP() { return service::text("gameHost"); }
    static std::string getServerListIP() { return service::text("listHost"); }
    static int getServerPort() { return service::port("gamePort"); }
    static std::string getServerZone() { return service::text("gameZone"); }
    static int getServerSocketPort() { return service::port("socketPort"); }
    static int getServerSocketPort_80() { return service::port("socketPort80"); }

    // --- for features to come; nobody uses these yet
    static int getServerConfigPort() { return service::port("configPort"); }
    static int getWebServerConfigPort() { return service::port("webPort"); }
};
