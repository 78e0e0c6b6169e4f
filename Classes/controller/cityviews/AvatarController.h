#pragma once
// Looks for the city: which there are, and which the player owns. One that is worn is a state, which the item controller shows.
#include "commands/CommandBase.h"
#include "engine/base/values.h"

constexpr int kPlainCityItem = 100;  // no look at all, as requests and as the castle know it

struct AvatarInfo {
    int itemId = 0, statusId = 0;
    std::string icon, name, description, duration;  // text keys
    std::string ownDescription;                     // of one in use: its time is what is left, not what the item gives
    std::string innerName, outerName, md5Inner, md5Out;
    int price = 0;
    bool isShow = false, isForever = false;
    std::string giftId;  // a package of the gold store is the only way to it

    bool isResOk() const;  // its art for the city and the map is here; else it is fetched
};

struct WardrobeInfo {
    int statusId = 0;
    double endTime = 0;  // world seconds; -1: for good
    bool isSelected = false;
};

class AvatarController : public Ref {
public:
    static AvatarController* getInstance();
    static void purgeData();

    bool initWardrobeData(const Dictionary& reply);  // its "skin_array"; false: it tells of none
    const AvatarInfo* getAvatarInfoByStatusId(int statusId) const;
    int getActiveStatus() const;  // of the look that is worn; `stateIds::kPlainCity` for none

    std::vector<const AvatarInfo*> store() const;  // of each look the one that the store shows
    bool awaitsArt(bool ofWardrobe) const;         // it, or the store, will have more
    struct Piece {                                 // of the wardrobe
        const AvatarInfo* look = nullptr;          // null: the plain city
        double endTime = -1;
        bool isInBag = false;
    };
    // The plain city, what is owned for good, what ends, and items that wait in the bag. Empty: there is but the plain city.
    std::vector<Piece> wardrobe() const;

    // --- for features to come; nobody uses these yet
    const AvatarInfo* getAvatarInfoByGoodsId(int itemId) const;

private:
    AvatarController();
    std::vector<AvatarInfo> m_looks;
    std::vector<WardrobeInfo> m_wardrobe;
};
inline AvatarController& looks() { return *AvatarController::getInstance(); }

class SkinSeletCommand : public CommandBase {
public:
    explicit SkinSeletCommand(int statusId) : CommandBase("item.skin.select") { putParam("skinId", statusId); }
    void onReply(const Dictionary& params) override;
};
