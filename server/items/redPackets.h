#pragma once
// Red packets: gold that a lord throws into a channel, for the quickest to share.
#include "server/chat/channels.h"
#include "server/store.h"

namespace server {

struct RedPacket {
    struct Share {
        Id uid;
        int gold = 0;
        double time = 0;
        void fields(auto& field) {
            field("uid", uid);
            field("gold", gold);
            field("time", time);
        }
    };
    Id sender, alliance;  // without an alliance it is for the whole kingdom
    int kingdom = 0, total = 0, people = 0;
    std::string message;
    double time = 0;
    bool isExpired = false;
    std::vector<Share> shares;

    void fields(auto& field) {
        field("sender", sender);
        field("alliance", alliance);
        field("kingdom", kingdom);
        field("total", total);
        field("people", people);
        field("message", message);
        field("time", time);
        field("isExpired", isExpired);
        field("shares", shares);
    }
};
constexpr Kind<RedPacket> kRedPackets{"redPacket"};

ChatLine redPacketLine(const Id& id, const RedPacket& packet);
Id openRedPacket(const RedPacket& packet);       // paid for already; what nobody takes within a day goes back
void addPaidRedPacket(Player& lord, int total);  // bought for real money: he may send one of that total for nothing

}  // namespace server
