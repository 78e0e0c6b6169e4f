package org.orlix.ext;

/** What the app finds out, and hands to the library. */
public class Native {
    public static native void nativeSetConfig(String key, String value);
    public static native String nativeGetConfig(String key);
    public static native void nativePostNotification(String name);
    public static native void nativePostNotificationArgs(String name, String argument);

    public static native void nativeSetAdReferrer(String text);
    public static native void nativeSetAndroidID(String text);
    public static native void nativeSetFromCountry(String text);
    public static native void nativeSetGaid(String id);
    public static native void nativeSetGcmRegisterId(String text);
    public static native void nativeSetGotoType(String text);
    public static native void nativeSetIMEI(String text);
    public static native void nativeSetStartType(String type);
    public static native void nativeSetParseRegisterId(String id);
    public static native void nativeSetBDParseRegisterId(String id);
    public static native void nativeSetPlatformParseRegisterId(String id);
    public static native void nativeSetEmulatorType();
    public static native void nativeSetDeeplinkParams(String link);
    public static native void nativeSetPingResult(String result);
    public static native void nativeSetPlatformUID(String uid);
    public static native void nativeIsGooglePlayAvailable(String answer);
    public static native void nativeAPPLink(String link);
    public static native void nativeShowWaitInterface();
    public static native void nativeRemoveWaitInterface();
    public static native boolean nativeGetIsShowStatusBar();
    public static native boolean nativeGetIs3DWorld();
    public static native String nativeGetMyServer();
    public static native String nativeGetAFKText();
    public static native void quitGame();

    public static native void nativeAmazonPaymentSuccess(String type, String time, String sku, String user, String order, String item);
    public static native void nativeNstorePaymentSuccess(String sequence, String nonce, String item);
    public static native void nativeTencentPaymentSuccess(String order, String openId, String item);
    public static native void nativeTstorePaymentSuccess(String transaction, String receipt, String item);
    public static native void nativeAndroidPaymentFail();
    public static native void nativeEnableQueryHistoryPurchase();

    public static native void nativeSetConnectConfig(String config);
    public static native void nativeSetABTestConfig(String config);
    public static native void nativeShowLoginPanel();
    public static native void nativeCloseLoginPanel();
    public static native int nativeGetAbFlag();
    public static native int nativeGetServerId();
    public static native int nativeIsGECLogEnable();
    public static native int nativeGetMultiLangText();

    static void load(String library) {
        System.load(library);
    }

    /** What the library gives back for a text that it has stored. */
    static String roundTrip(String text) {
        nativeSetConfig("java test", text);
        return nativeGetConfig("java test");
    }

    static boolean emojiComesBack() {
        String text = "caf\u00e9 \u6b66\u5668 \ud83d\ude00\u0000!";
        return text.equals(roundTrip(text));
    }

    static void postFromThread() throws InterruptedException {
        Thread thread = new Thread(() -> nativePostNotificationArgs("java test", "\ud83d\ude00"));
        thread.start();
        thread.join();
    }
}
