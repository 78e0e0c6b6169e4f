package com.tessly.chatservice.host;

import com.tessly.chatservice.model.LanguageItem;
import com.tessly.chatservice.model.MsgItem;
import com.tessly.chatservice.model.mail.MailData;
import java.util.concurrent.CompletableFuture;

/** The functions of the library that the chat and mail module calls, and what a module does with them on its own thread. */
public class GameHost {
    public static native void getNewMailFromServer(String clientSeq, String time, int count);
    public static native MailData[] getMailDataArray(int index, int unused);
    public static native void transportMailInfo(long handle, boolean show);
    public static native void showDetectMailFromAndroid(String uid);
    public static native void readMail(String uid, int type);
    public static native void rewardMutiMail(String uids, String types, boolean thenDelete);
    public static native void deleteSingleMail(int channel, int type, String uid, String fromUser);
    public static native void sendMailMsg(String name, String title, String contents, String allianceId, String mailUid,
        boolean getUnread, int type, String sendLocalTime, String targetUid);
    public static native void createChatRoom(String names, String uids, String roomName, String firstLine);
    public static native void inviteChatRoomMember(String room, String names, String uids);
    public static native void modifyChatRoomName(String room, String name);
    public static native void sendChatRoomMsg(String room, String text, String sendLocalTime);

    public static native void sendChatMessage(String text, int channel, String sendLocalTime);
    public static native void sendHornMessage(String text, boolean usePoint, String sendLocalTime);
    public static native int getHornBanedTime();
    public static native int isHornEnough();
    public static native boolean isCornEnough(int gold);
    public static native void requestChatMsg(int channel);
    public static native void getMsgBySeqId(int start, int end, int channel, String id);
    public static native void getLatestChatMessage();
    public static native void postChatLatestInfo(String json);
    public static native void postNotifyMailPopup();
    public static native void postCurChannel(int channel);
    public static native void notifyWebSocketStatus(boolean isConnecting);
    public static native void onTextChanged(String text);
    public static native void sendMessage(String text);
    public static native void onBackPressed();
    public static native void set2dxViewHeight(int height, int keyboard);
    public static native void shieldPlayer(String uid);
    public static native void unShieldPlayer(String uid, String name);
    public static native void banPlayerByIndex(String uid, int index);
    public static native void unBanPlayer(String uid);
    public static native void banPlayerNoticeByIndex(String unused0, int unused1);
    public static native void unBanPlayerNotice(String unused0);
    public static native void reportCustomHeadImg(String uid);
    public static native void reportPlayerChatContent(String uid, String content);
    public static native void joinAnnounceInvitation(String allianceId);
    public static native void callJWApi();
    public static native void translateOptimize(String method, String from, String to, String text, String translation);
    public static native void translateMsgByLua(String unused0, String unused1);
    public static native boolean canTransalteByLua();
    public static native void sendRedPackage();
    public static native void getRedPackageStatus(String packet);
    public static native String getLang(String key);
    public static native String getLang1ByKey(String key, String a);
    public static native String getLang2ByKey(String key, String a, String b);
    public static native String getLang3ByKey(String key, String a, String b, String c);
    public static native String getLang4ByKey(String key, String a, String b, String c, String d);
    public static native String getLang5ByKey(String key, String a, String b, String c, String d, String e);
    public static native String getNameById(String id);
    public static native String getPropById(String id, String property);
    public static native String getPicByType(int type, int value);
    public static native String getCustomHeadPicUrl(String uid, int version);
    public static native String getCustomHeadPic(String url);
    public static native byte[] getCommonPic(String unused0, String path);
    public static native boolean getNativeGetIsShowStatusBar();
    public static native void completeInitDatabase();
    public static native void changeNickName();
    public static native void testMailCommand();
    public static native void setActionAfterResume(String action, String uid, String name, String attachmentId, boolean returnAfterPopup);
    public static native void onResume(int channel);
    public static native void postUnreadMailNum(int count);
    public static native void getMultiUserInfo(String uids);
    public static native void requestMoreMail(String fromUser, String uid, int held);
    public static native void readMutiMail(String uids);
    public static native void readChatMail(String fromUser, boolean ofModerator);
    public static native void readDialogMail(int type, boolean ofModerator, String unused2);
    public static native void getUpdateMail(String time);
    public static native void deleteMutiMail(String uids, String types);
    public static native void postDetectMailInfo(String json);
    public static native void postChangedDetectMailInfo(String json);
    public static native void postDeletedDetectMailInfo(String json);
    public static native String getPointByIndex(int index);
    public static native String getPointByMapTypeAndIndex(int mapType, int index);
    public static native void changeMailListSwitch(boolean on);
    public static native void postFriendLatestMail(String unused0);
    public static native void searchPlayer(String name);
    public static native void getAllianceMember();
    public static native void selectChatRoomMember(String roomName, String names, String uids);
    public static native void quitChatRoom(String room);
    public static native void getChatRoomMsgRecord(String room, int seqId, int count);
    public static native void kickChatRoomMember(String room, String names, String uids);
    public static native Object[] getChatInfoArray(int index, String table);
    public static native Object[] getUserInfoArray(int index);
    public static native Object[] getChatLangArray();

    private static MailData gift;

    private static void onOwnThread(Runnable work) {
        CompletableFuture.runAsync(work, task -> new Thread(task).start()).join();
    }

    static void askForMails() {
        onOwnThread(() -> getNewMailFromServer("0", "0", 50));
    }

    /** Keeps the gift among them. */
    static boolean fetches(int index, int count) {
        MailData[][] page = new MailData[1][];
        onOwnThread(() -> page[0] = getMailDataArray(index, 0));
        if (page[0] == null) return count == 0;
        for (MailData mail : page[0])
            if (mail.type == 28) gift = mail;
        return page[0].length == count;
    }

    static boolean giftIs(String expected, int time) {
        String fields = String.join(" ", gift.fromUid, gift.fromName, gift.contents, gift.rewardId);
        if (!fields.equals(expected) || Math.abs(gift.createTime - time) > 2) throw new AssertionError(fields + " at " + gift.createTime);
        return true;
    }

    static void openGift() {
        onOwnThread(() -> {
            readMail(gift.uid, gift.type);
            showDetectMailFromAndroid(gift.uid);
        });
    }

    static void collectAndDeleteGift() {
        onOwnThread(() -> {
            rewardMutiMail(gift.uid, "", false);
            deleteSingleMail(4, gift.type, gift.uid, "");
        });
    }

    static void handOver(long handle) {
        onOwnThread(() -> transportMailInfo(handle, true));
    }

    static void writeAndFoundRoom(String uid) {
        onOwnThread(() -> {
            sendMailMsg("Old name", "Title", "Thanks", "", "", false, 0, "7", uid);
            createChatRoom("Ben", uid, "", "");
        });
    }

    static void useRoom(String room, String guest) {
        onOwnThread(() -> {
            inviteChatRoomMember(room, "Cleo", guest);
            modifyChatRoomName(room, "Night watch");
            sendChatRoomMsg(room, "All quiet", "8");
        });
    }

    static boolean textsAre(int count, String key, String text) {
        Object[] texts = getChatLangArray();
        for (Object each : texts)
            if (((LanguageItem) each).key.equals(key) && ((LanguageItem) each).langValue.equals(text)) return texts.length == count;
        return false;
    }

    static boolean lineIs(int index, String expected) {
        Object[][] lines = new Object[1][];
        onOwnThread(() -> lines[0] = getChatInfoArray(index, "0"));
        if (lines[0] == null) return expected == null;
        MsgItem line = (MsgItem) lines[0][0];
        String fields = String.join(" ", line.name, line.msg, line.headPic, String.valueOf(line.attachmentId)) + " " + line.channelType + line.isNewMsg;
        if (!fields.equals(expected)) throw new AssertionError(fields);
        return true;
    }
}
