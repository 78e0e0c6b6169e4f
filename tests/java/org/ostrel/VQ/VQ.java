package org.ostrel.VQ;

import com.tesslytech.kiv.sns.SNSHelper;

/** The app's activity. */
public class VQ {
    static SNSHelper getSNSHelper() { return new org.ostrel.VQ.sns.SNSHelper(); }
}
