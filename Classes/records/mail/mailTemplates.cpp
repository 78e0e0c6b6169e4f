// Contents that are a text key, a key with arguments ("105741|a|b") or JSON, as the texts that are shown.
#include "Ext/utils/configUtils.h"
#include "Ext/utils/textUtils.h"
#include "Ext/utils/timeUtils.h"
#include "Ext/utils/written.h"
#include "engine/base/convert.h"
#include "engine/host/json.h"
#include "mailContents.h"
#include "records/alliance/AllianceRecords.h"
#include "records/alliance/nameWithTag.h"

namespace mailContents {
using Parts = std::vector<std::string>;

static Parts partsOf(const std::string& text, const char* separator) {
    const auto pieces = splitText(text, separator);
    return {pieces.begin(), pieces.end()};
}

static std::string filledText(const std::string& key, const Parts& arguments) { return hasText(key) ? langWith(key, arguments) : ""; }
static std::string nameOfRecord(const std::string& id) { return textOf(CCCommonUtils::getPropById(id, "name")); }

// --- types with a form of their own; none: the contents aren't in that form

using Reworked = std::optional<std::string>;

static Reworked scoutedText(MailInfo& mail, const std::string& contents) {
    const Parts parts = partsOf(contents, "|");
    if (parts.size() == 1) return lang("105524", contents);
    if (parts.size() != 3) return {};
    static const std::map<int, const char*> keys = {{1, "137429"}, {2, "137431"}, {3, "137430"}, {10, "105613"}, {12, "105612"}};
    mail.noticeTarget = parts[0];
    mail.pointType = toInt(parts[1]);
    if (mail.pointType == kThroneTile) mail.title = lang("105615", throneName(mail));
    if (mail.pointType == kTrebuchetTile) mail.title = lang("105615", lang("110070"));
    return lang(keys.contains(mail.pointType) ? keys.at(mail.pointType) : "105524", parts[0], throneName(mail));
}

static Reworked purchaseText(MailInfo& mail, const std::string& contents) {
    const Parts parts = partsOf(contents, "|");
    mail.senderName = lang("105305");
    mail.itemIdFlag = 0;
    if (parts.size() < 5) return {};
    const std::string name = nameWithTag(parts[1], std::string(trimmed(parts[2])));
    mail.title = lang("101007", name);
    return mail.contents = filledText(parts[0], {name, textOf(parts[3]), " $" + parts[4]});
}

static Reworked prisonText(const std::string& contents) {
    std::string fault;
    const Value news = Value::parse(contents, &fault);
    const std::string key = news["contents"].asString(), owner = news["ownerName"].asString(), hero = news["heroName"].asString();
    switch (news["operateType"].asInt(-1)) {
        case 0: return filledText(key, {owner, std::to_string(news["thrashNum"].asInt())});
        case 3: return owner.empty() ? Reworked() : filledText(key, {owner});
        case 4:
        case 8: return filledText(key, {hero});
        case 7: return owner.empty() || hero.empty() ? Reworked() : filledText(key, {owner, hero});
        default: return {};
    }
}

static Reworked textByType(MailInfo& mail, const std::string& contents) {
    switch (mail.type) {
        case mailType::scouted: return mail.itemIdFlag == 1 ? Reworked() : scoutedText(mail, contents);
        case mailType::purchase: return purchaseText(mail, contents);
        case mailType::present: return lang("77770171");
        case mailType::prison: return prisonText(contents);
        case mailType::news:
            if (const Parts parts = partsOf(contents, ","); parts.size() > 1) return lang("105551", parts[0], parts[1]);
            return {};
        case mailType::worldBoss:
            if (mail.worldBossContent && mail.worldBossContent->getArray("attList")) return lang("137450", bossLeaderOf(mail));
            return {};
        default: return {};
    }
}

// --- templates

std::string getAddDlgByNum(const std::string& effectId) {
    static const std::map<std::string, const char*> keys = {{"1010", "110054"},
                                                            {"1030", "110055"},
                                                            {"8", "110056"},
                                                            {"50", "110058"},
                                                            {"38", "110063"},
                                                            {"60", "110057"},
                                                            {"64", "110062"},
                                                            {"66", "110060"},
                                                            {"68", "110059"},
                                                            {"69", "110061"}};
    return keys.contains(effectId) ? keys.at(effectId) : "";
}

// "key@item@8,5;64,10": an item was used on the player.
static std::string itemUseText(const Parts& parts) {
    constexpr std::string_view kUpkeep = "64";  // more of this effect is less upkeep
    std::string lines;
    for (const std::string& effect : partsOf(parts[2], ";")) {
        const Parts pair = partsOf(effect, ",");
        if (pair.size() != 2 || getAddDlgByNum(pair[0]).empty()) continue;
        const bool negative = pair[1].starts_with('-');
        lines += "\n" + lang(getAddDlgByNum(pair[0]), (negative != (pair[0] == kUpkeep) ? "-" : "+") + pair[1].substr(negative));
    }
    return filledText(parts[0], {nameOfRecord(parts[1]), lines + "\n"});
}

static std::string romanOrAsItIs(const std::string& text) {
    constexpr const char* ones[] = {"", "I", "II", "III", "IV", "V", "VI", "VII", "VIII", "IX"};
    const int number = toInt(text);
    return number < 1 || number > 29 ? text : std::string(number / 10, 'X') + ones[number % 10];
}

static std::string placeText(const std::string& tileIndex) {
    const Vec2 point = pointOf(toInt(tileIndex));
    return fmt::format(" ({}) ", written::place(int(point.x), int(point.y)));
}

// Some keys have arguments that are keys, times, tiles or territories themselves.
static Parts argumentsOf(MailInfo& mail, const std::string& key, Parts sent) {
    const size_t count = sent.size();
    if (count == 1 && key == "105719") return {CCCommonUtils::timeStampToDate(toLong(sent[0]) / 1000)};
    if (count == 2 && sent[0] == "133019") return {lang("133019", romanOrAsItIs(sent[1]))};
    if (count == 2 && key == "105741") return {textOf(sent[0]), textOf(sent[1])};
    if ((count == 2 && (key == "171673" || key == "171675")) || (count == 4 && key == "115467")) sent[0] = territoryName(sent[0]);
    if (key != "115336" || (count != 4 && count != 5)) return sent;

    if (count == 4) sent.insert(sent.begin(), territoryName("6001"));
    else if (sent[0].empty()) sent[0] = lang("115312", sent[4]);
    mail.title = filledText(sent[3], {sent[0]});
    return {sent[0], sent[1], placeText(sent[2]), sent[0]};
}

void refreshMailContent(MailInfo& mail, std::string contents) {
    // Links stand in our own texts, never in what is filled into them: that may be what a player typed.
    if (mail.itemIdFlag == 1 || mail.type == mailType::scouted || mail.type == mailType::purchase || mail.type == mailType::news)
        contents = replaceAll(contents, "<a href=", "< a href=");
    const Reworked own = textByType(mail, contents);
    mail.showContent = own.value_or(contents);
    if (own || mail.itemIdFlag != 1) return;

    const Parts parts = partsOf(contents, "|");
    if (parts.size() > 1) {
        if (hasText(parts[0])) mail.showContent = langWith(parts[0], argumentsOf(mail, parts[0], {parts.begin() + 1, parts.end()}));
    } else if (const Parts use = partsOf(contents, "@"); use.size() == 3) {
        mail.showContent = itemUseText(use);
    } else {
        mail.showContent = textOf(contents);
    }
}

}
