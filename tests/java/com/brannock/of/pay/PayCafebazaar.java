package com.brannock.of.pay;

public class PayCafebazaar {
    public static native void nativeCafebazaarPaymentSuccess(String order, String time, String product, String data, String signature);
}
