#pragma once
// Music and effects by their short names, as the player's two switches allow. A downloaded sound hides the packaged one.
#include "engine/base/ref.h"
#include <deque>
#include <string>

class SoundController : public Ref {
public:
    static SoundController* sharedSound();

    const std::string& getBG_NAME() const { return m_background; }  // asked for last, heard or not

    void playBGMusic(const std::string& name);
    void stopAllMusic();
    void playEffects(const std::string& name, bool loop = false);
    void stopAllEffects();
    void setMusicVolume(float volume);
    void setEffectsVolume(float volume);

    void loadMusicByName(const std::string& name);
    void loadEffectByName(const std::string& name);
    std::string getMusicFileName(const std::string& name) const;
    std::string getEffectFileName(const std::string& name) const;

    void update(float seconds);  // the common effects are read one a frame after the start
    bool isLoading() const { return !m_toLoad.empty(); }
    void end();

    // --- for features to come; nobody uses these yet
    void setBG_NAME(const std::string& name) { m_background = name; }
    void unloadEffects(const std::string& name);
    bool isMusicFileExistInWritePath(const std::string& name) const;

private:
    SoundController();
    std::string m_background, m_writablePath;
    std::deque<std::string> m_toLoad;
};
inline SoundController& sounds() { return *SoundController::sharedSound(); }
