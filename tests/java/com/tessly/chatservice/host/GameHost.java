package com.tessly.chatservice.host;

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
}
