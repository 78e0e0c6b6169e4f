#pragma once
// The game's state on this device, one copy for all: player().level. The init reply fills most of it, replies
// and pushes keep it current. It belongs to the main thread.
// Nearly every source includes this, so only what all features share stands here; a feature's own fields go into its `state`.
#include "records/core/ClockState.h"
#include "records/core/LoginState.h"
#include "records/core/LordState.h"
#include "records/core/PlayerInfo.h"
#include "records/core/ResourceInfo.h"
#include "records/core/SwitchState.h"
#include "records/core/WorldState.h"

class GlobalData : public Ref, public LoginState, public ClockState, public LordState, public WorldState, public SwitchState {
public:
    static GlobalData* shared();
    static void purgeData();       // the next `shared` starts anew
    static GlobalData* restart();  // likewise, and keeps what belongs to device and server choice
    static bool s_isGooglePlayAvailable;

    // A feature's own state, declared in its own header: made at first use, gone at logout. Every return to the foreground reads the
    // tables anew: look records up again by id, never keep a pointer into them.
    template <class T> static T& state() {
        static const size_t index = newSlotIndex();
        if (!slot(index)) {
            // First: it may ask for other slots, which moves them all.
            std::shared_ptr<T> made(new T());
            slot(index) = std::move(made);
        }
        return *static_cast<T*>(slot(index).get());
    }

    const CCSafeObject<PlayerInfo> playerInfo = CCSafeObject<PlayerInfo>::adopt(new PlayerInfo());
    ResourceInfo resourceInfo;

    int getTimeStamp() const;          // the server's UTC seconds
    int getWorldTime() const;          // the same plus its zone
    double getExactTimeStamp() const;  // with parts of a second
    double getExactWorldTime() const { return getExactTimeStamp() + timeZone * 3600; }
    double getMarchTime() const { return getExactTimeStamp() * 1000; }  // UTC milliseconds, as marches count
    void setWorldTime(int utcSeconds, int zoneHours);
    int changeTime(double utcSeconds) const;  // to world seconds; 0 or less: 0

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

    int getTeleportLimitTime() const { return teleportLimitTime; }
    void setIsCityMoved(bool value) { isCityMoved = value; }

    // --- for features to come; nobody uses these yet
    int getTimeZone() const { return timeZone; }
    bool getOpenMercenary() const { return openMercenary; }
    void setOpenMercenary(bool value) { openMercenary = value; }
    int getNationalFlagSymbol() const { return nationalFlagSymbol; }
    void setNationalFlagSymbol(int value) { nationalFlagSymbol = value; }
    bool getTransResForbiddenSwith() const { return transResForbiddenSwith; }
    void setTransResForbiddenSwith(bool value) { transResForbiddenSwith = value; }
    void setTeleportLimitTime(int value) { teleportLimitTime = value; }
    int getNewTransKingdomLevel() const { return newTransKingdomLevel; }
    void setNewTransKingdomLevel(int value) { newTransKingdomLevel = value; }
    bool getIsCityMoved() const { return isCityMoved; }
    double renewTime(double worldMilliseconds) const;  // back to UTC

private:
    GlobalData();
    ~GlobalData() override;
    static size_t newSlotIndex();
    static std::shared_ptr<void>& slot(size_t index);

    static GlobalData* m_sharedInstance;
    std::vector<std::shared_ptr<void>> m_slots;
    int m_stageDifficulty = -1;  // -1: not read yet
};

extern std::atomic<bool> g_isInDataParsing;  // the Java part asks for it, from its own threads
extern std::atomic<bool> g_isInLoadingScene;
extern bool g_useSmallLogin;                  // configuration comes in requests of its own
extern std::string g_durloading_commandlist;  // what came during loading, for reports
