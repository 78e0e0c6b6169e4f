package org.ostrel.VQ;

public class Jni {
    public static native int nativeGetAppId();

    static boolean isNetworkAvailable() { return true; }
    static boolean isWifiEnabled() { return true; }
}
