// The web requests that a client makes before and beside the game: who plays on this device, is the server up, statistics, packages.
#include "Ext/ciphers.h"
#include "Ext/serviceSettings.h"
#include "GameServer.h"
#include "address.h"
#include "engine/base/convert.h"
#include "engine/base/find.h"
#include "engine/host/files.h"
#include "engine/host/json.h"
#include "pages.h"
#include "proof.h"
#include "server/account/secrets.h"
#include "server/lord/profiles.h"
#include "server/mail/translation.h"
#include "server/stateFile.h"
#include <cctype>
#include <cstring>

namespace server {

static std::string percentDecoded(std::string_view text) {
    std::string result;
    for (size_t i = 0; i < text.size(); i++) {
        const auto byte = text[i] == '%' ? fromHex(text.substr(i + 1, 2)) : std::vector<uint8_t>();
        if (byte.size() == 1) {
            result += char(byte[0]);
            i += 2;
        } else {
            result += text[i] == '+' ? ' ' : text[i];
        }
    }
    return result;
}

static void readForm(std::string_view form, WebRequest& request) {
    for (std::string_view pair : splitText(form, "&")) {
        const size_t equals = pair.find('=');
        if (equals != pair.npos) request.query[std::string(pair.substr(0, equals))] = percentDecoded(pair.substr(equals + 1));
    }
}

// The parts of a form with files: each has a head, of which its name counts, and a body.
static void readParts(std::string_view body, const std::string& boundary, WebRequest& request) {
    const std::string line = "--" + boundary, mark = "\r\n" + line;
    if (!body.starts_with(line)) return;
    for (body.remove_prefix(line.size()); body.starts_with("\r\n");) {
        const size_t end = body.find(mark), start = body.find("\r\n\r\n");
        if (end == body.npos || start == body.npos || start + 4 > end) return;
        const std::string_view head = body.substr(0, start);
        constexpr std::string_view name = " name=\"";
        if (const size_t at = head.find(name); at != head.npos) {
            const std::string_view rest = head.substr(at + name.size());
            request.query[std::string(rest.substr(0, rest.find('"')))] = body.substr(start + 4, end - start - 4);
        }
        body.remove_prefix(end + mark.size());
    }
}

static WebRequest parse(std::string_view head, std::string_view body) {
    const std::string_view line = head.substr(0, head.find("\r\n"));
    const auto words = splitText(line, " ");
    if (words.size() < 2) return {};
    const size_t mark = words[1].find('?');
    WebRequest request{std::string(words[0]), std::string(words[1].substr(0, mark)), {}};
    if (mark != words[1].npos) readForm(words[1].substr(mark + 1), request);
    constexpr std::string_view boundary = "multipart/form-data; boundary=";
    if (const size_t at = head.find(boundary); at != head.npos) {
        const std::string_view rest = head.substr(at + boundary.size());
        readParts(body, std::string(rest.substr(0, rest.find("\r\n"))), request);
    } else if (body.size() <= PageRow{}.longest) {  // only files are longer
        readForm(body, request);
    }
    return request;
}

// In small letters; "": it isn't there.
static std::string fieldOf(std::string head, const std::string& name) {
    const std::string field = "\r\n" + name + ":";
    std::ranges::transform(head, head.begin(), [](unsigned char c) { return std::tolower(c); });
    const size_t at = head.find(field);
    return at == head.npos ? "" : std::string(trimmed(head.substr(at + field.size(), head.find("\r\n", at + 2) - at - field.size())));
}

static std::string response(int status, std::string_view body = {}) {
    const char* word = status == 200 ? "OK" : status == 403 ? "Forbidden" : "Not Found";
    return fmt::format("HTTP/1.1 {} {}\r\nContent-Length: {}\r\nConnection: close\r\n\r\n{}", status, word, body.size(), body);
}

Value GameServer::listEntry(const KingdomInfo& kingdom) const {
    Value server = Value::map();
    server.set("id", std::to_string(kingdom.id));
    server.set("ip", serverAddress.host);
    server.set("port", std::to_string(serverAddress.port));
    server.set("zone", kingdom.zone);
    return server;
}

static std::string serverListOf(const std::vector<Value>& servers) {
    Value list = Value::list(), reply = Value::map();
    for (const Value& server : servers) list.add(server);
    reply.set("country", 1);
    reply.set("serverList", list);
    return response(200, reply.toJson());
}

// With a signature: who plays on this device, and what proves it. Without one: which kingdoms there are.
std::string GameServer::serverList(const WebRequest& request) {
    const auto value = [&](const char* name) { return valueOf(request.query, name); };
    const std::string device = value("uuid");
    if (!request.query.contains("sig")) {
        std::vector<Value> servers;
        m_realm.turn(m_now, [&] {
            const std::map<Id, int> players = playersOn(device);
            const Player* reader = players.empty() ? nullptr : lookAt(players.begin()->first);
            for (const KingdomInfo& kingdom : kingdoms) {
                if (kingdom.id == kLaunchCentre) continue;
                Value state = listEntry(kingdom);
                state.set("name", kingdomName(kingdom.id, reader));
                const size_t listed = servers.size();
                for (auto& [uid, home] : players) {
                    const Player* player = home == kingdom.id ? lookAt(uid) : nullptr;
                    if (!player) continue;
                    Value& server = servers.emplace_back(state);
                    server.set("gameUid", player->uid);
                    server.set("gameUserName", player->name());
                    server.set("gameUserLevel", player->state->getDictionary("user")->getString("level"));
                }
                if (servers.size() == listed) servers.push_back(state);
            }
            return true;
        });
        return serverListOf(servers);
    }
    if (value("sig") != md5Hex(device + value("t") + value("accList") + service::text("listSalt"))) return response(403);
    Player* player = m_realm.findDevice(device);
    if (!player && mayBegin(device)) player = m_realm.create(device, m_now);
    // Whoever has had all his games goes on with one at his login.
    Value server = listEntry(kingdoms[player ? player->kingdom() - 1 : 0]);
    if (player) {
        server.set("gameUid", player->uid);
        m_realm.turn(m_now, [&] {
            server.set("uuid", newSecret(lord(player->uid)));
            return true;
        });
    }
    return serverListOf({server});
}

// Only plain names below the folder.
static bool isPlainPath(std::string_view path) {
    for (std::string_view name : splitText(path.substr(std::min<size_t>(1, path.size())), "/")) {
        if (name.empty() || name[0] == '.') return false;
        for (char c : name)
            if (!std::isalnum(uint8_t(c)) && !std::strchr("._+-", c)) return false;
    }
    return true;
}

// What was put into the server's own folder hides what came with the game.
std::optional<std::string> GameServer::packageFile(const std::string& path) const {
    if (m_options.files.empty()) return std::nullopt;
    for (const std::string& folder : {m_options.files, FileUtils::getInstance().getPackagedPath() + "server/packages"})
        if (const auto file = FileUtils::read(folder + path)) return std::string(file->begin(), file->end());
    return std::nullopt;
}

void GameServer::namePackages(Dictionary& reply) const {
    if (const CCSafeObject<Dictionary> fields = readState(packageFile("/login.json").value_or("{}")))
        for (auto& [key, value] : *fields) reply.setObject(value, key.view());
}

static std::vector<PageRow>& pageRows() {
    static std::vector<PageRow> all;
    return all;
}
void addPage(const PageRow& row) { pageRows().push_back(row); }

std::string valueOf(const PageQuery& query, const char* name) { return valueIn(query, name); }

std::string escapedForPage(std::string text) {
    for (auto [plain, escaped] : {std::pair{"&", "&amp;"}, {"<", "&lt;"}, {">", "&gt;"}, {"\"", "&quot;"}})
        text = replaceAll(text, plain, escaped);
    return text;
}

std::string pageOf(const std::string& title, const std::string& body) {
    return fmt::format("<!doctype html><meta charset=\"utf-8\"><title>{0}</title><h1>{0}</h1>\n{1}\n", title, body);
}

// What its "*" stands for; nothing: it is another page.
static std::optional<std::string> nameIn(const PageRow& row, std::string_view path) {
    const std::string_view pattern = row.path;
    const size_t star = pattern.find('*');
    if (star == pattern.npos) return path == pattern ? std::optional("") : std::nullopt;
    const std::string_view before = pattern.substr(0, star), behind = pattern.substr(star + 1);
    if (path.size() <= before.size() + behind.size() || !path.starts_with(before) || !path.ends_with(behind)) return std::nullopt;
    const std::string name(path.substr(before.size(), path.size() - before.size() - behind.size()));
    return behind.empty() || name.find('/') == name.npos ? std::optional(name) : std::nullopt;
}

bool GameServer::mayRead(const PageRow& page, const WebRequest& request) const {
    if (page.readers == kThisMachineOnly) return request.host == request.reached || request.host.starts_with("127.");
    return page.readers == kEverybody || playsFrom(valueOf(request.query, "uid"), request.host);
}

// To the page that it names. Who may not read that has no need of a long one.
size_t GameServer::longestRequest(const WebRequest& request) const {
    const PageRow* row =
        firstWhere(pageRows(), [&](const PageRow& page) { return nameIn(page, request.path).has_value() && mayRead(page, request); });
    return row ? row->longest : PageRow{}.longest;
}

void GameServer::onWebData(Session& session) {
    const std::string_view all = session.web;
    // What follows the head may come in many pieces, and only waits.
    if (session.webLength > all.size()) return;
    const size_t end = all.find("\r\n\r\n");
    if (std::min(end, all.size()) > PageRow{}.longest) return session.close();
    if (end == all.npos) return;
    const std::string head(all.substr(0, end)), host = fieldOf(head, "host");
    session.webLength = end + 4 + std::max(0, toInt(fieldOf(head, "content-length")));
    if (!host.empty()) m_asked[session.host()] = host + (host.find(':') == host.npos ? ":80" : "");  // the usual port isn't named
    const auto requestWith = [&](std::string_view body) {
        WebRequest request = parse(all.substr(0, end + 2), body);
        request.host = session.host();
        request.reached = session.reached();
        return request;
    };
    if (session.webLength > longestRequest(requestWith({}))) return session.close();
    if (session.webLength > all.size()) return;
    setAddressFor(session);
    const std::string answer = answerWeb(requestWith(all.substr(end + 4)));
    session.write({reinterpret_cast<const uint8_t*>(answer.data()), answer.size()});
    session.close();
}

bool GameServer::playsFrom(const Id& uid, const std::string& host) const {
    return std::ranges::any_of(m_sessions,
                               [&](auto& entry) { return !uid.empty() && entry.second->address == uid && entry.second->host() == host; });
}

std::string GameServer::answerWeb(const WebRequest& request) {
    if (const auto other = interceptWeb ? interceptWeb(request) : std::nullopt) return *other;
    if (request.path == "/gameservice/getserverlist.php") return serverList(request);
    if (request.path == kProofPage)  // older clients want the address signed, too
        return response(200, proofOf(keyIn(m_options.players), valueOf(request.query, "question") + " " + valueIn(m_asked, request.host)));
    if (request.path == "/v2/client.php") {
        const auto page = translationPage(request.query);
        return page ? response(200, *page) : response(403);
    }
    for (const PageRow& row : pageRows()) {
        const auto name = nameIn(row, request.path);
        if (!name) continue;
        if (!mayRead(row, request)) return response(403);
        PageQuery query = request.query;
        if (!name->empty()) query["*"] = *name;
        std::optional<std::string> page;
        return m_realm.turn(m_now, [&] { return (page = row.answer(query)).has_value(); }) ? response(200, *page) : response(403);
    }
    if (request.path == "/gameservice/opengame.php" || request.path == "/messagefeedback.do") return response(200);
    // Clients ask for packs of scripts so.
    const std::string path = replaceAll(request.path, "//", "/");
    const bool isPackage = path.starts_with("/qj/lua/") || path.starts_with("/qh/lua/") || path.starts_with("/qh/config/");
    if (request.method == "GET" && isPackage && isPlainPath(path))
        if (const auto file = packageFile(path)) return response(200, *file);
    constexpr size_t kLongestTold = 100;
    const bool isNamed = request.path.starts_with('/') && request.path.size() <= kLongestTold && isPlainPath(request.path);
    warnOfStranger("no page " + (isNamed ? request.path : "with such a name"));
    return response(404);
}

}  // namespace server
