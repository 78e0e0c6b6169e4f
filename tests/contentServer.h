#pragma once
// The game server as a content server: what it hands out, what was asked of it, and what its logins announce. Make it after the `Game`.
#include "Ext/ciphers.h"
#include "Ext/serviceSettings.h"
#include "desktop/server_hook.h"
#include "engine/base/clock.h"
#include "engine/host/files.h"
#include "makeZip.h"
#include "server/net/GameServer.h"
#include "server/stateFile.h"

inline std::string inHome(const std::string& name) { return FileUtils::getInstance().getWritablePath() + name; }
inline std::string fileText(const std::string& name) { return FileUtils::getInstance().getString(inHome(name)); }
inline void putFile(const std::string& name, const std::string& text) {
    FileUtils::makeFolder(inHome(name.substr(0, name.rfind('/') + 1)));
    FileUtils::write(inHome(name), text);
    FileUtils::getInstance().purgeCachedEntries();
}

inline std::string zipped(const ZipFiles& files) {
    makeZip(inHome("made.zip"), files);
    return fileText("made.zip");
}

struct ContentServer {
    std::vector<std::string> asked;  // paths of archives
    std::vector<double> times;
    std::map<std::string, std::string> answers;  // by path, head included; other paths get the server's own files

    ContentServer() {
        runningServer()->interceptWeb = [this](const server::WebRequest& request) -> std::optional<std::string> {
            if (request.method != "GET") return std::nullopt;
            asked.push_back(request.path);
            times.push_back(gameClock::now());
            const auto answer = answers.find(request.path);
            return answer == answers.end() ? std::nullopt : std::optional(answer->second);
        };
    }
    ~ContentServer() {
        runningServer()->interceptWeb = nullptr;
        runningServer()->onAccepted = nullptr;
        service::useServer("127.0.0.1", runningServer()->port());
    }

    // `missing`: so many of the promised bytes never come.
    void serve(const std::string& path, const std::string& body, size_t missing = 0) {
        answers[path] =
            "HTTP/1.1 200 OK\r\nContent-Length: " + std::to_string(body.size()) + "\r\n\r\n" + body.substr(0, body.size() - missing);
    }
    void announce(const std::string& json) {
        runningServer()->onAccepted = [json](server::Player&, const Dictionary&, Dictionary& reply) {
            const CCSafeObject<Dictionary> fields = server::readState(json);
            for (auto& [key, value] : *fields) reply.setObject(value, key.view());
        };
    }
};
