#include "GameRunner.h"
#include "engine/base/clock.h"
#include "engine/base/convert.h"
#include "engine/base/log.h"
#include "engine/gfx/backend_gles.h"
#include "engine/host/files.h"
#include "engine/host/settings.h"
#include "engine/host/threads.h"
#include "engine/scene/director.h"
#include "engine/ui/text_input.h"
#include <thread>

static std::string withSlash(const std::string& folder) { return folder.ends_with('/') ? folder : folder + "/"; }

void GameRunner::useFolders(const std::string& packaged, const std::string& writable) {
    FileUtils::makeFolder(writable);
    FileUtils::getInstance().setRoots(withSlash(packaged), withSlash(writable));
    UserDefault::getInstance().open(withSlash(writable) + "settings");
}

void GameRunner::useServer(const std::string& address) {
    const size_t colon = address.rfind(':');
    m_application.setServer(address.substr(0, colon), colon == address.npos ? 0 : toInt(address.substr(colon + 1)));
}

bool GameRunner::launch() {
    if (m_launched || m_launchFailed) return m_launched;
    m_launched = m_application.applicationDidFinishLaunching();
    m_launchFailed = !m_launched;
    if (m_launchFailed) logError("the game can't start");
    return m_launched;
}

// --- the surface

void GameRunner::surfaceMade(Size surface) {
    const std::lock_guard steady(FrameLock::getInstance());
    Director* director = Director::getInstance();
    // First: what it frees would be names of the new context.
    director->setBackend(nullptr);
    director->setBackend(makeGlesBackend(int(surface.width), int(surface.height)));
    surfaceResized(surface);
}

void GameRunner::surfaceResized(Size surface) {
    const std::lock_guard steady(FrameLock::getInstance());
    Director* director = Director::getInstance();
    // The game is laid out for phones, from the shortest to the longest.
    constexpr float kWidth = 640, kShortest = 852, kLongest = 1494;
    Size frame{std::min(surface.width, std::round(surface.height * kWidth / kShortest)),
               std::min(surface.height, std::round(surface.width * kLongest / kWidth))};
    m_surface = surface;
    const Size shape = director->getWinSize();
    const bool isNewShape = !m_launched || std::abs(std::round(frame.height * shape.width / frame.width) - shape.height) > 1;
    m_keepsOld = m_launched && isNewShape && !m_application.mayLayOutAnew();
    if (m_keepsOld || !isNewShape) {
        const float scale = std::min(surface.width / shape.width, surface.height / shape.height);
        frame = {std::round(shape.width * scale), std::round(shape.height * scale)};
        director->scaleTo(frame);
    } else {
        director->setFrameSize(frame);
    }
    m_bars = {std::floor((surface.width - frame.width) / 2), std::floor((surface.height - frame.height) / 2)};
    director->getBackend()->resize(surface, {m_bars, frame});
    if (m_launched && isNewShape && !m_keepsOld) m_application.screenChanged();
}

// --- frames

double GameRunner::interval() const { return Director::getInstance()->getAnimationInterval(); }

int GameRunner::framesDue() {
    constexpr int kMost = 4;  // to catch up; the rest is dropped
    double now = gameClock::processorTime();
    if (now < m_next) {
        std::this_thread::sleep_for(std::chrono::duration<double>(m_next - now));
        now = gameClock::processorTime();
    }
    int due = 1 + int(std::min((now - m_next) / interval(), double(kMost)));
    if (due > kMost) {
        due = kMost;
        m_next = now - (kMost - 1) * interval();
    }
    m_next += due * interval();
    return due;
}

void GameRunner::frame(bool draw) {
    const std::lock_guard steady(FrameLock::getInstance());
    if (m_keepsOld && m_application.mayLayOutAnew()) surfaceResized(m_surface);
    if (!m_background) return Director::getInstance()->mainLoop(interval(), draw);
    drainMainQueue();
    AutoreleasePool::current().drain();
}

// --- the player

Vec2 GameRunner::pointAt(Vec2 pixel) const { return Director::getInstance()->fromDevice(pixel - m_bars); }

void GameRunner::touch(TouchPhase phase, int finger, Vec2 pixel) {
    EventDispatcher::getInstance().dispatchTouches(phase, {{finger, pointAt(pixel)}});
}

void GameRunner::pressBack(bool down) {
    // An open keyboard takes the key for itself.
    if (!TextInput::getInstance().getTarget()) EventDispatcher::getInstance().dispatchKey(KeyCode::back, down);
    else if (!down) TextInput::getInstance().close();
}

void GameRunner::toBackground() {
    const std::lock_guard steady(FrameLock::getInstance());
    if (std::exchange(m_background, true)) return;
    EventDispatcher::getInstance().cancelTouches();
    m_application.applicationDidEnterBackground();
}

void GameRunner::toForeground() {
    const std::lock_guard steady(FrameLock::getInstance());
    if (std::exchange(m_background, false)) m_application.applicationWillEnterForeground();
}
