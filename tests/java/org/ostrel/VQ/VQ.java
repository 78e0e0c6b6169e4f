package org.ostrel.VQ;

import com.tesslytech.kiv.sns.SNSHelper;

/** The app's activity. */
public class VQ {
    public static native void onGetBranchLinkData(String data);
    public static native void nativeNetworkAvailable();

    static SNSHelper getSNSHelper() { return new org.ostrel.VQ.sns.SNSHelper(); }
}
