// What client and server call each other by name. Each name has its other end, also where no story happens to use it.
#include "controller/Features.h"
#include "engine/base/convert.h"
#include "server/handlers.h"
#include "tests/game.h"
#include "tests/test.h"
#include <filesystem>
#include <fstream>

namespace {
using Names = std::set<std::string>;

// The texts in a folder's sources. What stands before one in its line says what it is for.
// A table's rows for members that are called like their keys, with the keys in quotes.
std::string withKeys(std::string line) {
    constexpr std::string_view kCall = "SAME_NAMES(";
    const size_t call = line.find(kCall), end = line.find(')', call);
    if (call == line.npos || end == line.npos) return line;
    std::string rows;
    for (const std::string_view name : splitText(std::string_view(line).substr(call + kCall.size(), end - call - kCall.size()), ","))
        rows += fmt::format("{{\"{}\"}}, ", trimmed(name));
    return line.replace(call, end + 1 - call, rows);
}

Names textsIn(const std::string& folder, const std::function<bool(std::string_view before, std::string_view text)>& isMeant) {
    Names texts;
    for (const auto& entry : std::filesystem::recursive_directory_iterator(SOURCE_DIR "/" + folder)) {
        std::ifstream source(entry.path());
        std::string statement;  // as far as it goes, in one line
        for (std::string line; std::getline(source, line);) {
            if (line.starts_with("#include")) continue;
            const size_t begun = statement.size();
            statement += withKeys(std::string(trimmed(line)));
            const std::string_view whole = statement;
            for (size_t from = whole.find('"', begun), to; from != whole.npos; from = whole.find('"', to + 1)) {
                to = whole.find('"', from + 1);
                if (to == whole.npos) break;
                const std::string_view text = whole.substr(from + 1, to - from - 1);
                if (isMeant(whole.substr(0, from), text)) texts.emplace(text);
            }
            if (statement.ends_with(',')) statement += ' ';
            else if (!statement.ends_with('(') && !statement.ends_with('{')) statement.clear();
        }
    }
    return texts;
}

// "al.rank"
bool isWireName(std::string_view text) {
    return text.find('.') != text.npos && !text.ends_with('.') &&
           std::ranges::all_of(text, [](char letter) { return std::isalnum(letter) || letter == '.' || letter == '_'; });
}
// Whom a text is handed to: what stands before the "(" that is still open, `send` of `send(uid(), "text"`.
std::string_view callerOf(std::string_view before) {
    int closed = 0;
    for (size_t at = before.size(); at-- > 0;) {
        if (before[at] == ')') ++closed;
        if (before[at] == '(' && closed-- == 0) return before.substr(0, at);
    }
    return {};
}
bool isCalledBy(std::string_view before, std::initializer_list<const char*> functions) {
    return std::ranges::any_of(functions, [caller = callerOf(before)](const char* name) { return caller.ends_with(name); });
}

// Request::make("al.rank"), AllianceCommand("al.name"), CommandBase(isNew ? "a.b" : "c.d")
bool isSent(std::string_view before, std::string_view text) {
    return isWireName(text) &&
           isCalledBy(
               before,
               {"::make", "equest", "Command", "CommandBase", "Cmd", "ask", "askForSharing", "ofStage", "tellServer", "changeByCard"});
}
// has("vip"), getArray("mails"), {20, "lottery", parse}, {"maxLevel", &PlayerInfo::vipMaxLevel}
bool isRead(std::string_view before, std::string_view) {
    const size_t row = before.rfind('{');
    if (row != before.npos && (row + 1 == before.size() || before.find(", ", row) + 2 == before.size())) return true;
    return before.ends_with('(') && isCalledBy(before,
                                               {"has",
                                                "dict",
                                                "array",
                                                "objectForKey",
                                                "getDictionary",
                                                "getArray",
                                                "getString",
                                                "getInt",
                                                "getLong",
                                                "getDouble",
                                                "getBool"});
}
bool hasRow(const std::string& request) {
    return std::ranges::any_of(server::rules().handlers, [&](auto& row) { return row.name == request; });
}

// What stands in tables of the client, and the names without a dot.
constexpr const char* moreRequests =
    "al.donate.rank.all al.donate.rank.today al.donate.rank.week feedReward get.kingdom.score ms.get.top.info ms.get.user.top.info "
    "pay pay.amazon pay.android pay.ios pay.tstore score.history score.top.history translate";

// What game servers push. Ours has no use for some of it, nor for some of the sections below.
constexpr const char* pushedNames =
    "achieve.push act.score.gcm affairs.push al.point.push al.shop.update alliance.affair army.food army.info "
    "army.info.airborne.add army.open army.up defence.push exchange.new fort.open genInfo.push heroscience.init hospital.receive "
    "init init.error lord.recover.energy mine.call.push mine.help.push mycard.push plantscience.init plantscience.reinstateTime "
    "player.info player.rank push.MadScientist.buff push.achieve.complete push.act.score.obtain push.act.time push.adreward "
    "push.al.active push.al.active.mission push.al.apply push.al.contribution.cur push.al.contribution.num push.al.dismiss "
    "push.al.event push.al.fight.bulletin push.al.group.purchase push.al.help.new push.al.help.update push.al.join "
    "push.al.leader.trans push.al.leave push.al.science push.al.sign push.al.update push.alliance.march.arrive "
    "push.alliance.march.spd push.alliance.member.reward push.alliance.num push.bs push.businessman.refresh push.cdTime.bean "
    "push.chat push.chat.ban push.chat.room.msg push.city.refresh push.common.notice push.contact.accepted push.contact.apply "
    "push.contact.delete push.create.alliance.resource.point push.daily.quest push.edit.equip push.edit.hero push.elva.alert "
    "push.enemy.report push.exchange.cycle.share push.facilities.buff.info push.fresh.recharge push.hero.resource "
    "push.hero.skill.use push.hire.army.shop push.item.add push.item.del push.kingdom.banner push.kingdom.facilities.owner "
    "push.kingdom.facilities.winner push.kingdom.king push.kingdom.name push.kingdom.officer.add push.kingdom.officer.cls "
    "push.kingdom.owner.facilities.countdown push.kingdom.res push.kingdom.throne.owner push.kingdom.throne.owner.countdown "
    "push.kingdom.throne.pic push.kingdom.trebuchet.att push.kingdom.winner push.leader.autofree push.leader.capture "
    "push.leader.clone push.leader.exp push.leader.free push.leader.kill push.leader.killed push.leader.revival push.leader.tatto "
    "push.leave.ckf push.mail push.march.activity.end push.march.activity.start push.mergeServer.notice push.monster.attack "
    "push.monster.siege.def.fail push.monster.siege.def.win push.month.card push.new.hero push.next.activity.time push.pay "
    "push.pcounter push.picVer.update push.popup.5star push.random.gift push.receive.reward push.rescuecenter.collect "
    "push.rescuecenter.modify push.science.group.max push.score.update push.server.stop push.server.tostop push.skill.cd "
    "push.skill.use.CollectionOfEmergencySkill push.skill.use.PlunderSkill push.skill.use.RushHarvestSkill push.skill.use.rescue "
    "push.sock.new push.stamina.rollback push.status.give push.t.effect.status push.task.chapterTask "
    "push.task.chapterTask.when.mainCity.levelup push.task.complete push.task.new push.territory.cancel push.territory.create "
    "push.territory.resource.cancel push.territory.resource.create push.territory.resource.update push.territory.status.update "
    "push.territory.update push.unkingdom.banner push.unkingdom.king push.unkingdom.name push.unkingdom.officer.add "
    "push.unkingdom.officer.cls push.unkingdom.throne.pic push.unkingdom.winner push.update.army push.update.delCity "
    "push.user.gm.off push.user.off push.user.update push.vipstore.active.point push.world.al.flush push.world.explore "
    "push.world.get push.world.get.fireworks push.world.get.halloween push.world.injured push.world.march push.world.march.add "
    "push.world.march.compete push.world.march.del push.world.march.fail push.world.march.retreat push.world.march.spd "
    "push.world.march.win push.world.mv push.world.relic.finish push.world.relic.reset.time push.world.remove.status "
    "push.world.res.spd push.world.resource.prt push.world.tower push.world.user.crash push.worldpoint.update "
    "qj.account.mailconfirmed resource.time.refresh stageStrength.limit stageStrength.removeHero status.push task.push tavern.push "
    "towerdefense.refresh.monster user.same world.effect.push world.refresh";

constexpr const char* sectionNames =
    "activity activepoint alliance allianceScience anniversaryData army army_formation_max_count baseBuildingLevel businessMan "
    "cargo cargo_science cdTimeArray chapterTask chapter_star_award chatShield dataConfig dayblock db_timezone_offset "
    "db_utc_timestamp debuffObj discoveryOpen effect effectArr effectState exchange exchange_gift facilities_effect_list fbShare "
    "first_login firstPayReward flushAttr fort gaid goldprices helicopter_info heroTemplates hireArmyShop hospital items lord "
    "lottery mail_translation mailCount mails maxLevel mine missileList mixedInfo monthLyCards newAccount nightblock playerInfo "
    "pray pushSetting queue randomGift receiveStat recruitedGeneralCount repayinfo rescueCenterInfo resource roomName sanBuQuStage "
    "science scoreAct serverStoptime stage_select_data status store talent task territory_negative_effect territory_positive_effect "
    "territory_status tomorrow towerdefense train translation troopTranList two_days_login upgradepoint user userGenerals userHero "
    "vip vipstorestate wall world";

Names with(Names names, const char* more) {
    for (std::string_view name : splitText(more, " ")) names.emplace(name);
    return names;
}
}

TEST_CASE("each request has its row on the server, each push its handler, each section of the init data its reader") {
    Game game({.level = 25, .neighbours = true});
    const Names requests = with(textsIn("Classes", isSent), moreRequests);
    CHECK(requests.size() > 400);
    for (const std::string& request : requests) CHECK_MESSAGE(hasRow(request), "the server has no row for ", request);

    const auto isPush = [](auto, std::string_view text) { return text.starts_with("push.") && isWireName(text); };
    for (const std::string& push : with(textsIn("server", isPush), pushedNames))
        CHECK_MESSAGE((features::push(push) || hasRow(push)), "nobody handles ", push);

    const Names read = textsIn("Classes", isRead);
    Names sections = with({}, sectionNames);
    for (const std::string& section : server::initData(game.player(), game.now())->allKeys()) sections.insert(section);
    for (const std::string& section : sections) CHECK_MESSAGE(read.contains(section), "nobody reads the section ", section);

    std::set<std::string_view> mended;
    for (const auto& row : server::rules().mends)
        CHECK_MESSAGE(mended.insert(row.name).second, "homes run only one mend of two named ", row.name);
}
