package com.tessly.chatservice.model;

public class MsgItem {
    public boolean isNewMsg, isSelfMsg;
    public int channelType, sequenceId, lastUpdateTime, post, gmod, headPicVer, createTime, sendLocalTime;
    public String mailId, vip, uid, name, asn, msg, translateMsg, headPic, attachmentId, originalLang;
}
