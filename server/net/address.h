#pragma once
// Where the client whose request is being answered reaches this server, for replies that send him to another kingdom, and by which key
// he knows it.
#include <string>

namespace server {

struct ServerAddress {
    std::string host = "127.0.0.1";
    int port = 9933;
    std::string key;
};
inline ServerAddress serverAddress;

// Nobody can be told that one: each guest would seek the server on his own machine.
inline bool isEveryAddress(const std::string& host) { return host == "0.0.0.0" || host == "::"; }

}  // namespace server
