package com.brannock.of.util;

public class MyGooglePlusUtil {
    public static native void nativeSetIsLogin(boolean ok, String id);
}
