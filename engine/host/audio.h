#pragma once
// One looping track and any number of effects. Without a sound device everything is silent and works.
#include <string>

class AudioEngine {
public:
    static AudioEngine& getInstance();
    void playBackgroundMusic(const std::string& file, bool loop);
    void stopBackgroundMusic();
    void pauseBackgroundMusic();
    void resumeBackgroundMusic();
    bool isBackgroundMusicPlaying();
    unsigned playEffect(const std::string& file, bool loop = false, float pitch = 1, float pan = 0, float gain = 1);  // 0: not played
    void stopEffect(unsigned id);
    void stopAllEffects();
    void pauseAllEffects();
    void resumeAllEffects();
    void preloadEffect(const std::string& file);
    void unloadEffect(const std::string& file);
    void setBackgroundMusicVolume(float volume);
    void setEffectsVolume(float volume);
    void reopen();                   // after the sound server has gone, which as a rule is back at once
    void end();                      // frees the device; a later sound is silent
    std::string lastEffect() const;  // file of the effect played last, heard or not; for tests

private:
    AudioEngine();
    void open();
    struct State;
    State* m_state;
};
