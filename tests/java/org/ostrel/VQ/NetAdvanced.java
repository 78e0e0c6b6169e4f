package org.ostrel.VQ;

public class NetAdvanced {
    public static native void nativeOnResponse(long dictionary);
}
