package com.tessly.chatservice.model;

public class UserInfo {
    public int allianceRank, headPicVer, mGmod, lastUpdateTime, vipLevel, svipLevel, vipEndTime, serverId, crossFightSrcServerId, monthCard;
    public String allianceId, asn, lang, uid, userName, headPic;
}
