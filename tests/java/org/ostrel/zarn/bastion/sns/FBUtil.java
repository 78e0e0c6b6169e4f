package org.ostrel.zarn.bastion.sns;

import java.util.ArrayList;
import java.util.Arrays;

/** Stands in for the social network's kit: it writes down what it is asked. */
public class FBUtil {
    public static native void nativeSetIsLogin(boolean ok, String uid, String name, String token, String email);
    public static native void nativeSetIsFBFan(boolean fan);
    public static native void nativeSetRequestResult(int result, String id);
    public static native void nativeSetFeedDialogResult(int result);
    public static native void nativeSetFBUID(String uid);
    public static native void nativeSendFriendsList(String json);
    public static native void nativeSendInviteFriendsList(String json);
    public static native void nativeSendRequestFriendsList(String json);
    public static native void nativeSendHeadImgUrl(String url);
    public static native String nativeGetFBLikeUrl();

    static String said = "";

    static String said() { return said; }
    static void say(String method, Object... arguments) { said = method + Arrays.toString(arguments); }

    static boolean Login() {
        say("Login");
        return true;
    }
    static void callFacebookLogout() { say("callFacebookLogout"); }
    static boolean isLogin() {
        say("isLogin");
        return true;
    }
    static void getFriendsList() { say("getFriendsList"); }
    static void inviteFriends() { say("inviteFriends"); }
    static void getAppRequestList() { say("getAppRequestList"); }
    static void requestForMeInfo() { say("requestForMeInfo"); }
    static void sendFriendRequest(ArrayList<FBFriendPoj> a, String b, String c) { say("sendFriendRequest", a, b, c); }
    static boolean facebookHasGranted(String a) {
        say("facebookHasGranted", a);
        return true;
    }
    static void publishFeedDialog(String a, String b, String c, String d, String e, int f, String g) { say("publishFeedDialog", a, b, c, d, e, f, g); }
    static void facebookPostAction(String a, String b, String c) { say("facebookPostAction", a, b, c); }
    static void facebookPostMethod(String a, String b, String c, String d, String e, String f) { say("facebookPostMethod", a, b, c, d, e, f); }
    static void appInvite(String a) { say("appInvite", a); }
    static void createLikeButton() { say("createLikeButton"); }
    static void showLike() { say("showLike"); }
    static void hideLike() { say("hideLike"); }
    static void showFansWall() { say("showFansWall"); }
    static void checkIsGameFans_FB() { say("checkIsGameFans_FB"); }
    static void fbEventCompletedTutorial() { say("fbEventCompletedTutorial"); }
    static void fbEventAchievedLevel(int a) { say("fbEventAchievedLevel", a); }
    static void fbEventTDFirst(int a) { say("fbEventTDFirst", a); }
    static void fbEventTD(int a) { say("fbEventTD", a); }
    static void fbEventTDResult(int a, int b) { say("fbEventTDResult", a, b); }
    static void appPurchaseItem(int a, int b, int c, int d, String e, int f, int g, int h, String i) { say("appPurchaseItem", a, b, c, d, e, f, g, h, i); }
    static void appEventShareLog(String a, int b, int c, String d) { say("appEventShareLog", a, b, c, d); }
    static void appEventFBEntrance(String a) { say("appEventFBEntrance", a); }
    static void appEventSpeedUp(int a, int b, int c, int d) { say("appEventSpeedUp", a, b, c, d); }
    static void appEventGiftPackage(String a, String b, int c, int d, int e) { say("appEventGiftPackage", a, b, c, d, e); }
    static void appEventHireWorker(int a, int b) { say("appEventHireWorker", a, b); }
    static void appEventLevelUp(int a) { say("appEventLevelUp", a); }
    static void appEventAllianceHonorExchange(String a, int b, int c, int d, int e) { say("appEventAllianceHonorExchange", a, b, c, d, e); }
    static void appEventAllianceScoreUsage(String a, int b, int c) { say("appEventAllianceScoreUsage", a, b, c); }
    static void appEventGuideComplete(int a) { say("appEventGuideComplete", a); }
    static void appEventCastleLevelUp(int a) { say("appEventCastleLevelUp", a); }
}
