// What lines share, by their kind: how they look, and what their buttons open.
#include "chatWindows.h"
#include "commands/mail/MailCommands.h"
#include "controller/mail/MailController.h"
#include "engine/base/convert.h"
#include "records/alliance/AllianceInfo.h"
#include "records/data.h"
#include "records/fillRecord.h"
#include "records/mail/MailGroups.h"
#include "records/mail/mailContents.h"
#include "view/alliance/alliance.h"
#include "view/dailyrewards/dailyrewards.h"
#include "view/lottery/lottery.h"
#include "view/reports/reportWindows.h"

using enum ChatPostLook::Bubble;

static void openReportOf(ChatInfo& line) { openSharedReport(line.post, line.reportUid, line.senderUid); }
static void openPacketOf(ChatInfo& line) { openRedPacket(line.redPackets, line.server, line.msg, false); }
static void openDrawOf(ChatInfo& line) { openSharedDraw(line.lotteryInfo); }
// One that can't be joined at once may take an application, on its page, which no dialog should cover.
static void joinRecruiter(ChatInfo& line) {
    chats().joinAnnounceInvitation(line.allianceId)->withHint()->orElse([id = line.allianceId, name = line.inviteAlliance] {
        openInvitingAlliance(id, name);
    });
}
static bool lacksAlliance(const ChatInfo& line) { return !player().isInAlliance() && !line.allianceId.empty(); }

// clang-format off
constexpr ChatPostLook postLooks[] = {
    {chatPost::plain,         speech},
    {chatPost::founding,      speech},
    {chatPost::remark,        speech},
    {chatPost::recruitment,   share, "115262",   joinRecruiter, lacksAlliance},
    {chatPost::lottery,       share, "170104",   openDrawOf},
    {chatPost::battleReport,  share, "77100026", openReportOf},
    {chatPost::scoutReport,   share, "77100026", openReportOf},
    {chatPost::missileReport, share, "77100026", openReportOf},
    {chatPost::horn,          horn},
    {chatPost::redPacket,     share, "115052",   openPacketOf},
    {chatPost::sevenDays,     share, "101270",   [](ChatInfo&) { openSevenDays(); }},
};
// clang-format on

const ChatPostLook& lookOf(const ChatInfo& line) {
    static constexpr ChatPostLook other{-1, share};
    const auto* look = std::ranges::find(postLooks, line.post, &ChatPostLook::post);
    return look == std::end(postLooks) ? other : *look;
}

// --- reports

// Strikes come in lists: a shared one is a list of its own.
static CCSafeObject<MailInfo> sharedReport(int type, Dictionary& contents) {
    Dictionary* kind = Dictionary::create();
    kind->set("type", type);
    const CCSafeObject<MailInfo> mail = type == mailType::missile ? MailInfo::createFor(*kind) : MailInfo::create();
    mail->type = type;
    if (auto* list = dynamic_cast<MailGroupInfo*>(mail.get())) list->totalCount = list->addReport(contents, true);
    else if (type == mailType::battle) mail->parseBattleMail(contents);
    else mailContents::fill(*mail, contents);
    return mail;
}

static void showReport(int type, const std::string& reportUid, const std::string& sharerUid, Dictionary& contents) {
    const CCSafeObject<MailInfo> mail = sharedReport(type, contents);
    mail->uid = reportUid;
    mail->reportOwnerUid = sharerUid;
    mail->isSharedCopy = mail->isReadContent = true;
    mail->createTime = int(contents.getDouble("createTime") / 1000);
    if (type == mailType::scouting) mail->senderName = lang("105522");
    openPanel(type == mailType::missile    ? makeMissileList(*mail)
              : type == mailType::scouting ? makeScoutReport(*mail)
                                           : makeBattleReport(*mail));
}

void openSharedReport(int post, const std::string& reportUid, const std::string& sharerUid) {
    const int type = post == chatPost::scoutReport     ? mailType::scouting
                     : post == chatPost::missileReport ? mailType::missile
                                                       : mailType::battle;
    auto* request = new MailReadCommand(reportUid, std::to_string(type));
    request->setFromChat(true);
    request->withSpinner()->then([=](const Dictionary& reply) {
        const Array* result = reply.getArray("result");
        if (Dictionary* contents = result ? result->getDictionary(0) : nullptr) showReport(type, reportUid, sharerUid, *contents);
        else toast(post == chatPost::scoutReport ? "115299" : "115282");
    });
    request->sendAndRelease();
}

// --- alliances

void openAllianceOf(const std::string& uid) {
    CommandBase* request = Request::make("get.user.info");
    request->with("uid", uid)->withSpinner()->then([](const Dictionary& reply) {
        const Dictionary* outer = reply.getDictionary("alliance");
        const Dictionary* sent = outer ? outer->getDictionary("alliance") : nullptr;
        if (!sent) return toast("170381");  // he has left since he spoke
        const CCSafeObject<AllianceInfo> alliance = autoreleased(new AllianceInfo());
        alliance->updateAllianceInfo(*sent);
        openAlliancePage(alliance);
    });
    request->sendAndRelease();
}

PopupBaseView* findAlliance() {
    if (CCCommonUtils::isKuaFuWangZhan()) {
        toast("79000005");
        return nullptr;
    }
    closeAllWindows();
    return openAllianceLobby();
}
