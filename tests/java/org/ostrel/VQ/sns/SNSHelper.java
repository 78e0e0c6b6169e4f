package org.ostrel.VQ.sns;

/** Posts by other apps. The activity tells of it only as what it extends. */
public class SNSHelper extends com.tesslytech.kiv.sns.SNSHelper {
    public static String said = "";

    public void postFeed_facebook(String text) { said = "facebook " + text; }
    public void postFeed_sina(String text) { said = "sina " + text; }
    public void postFeed_email(String subject, String body) { said = "email " + subject + ", " + body; }
    public void postFeed_playStore() { said = "store"; }
    static String said() { return said; }
}
