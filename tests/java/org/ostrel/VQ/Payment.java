package org.ostrel.VQ;

public class Payment {
    public static native void nativeCallPaySuccess(String order, String time, String product, String data, String signature);
    public static native void nativeCallPayFailed(int code, String text);
}
