// Reports that lords show to others in the chat.
#include "parties.h"
#include "server/stock.h"

namespace server {

static void nameSides(const Dictionary& report, Dictionary& line) {
    const auto name = [&](const Dictionary* user, const char* key, const char* tagKey) {
        if (!user) return;
        // Of a virtual player his record, so that each reads the name in his own language.
        setAll(line, key, user->getString(configRecord(user->getString("uid"))->has("nick") ? "uid" : "name"));
        if (const std::string tag = user->getString("alliance"); !tag.empty()) setAll(line, tagKey, tag);
    };
    name(report.getDictionary("atkUser"), "reportAtt", "reportAttAbbr");
    name(report.getDictionary("defUser"), "reportDef", "reportDefAbbr");
    name(report.getDictionary("user"), "reportDef", "reportDefAbbr");  // whom a scout has seen
}

const char* shareReport(Player& owner, const Id& mailUid, SharedWith readers, Dictionary& line) {
    const StoredMail* mail = mailbox::peek(owner.uid, mailUid);
    if (!mail || (mail->type != mailType::battle && mail->type != mailType::scouting && mail->type != mailType::missile)) return "115282";
    if (!shareMail(owner, mailUid, readers)) return "115282";
    if (readers == SharedWith::kingdom)
        if (const char* why = chargeGold(owner, switchOf("reportShareGold"))) return why;
    if (mail->detail) nameSides(*mail->detail, line);
    return nullptr;
}

}  // namespace server
