/*
 * Plays music and effects by short names, which become .ogg paths under "sounds/". The constructor
 * queues the common effects and has the scheduler call update, which preloads one at a time and
 * unhooks itself once the queue is empty. The player's switches are read at each play, so a change
 * counts from the next sound on and doesn't stop one already playing.
 */
#include "SoundController.h"
#include "engine/host/audio.h"
#include "engine/host/files.h"
#include "engine/host/settings.h"
#include "engine/scene/scheduler.h"

// Names without folder or extension, preloaded in this order. An effect that isn't listed can
// still be played; it just isn't read ahead.
static const char* const commonEffects[] = {
    "city_mithril",
    "city_iron",
    "city_wood",
    "city_farm",
    "harvest_mithril",
    "harvest_iron",
    "harvest_wood",
    "harvest_farm",
    "harvest_soldier",
    "city_train",
    "city_building",
    "city_market",
    "city_hospital",
    "city_military",
    "city_wishing",
    "city_walls",
    "city_turret",
    "city_watchtower",
    "city_blacksmith",
    "city_details",
    "city_fortress",
    "city_hall",
    "city_depot",
    "city_embassy",
    "city_college",
    "city_drill",
    "city_chariot",
    "city_range",
    "city_stable",
    "city_barrack",
    "city_castle",
    "city_complete",
    "city_build",
    "city_click",
    "phone_call",
    "ui_guide",
    "guide_begin",
    "world_cloud",
    "world_space",
    "world_atcbutton",
    "world_monster",
    "world_attack",
    "world_march",
    "ui_confirm",
    "ui_cancle",
    "ui_reward",
    "ui_levelup",
    "ui_click_levelup1",
    "ui_click_levelup2",
    "ui_click_levelup3",
    "ui_click_levelup_Oliver",
    "ui_click_levelup_Alan",
    "ui_click_levelup_Gordon",
    "ui_click_levelup_Ann",
    "ui_click_levelup_sanshi",
    "ui_click_levelup_lmdating",
    "ui_click_levelup_junxie",
    "ui_click_levelup_houqin",
    "ui_click_levelup_heishi",
    "ui_collect",
    "harvest_light",
    "ui_drafting",
    "ui_roulette",
    "ui_shuffle",
    "ui_loteryrwd",
    "ui_putdown",
    "ui_scroll",
    "ui_jewel",
    "ui_putonequipment",
    "harvest_equipment",
    "ui_blacksmith",
    "ui_slide",
    "ui_foodreward",
    "ui_woodreward",
    "harvest_bowman",
    "harvest_cavalryman",
    "harvest_infantry",
    "harvest_chariot",
    "ui_buildfinish",
    "zombie_die",
    "manCry",
    "womanCry",
};

// A switch that was never stored counts as on.
static bool isOn(const char* key) { return UserDefault::getInstance().getBoolForKey(key, true); }

SoundController* SoundController::sharedSound() {
    // A pointer rather than a static object, so no destructor runs at exit.
    static SoundController* sound = new SoundController;
    return sound;
}

SoundController::SoundController()
    : m_writablePath(FileUtils::getInstance().getWritablePath()), m_toLoad(std::begin(commonEffects), std::end(commonEffects)) {
    // The callback holds `this`, so end() has to take it off the scheduler again. The queue was
    // already filled by the initializers.
    Scheduler::getInstance().scheduleUpdate(this, 0, [this](float seconds) { update(seconds); });
    loadMusicByName("m_field");
    setMusicVolume(0.9f);
    setEffectsVolume(0.9f);
}

void SoundController::update(float) {
    // Reached one call after the last name was loaded, when isLoading() is already false.
    if (m_toLoad.empty()) {
        Scheduler::getInstance().unscheduleAllForTarget(this);
        return;
    }
    // Load first, then pop: the name is passed by reference and lives in the queue.
    loadEffectByName(m_toLoad.front());
    m_toLoad.pop_front();
}

// The path is joined without a slash, so writablePath must end in one. "city_hall" becomes
// "sounds/effects/city_hall.ogg", with the writable path in front only if that file exists there.
// This is looked up anew at each call, so a sound downloaded in the meantime is found.
static std::string downloadedOr(const std::string& writablePath, const std::string& name) {
    return FileUtils::exists(writablePath + name) ? writablePath + name : name;
}
std::string SoundController::getMusicFileName(const std::string& name) const {
    return downloadedOr(m_writablePath, "sounds/background/" + name + ".ogg");
}
std::string SoundController::getEffectFileName(const std::string& name) const {
    return downloadedOr(m_writablePath, "sounds/effects/" + name + ".ogg");
}
// Looks only among the downloaded files; false says nothing about a packaged one.
bool SoundController::isMusicFileExistInWritePath(const std::string& name) const {
    return FileUtils::exists(m_writablePath + "sounds/background/" + name + ".ogg");
}

void SoundController::loadMusicByName(const std::string&) {}  // music is read while it plays
void SoundController::loadEffectByName(const std::string& name) { AudioEngine::getInstance().preloadEffect(getEffectFileName(name)); }
void SoundController::unloadEffects(const std::string& name) { AudioEngine::getInstance().unloadEffect(getEffectFileName(name)); }

void SoundController::playBGMusic(const std::string& name) {
    // Kept even when the switch is off, so that getBG_NAME can still name the music. stopAllMusic
    // doesn't clear it either.
    m_background = name;
    if (isOn("isBGMusicOn")) AudioEngine::getInstance().playBackgroundMusic(getMusicFileName(name), true);
}
void SoundController::stopAllMusic() { AudioEngine::getInstance().stopBackgroundMusic(); }

void SoundController::playEffects(const std::string& name, bool loop) {
    if (isOn("isEffectOn")) AudioEngine::getInstance().playEffect(getEffectFileName(name), loop);
}
void SoundController::stopAllEffects() { AudioEngine::getInstance().stopAllEffects(); }
void SoundController::setMusicVolume(float volume) { AudioEngine::getInstance().setBackgroundMusicVolume(volume); }
void SoundController::setEffectsVolume(float volume) { AudioEngine::getInstance().setEffectsVolume(volume); }

void SoundController::end() {
    // Taken off first, so that no later update asks the closed engine to preload.
    Scheduler::getInstance().unscheduleAllForTarget(this);
    AudioEngine::getInstance().end();
}
