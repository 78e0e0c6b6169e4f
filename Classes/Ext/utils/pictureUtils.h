#pragma once
// Pictures and moving figures of configuration records, and players' own pictures.
#include <string>
#include <utility>

class Sprite;
class VQSkeletonAnimation;

namespace CCCommonUtils {
std::string getGeneralPicById(const std::string& id);
std::string getHeroBustPicById(const std::string& id);
std::string getHeadIconByXml(const std::string& id);
int getGenderByIcon(const std::string& icon);  // 0 or 1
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

// --- for features to come; nobody uses these yet
std::string getGeneralBustPicById(const std::string& id);
bool isNewIcon(const std::string& icon);
inline int getBustIdxByName(const std::string&) { return 1; }
}
