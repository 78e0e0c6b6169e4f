/*
 * Builds picture names and animated figures from configuration ids, and finds the pictures that
 * players uploaded. For the latter, getCustomHeadPic leads through the whole path: isUseCustomPic
 * decides, getCustomPicUrl builds the address, and the image cache turns it into a local path.
 * Nothing is downloaded here.
 */
#include "pictureUtils.h"
#include "Ext/CCLoadSprite.h"
#include "Ext/GUI/VQSkeleton.h"
#include "Ext/GUI/WebImages.h"
#include "Ext/ciphers.h"
#include "Ext/serviceSettings.h"
#include "configUtils.h"
#include "engine/host/files.h"
#include "records/account/AccountState.h"
#include "records/account/photoVersions.h"
#include "records/data.h"

using namespace CCCommonUtils;

namespace {
// The animation loops on track 0; null leaves the node without one, for callers that set up their
// own.
VQSkeletonAnimation* figure(const std::string& skeleton, const std::string& atlas, const char* animation) {
    auto* node = VQSkeletonAnimation::createWithFile(skeleton, atlas);
    if (animation) node->setAnimation(0, animation, true);
    return node;
}
}

std::string CCCommonUtils::getGeneralPicById(const std::string& id) { return getIcon(id); }
std::string CCCommonUtils::getGeneralBustPicById(const std::string& id) { return getPropById(id, "icon") + "_bust.png"; }
std::string CCCommonUtils::getHeadIconByXml(const std::string& id) { return getPropById(id, "icon") + "_small.png"; }
// The name is compared before the ending is added, so "hero10" can become
// "hero10_cafebazaar_bust.png".
std::string CCCommonUtils::getHeroBustPicById(const std::string& id) {
    std::string picture = getPropById(id, "pic");
    if (data().isCafebazaar() && (picture == "hero7" || picture == "hero10")) picture += "_cafebazaar";
    return picture + "_bust.png";
}
Sprite* CCCommonUtils::getRomanSprite(int number) { return CCLoadSprite::createSprite("Roman_" + std::to_string(number) + ".png"); }

VQSkeletonAnimation* CCCommonUtils::getSoldierSpine(const std::string& id) {
    return figure("Spine/Soldier/ico" + id + ".json", "Soldier/ico" + id + ".atlas", "animation");
}
VQSkeletonAnimation* CCCommonUtils::getIcoSoldierSpine(const std::string& id) {
    return figure("Spine/Soldier/" + id + ".json", "Soldier/" + id + ".atlas", "animation");
}
VQSkeletonAnimation* CCCommonUtils::getMonsterSpine(const std::string& id) {
    return figure("Spine/World/" + id + ".json", "World/World_" + id + ".atlas", "standby");
}
VQSkeletonAnimation* CCCommonUtils::getFigureSpine(const std::string& id) {
    auto* node = figure("Spine/General/" + id + ".json", "General/" + id + ".atlas", nullptr);
    // Must come before the two queued calls, since it replaces what the track plays.
    node->setAnimation(1, "talk", false);
    node->addAnimation(1, "talk", false);
    node->addAnimation(1, "standby", false);
    return node;
}
VQSkeletonAnimation* CCCommonUtils::getPlayerSpine(const std::string& id) {
    auto* node = figure("Spine/General/" + id + ".json", "General/" + id + ".atlas", "animation");
    // Moves the node relative to its present place, so setting Y later undoes this.
    node->setPositionY(node->getPositionY() - (id == "g063" ? 10 : 260));  // that one is drawn lower
    node->setScale(0.9f);
    return node;
}

bool CCCommonUtils::mayUploadPictures() { return data().canUploadPictures && !data().isCafebazaar(); }
bool CCCommonUtils::isUseCustomPic(int pictureVersion) { return photoVersions::isShown(pictureVersion) && mayUploadPictures(); }

// Returns an empty address when the player's id or the server is missing, which getCustomHeadPic
// takes as no picture. The version is part of the hashed name, so each upload has its own address.
std::string CCCommonUtils::getCustomPicUrl(const std::string& uid, int pictureVersion) {
    std::string server = service::address("pictureHost", "picturePort");
    if (uid.empty() || server.empty()) return "";
    std::string name = uid + "_" + std::to_string(pictureVersion);
    // Player "12345678" gets the folder "345678". A shorter id is used whole, as the start can't
    // fall below 0.
    std::string url =
        server + (data().isCafebazaar() ? "/qj/img/" : "/qh/img/") + uid.substr(uid.size() - std::min<size_t>(uid.size(), 6)) + "/";
    return url + md5Hex(name) + ".jpg";
}

// A path with false means that the file isn't in the cache yet; an empty path means that there is
// no custom picture.
std::pair<bool, std::string> CCCommonUtils::getCustomHeadPic(const std::string& uid, int pictureVersion) {
    std::string url = isUseCustomPic(pictureVersion) ? getCustomPicUrl(uid, pictureVersion) : "";
    if (url.empty()) return {};
    std::string path = HFUrlImageCache::getCachePath(url);
    return {FileUtils::exists(path), path};
}

int CCCommonUtils::getGenderByIcon(const std::string& icon) { return icon == "g026" || icon == "g063" || icon == "hero3" ? 0 : 1; }
bool CCCommonUtils::isNewIcon(const std::string& icon) { return accountState().newHeadPictures.find(icon) != std::string::npos; }
