#include "BattleReport.h"
#include "Ext/CCLoadSprite.h"
#include "Ext/LocalController.h"
#include "Ext/utils/configUtils.h"
#include "Ext/utils/formatUtils.h"
#include "Ext/utils/pictureUtils.h"
#include "Ext/utils/textUtils.h"
#include "Ext/utils/written.h"
#include "engine/base/convert.h"
#include "records/alliance/nameWithTag.h"
#include "records/data.h"
#include "records/fillRecord.h"
#include "records/mail/mailContents.h"

using CCCommonUtils::castDict;
using CCCommonUtils::getPropById;

// --- rows

bool ReportRow::has(Figure figure) const { return kind == soldier || figure == kills || (kind == trap && figure != wounded); }

std::string ReportRow::name() const {
    return kind == tower ? lang("102016") + " " + written::level(level) : CCCommonUtils::getNameById(id);
}

std::string ReportRow::picture() const {
    if (kind == tower) return "battle_tower.png";
    if (kind == soldier) return CCCommonUtils::getHeadIconByXml(id);
    const std::string own = "ico" + id + ".png";
    return CCLoadSprite::getSF(own) ? own : CCCommonUtils::getIcon(id);
}

static std::vector<ReportRow> rowsOf(const Array* list, ReportRow::Kind kind) {
    std::vector<ReportRow> rows;
    eachDictionary(list, [&](const Dictionary& entry) {
        rows.push_back({kind,
                        entry.getString("armId"),
                        entry.getInt("level"),
                        {entry.getLong("num"), entry.getLong("kill"), entry.getLong("dead"), entry.getLong("hurt")}});
    });
    return rows;
}

std::vector<ReportRow> mergeSameKindArmy(const std::vector<ReportRow>& rows) {
    std::map<std::string, ReportRow> merged;
    for (const ReportRow& row : rows) {
        const std::string origin = getPropById(row.id, "origin"), key = origin.empty() ? row.id : origin;
        ReportRow& sum = merged.try_emplace(key, ReportRow{row.kind, key}).first->second;
        for (size_t i = 0; i < sum.figures.size(); ++i) sum.figures[i] += row.figures[i];
    }
    std::vector<ReportRow> list;
    for (auto& [key, row] : merged) list.push_back(row);
    return list;
}

// By class, and within one the higher tier first.
static void sortArmy(std::vector<ReportRow>& rows) {
    std::ranges::stable_sort(rows, {}, [](const ReportRow& row) { return std::pair(toInt(getPropById(row.id, "arm_1")), -toInt(row.id)); });
}

// --- heroes, buffs and skills

bool isHero(const std::string& heroId) { return !heroId.empty() && heroId != "0"; }
std::string heroName(const std::string& heroId) { return isHero(heroId) ? CCCommonUtils::getNameById(heroId) : ""; }

std::string filledText(const std::string& key, const std::string& values) {
    std::string text = hasText(key) ? lang(key) : "";
    int place = 0;
    const std::vector<std::string> pieces = CCCommonUtils::splitString(values, ";");
    if (pieces.size() > 3) return text;
    for (const std::string& piece : pieces) text = replaceAll(text, fmt::format("{{{}}}", place++), piece);
    return text;
}

std::string heroPicture(const std::string& heroId) {
    const std::string picture = isHero(heroId) ? getPropById(heroId, "pic") : "";
    for (const char* form : {"_ban.png", ".png", "_bust_icon.png", "_bust.png"})
        if (!picture.empty() && CCLoadSprite::getSF(picture + form)) return picture + form;
    return "battle_heiying.png";
}

static ReportBuff buffFrom(int id, const Dictionary& record, const char* picture, const std::string& values) {
    const std::string name = record.getString("name");
    return {id, hasText(name) ? lang(name) : "", record.getString(picture), filledText(record.getString("description"), values)};
}

static bool showsInReports(const Dictionary& record) {
    constexpr const char* kReports = "3";
    const std::string places = record.getString("pos");
    return places.empty() || places == "0" || std::ranges::count(CCCommonUtils::splitString(places, ";"), kReports) > 0;
}

static std::vector<ReportBuff> buffsOf(const Array* list) {
    std::vector<ReportBuff> buffs;
    eachDictionary(list, [&](const Dictionary& entry) {
        if (!entry.has("buffID")) return;
        const std::string id = entry.getString("buffID");
        const Dictionary* record = LocalController::shared()->getGroupByKey("debuff")->getDictionary(id);
        if (!record) record = LocalController::shared()->getGroupByKey("status")->getDictionary(id);
        if (!record) record = Dictionary::create();
        if (!showsInReports(*record)) return;
        ReportBuff buff = buffFrom(toInt(id), *record, record->has("pic") ? "pic" : "icon", entry.getString("attr"));
        if (buff.picture.empty()) buff.picture = "debuff_fangyu";
        if (buff.name.empty()) buff.name = lang("report_buff", id);
        buffs.push_back(buff);
    });
    return buffs;
}

static std::vector<ReportBuff> skillsOf(const Array* list) {
    std::vector<ReportBuff> skills;
    eachDictionary(list, [&](const Dictionary& entry) {
        for (const std::string& id : entry.allKeys())
            for (const char* group : {"sk", "hero_sk"})
                if (const Dictionary* record =
                        toInt(id) > 0 ? LocalController::shared()->getGroupByKey(group)->getDictionary(id) : nullptr) {
                    skills.push_back(buffFrom(toInt(id), *record, "icon", entry.getString(id)));
                    break;
                }
    });
    return skills;
}

// --- the reader

std::string BattleReport::viewerOf(const MailInfo& mail) { return mail.isSharedReport ? mail.reportOwnerUid : player().uid; }

bool BattleReport::tookPlace(const MailInfo& mail) {
    constexpr int kOfHorde = 6;
    return mail.atkGen || mail.battleType == kOfHorde;
}

BattleReport::Outcome BattleReport::outcomeOf(const MailInfo& mail) {
    return mail.winner.empty() ? draw : mailContents::hasWon(mail) ? victory : defeat;
}

std::string BattleReport::kindText(const MailInfo& mail) {
    constexpr const char* kinds[] = {"128000", "105856", "105858", "105859", "105860", "105861", "105862"};
    const int kind = mail.battleMailType > 0 && mail.battleMailType < int(std::size(kinds)) ? mail.battleMailType : 0;
    return lang(kind == 1 && !mailContents::isAttacker(mail) ? "105857" : kinds[kind], mailContents::throneName(mail));
}

// --- sides

bool ReportSide::isNpc() const { return user && !user->getString("npcId").empty(); }

std::string ReportSide::name() const {
    if (!user) return "";
    if (isNpc()) return CCCommonUtils::getNameById(user->getString("npcId"));
    if (user->getBool("monster")) return CCCommonUtils::getNameById(user->getString("uid"));
    const std::string name = nameWithTag(user->getString("name"), user->getString("alliance"));
    return hasAllies ? lang("105595", name) : name;
}

std::string BattleReport::attackText(const MailInfo& mail) {
    constexpr int kAtCity = 3;
    const auto nameOf = [&](const MailInfo::Dict& user, const MailInfo::Dict& allies, const char* ofReader) {
        const ReportSide side{.attacks = user == mail.atkUser, .user = user, .hasAllies = allies && allies->count() > 0};
        const bool isReader = !mail.isSharedReport && castDict(user)->getString("uid") == player().uid;
        return isReader && !side.hasAllies ? lang(ofReader) : side.name();
    };
    return lang("105547",
                nameOf(mail.atkUser, mail.atkAlliance, "102187"),
                nameOf(mail.defUser, mail.defAlliance, mail.battleType == kAtCity ? "108678" : "102187"));
}

static long long sumOf(const Array* list, const char* key = nullptr) {
    long long sum = 0;
    for (size_t i = 0; list && i < list->count(); ++i) sum += key ? castDict(list->objectAtIndex(i))->getLong(key) : list->getLong(i);
    return sum;
}

static ReportSide sideOf(const MailInfo& mail, bool attacks) {
    ReportSide side{.attacks = attacks, .user = castDict(attacks ? mail.atkUser : mail.defUser)};
    const Array* rows = attacks ? mail.atkReport : mail.defReport;
    const Dictionary& total = *castDict(attacks ? mail.atkArmyTotal : mail.defArmyTotal);
    const auto count = [&](const char* key) { return total.count() > 0 ? total.getLong(key) : sumOf(rows, key); };
    side.standing = count("num");
    side.kills = count("kill");
    side.dead = count("dead");
    side.wounded = count("hurt");
    side.rescued = count("rescue");
    side.kills += sumOf(attacks ? mail.atkGenKill : mail.defGenKill);
    if (!attacks) {
        side.kills += sumOf(mail.defTowerKill, "kill") + sumOf(mail.defFortLost, "kill");
        side.trapsLost = sumOf(mail.defFortLost, "dead");
    }
    side.hasTraps = mail.defFortLost && mail.defFortLost->count() > 0;
    const MailInfo::Dict& allies = attacks ? mail.atkAlliance : mail.defAlliance;
    side.hasAllies = allies && allies->count() > 0;
    side.powerLost = attacks ? mail.atkPowerLost : mail.defPowerLost;
    side.heroId = side.user->getString(attacks ? "attHeroId" : "defHeroId");
    side.heroLevel = side.user->getInt(attacks ? "attHeroLevel" : "defHeroLevel");
    side.heroIsCaptured = mail.heroState == 1 && !mail.winner.empty() && side.user->getString("uid") != mail.winner;
    eachDictionary(attacks ? mail.attTroopTranList : mail.defTroopTranList, [&](const Dictionary& change) {
        if (const int kind = change.getInt("type"); kind > 0 && kind < int(side.refits.size())) side.refits[kind] = change.getInt("level");
    });
    return side;
}

// --- attributes

std::string groupName(int armsType) {
    constexpr const char* names[] = {"171218", "103504", "109110", "109111", "109112", "77770064", "171218", "171095"};
    return lang(names[armsType > 0 && armsType < int(std::size(names)) ? armsType : 0]);
}

std::string BattleReportWarEffectNew::text(int side, bool withCommas) const {
    const std::string sign = buff == 1 ? "-" : buff == 2 ? "+" : "";
    if (isPercent) return sign + fmt::format("{:.1f}%", value[side]);
    return sign + (withCommas ? written::count((long long)value[side]) : CC_ITOA((long long)value[side]));
}

float BattleReportWarEffectNew::share(int side) const {
    return value[side] <= 0 ? 0 : max <= 0 ? 1 : std::min(1.f, value[side] / float(max));
}

using Effects = std::map<int, double>;

static Effects effectsOf(const Array* list) {
    Effects effects;
    eachDictionary(list, [&](const Dictionary& entry) {
        for (const std::string& id : entry.allKeys())
            if (const double value = entry.getDouble(id); value > 0 && std::isfinite(value)) effects[toInt(id)] = value;
    });
    return effects;
}

// Infantry, gunners, vehicles, zombies: the tables count the two in the middle the other way round.
static std::array<long long, 5> soldiersByKind(const Array* rows) {
    constexpr int kinds[] = {0, 1, 3, 2, 4};
    std::array<long long, 5> sums{};
    eachDictionary(rows, [&](const Dictionary& row) {
        const int soldierClass = toInt(getPropById(row.getString("armId"), "arm_1"));
        if (soldierClass > 0 && soldierClass < int(std::size(kinds)))
            sums[kinds[soldierClass]] += row.getLong("num") + row.getLong("hurt") + row.getLong("dead");
    });
    return sums;
}

// Groups are parted by "|"; of the effects of a group the largest counts.
static double valueOf(const std::string& groups, const Effects& effects) {
    double sum = 0;
    for (const std::string& group : CCCommonUtils::splitString(groups, "|")) {
        double largest = 0;
        for (const std::string& id : CCCommonUtils::splitString(group, ";"))
            if (const auto found = effects.find(toInt(id)); found != effects.end()) largest = std::max(largest, found->second);
        sum += largest;
    }
    return sum;
}

static bool showsInKind(const std::string& kinds, int battleMailType) {
    return kinds == "all" || std::ranges::count(CCCommonUtils::splitString(kinds, ";"), std::to_string(battleMailType)) > 0;
}

static std::vector<BattleReportWarEffectNew> attributesOf(const MailInfo& mail, bool viewerAttacks) {
    constexpr int kFirstCount = 46615, kLastCount = 46618;
    const Effects effects[] = {effectsOf(mail.atkWarEffect), effectsOf(mail.dfWarEffect)};  // the attacker's come first here
    const std::array<long long, 5> soldiers[] = {soldiersByKind(mail.atkReport), soldiersByKind(mail.defReport)};
    std::vector<BattleReportWarEffectNew> attributes;
    for (auto& [key, entry] : *LocalController::shared()->getGroupByKey("lordDetails")) {
        const Dictionary& record = *castDict(entry);
        const std::string name = record.getString("name");
        if (record.getString("where").find("mail") == std::string::npos || !hasText(name)) continue;
        if (!showsInKind(record.getString("battle_type_visible"), mail.battleMailType)) continue;
        BattleReportWarEffectNew attribute{.id = record.getInt("id"),
                                           .mailOrder = record.getInt("mail_order"),
                                           .buff = record.getInt("buff"),
                                           .armsType = record.getInt("arms_type"),
                                           .max = record.getInt("max"),
                                           .isPercent = record.getInt("show") == 0,
                                           .name = lang(name),
                                           .icon = record.getString("icon")};
        const bool isOfSoldiers = attribute.armsType > 0 && attribute.armsType < 5;
        if (isOfSoldiers && soldiers[0][attribute.armsType] <= 0 && soldiers[1][attribute.armsType] <= 0) continue;
        for (int side : {0, 1}) {
            if (record.getString("attack_defend").find(side == 0 ? "attack" : "defend") == std::string::npos) continue;
            const bool isCount = attribute.id >= kFirstCount && attribute.id <= kLastCount && isOfSoldiers;
            const double value = isCount ? double(soldiers[side][attribute.armsType]) : valueOf(record.getString("effect"), effects[side]);
            attribute.value[side == 0 ? !viewerAttacks : viewerAttacks] = float(value);
        }
        if (attribute.value[0] > 0 || attribute.value[1] > 0) attributes.push_back(attribute);
    }
    std::ranges::sort(attributes, {}, [](auto& attribute) { return std::tuple(attribute.armsType, attribute.mailOrder, attribute.id); });
    return attributes;
}

// --- all of it

static void addParties(const MailInfo& mail, const ReportSide& side, bool mergesKinds, std::vector<ReportParty>& parties) {
    const Array* rows = side.attacks ? mail.atkReport : mail.defReport;
    const auto add = [&](const std::string& name, const Array* army, const std::string& hero, int level, bool helps) {
        ReportParty party{side.attacks, helps, name, isHero(hero) ? hero : "", level, rowsOf(army, ReportRow::soldier)};
        if (mergesKinds) party.rows = mergeSameKindArmy(party.rows);
        sortArmy(party.rows);
        parties.push_back(party);
    };
    if (rows) {
        ReportSide alone = side;
        alone.hasAllies = false;
        add(alone.name(), rows, side.heroId, side.heroLevel, false);
        ReportParty& leader = parties.back();
        if (!side.attacks) {
            std::ranges::copy(rowsOf(mail.defFortLost, ReportRow::trap), std::back_inserter(leader.rows));
            std::ranges::copy(rowsOf(mail.defTowerKill, ReportRow::tower), std::back_inserter(leader.rows));
        }
        leader.buffs = buffsOf(side.attacks ? mail.attBuffList : mail.defBuffList);
        std::ranges::copy(skillsOf(side.attacks ? mail.attskills : mail.defskills), std::back_inserter(leader.buffs));
    }
    eachDictionary(side.attacks ? mail.atkHelpReport : mail.defHelpReport, [&](const Dictionary& helper) {
        add(helper.getString("name"), helper.getArray("armyInfo"), helper.getString("heroId"), helper.getInt("heroLv"), true);
    });
}

BattleReport::BattleReport(const MailInfo& mail) {
    const bool attacked = mailContents::isAttacker(mail);
    own = sideOf(mail, attacked);
    other = sideOf(mail, !attacked);
    // Of the enemy's soldiers one learns the kinds only; whoever reads a shared report, of both sides'.
    addParties(mail, attacked ? own : other, !attacked || mail.isSharedReport, parties);
    addParties(mail, attacked ? other : own, attacked || mail.isSharedReport, parties);
    for (const ReportParty& party : parties)
        for (const ReportRow& row : party.rows)
            for (int figure = 0; figure < ReportRow::figureCount; ++figure)
                if (row.has(ReportRow::Figure(figure))) most[figure] = std::max(most[figure], row.figures[figure]);
    attributes = attributesOf(mail, attacked);
    ownBuffs = buffsOf(attacked ? mail.attBuffList : mail.defBuffList);
    otherBuffs = buffsOf(attacked ? mail.defBuffList : mail.attBuffList);
}
