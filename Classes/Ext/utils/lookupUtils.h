#pragma once
// What the game's numbers stand for: names, pictures and colours of resources, queues and qualities, and what the player has of them.
#include "engine/base/geometry.h"
#include "engine/base/values.h"

class GoldExchangeItem;
class MonthCardInfo;
class Sprite;
class VQSkeletonAnimation;

namespace CCCommonUtils {
// Resources: 0 wood, 1 stone, 2 iron, 3 food, 4 silver, 5 gold, 6 experience...
std::string getResourceNameByType(int type);
std::string getResourceIconByType(int type);
std::string getResourceProductByType(int type);
int getResourceLoadByType(int type);  // what one unit weighs
int getCurResourceByType(int type);
bool isEnoughResourceByType(int type, int amount);
int getNeedCountByTypeAndCurrNum(int type, int amount);  // what is missing
bool isLackOfGold(int amount);

// Reports of changes, before the new amount is stored.
void goldChange(int newAmount);
void woodChange(int newAmount);
void foodChange(int newAmount);
void ironChange(int newAmount);
void stoneChange(int newAmount);
void amountChange(const std::string& resource, int newAmount);  // "wood"...
void resourceChange(const Dictionary* amounts);

int getQueueTypeByBuildType(int buildingType);  // -1: the building has no queue
int getQueueSortByType(int queueType);
std::string getQueueIconByType(int queueType);

// Item qualities: 0 to 6.
Color3B getItemColor(int quality);
Color3B getToolTitleByColor(int quality);
std::string getToolBgByColor(int quality);

// Pictures and figures of configuration records.
std::string getGeneralPicById(const std::string& id);
std::string getGeneralBustPicById(const std::string& id);
std::string getHeroBustPicById(const std::string& id);
std::string getHeadIconByXml(const std::string& id);
int getGoldBuyItem(const std::string& id);  // price
bool isEquip(int id);
bool isAirSolder(const std::string& soldierId);
Array* getTypeArray(int type2);       // usable items of a kind, in the order of the shop
std::string soldierLevel(int level);  // "IV"
Sprite* getRomanSprite(int number);
VQSkeletonAnimation* getSoldierSpine(const std::string& id);
VQSkeletonAnimation* getIcoSoldierSpine(const std::string& id);
VQSkeletonAnimation* getMonsterSpine(const std::string& id);
VQSkeletonAnimation* getFigureSpine(const std::string& id);  // speaks twice, then stands
VQSkeletonAnimation* getPlayerSpine(const std::string& id);

// Players' own pictures.
bool mayUploadPictures();
bool isUseCustomPic(int pictureVersion);
std::string getCustomPicUrl(const std::string& uid, int pictureVersion);
std::pair<bool, std::string> getCustomHeadPic(const std::string& uid, int pictureVersion);  // is the file there, its path
int getGenderByIcon(const std::string& icon);                                               // 0 or 1
bool isNewIcon(const std::string& icon);
inline int getBustIdxByName(const std::string&) { return 1; }

// Month cards; null: none.
MonthCardInfo* getMonthCardInfo(int showType);
MonthCardInfo* getMonthCardInfo(const std::string& id);
MonthCardInfo* getBuyMonthCard(int showType);
bool isBuyMonthCard(int showType);
bool isBuyMonthCard(const std::string& id);  // "": any
bool canRewardMonthCard(const std::string& id);
bool checkMonthCardStates(int showType, bool open);  // true: it has a reward, or its window was opened
void buyMonthCard(const std::string& id);
void rewardMonthCard(const std::string& itemId);

// Troops, heroes and servers.
int getMaxOpenArmyLevelByBuild(int buildingType);
bool getSolderIsLock(const std::string& soldierId);          // true: it can be used
bool isUnitLocked(const std::string& armyId, int armyType);  // not researched yet
bool isAdjutantSkill(const std::string& skillId);
std::string getAdjutantIdFormHeroes();
bool isRecruitAdjutant(const std::string& heroId);  // the player owns that hero
int getQualityLVMax(const std::string& heroId);
int getLatestChapter(int difficulty);  // of the tower defence: the last one that the player may open
bool isPushNotify(int type);
bool isKuaFuWangZhan();  // the player fights on another server
bool checkWangzhan();    // likewise, and alliance features are closed there
inline bool isServerCrossOpen() { return true; }
inline bool isTestPlatformAndServer() { return false; }
inline void refreshOpenUUID(Dictionary*) {}
inline void recordTouchEvent() {}
inline void clearGameCache() {}
}
