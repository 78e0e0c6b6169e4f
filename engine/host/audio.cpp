/*
 * Plays one music track and many short effects through SDL_mixer, with everything it knows kept in
 * one `State`. An effect goes from its file name through the `effects` cache to a mixer channel,
 * and the entry of the same index in `channels` keeps its id, gain and samples. Without a device,
 * requests are still noted in `State`, but no sound is read or played. Reading ahead runs on a
 * worker and hands its result to the main thread, which puts it into the cache.
 */
#include "audio.h"
#include "engine/base/log.h"
#include "engine/host/files.h"
#include "engine/host/threads.h"
#include <SDL.h>
#include <SDL_mixer.h>

namespace {
constexpr int kRate = 44100, kChannels = 16;

using Sound = std::shared_ptr<Mix_Chunk>;

// Faster or slower by leaving samples out or between: 16-bit stereo, as the device was opened.
Sound pitched(const Sound& sound, float pitch) {
    auto* from = reinterpret_cast<const int16_t*>(sound->abuf);
    // A frame is 4 bytes: two sides of 16 bits. At pitch 2, 1,000 frames become 500; at 0.5 they
    // become 2,000.
    size_t frames = sound->alen / 4, wanted = size_t(frames / pitch);
    if (frames < 2 || wanted == 0) return sound;
    auto* to = static_cast<int16_t*>(SDL_malloc(wanted * 4));  // freed with the chunk
    for (size_t i = 0; i < wanted; ++i) {
        double place = std::min(i * double(pitch), double(frames - 1));
        // Stays one short of the last frame, as the next line reads `at` + 1 too. With pitch 1.5
        // the fourth frame (`i` = 3) lies at 4.5, halfway between frames 4 and 5.
        size_t at = std::min(size_t(place), frames - 2);
        float part = float(place - at);
        for (int side = 0; side < 2; ++side) to[2 * i + side] = int16_t(from[2 * at + side] * (1 - part) + from[2 * at + 2 + side] * part);
    }
    Mix_Chunk* chunk = Mix_QuickLoad_RAW(reinterpret_cast<Uint8*>(to), Uint32(wanted * 4));
    // SDL_mixer doesn't own samples given this way, so they are freed by hand. The chunk goes
    // first: that stops any channel still reading them.
    return Sound(chunk, [to](Mix_Chunk* chunk) {
        Mix_FreeChunk(chunk);
        SDL_free(to);
    });
}
}

struct AudioEngine::State {
    bool device = false;
    std::unordered_map<std::string, Sound> effects;  // null: can't be played, said once
    struct Channel {
        // 0 marks a free entry; ids given out start at 1.
        unsigned id = 0;
        float gain = 1;
        Sound sound;  // kept while it plays
    };
    // The index is the mixer's channel number, so this must be as long as the number of channels
    // allocated there.
    std::vector<Channel> channels;
    unsigned lastId = 0;
    std::string lastEffect;

    // Null without a device, even while `musicOn` is true.
    Mix_Music* music = nullptr;
    std::string musicFile;
    bool musicOn = false, musicPaused = false;  // as asked for; true to it also without a device
    float musicVolume = 1, effectsVolume = 1;

    static Sound read(const std::string& path) {
        Sound sound(Mix_LoadWAV(path.c_str()), [](Mix_Chunk* chunk) {
            if (chunk) Mix_FreeChunk(chunk);
        });
        if (!sound) logWarn("{}: {}", path, Mix_GetError());
        return sound;
    }
    // "" when the effect is known already, or there is nothing to read.
    std::string pathToRead(const std::string& file) {
        if (effects.count(file)) return "";
        std::string path = FileUtils::getInstance().fullPathForFilename(file);
        if (path.empty()) logWarn("no sound {}", file);
        // The null entry makes the next call return early, so a missing file is logged once.
        if (path.empty() || !device) effects[file] = nullptr;
        return device ? path : "";
    }
    Sound load(const std::string& file) {
        std::string path = pathToRead(file);
        // An empty path means that the entry is there already, as a sound or as null.
        return path.empty() ? effects[file] : effects[file] = read(path);
    }
    // Reading one can take longer than a frame.
    void preload(const std::string& file) {
        std::string path = pathToRead(file);
        if (path.empty()) return;
        // Only the reading happens on the worker. If the effect was played and loaded meanwhile,
        // `try_emplace` keeps that entry and drops this one.
        runOnWorker([this, file, path] { runOnMainThread([this, file, sound = read(path)] { effects.try_emplace(file, sound); }); });
    }
    Channel* find(unsigned id) {
        // Without the test of `id`, 0 would match the first free entry.
        for (auto& channel : channels)
            if (id && channel.id == id) return &channel;
        return nullptr;
    }
    void forgetEnded() {
        // A paused channel still counts as playing and keeps its entry. Clearing one lets go of
        // its samples, which matters for pitched copies that nothing else holds.
        for (size_t i = 0; i < channels.size(); ++i)
            if (channels[i].id && !Mix_Playing(int(i))) channels[i] = {};
    }
    // The product is clamped, not its parts: gain 2 at effects volume 0.5 gives the full 128, gain
    // 0.5 at 0.5 gives 32.
    void applyVolume(size_t i) { Mix_Volume(int(i), int(MIX_MAX_VOLUME * std::clamp(channels[i].gain * effectsVolume, 0.f, 1.f))); }
    void dropMusic() {
        if (music) Mix_FreeMusic(music);  // stops it
        music = nullptr;
        musicFile.clear();
        musicOn = musicPaused = false;
    }
};

AudioEngine& AudioEngine::getInstance() {
    // Never deleted, so it can still be used while other statics are destroyed at exit.
    static AudioEngine* engine = new AudioEngine;
    return *engine;
}

AudioEngine::AudioEngine() : m_state(new State) {
    Mix_Init(MIX_INIT_OGG);
    open();
}

void AudioEngine::open() {
    // `pitched` relies on this format: 16-bit samples, two sides.
    m_state->device = SDL_InitSubSystem(SDL_INIT_AUDIO) == 0 && Mix_OpenAudio(kRate, AUDIO_S16SYS, 2, 1024) == 0;
    if (m_state->device) m_state->channels.resize(Mix_AllocateChannels(kChannels));
    else logWarn("no sound device: {}", SDL_GetError());
}

void AudioEngine::playBackgroundMusic(const std::string& file, bool loop) {
    m_state->dropMusic();
    std::string path = FileUtils::getInstance().fullPathForFilename(file);
    if (path.empty()) {
        logWarn("no music {}", file);
        return;
    }
    m_state->musicFile = file;
    m_state->musicOn = true;
    // `musicOn` stays true here, so `isBackgroundMusicPlaying` answers as if the track could be
    // heard.
    if (!m_state->device) return;
    m_state->music = Mix_LoadMUS(path.c_str());
    if (!m_state->music || Mix_PlayMusic(m_state->music, loop ? -1 : 1) != 0) {
        logWarn("{}: {}", path, Mix_GetError());
        m_state->dropMusic();
    }
    setBackgroundMusicVolume(m_state->musicVolume);
}

void AudioEngine::stopBackgroundMusic() { m_state->dropMusic(); }

void AudioEngine::pauseBackgroundMusic() {
    // With no music on there is nothing to pause, and the flag stays false.
    m_state->musicPaused = m_state->musicOn;
    if (m_state->music) Mix_PauseMusic();
}

void AudioEngine::resumeBackgroundMusic() {
    m_state->musicPaused = false;
    if (m_state->music) Mix_ResumeMusic();
}

bool AudioEngine::isBackgroundMusicPlaying() {
    // The mixer is asked only when it holds a track, to notice one that has ended by itself;
    // otherwise the flags decide.
    return m_state->musicOn && !m_state->musicPaused && (!m_state->music || Mix_PlayingMusic());
}

unsigned AudioEngine::playEffect(const std::string& file, bool loop, float pitch, float pan, float gain) {
    m_state->lastEffect = file;
    Sound sound = m_state->load(file);
    if (!sound) return 0;
    m_state->forgetEnded();
    if (pitch > 0 && pitch != 1) sound = pitched(sound, pitch);
    int place = Mix_PlayChannel(-1, sound.get(), loop ? -1 : 0);
    // All channels are busy: 16 more are added, say from 16 to 32, and the sound is tried once
    // more.
    if (place < 0) {
        m_state->channels.resize(Mix_AllocateChannels(int(m_state->channels.size()) + kChannels));
        place = Mix_PlayChannel(-1, sound.get(), loop ? -1 : 0);
        if (place < 0) return 0;
    }
    // Taken after the resize above, which may move the entries.
    auto& channel = m_state->channels[place];
    // Holding the sound here keeps its samples alive while the mixer reads them, even if
    // `unloadEffect` drops it from the cache.
    channel = {++m_state->lastId, gain, sound};
    m_state->applyVolume(place);
    pan = std::clamp(pan, -1.f, 1.f);
    // Only the far side gets quieter: pan 0.5 gives left 127 and right 255, pan 0 gives 255 on
    // both.
    Mix_SetPanning(place, Uint8(255 * std::min(1.f, 1 - pan)), Uint8(255 * std::min(1.f, 1 + pan)));
    return channel.id;
}

void AudioEngine::stopEffect(unsigned id) {
    if (auto* channel = m_state->find(id)) {
        // The place in the vector is the channel number. An id whose entry was cleared or reused
        // isn't found, so a late stop can't hit another sound.
        Mix_HaltChannel(int(channel - m_state->channels.data()));
        *channel = {};
    }
}

void AudioEngine::stopAllEffects() {
    if (!m_state->device) return;
    Mix_HaltChannel(-1);
    m_state->forgetEnded();
}

void AudioEngine::pauseAllEffects() {
    if (m_state->device) Mix_Pause(-1);
}
void AudioEngine::resumeAllEffects() {
    if (m_state->device) Mix_Resume(-1);
}
void AudioEngine::preloadEffect(const std::string& file) { m_state->preload(file); }
// Also forgets a null entry, so the next use looks for the file again.
void AudioEngine::unloadEffect(const std::string& file) { m_state->effects.erase(file); }

void AudioEngine::setBackgroundMusicVolume(float volume) {
    m_state->musicVolume = std::clamp(volume, 0.f, 1.f);
    if (m_state->device) Mix_VolumeMusic(int(MIX_MAX_VOLUME * m_state->musicVolume));
}

void AudioEngine::setEffectsVolume(float volume) {
    m_state->effectsVolume = std::clamp(volume, 0.f, 1.f);
    for (size_t i = 0; i < m_state->channels.size(); ++i) m_state->applyVolume(i);
}

void AudioEngine::end() {
    if (!m_state->device) return;
    waitForWorkers();  // one may be reading a sound
    // Sounds and music have to be freed before the mixer closes, hence the order from here to
    // `Mix_CloseAudio`.
    stopAllEffects();
    m_state->dropMusic();
    m_state->effects.clear();
    m_state->channels.clear();
    m_state->device = false;
    Mix_CloseAudio();
    SDL_QuitSubSystem(SDL_INIT_AUDIO);
}

void AudioEngine::reopen() {
    // Copied first, as `end` clears both through `dropMusic`. The track then starts from its
    // beginning, and is paused after that because starting it resets the flag.
    const std::string music = m_state->musicFile;
    const bool wasPaused = m_state->musicPaused;
    end();
    open();
    if (!music.empty()) playBackgroundMusic(music, true);
    if (wasPaused) pauseBackgroundMusic();
}

std::string AudioEngine::lastEffect() const { return m_state->lastEffect; }
