package org.orlix.ext;

/** The functions of the library that the tests call from Java. */
public class Native {
    public static native void nativeSetConfig(String key, String value);
    public static native String nativeGetConfig(String key);
    public static native void nativePostNotificationArgs(String name, String argument);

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
