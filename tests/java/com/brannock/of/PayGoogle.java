package com.brannock.of;

public class PayGoogle {
    public static native void nativeCallPayInfo(String prices);
}
