package com.brannock.of.pay;

public class PayMycard {
    public static native void nativeMycardPaySuccess(String code);
    public static native void nativeMycardPayFailed();
}
