package org.ostrel.zarn.bastion.sns;

public class FBFriendPoj {
    private String userid;
    public void setUserid(String id) { userid = id; }
    public String toString() { return "<" + userid + ">"; }
}
