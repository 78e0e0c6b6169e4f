// What client and server call each other by name. Each name has its other end, also where no story happens to use it.
#include "controller/Features.h"
#include "server/handlers.h"
#include "tests/game.h"
#include "tests/test.h"
#include <filesystem>
#include <fstream>

namespace {
using Names = std::set<std::string>;

// The texts in a folder's sources. What stands before one in its line says what it is for.
Names textsIn(const std::string& folder, const std::function<bool(std::string_view before, std::string_view text)>& isMeant) {
    Names texts;
    for (const auto& entry : std::filesystem::recursive_directory_iterator(SOURCE_DIR "/" + folder)) {
        std::ifstream source(entry.path());
        for (std::string line; std::getline(source, line);) {
            const std::string_view whole = line;
            if (whole.starts_with("#include")) continue;
            for (size_t from = whole.find('"'), to; from != whole.npos; from = whole.find('"', to + 1)) {
                to = whole.find('"', from + 1);
                if (to == whole.npos) break;
                const std::string_view text = whole.substr(from + 1, to - from - 1);
                if (isMeant(whole.substr(0, from), text)) texts.emplace(text);
            }
        }
    }
    return texts;
}

// "al.rank"
bool isWireName(std::string_view text) {
    return text.find('.') != text.npos && !text.ends_with('.') &&
           std::ranges::all_of(text, [](char letter) { return std::isalnum(letter) || letter == '.' || letter == '_'; });
}
// Request::make("al.rank"), AllianceCommand("al.name"), CommandBase(isNew ? "a.b" : "c.d")
bool isSent(std::string_view before, std::string_view text) {
    const std::string_view caller = before.substr(0, std::min(before.rfind('('), before.size()));
    return isWireName(text) && std::ranges::any_of(std::array{"::make", "equest", "Command", "CommandBase", "Cmd"},
                                                   [&](const char* maker) { return caller.ends_with(maker); });
}
bool hasRow(const std::string& request) {
    return std::ranges::any_of(server::rules().handlers, [&](auto& row) { return row.name == request; });
}

// What other servers push as well, or ours puts together from pieces.
constexpr const char* morePushes[] = {"achieve.push",
                                      "affairs.push",
                                      "alliance.affair",
                                      "army.up",
                                      "genInfo.push",
                                      "init.error",
                                      "lord.recover.energy",
                                      "mycard.push",
                                      "push.act.time",
                                      "push.adreward",
                                      "push.al.active.mission",
                                      "push.bs",
                                      "push.cdTime.bean",
                                      "push.elva.alert",
                                      "push.facilities.buff.info",
                                      "push.hire.army.shop",
                                      "push.item.del",
                                      "push.kingdom.banner",
                                      "push.kingdom.facilities.owner",
                                      "push.kingdom.facilities.winner",
                                      "push.kingdom.name",
                                      "push.kingdom.officer.add",
                                      "push.kingdom.officer.cls",
                                      "push.kingdom.owner.facilities.countdown",
                                      "push.kingdom.res",
                                      "push.kingdom.throne.owner",
                                      "push.kingdom.throne.owner.countdown",
                                      "push.kingdom.throne.pic",
                                      "push.kingdom.winner",
                                      "push.leader.exp",
                                      "push.leave.ckf",
                                      "push.monster.attack",
                                      "push.pcounter",
                                      "push.server.stop",
                                      "push.server.tostop",
                                      "push.status.give",
                                      "push.t.effect.status",
                                      "push.territory.resource.cancel",
                                      "push.territory.resource.create",
                                      "push.territory.resource.update",
                                      "push.unkingdom.banner",
                                      "push.unkingdom.king",
                                      "push.unkingdom.name",
                                      "push.unkingdom.officer.add",
                                      "push.unkingdom.officer.cls",
                                      "push.unkingdom.throne.pic",
                                      "push.unkingdom.winner",
                                      "push.update.army",
                                      "push.update.delCity",
                                      "push.user.gm.off",
                                      "push.world.al.flush",
                                      "push.world.get.fireworks",
                                      "push.world.relic.finish",
                                      "push.world.relic.reset.time",
                                      "push.world.tower",
                                      "push.worldpoint.update",
                                      "resource.time.refresh",
                                      "tavern.push",
                                      "user.same",
                                      "world.effect.push"};
}

TEST_CASE("each request has its row on the server, each push its handler, each section of the init data its reader") {
    Game game({.level = 25, .neighbours = true});
    const Names requests = textsIn("Classes", isSent);
    CHECK(requests.size() > 300);
    for (const std::string& request : requests) CHECK_MESSAGE(hasRow(request), "the server has no row for ", request);

    Names pushes = textsIn("server", [](auto, std::string_view text) { return text.starts_with("push.") && isWireName(text); });
    CHECK(pushes.size() > 100);
    pushes.insert(std::begin(morePushes), std::end(morePushes));
    for (const std::string& push : pushes) CHECK_MESSAGE((features::push(push) || hasRow(push)), "nobody handles ", push);

    const Names read = textsIn(
        "Classes", [](std::string_view before, auto) { return before.ends_with('(') || before.ends_with('{') || before.ends_with(", "); });
    for (const std::string& section : server::initData(game.player(), game.now())->allKeys())
        CHECK_MESSAGE(read.contains(section), "nobody reads the section ", section);
}
