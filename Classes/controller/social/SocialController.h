#pragma once
// The gold mine in which friends from the social network dig for the player.
#include "engine/base/geometry.h"
#include "records/GlobalData.h"

struct FriendsMine {
    int id = 0, exp = 0, miner = 0, level = 0;
    int goldReward = 0;                            // 0: the gold for linking an account waits; else it has been taken
    double helpTime = 0;                           // world seconds: until then the player himself rests
    double mineTime = 0;                           // until then the mine does
    int xml_exp = 0, xml_gold = 0, xml_miner = 0;  // what this level needs and yields
    double xml_weektime = 0;
};

class SocialController : public Ref, public FriendsMine {
public:
    static SocialController* getInstance() { return &GlobalData::state<SocialController>(); }
    void parse(const Dictionary& dict);         // all of it
    void parseCollect(const Dictionary& dict);  // only what it has

    int restLeft() const;     // seconds
    int ownRestLeft() const;  // until the player may dig himself
    bool isFull() const { return miner != 0 && miner >= xml_miner; }
    float minerShare() const { return shareOf(miner, xml_miner); }
    float expShare() const { return shareOf(exp, xml_exp); }
    int shownLevel() const;

    // Pushes: a friend calls, or came.
    static void onCall(const Dictionary& params);
    void onHelped(const Dictionary& params);
};

inline SocialController& friendsMine() { return *SocialController::getInstance(); }
