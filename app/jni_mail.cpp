// Functions by which the Java module's mail lists and rooms act through the game, and fetch what they were told of.
#include "Ext/CCCommonUtils.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "app/jni_natives.h"
#include "controller/mail/MailController.h"
#include "engine/scene/scheduler.h"

#define TEXT(name) hostText(env, name, __func__)
#define HOST_FUNCTION(Result, name, ...) JAVA_FUNCTION(Result, com_tessly_chatservice_host_GameHost_##name __VA_OPT__(, ) __VA_ARGS__)

// --- reading

HOST_FUNCTION(void, requestMoreMail, jstring fromUser, jstring uid, jint held) {
    onGameThread([fromUser = TEXT(fromUser), uid = TEXT(uid), held] { mails().requestMoreMail(fromUser, uid, held); });
}
HOST_FUNCTION(void, readMail, jstring uid, jint type) {
    onGameThread([uid = TEXT(uid), type] { mails().notyfyReadMail(uid, type); });
}
HOST_FUNCTION(void, readMutiMail, jstring uids) {
    onGameThread([uids = TEXT(uids)] { mails().notifyReadMutiMail(uids); });
}
HOST_FUNCTION(void, readChatMail, jstring fromUser, jboolean ofModerator) {
    onGameThread([fromUser = TEXT(fromUser), ofModerator] { mails().notyfyReadChatMail(fromUser, ofModerator); });
}
HOST_FUNCTION(void, readDialogMail, jint type, jboolean ofModerator, jstring) {
    onGameThread([=] { mails().notyfyReadDialogMail(type, ofModerator); });
}
HOST_FUNCTION(void, getUpdateMail, jstring time) {
    onGameThread([time = TEXT(time)] { mails().getUpdateMail(time); });
}
HOST_FUNCTION(void, getNewMailFromServer, jstring clientSeq, jstring time, jint count) {
    onGameThread([clientSeq = TEXT(clientSeq), time = TEXT(time), count] { mails().getNewMailFromServer(clientSeq, time, count); });
}

// --- writing, deleting, collecting

HOST_FUNCTION(void, sendMailMsg, jstring name, jstring title, jstring contents, jstring allianceId, jstring, jboolean getUnread, jint type,
              jstring sendLocalTime, jstring targetUid) {
    const MailController::Letter letter{.name = TEXT(name),
                                        .title = TEXT(title),
                                        .contents = TEXT(contents),
                                        .targetUid = TEXT(targetUid),
                                        .allianceId = TEXT(allianceId),
                                        .sendLocalTime = TEXT(sendLocalTime),
                                        .type = type,
                                        .getUnread = getUnread != 0};
    onGameThread([letter] { mails().sendMail(letter); });
}
HOST_FUNCTION(void, deleteSingleMail, jint channel, jint type, jstring uid, jstring fromUser) {
    onGameThread([channel, type, uid = TEXT(uid), fromUser = TEXT(fromUser)] {
        if (channel >= 0 && !uid.empty()) mails().deleteMailFromAndroid(channel, type, uid, fromUser);
    });
}
HOST_FUNCTION(void, deleteMutiMail, jstring uids, jstring types) {
    onGameThread([uids = TEXT(uids), types = TEXT(types)] {
        if (!uids.empty() || !types.empty()) mails().deleteMailBySelectFromAndroid(uids, types);
    });
}
HOST_FUNCTION(void, rewardMutiMail, jstring uids, jstring types, jboolean thenDelete) {
    onGameThread([uids = TEXT(uids), types = TEXT(types), thenDelete] {
        if (!uids.empty() || !types.empty()) mails().getMailRewardBySelectFromAndroid(uids, types, thenDelete);
    });
}

// --- opening

// The module counts in seconds, and keeps four marks as the bits of "reply".
static void takeModuleMail(Dictionary& info, bool show) {
    info.set("createTime", std::to_string(info.getInt("createTime") * 1000LL));
    int marks = info.getInt("reply");
    for (const char* key : {"reply", "share", "like", "donate"}) {
        info.set(key, marks & 1 ? "1" : "0");
        marks >>= 1;
    }
    MailInfo* mail = mails().addMailFromAndroidToList(info, true);
    if (show && !info.getString("uid").empty()) mails().showMailPopupFromAnroid(*mail, true);
}

// The handle is a dictionary's address, and brings one reference to it.
HOST_FUNCTION(void, transportMailInfo, jlong handle, jboolean show) {
    if (!handle) return;
    onGameThread([=] {
        const auto parcel = CCSafeObject<Dictionary>::adopt(reinterpret_cast<Dictionary*>(handle));
        if (Dictionary* info = parcel->getDictionary("mailInfo")) takeModuleMail(*info, show);
    });
}
HOST_FUNCTION(void, showDetectMailFromAndroid, jstring uid) {
    onGameThread([uid = TEXT(uid)] {
        if (MailInfo* mail = mails().find(uid)) mails().showMailPopupFromAnroid(*mail, false);
    });
}

// --- the index of scout reports, and places

HOST_FUNCTION(void, postDetectMailInfo, jstring json) {
    onGameThread([json = TEXT(json)] { mails().parseDetectInfo(json); });
}
HOST_FUNCTION(void, postChangedDetectMailInfo, jstring json) {
    onGameThread([json = TEXT(json)] { mails().postChangedDetectMailInfo(json); });
}
HOST_FUNCTION(void, postDeletedDetectMailInfo, jstring json) {
    onGameThread([json = TEXT(json)] { mails().postDeletedDetectMailInfo(json); });
}
HOST_FUNCTION(jstring, getPointByIndex, jint index) {
    const BetweenFrames steady;
    return static_cast<jstring>(toJavaText(env, MailController::getPointByOccupyIdx(index)));
}
HOST_FUNCTION(jstring, getPointByMapTypeAndIndex, jint mapType, jint index) {
    const BetweenFrames steady;
    return static_cast<jstring>(toJavaText(env, MailController::getPointByMapTypeAndIndex(index, mapType)));
}

HOST_FUNCTION(void, changeMailListSwitch, jboolean on) {
    onGameThread([on] { mails().setIsNewMailListEnable(on); });
}
HOST_FUNCTION(void, postFriendLatestMail, jstring) {}  // the module calls it; the game has no use for the text

// --- rooms; members are parted by "|"

HOST_FUNCTION(void, searchPlayer, jstring name) {
    onGameThread([name = TEXT(name)] { mails().searchPlayer(name); });
}
HOST_FUNCTION(void, getAllianceMember) {
    onGameThread([] { mails().getAllianceMember(); });
}
HOST_FUNCTION(void, createChatRoom, jstring names, jstring uids, jstring roomName, jstring firstLine) {
    onGameThread([names = TEXT(names), uids = TEXT(uids), roomName = TEXT(roomName), firstLine = TEXT(firstLine)] {
        if (names.empty() || uids.empty()) return;
        mails().setChatRoomInfo(roomName, names, uids);
        mails().createChatRoom(firstLine);
    });
}
HOST_FUNCTION(void, selectChatRoomMember, jstring roomName, jstring names, jstring uids) {
    onGameThread([roomName = TEXT(roomName), names = TEXT(names), uids = TEXT(uids)] {
        if (names.empty() || uids.empty()) return;
        mails().setChatRoomInfo(roomName, names, uids);
        Scheduler::getInstance().schedule(
            &mails(), "refreshMailWriteName", [](float) { postNotification("mail.room.name.refresh"); }, 1, 0, 1);
    });
}
HOST_FUNCTION(void, quitChatRoom, jstring room) {
    onGameThread([room = TEXT(room)] {
        if (!room.empty()) mails().quitChatRoom(room);
    });
}
HOST_FUNCTION(void, modifyChatRoomName, jstring room, jstring name) {
    onGameThread([room = TEXT(room), name = TEXT(name)] {
        if (!room.empty() && !name.empty()) mails().modifyChatRoomName(name, room);
    });
}
HOST_FUNCTION(void, getChatRoomMsgRecord, jstring room, jint seqId, jint count) {
    onGameThread([room = TEXT(room), seqId, count] {
        if (!room.empty() && seqId > 0) mails().requestChatRoomMsgRecord(seqId, count, room);
    });
}
HOST_FUNCTION(void, sendChatRoomMsg, jstring room, jstring text, jstring sendLocalTime) {
    onGameThread([room = TEXT(room), text = TEXT(text), sendLocalTime = TEXT(sendLocalTime)] {
        if (!room.empty() && !text.empty()) mails().sendChatRoomMsg(text, room, sendLocalTime);
    });
}

static void changeRoomMembers(auto change, std::string room, const std::string& names, std::string uids) {
    if (!room.empty() && !names.empty() && !uids.empty())
        onGameThread([=] { (mails().*change)(CCCommonUtils::splitString(uids, "|"), room); });
}
HOST_FUNCTION(void, inviteChatRoomMember, jstring room, jstring names, jstring uids) {
    changeRoomMembers(&MailController::inviteChatRoomMembers, TEXT(room), TEXT(names), TEXT(uids));
}
HOST_FUNCTION(void, kickChatRoomMember, jstring room, jstring names, jstring uids) {
    changeRoomMembers(&MailController::kickChatRoomMembers, TEXT(room), TEXT(names), TEXT(uids));
}

#undef HOST_FUNCTION
#undef TEXT
