#include "MailCommands.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/tell.h"
#include "Ext/utils/textUtils.h"
#include "Ext/utils/uiUtils.h"
#include "controller/chat/ChatServiceNative.h"
#include "controller/events/GCMRewardController.h"
#include "controller/items/ToolController.h"
#include "engine/base/convert.h"
#include "records/alliance/AllianceInfo.h"
#include "records/chat/ChatMailInfo.h"
#include "records/data.h"
#include "records/fillRecord.h"
#include "records/mail/mailContents.h"
#include "records/mail/notices.h"

using Module = ChatServiceNative;
using CCCommonUtils::splitString;

void MailCommand::putThread(Text fromUser, int type, bool ofModerator) {
    if (type == -1) putParam("fromUser", fromUser);
    else putParam("type", type);
    if (ofModerator) putParam("mod", 1);
}

bool MailCommand::isOfModerator(Text mailUid) {
    const MailInfo* mail = mails().find(mailUid);
    return mail && mailType::isModLine(mail->type);
}

// --- reading

void MailReadCommand::apply(const Dictionary& params) {
    if (m_fromChat) return;
    eachDictionary(params.getArray("result"), [](Dictionary& contents) {
        if (MailInfo* mail = mails().find(contents.getString("u"))) mails().change(*mail, [&] { mailContents::fill(*mail, contents); });
    });
    // Asked for alone, it is being opened. One that the server no longer has leaves the list.
    const std::vector<std::string> asked = splitString(getData()->getString("uid"), "|");
    if (const MailInfo* mail = asked.size() == 1 ? mails().find(asked[0]) : nullptr; mail && !mail->isReadContent) mails().drop(asked[0]);
    postNotification(notice::mailRead);
}

void MailReadBatchCommand::apply(const Dictionary& params) {
    const auto kind = std::ranges::find(mailGroupKinds, m_list, &MailGroupKind::list);
    const bool ofReports = kind != std::end(mailGroupKinds);
    MailGroupInfo* group = ofReports ? mails().findGroup(kind->type) : nullptr;
    const Array* page = params.getArray("result");
    eachDictionary(page, [&](const Dictionary& entry) {
        if (group) group->addReport(entry, false);
        else if (!ofReports) mails().addMailToList(entry, true);
    });
    const int count = page ? int(page->count()) : 0;
    if (group && count < m_asked) group->totalCount = int(group->reportCount());
    postNotification(notice::mailsAdded, Integer::create(count));
}

void MailReadBatchCommand::undo() { postNotification(notice::mailsAdded, Integer::create(0)); }

void MailDialogReadBatchCommand::apply(const Dictionary& params) {
    MailInfo* mail = mails().find(m_mailUid);
    Array* entries = Array::create();
    eachDictionary(mail ? params.getArray("result") : nullptr, [&](const Dictionary& dict) {
        MailDialogInfo* line = MailDialogInfo::create(dict);
        mail->addLine(line);
        entries->addObject(ChatMailInfo::create(*mail, *line, false, Module::kMail));
    });
    const int count = int(entries->count());
    if (mail && count < m_asked) mail->totalNum = int(mail->dialogs.size());
    if (count == 0) Module::postNoMoreMessage(Module::kRoom);
    else if (count < kMailPage) Module::postChannelNoMoreData(Module::kRoom, true);
    if (count > 0 && Module::enableNativeMail) mails().notifyMailMsgToAndroid(entries, mail->fromUid, "");
    postNotification(notice::mailsAdded, Integer::create(count));
}

void MailReadStatusBatchCommand::apply(const Dictionary&) {
    Module::setMutiMailStatusByConfigType(getData()->getString("uids"), Module::kRead, false);
}

void MailDialogReadCommand::apply(const Dictionary&) {
    const std::vector<std::string> types = splitString(getData()->getString("types"), ",");
    if (types.empty()) Module::setMutiMailStatusByType(getData()->getInt("type", -1), Module::kRead, false);
    // The three types of a conversation's lines are one to the module.
    bool toldOfLines = false;
    for (const std::string& text : types) {
        const int type = toInt(text);
        const bool ofLines = type >= 0 && mailType::isLine(type) && !mailType::isModLine(type);
        if (!ofLines || !std::exchange(toldOfLines, true)) Module::setMutiMailStatusByType(type, Module::kRead, false);
    }
}

// --- deleting and saving

void MailDialogDeleteCommand::apply(const Dictionary&) { Module::deleteMail(m_mailUid, Module::kSystemMail, m_type); }

void MailBatchDelCommand::apply(const Dictionary& params) {
    Module::setMutiMailStatusByConfigType(getData()->getString("uids"), Module::kDeleted, false);
    mails().endRemoveAllOpMails(m_keys, params.getDictionary("RetObj"));
}

template <int kSaved> void MailSaveMarkCommand<kSaved>::apply(const Dictionary&) {
    const std::string uid = getData()->getString("uid");
    if (MailInfo* mail = mails().find(uid)) mail->save = kSaved;
    Module::setMailSave(uid, kSaved);
}
template class MailSaveMarkCommand<0>;
template class MailSaveMarkCommand<1>;

void MailBatchSaveCommand::apply(const Dictionary&) {
    const std::string uids = getData()->getString("uids");
    const int saved = getData()->getInt("flag");
    for (const std::string& uid : splitString(uids, ","))
        if (MailInfo* mail = mails().find(uid)) mail->save = saved;
    Module::setMutiMailStatusByConfigType(uids, Module::kSaved, saved == 0);
}

void MailDialogSaveCommand::apply(const Dictionary&) {
    Module::setMutiMailStatusByType(m_type, Module::kSaved, getData()->getInt("flag") == 0);
}

// --- sending

// What was sent, as a line of the conversation: the server only confirms it.
static void addEcho(const Dictionary& reply, const Dictionary& request, bool toModerator, bool isUnread) {
    auto* line = autoreleased(new Dictionary(reply));
    line->set("type", int(toModerator ? mailType::ownModLine : mailType::ownLine));
    line->set("createTime", data().getMarchTime());
    line->set("fromUid", reply.getString("toUid"));
    line->set("fromName", reply.getString("toName", request.getString("name")));
    line->set("title", request.getString("title"));
    line->set("contents", request.getString("contents"));
    line->set("status", 1);
    mails().addOneDialogToMailEnd(*line, isUnread);
}

MailSendCommand::MailSendCommand(const MailController::Letter& letter) : MailCommand("mail.send"), m_letter(letter) {
    with("name", letter.name)->with("title", letter.title)->with("contents", letter.contents)->with("allianceId", letter.allianceId);
    putIfAny("targetUid", letter.targetUid);
    putIfAny("sendLocalTime", letter.sendLocalTime);
    putIfAny("thanksUid", letter.thanksUid);
    if (letter.getUnread) putParam("getUnread", 1);
    if (mailType::isModLine(letter.type)) putParam("type", int(mailType::modLine));
    m_errors = letter.showResult ? Errors::hint : Errors::none;
    m_notification = notice::mailSent;
}

void MailSendCommand::apply(const Dictionary& params) {
    if (MailInfo* gift = mails().find(m_letter.thanksUid)) gift->deal = 1;
    if (m_letter.showResult && !m_letter.thanksUid.empty()) toast("79021002");
    else if (m_letter.showResult && Module::enableNativeChat) CCCommonUtils::flyHint("", lang("105552"), lang("105553", m_letter.name));
    addEcho(params, *getData(), mailType::isModLine(m_letter.type), false);
}

void MailUnSignSendCommand::apply(const Dictionary&) {
    if (m_errors == Errors::hint) toast("101389");
}

void MailGiftSendCommand::apply(const Dictionary& params) {
    constexpr int kWrapWithoutWords = 200014;
    const int wrap = getData()->getInt("consum_item"), item = getData()->getInt("gift_item");
    tools().takeLocally(wrap, 1);
    tools().takeLocally(item,
                        params.has("remainCount") ? std::max(0, tools().getToolInfoById(item).getCNT() - params.getInt("remainCount"))
                                                  : std::max(1, getData()->getInt("gift_count")));
    if (wrap != kWrapWithoutWords) addEcho(params, *getData(), false, true);
    toast("101384");
    postNotification("mail_send_gift_success", Integer::create(1));
}

void MailGiftSendCommand::undo() { postNotification("mail_send_gift_success", Integer::create(0)); }

// --- collecting

static void takeRewards(const Dictionary& totals, bool flyLater) {
    AllianceInfo& alliance = *player().allianceInfo;
    alliance.accPoint = totals.getInt("honor", alliance.accPoint);
    alliance.point = totals.getInt("alliancepoint", alliance.point);
    for (auto& item : *gcmRewards().withGains(totals.getArray("goods"))) mails().FlyToolRewardArray->addObject(item);
    for (auto& flight : *gcmRewards().retReward(totals, true)) mails().FlyRewardArray->addObject(flight);
    if (flyLater) return;
    gcmRewards().flyToolReward(std::exchange(mails().FlyToolRewardArray, Array::create()));
    gcmRewards().flyReward(std::exchange(mails().FlyRewardArray, Array::create()));
}

bool MailGetRewardCommand::handleRecieve(Dictionary* reply) {
    if (const Dictionary* params = reply->getDictionary("params"); params && params->getString("errorCode") == "105784") {
        silently();
        if (params->has("mbLevel")) tell("105784", params->getInt("mbLevel"));
    }
    return MailCommand::handleRecieve(reply);
}

void MailGetRewardCommand::apply(const Dictionary& params) {
    const std::string uid = getData()->getString("uid");
    Module::setMailRewardStatus(uid);
    mails().endRewardAllOpMails(uid, "");
    takeRewards(params, false);
    postNotification("mailGetRewardRefresh", String::create(uid));
}

void MailBatchRewardCommand::apply(const Dictionary& params) {
    const std::string paid = params.getString("uids", getData()->getString("uids"));
    const bool forModule = mails().getIsNewMailListEnable();
    mails().endRewardAllOpMails(paid, params.has("uids") ? "" : getData()->getString("types"));
    takeRewards(params, forModule);
    if (forModule && Module::isChatShowing) Module::exitChatActivityFrom2dx(true);
    m_thenDelete ? Module::setMutiMailRewardStatusThenDelete(paid) : Module::setMutiMailRewardStatus(paid);
}

// --- for the Java module

static void keepEarliest(std::map<std::string, int>& times, const std::string& channel, int time) {
    times[channel] = std::min(time, times.emplace(channel, time).first->second);
}

// Hands the lines over, and answers the summary's entry.
static std::string readDialogChannel(const Array& conversations) {
    std::map<std::string, int> earliest;
    eachDictionary(&conversations, [&](const Dictionary& dict) {
        MailInfo* mail = MailInfo::create();
        mail->parse(dict);
        Array* batches[] = {Array::create(), Array::create()};  // ordinary lines, and a moderator's
        for (const MailDialogInfo* line : mail->dialogs) {
            if (line->tipFlag == 1) continue;
            const bool ofModerator = mailType::isModLine(line->type);
            batches[ofModerator]->addObject(ChatMailInfo::create(*mail, *line, line->status != 1, Module::kMail));
            keepEarliest(earliest, mail->fromUid + (ofModerator ? "@mod" : ""), line->createTime);
        }
        for (bool ofModerator : {false, true})
            mails().notifyMailMsgToAndroid(batches[ofModerator], mail->fromUid, mail->senderName, ofModerator);
    });
    std::string entry = std::to_string(Module::kMail);
    for (const auto& [channel, time] : earliest) entry += fmt::format("|{}|{}|-1", channel, time);
    return entry;
}

static void readSystemChannel(const Array& dicts, std::vector<std::string>& summary) {
    constexpr const char* channels[] = {"", "system", "notice", "studio", "fight", "mod", "resource", "monster", "resourcehelp"};
    std::map<std::string, int> earliest;
    eachDictionary(&dicts, [&](const Dictionary& dict) {
        const int type = dict.getInt("type");
        const int bucket = type == mailType::gathering      ? 6
                           : type == mailType::hunt         ? 7
                           : type == mailType::resourceHelp ? 8
                                                            : mailFolderOf(type, player().gmFlag);
        keepEarliest(earliest, channels[bucket], int(dict.getDouble("createTime") / 1000));
    });
    for (const char* channel : std::span(channels).subspan(1)) {
        const std::string start = fmt::format("{}|{}|", int(Module::kSystemMail), channel);
        if (earliest.contains(channel) && std::ranges::none_of(summary, [&](const std::string& entry) { return entry.starts_with(start); }))
            summary.push_back(start + std::to_string(earliest[channel]) + "|-1");
    }
    mails().announceMails(dicts, true);
}

void GetNewMailMsgCommand::onReply(const Dictionary& params) {
    if (!params.getString("updatemail").empty()) Module::postMailUpdate(params.getString("updatemail"));
    mails().ChatRoomIdArray.clear();
    std::vector<std::string> summary;
    eachDictionary(params.getArray("rooms"), [&](const Dictionary& channel) {
        const int type = channel.getInt("type");
        const Array* messages = channel.getArray("msg");
        if (type == Module::kMail || type == Module::kSystemMail) {
            if (!messages || !messages->count() || !mails().getIsNewMailListEnable()) return;
            return type == Module::kMail ? summary.push_back(readDialogChannel(*messages)) : readSystemChannel(*messages, summary);
        }
        const int known = newestKnown(channel.getString("id"));
        summary.push_back(summaryOf(channel));
        if (type == Module::kRoom) mails().readRoomChannel(channel, known);
        else if (readChatChannel && (type == Module::kCountry || type == Module::kAlliance)) readChatChannel(channel, known);
    });
    if (const Array* rooms = params.getArray("rooms"); rooms && rooms->count())
        Module::handleGetNewMailMsg(fmt::format("{}", fmt::join(summary, ",")));
}

void GetMutiMailMsgCommand::onReply(const Dictionary& params) {
    if (params.getInt("type") != Module::kSystemMail || !mails().getIsNewMailListEnable()) return;
    if (params.has("more")) Module::postMoreMailInfo(params.getBool("more"), params.getString("lastUid"));
    if (const Array* page = params.getArray("msg")) mails().announceMails(*page, true);
}

void GetUpdateMailCommand::onReply(const Dictionary& params) {
    if (!params.getString("data").empty()) Module::postMailUpdate(params.getString("data"));
}
