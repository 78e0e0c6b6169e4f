#pragma once
// The game's state on this device, one copy for all: GlobalData::shared()->playerInfo->level. The init reply fills most of it, replies
// and pushes keep it current. It belongs to the main thread. A new field goes into its group's header, with a first value.
#include "records/core/ClockState.h"
#include "records/core/LoginState.h"
#include "records/core/LordState.h"
#include "records/core/PlayerInfo.h"
#include "records/payment/StoreState.h"
#include "records/core/SwitchState.h"
#include "records/core/TableState.h"
#include "records/core/WorldState.h"

class GlobalData : public Ref,
                   public LoginState,
                   public ClockState,
                   public LordState,
                   public WorldState,
                   public StoreState,
                   public SwitchState,
                   public TableState {
public:
    static GlobalData* shared();
    static void purgeData();       // the next `shared` starts anew
    static GlobalData* restart();  // likewise, and keeps what belongs to device and server choice
    static bool s_isGooglePlayAvailable;

    const CCSafeObject<PlayerInfo> playerInfo = CCSafeObject<PlayerInfo>::adopt(new PlayerInfo());
    ResourceInfo resourceInfo;
    const std::unique_ptr<MaterialMakeInfo> materialMakeInfo = std::make_unique<MaterialMakeInfo>();
    const std::unique_ptr<HalloweenActivityInfo> halloweenActivityInfo = std::make_unique<HalloweenActivityInfo>();

    int getTimeStamp() const;          // the server's UTC seconds
    int getWorldTime() const;          // the same plus its zone
    double getExactTimeStamp() const;  // with parts of a second
    void setWorldTime(int utcSeconds, int zoneHours);
    int changeTime(double utcSeconds) const;           // to world seconds; 0 or less: 0
    double renewTime(double worldMilliseconds) const;  // back to UTC
    int getTimeZone() const { return timeZone; }

    void initRand();
    int getRand(int least, int end);  // below `end`; `least` when there is no room

    int getStageDifficult();
    void setStageDifficult(int difficulty);
    void clearStageInfo() { setStageDifficult(0); }

    bool checkSpecialHeroPic(const std::string& pic) const;
    bool isChina() const { return publishRegion.size() >= 4 && publishRegion.starts_with("cn_"); }
    bool isGoogle() const { return publishRegion == "market_global" && s_isGooglePlayAvailable; }
    bool isPaypal() const { return publishRegion == "market_global" && !s_isGooglePlayAvailable && paypalSwitch; }
    bool isAmazon() const { return publishRegion == "amazon"; }
    bool isOnestore() const { return publishRegion == "onestore"; }
    bool isMol() const { return publishRegion == "mol"; }
    bool isCafebazaar() const { return publishRegion == "cafebazaar"; }
    bool isMycard() const { return publishRegion == "mycard"; }

    std::vector<GoldExchangeItem*> getGoldExchangeDataByType(int a, int b) const;
    ArmyInfo* getArmyInfo(const std::string& id);
    void updateEffectValues(int mode, int number, float value);  // 1 sets, 2 adds, 3 subtracts

    bool getOpenMercenary() const { return openMercenary; }
    void setOpenMercenary(bool value) { openMercenary = value; }
    int getNationalFlagSymbol() const { return nationalFlagSymbol; }
    void setNationalFlagSymbol(int value) { nationalFlagSymbol = value; }
    bool getTransResForbiddenSwith() const { return transResForbiddenSwith; }
    void setTransResForbiddenSwith(bool value) { transResForbiddenSwith = value; }
    int getTeleportLimitTime() const { return teleportLimitTime; }
    void setTeleportLimitTime(int value) { teleportLimitTime = value; }
    int getNewTransKingdomLevel() const { return newTransKingdomLevel; }
    void setNewTransKingdomLevel(int value) { newTransKingdomLevel = value; }
    bool getIsCityMoved() const { return isCityMoved; }
    void setIsCityMoved(bool value) { isCityMoved = value; }

private:
    GlobalData();
    ~GlobalData() override;
    static GlobalData* m_sharedInstance;
    int m_stageDifficulty = -1;  // -1: not read yet
};

extern std::atomic<bool> g_isInDataParsing;  // the Java part asks for it, from its own threads
extern std::atomic<bool> g_isInLoadingScene;
extern bool g_useSmallLogin;                  // configuration comes in requests of its own
extern std::string g_durloading_commandlist;  // what came during loading, for reports
