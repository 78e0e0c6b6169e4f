package org.orlix.ext;

import java.util.HashMap;

/** Stands in for the app's own class: answers what the tests ask for. */
public class Device {
    static String clipboard = "", uid;

    static Device getInstance() { return new Device(); }
    void append(String text) { clipboard += text; }
    static String clipboardGetText() { return clipboard; }
    static void clipboardSetText(String text) { clipboard = text; }
    static String getUid() {
        if (uid == null) throw new IllegalStateException("no id \ud83d\ude00");
        return uid;
    }
    static void setUid(String id) { uid = id; }
    static String getChannel() { return null; }
    static String mixed(boolean b, int i, long l, float f, double d, String s) { return b + " " + i + " " + l + " " + f + " " + d + " " + s; }
    static long big() { return 1L << 40; }
    static float half() { return 0.5f; }
    static String map(HashMap<String, Object> map) { return map == null ? "null" : new java.util.TreeMap<>(map).toString(); }
    static String thrown(Throwable thrown) { return thrown.toString(); }
}
