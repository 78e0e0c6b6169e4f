/*
 * Makes a chat line from the server's Dictionary and gives it the text that the reader sees.
 * `create` calls `fill`, which copies the fields through chatFields, works out the ban and then
 * has makeText replace msg where the line travels as a key or shares something. That order
 * matters, as makeText decides by post, type, extra and the report fields. Afterwards the line
 * answers questions about its sender and names what it shares for the Java module.
 */
#include "ChatInfo.h"
#include "Ext/utils/configUtils.h"
#include "Ext/utils/textUtils.h"
#include "engine/base/convert.h"
#include "records/alliance/nameWithTag.h"
#include "records/data.h"
#include "records/fillRecord.h"

// The key holds milliseconds: 5000 goes to changeTime as 5. Both -1 and a value at the top of the
// 64-bit range mean for good; the latter is compared as a double, in which that limit is rounded.
int chatBanEnd(const Dictionary& dict, const char* key) {
    constexpr double kForGood = 9223372036854775807.;
    const double end = dict.getDouble(key);
    return end == -1 || end >= kForGood ? -1 : data().changeTime(end / 1000);
}

using C = ChatInfo;
// Pairs keys with members; "time" goes through wholeSeconds on its way.
constexpr Field<C> chatFields[] = {
    // Of two keys for a member, the later holds.
    SAME_NAMES(C, senderUid, type, senderName),
    {"name", &C::senderName},
    {"msg", &C::msg},
    {"message", &C::msg},
    {"extra", &C::extra},
    {"time", &C::time, wholeSeconds},
    {"senderPic", &C::senderPic},
    {"icon", &C::senderPic},
    {"asn", &C::asn},
    {"abbr", &C::asn},
    {"vip", &C::vip},
    {"translationMsg", &C::translationMsg},
    {"translate", &C::translationMsg},
    {"originalLang", &C::originalLang},
    {"lang", &C::originalLang},
    SAME_NAMES(C, post, gmFlag, banGmName, officer, allianceId, inviteAlliance, senderAllianceId, itemId, senderPicVer, sendLocalTime),
    SAME_NAMES(C, seqId, lastUpdateTime, reportAtt, reportDef, reportAttAbbr, reportDefAbbr, reportLang, reportUid, equipId, teamUuid),
    SAME_NAMES(C, lotteryInfo, redPackets, server, brand, bubble),
};

ChatInfo* ChatInfo::create(const Dictionary& dict) {
    auto* line = autoreleased(new ChatInfo());
    line->fill(dict);
    return line;
}

void ChatInfo::fill(const Dictionary& dict) {
    fillRecord(*this, chatFields, dict);
    // Not in the table, since chatBanEnd has to tell a lasting ban from one with an end.
    banTime = chatBanEnd(dict);
    if (senderUid == kSystemSender) senderName = lang(kSystemSender);
    const std::string sent = msg;
    makeText(dict);
    if (msg != sent) originalLang.clear();  // it stands in the reader's own words now
}

// A virtual player is told by his record.
static std::string nameInReport(const std::string& lord, const std::string& tag) {
    const bool isVirtual = !CCCommonUtils::getPropById(lord, "nick").empty();
    return nameWithTag(isVirtual ? CCCommonUtils::getNameById(lord) : lord, tag);
}

// Some lines travel as the key of their text, so that each reads them in his own language.
void ChatInfo::makeText(const Dictionary& dict) {
    constexpr std::string_view kNewMemberMark = "_sanbuqujp20150921";
    const Array* arguments = dict.getArray("msgarr");
    // Needs all three: the packet, the key of its text in "dialog", and the list whose first two
    // entries fill that text.
    if (!redPackets.empty() && dict.has("dialog") && arguments) {
        isKeyedPacket = true;
        msg = lang(dict.getString("dialog"), arguments->getString(0), arguments->getString(1));
    }
    // Comes after the keyed text, so that it only steps in where there is still none.
    if (post == chatPost::redPacket && msg.empty()) msg = lang("79010921");
    if (post == chatPost::recruitment && !inviteAlliance.empty()) {
        msg = lang("115261", inviteAlliance);
        // The translation belonged to the text just replaced.
        translationMsg.clear();
    }
    const bool isScouting = post == chatPost::scoutReport && !reportDef.empty();  // what nobody holds has only the sharer's word
    if ((post == chatPost::battleReport || isScouting) && !reportLang.empty()) {
        // A scout report and these three texts name the defender; the other battle texts name the
        // attacker.
        const bool ofDefender = isScouting || reportLang == "115277" || reportLang == "115278" || reportLang == "115283";
        msg = lang(reportLang, ofDefender ? nameInReport(reportDef, reportDefAbbr) : nameInReport(reportAtt, reportAttAbbr));
    }
    if (type != chatChannel::alliance) return;
    // Here msg is itself a key and extra holds its arguments after a first piece that is skipped:
    // "x|Ann|5" fills in Ann and 5. One to five arguments are accepted; with other numbers msg
    // stays.
    if (const auto parts = splitText(extra, "|"); parts.size() >= 2 && parts.size() <= 6)
        msg = langWith(msg, std::vector<std::string>(parts.begin() + 1, parts.end()));
    // What stands before the mark is the key of the text; the mark itself is never shown.
    if (const size_t mark = msg.find(kNewMemberMark); mark != std::string::npos) {
        isNewMember = true;
        msg = lang(msg.substr(0, mark));
    }
}

// -1 needs its own test, as it is below any world time. The clock is read at each call, so a ban
// runs out without a change to the line.
bool ChatInfo::isMuted() const { return banTime == -1 || banTime > data().getWorldTime(); }
bool ChatInfo::isOwn() const { return senderUid == player().uid; }
// The leading :: is needed: inside the class the plain name finds this method, not the free
// function.
std::string ChatInfo::nameWithTag() const { return ::nameWithTag(senderName, asn); }

std::string ChatInfo::attachmentId() const {
    switch (post) {
        case chatPost::recruitment: return allianceId;
        case chatPost::battleReport:
        case chatPost::scoutReport:
        case chatPost::missileReport: return reportUid;
        case chatPost::equipment: return std::to_string(equipId);
        case chatPost::rally: return teamUuid;
        case chatPost::lottery: return lotteryInfo;
        // An unset server, -1, is written as 0: packet "abc" becomes "abc_0".
        case chatPost::redPacket: return redPackets + "_" + std::to_string(std::max(0, server));
        default: return "";
    }
}
