#include "server_words.h"
#include "Ext/utils/textUtils.h"
#include "engine/base/clock.h"
#include "engine/base/convert.h"
#include "engine/base/result.h"
#include "engine/host/json.h"
#include "records/GlobalData.h"
#include "records/data.h"
#include "server/net/GameServer.h"
#include "server/stateFile.h"
#include "server_hook.h"
#include <fmt/ranges.h>

namespace {
using ServerWords = std::vector<std::string>;

server::Realm& ownRealm() {
    if (!runningServer()) throw Failure{"the server runs elsewhere"};
    return runningServer()->realm();
}

server::Player& lordCalled(const std::string& name) {
    server::Realm& realm = ownRealm();
    server::Player* lord = realm.find(name == "me" ? player().uid : name);
    if (!lord) lord = realm.find(server::uidOfName(name));
    if (!lord) throw Failure{"no lord " + name};
    return *lord;
}

std::string orderFor(server::Player& lord, const ServerWords& words) {
    const server::Realm::Outcome outcome = ownRealm().order(lord, words, gameClock::wall());
    if (!outcome.isDone) throw Failure{outcome.text};
    return outcome.text;
}

std::string requestAs(const ServerWords& words, const std::string& text) {
    const size_t brace = text.find('{');
    const std::string json = brace == text.npos ? "{}" : text.substr(brace);
    std::string fault;
    if (!Value::parse(json, &fault)) throw Failure{fault};
    server::Player& lord = lordCalled(words[1]);
    const server::Answer answer = ownRealm().request(lord, words[2], *server::readState(json), gameClock::wall());
    for (const server::Message& push : answer.pushes) runningServer()->push(lord.uid, push.name, push.params);
    const std::string reply = server::writeState(*answer.reply);
    if (answer.reply->has("errorCode")) throw Failure{fmt::format("refused: {} \"{}\"", reply, lang(answer.reply->getString("errorCode")))};
    return reply;
}

std::string newLord(const ServerWords& words, const std::string&) {
    const double now = gameClock::wall();
    server::Realm& realm = ownRealm();
    if (const server::Id known = server::uidOfName(words[1]); !known.empty()) return known;
    const server::Player* made = realm.create("", now, words.size() > 2 ? toInt(words[2]) : 0);
    if (!made) throw Failure{"he can't be saved"};
    const server::Id uid = made->uid;
    realm.turn(now, [&] { return server::rename(server::lord(uid), words[1]); });
    return uid;
}

std::string heardBy(const ServerWords& words, const std::string&) {
    const server::Id uid = lordCalled(words[1]).uid;
    ownRealm().listen(uid);
    std::vector<std::string> lines;
    for (const server::Message& push : std::exchange(ownRealm().heard(uid), {}))
        lines.push_back(push.name + " " + server::writeState(*push.params));
    return fmt::format("{}", fmt::join(lines, "\n"));
}

std::string orderForAnother(const ServerWords& words, const std::string&) {
    return orderFor(lordCalled(words[1]), {words.begin() + 2, words.end()});
}

struct KingdomWord {
    const char* word;
    size_t least;  // words behind it
    const char* usage;
    std::string (*run)(const ServerWords& words, const std::string& text);
};
constexpr KingdomWord kingdomWords[] = {
    {"as", 2, "LORD REQUEST [{json}]: another lord sends a request; LORD is a name, a uid or \"me\"", requestAs},
    {"for", 2, "LORD WORD ...: one of the words below, for another lord", orderForAnother},
    {"heard", 1, "LORD: his pushes since the last time that this was asked; he is online from the first time on", heardBy},
    {"lord", 1, "NAME [LEVEL]: a new lord, unless there is one of that name; answers his uid", newLord},
};
}

std::string helpOf(const auto& row) {  // one without arguments begins with ":"
    return fmt::format("server {}{}{}", row.word, row.usage[0] == ':' ? "" : " ", row.usage);
}

std::string serverWordsHelp() {
    std::vector<std::string> lines;
    for (const server::WordRow& row : server::rules().words) lines.push_back(helpOf(row));
    std::ranges::sort(lines);
    std::string own;
    for (const KingdomWord& row : kingdomWords) own += helpOf(row) + "\n";
    return fmt::format("{}{}", own, fmt::join(lines, "\n"));
}

std::string runServerWord(const ServerWords& words, const std::string& text) {
    if (words[0] == "help") return serverWordsHelp();
    const auto own = std::ranges::find_if(kingdomWords, [&](auto& row) { return words[0] == row.word; });
    if (own == std::end(kingdomWords)) return orderFor(lordCalled("me"), words);
    if (words.size() <= own->least) throw Failure{helpOf(*own)};
    return own->run(words, text);
}
