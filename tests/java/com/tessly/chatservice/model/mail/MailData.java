package com.tessly.chatservice.model.mail;

public class MailData {
    public int type, createTime, status, reply, rewardStatus, itemIdFlag, save, mbLevel;
    public String uid, title, contents, fromName, fromUid, rewardId;
}
