#include "GameApplication.h"
#include "Ext/CCDevice.h"
#include "Ext/CCLoadSprite.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/CrashController.h"
#include "Ext/DebugHelper.h"
#include "Ext/GUI/CCLabelVQ.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/LocalTextController.h"
#include "Ext/javaHost.h"
#include "Ext/serviceSettings.h"
#include "Ext/utils/textUtils.h"
#include "controller/Shows.h"
#include "controller/city/FunBuildController.h"
#include "controller/core/GameController.h"
#include "controller/core/SceneController.h"
#include "controller/lua/LuaController.h"
#include "controller/net/NetController.h"
#include "controller/platform/loadingRecords.h"
#include "engine/host/audio.h"
#include "engine/host/files.h"
#include "engine/host/settings.h"
#include "engine/scene/director.h"
#include "records/GlobalData.h"
#include "records/core/notices.h"
#include "scene/cropscene/cityCalls.h"
#include "view/hud/UIComponent.h"
#include "view/tutorial/GuideController.h"
#include "view/world/world.h"

constexpr int kComeBackNotice = 987, kNoticeDelay = 60;
constexpr int kShortAbsence = 59;  // seconds

GameApplication::~GameApplication() { AudioEngine::getInstance().end(); }

// What was downloaded hides what came with the app.
static std::vector<std::string> searchPaths() {
    const std::string writable = FileUtils::getInstance().getWritablePath();
    return {
        writable,
        "Update/",
        "Update/update_hirecamp/",
        "Update/update_ccbi/",
        "Update/update_script/",
        writable + "update_hirecamp/",
        writable + "update_ccbi/",
        writable + "update_Dozizedo_34/",
        writable + "update_Dozizedo_35/",
        writable + "update_Dozizedo_36/",
        writable + "update_Dozizedo_37/",
        writable + "update_Dozizedo_38/",
        writable + "update_script/",
        "",
        writable + "lua_v3/",
        "lua_package/",
    };
}

bool GameApplication::applicationDidFinishLaunching() {
    registerFeatures();
    FileUtils::getInstance().setDeviceRoots(getSDCardDirectoryJNI(), getAndroidRoodDataDirectoryJNI());
    printDebugKeyInfo("AppLaunching", true);
    GlobalData& data = *GlobalData::shared();
    data.publishRegion = CCDevice::getPublishRegion();
    data.versionName = CCDevice::getVersionName();
    data.setStartType(CCDevice::getStartType());
    UserDefault& settings = UserDefault::getInstance();
    if (settings.getStringForKey("loading_key_record").empty()) {
        std::string key;
        NetController::getRandomUUID(key);
        CCCommonUtils::saveDataToLocal("loading_key_record", key);
    }
    CCCommonUtils::recordStepForLoading("1");

    Director* director = Director::getInstance();
    director->setDesignWidth(640);
    director->setAnimationInterval(0.025);
    FileUtils::getInstance().setSearchPaths(searchPaths());
    CrashController::setFabricFlag(settings.getBoolForKey("fabric_log"));
    if (m_language.empty()) LocalTextController::shared()->initINIInfo();
    else LocalTextController::shared()->setLanguage(m_language);
    CCCommonUtils::recordStepForLoading("2");

    CCLoadSprite::loadCommonResource();
    scripting().initLua();
    GameController::getInstance();
    director->runWithScene(SceneContainer::create());
    sceneSwitch().gotoLoading();
    resetContentView();
    // The phone's own, until the player chooses.
    settings.setFloatForKey("System_Brightness_Val", -1);
    return m_launched = true;
}

void GameApplication::applicationDidEnterBackground() {
    printDebugKeyInfo("AppInWork", false);
    postNotification(notice::gameInBackground);
    Director::getInstance()->pause();
    AudioEngine::getInstance().pauseBackgroundMusic();
    AudioEngine::getInstance().pauseAllEffects();
    GlobalData& data = *GlobalData::shared();
    data.inBackground = true;
    data.backgroundEnterTime = data.getWorldTime();
    net().enterBackGround();
    if (sceneSwitch().currentSceneId != kLoadingScene) CCDevice::pushNotice(kComeBackNotice, kNoticeDelay, "", "", "");
    UserDefault::getInstance().flush();  // the phone may end the game without another word
}

void GameApplication::applicationWillEnterForeground() {
    printDebugKeyInfo("AppInWork", true);
    CCDevice::cancelNotice(kComeBackNotice);
    Director::getInstance()->resume();
    if (UserDefault::getInstance().getBoolForKey("isBGMusicOn", true)) AudioEngine::getInstance().resumeBackgroundMusic();
    AudioEngine::getInstance().resumeAllEffects();
    GlobalData& data = *GlobalData::shared();
    data.inBackground = false;
    data.returnedToForeground = true;
    net().enterForeGround();
    if (data.getWorldTime() - data.backgroundEnterTime <= kShortAbsence) data.resumedWithinMinute = true;
    postNotification("event_come_to_foreground");
    postNotification(notice::gameInForeground);
    resetContentView();
}

// --- the host's wishes

void GameApplication::setServer(const std::string& host, int port) { service::useServer(host, port); }

void GameApplication::setLanguage(const std::string& code) {
    m_language = code;
    if (!m_launched) return;
    LocalTextController::shared()->setLanguage(code);
    CCLabelVQ::initFont();
    sceneSwitch().rebuild();
}

void GameApplication::screenChanged() { sceneSwitch().rebuild(); }

// Battles over the city hide the HUD, and the other scenes are battles and shows.
bool GameApplication::mayLayOutAnew() {
    const int scene = sceneSwitch().currentSceneId;
    if (scene == kLoadingScene) return true;
    const UIComponent* hud = UIComponent::getInstance();
    const bool isPlace = scene == kCityScene || scene == kSecondCityScene || scene == kIslandScene || scene == kWorldScene;
    return isPlace && hud && hud->isVisible() && !guide().isInTutorial() && !buildings().isMoveMode() && popups().getCurrViewCount() == 0;
}

bool GameApplication::openView(const std::string& name) {
    for (const WindowRow* row : features::windows())
        if (name == row->name) return row->open() != nullptr;
    const ShowRow* show = features::show(name);
    return show && show->start();
}

Node* GameApplication::findPlace(const std::string& name) {
    Node* place = findCityPlace(name);
    return place ? place : findWorldPlace(name);
}
