#include "host.h"
#include "chat_module.h"
#include "Ext/serviceSettings.h"
#include "billing.h"
#include "engine/base/clock.h"
#include "engine/base/convert.h"
#include "engine/base/log.h"
#include "engine/gfx/backend_gles.h"
#include "engine/host/files.h"
#include "engine/host/http.h"
#include "engine/host/settings.h"
#include "engine/host/threads.h"
#include "engine/scene/director.h"
#include "engine/scene/event.h"
#include "engine/ui/text_input.h"
#include "java_network.h"
#include "java_standin.h"
#include "server_hook.h"
#include "sign_in.h"
#include "social_network.h"
#include "web_pages.h"
#include <SDL.h>
#include <filesystem>
#include <ctime>
#include <unistd.h>

namespace {
std::string withSlash(std::string folder) { return folder.ends_with('/') ? folder : folder + "/"; }

struct NoView : View {
    Size size;
    Size getFrameSize() const override { return size; }
    void resize(int width, int height) override { size = {float(width), float(height)}; }
};

std::string usualHome() {
    if (const char* data = std::getenv("XDG_DATA_HOME")) return withSlash(data) + "ferrowmark";
    const char* home = std::getenv("HOME");
    return withSlash(home ? home : "/tmp") + ".local/share/ferrowmark";
}

// A driver starts without a card too.
bool hasSoundCard() {
    if (SDL_InitSubSystem(SDL_INIT_AUDIO) != 0) return false;
    const bool found = SDL_GetNumAudioDevices(0) != 0;  // -1: it can't tell
    SDL_QuitSubSystem(SDL_INIT_AUDIO);
    return found;
}

void setServices(const std::vector<std::string>& settings) {
    for (const std::string& setting : settings) {
        const size_t equals = setting.find('=');
        service::text(setting.substr(0, equals));  // warns of a name that doesn't exist
        service::set(setting.substr(0, equals), setting.substr(equals + 1));
    }
}

std::string besideProgram() {
    char path[4096];
    ssize_t length = readlink("/proc/self/exe", path, sizeof path);
    std::string program(path, length > 0 ? size_t(length) : 0);
    return program.substr(0, program.rfind('/') + 1) + "data";
}
}

Host::Host(const Options& options, Application& application) : m_options(options), m_application(application) {
    becomeMainThread();
    if (m_options.data.empty()) m_options.data = besideProgram();
    if (m_options.home.empty()) {
        // Runs by command leave nothing behind unless they are told where.
        char fresh[] = "/tmp/ferrowmark.XXXXXX";
        m_ownsHome = options.headless && mkdtemp(fresh);
        m_options.home = m_ownsHome ? fresh : usualHome();
    }
    // A relative path would be looked for among the packaged files.
    for (std::string* folder : {&m_options.data, &m_options.home}) *folder = std::filesystem::absolute(*folder);
    FileUtils::makeFolder(m_options.home);
    FileUtils::getInstance().setRoots(withSlash(m_options.data), withSlash(m_options.home));

    UserDefault::getInstance().open(withSlash(m_options.home) + "settings");
    m_clockFile = withSlash(m_options.home) + "clock";
    if (options.headless && options.connect.empty()) gameClock::useSteps();
    if (auto lead = FileUtils::read(m_clockFile); lead && options.connect.empty())
        gameClock::setLead(toDouble({reinterpret_cast<const char*>(lead->data()), lead->size()}));

    setServices(options.services);
    provideJavaPart();
    if (options.chatModule) provideChatModule();
    provideBilling(options.region, !options.headless);
    provideSignIn(!options.headless);
    provideSocialNetwork(!options.headless);
    provideJavaNetwork();
    provideWebPages();

    // No sound card: everything works, unheard.
    if (options.headless || options.serverOnly || !hasSoundCard()) setenv("SDL_AUDIODRIVER", "dummy", 1);
}

Host::~Host() {
    if (isLaunched()) toBackground();  // where the game writes down what it keeps
    Director* director = Director::getInstance();
    director->setNotificationNode(nullptr);
    director->runWithScene(nullptr);
    AutoreleasePool::current().drain();
    if (m_hasServer) serverHook().stop();
    UserDefault::getInstance().flush();
    if (m_options.connect.empty() && gameClock::lead() > 1) FileUtils::write(m_clockFile, std::to_string(gameClock::lead()));
    // Workers may still write a file; nobody waits long for the network at the end.
    for (int i = 0; i < 200 && workersAreBusy(); ++i) std::this_thread::sleep_for(std::chrono::milliseconds(10));
    director->setBackend(nullptr);
    if (m_ownsHome) FileUtils::remove(m_options.home);
}

bool Host::openScreen(int width, int height) {
    Director* director = Director::getInstance();
    if (m_view) {
        m_view->resize(width, height);
    } else if (!m_options.pictures) {
        m_view = std::make_unique<NoView>();
        m_view->resize(width, height);
        director->setBackend(std::make_unique<RecorderBackend>());
    } else {
        m_view = m_options.headless ? View::openOffscreen(width, height) : View::openWindow("Ferrowmark", width, height);
        if (!m_view) return false;
        director->setBackend(makeGlesBackend(width, height));
    }
    screenResized();
    return true;
}

void Host::screenResized() {
    Director* director = Director::getInstance();
    const Size surface = m_view->getFrameSize();
    // The game is laid out for phones, from the shortest to the longest.
    constexpr float kWidth = 640, kShortest = 852, kLongest = 1385;
    const Size frame{std::min(surface.width, std::round(surface.height * kWidth / kShortest)),
                     std::min(surface.height, std::round(surface.width * kLongest / kWidth))};
    m_bars = {std::floor((surface.width - frame.width) / 2), std::floor((surface.height - frame.height) / 2)};
    director->getBackend()->resize(surface, {m_bars, frame});
    if (frame == director->getFrameSize()) return;
    director->setFrameSize(frame);
    if (isLaunched()) m_application.screenChanged();
}

Vec2 Host::pointAt(Vec2 share) const {
    const Size surface = m_view->getFrameSize();
    return Director::getInstance()->fromDevice(Vec2(share.x * surface.width, share.y * surface.height) - m_bars);
}

bool Host::launch() {
    if (m_launched || m_launchFailed) return m_launched;
    m_launchFailed = true;
    if (!m_options.connect.empty()) {
        size_t colon = m_options.connect.rfind(':');
        m_application.setServer(m_options.connect.substr(0, colon),
                                colon == std::string::npos ? 0 : toInt(m_options.connect.substr(colon + 1)));
    } else if (serverHook().start) {
        int port = serverHook().start(m_options);
        if (!port) return false;
        m_hasServer = true;
        m_application.setServer(m_options.listen, port);
    }
    setServices(m_options.services);  // again: they hold over what follows from the server's address
    if (!m_application.applicationDidFinishLaunching()) {
        logError("the game can't start");
        return false;
    }
    m_launchFailed = false;
    return m_launched = true;
}

double Host::interval() const { return Director::getInstance()->getAnimationInterval(); }

void Host::step(bool draw) {
    double start = gameClock::processorTime();
    if (gameClock::usesSteps()) gameClock::step(interval());
    else if (m_options.headless)
        std::this_thread::sleep_for(std::chrono::duration<double>(interval()));  // with a server elsewhere, time is real
    if (m_hasServer) serverHook().step();
    if (m_background) {  // no frames and no timers, but the phone still hands over what comes in
        drainMainQueue();
        return AutoreleasePool::current().drain();
    }
    Director::getInstance()->mainLoop(interval(), draw);
    if (draw) {
        m_view->present();
        m_frameTime = gameClock::processorTime() - start;
        m_slowest = std::max(m_slowest, m_frameTime);
    }
    if (gameClock::usesSteps()) letOthersWork();
}

// Game time stands still while workers load pictures and files and requests are answered, as if that took no time. Whoever takes long
// in earnest (a server that doesn't answer) uses up the patience of one command and then falls behind.
void Host::letOthersWork() {
    constexpr double pause = 0.0002;
    while (m_patience > 0 && (workersAreBusy() || HttpClient::getInstance().pending() > 0)) {
        std::this_thread::sleep_for(std::chrono::duration<double>(pause));
        m_patience -= pause;
        if (m_hasServer) serverHook().step();
        drainMainQueue();
    }
    drainMainQueue();
}

void Host::pressBack(bool down) {
    // An open keyboard takes the key for itself.
    if (!TextInput::getInstance().getTarget()) EventDispatcher::getInstance().dispatchKey(KeyCode::back, down);
    else if (!down) TextInput::getInstance().close();
}

void Host::toBackground() {
    if (m_background) return;
    m_background = true;
    EventDispatcher::getInstance().cancelTouches();
    m_application.applicationDidEnterBackground();
}

void Host::toForeground() {
    if (!m_background) return;
    m_background = false;
    m_application.applicationWillEnterForeground();
}

void Host::setClock(int hour, int minute) {
    std::time_t now = std::time_t(gameClock::wall());
    std::tm local = *std::localtime(&now);
    int ahead = (hour * 60 + minute) * 60 - (local.tm_hour * 3600 + local.tm_min * 60 + local.tm_sec);
    gameClock::setLead(gameClock::lead() + (ahead < 0 ? ahead + 24 * 3600 : ahead));
}
