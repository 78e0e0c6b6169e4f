package org.ostrel.VQ;

public class Pay {
    public static native String nativeGetUserUid();
    public static native void nativeOnPayCallback(int result, String text);
}
