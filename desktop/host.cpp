#include "host.h"
#include "Ext/serviceSettings.h"
#include "billing.h"
#include "chat_module.h"
#include "engine/base/clock.h"
#include "engine/base/convert.h"
#include "engine/base/log.h"
#include "engine/host/download.h"
#include "engine/host/files.h"
#include "engine/host/http.h"
#include "engine/host/settings.h"
#include "engine/host/threads.h"
#include "engine/scene/director.h"
#include "engine/scene/sprite.h"
#include "java_network.h"
#include "java_standin.h"
#include "server/net/address.h"
#include "server_folder.h"
#include "server_hook.h"
#include "sign_in.h"
#include "social_network.h"
#include "web_pages.h"
#include <SDL.h>
#include <csignal>
#include <cstring>
#include <ctime>
#include <filesystem>
#include <unistd.h>

namespace {
struct NoView : View {
    Size size;
    Size getFrameSize() const override { return size; }
    void resize(int width, int height) override { size = {float(width), float(height)}; }
};

std::string usualHome() {
    if (const char* data = std::getenv("XDG_DATA_HOME")) return std::string(data) + "/ferrowmark";
    const char* home = std::getenv("HOME");
    return std::string(home ? home : "/tmp") + "/.local/share/ferrowmark";
}

std::string ownServer(const Options& options) { return server::isEveryAddress(options.listen) ? Options().listen : options.listen; }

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
        // Warns of a name that doesn't exist.
        service::text(setting.substr(0, equals));
        service::set(setting.substr(0, equals), setting.substr(equals + 1));
    }
}

// Those of another choice, or of another edition. The right ones come with the login.
void removeScripts(const std::string& folder) {
    std::error_code error;
    for (const auto& entry : std::filesystem::recursive_directory_iterator(folder, error))
        if (entry.is_regular_file() && entry.path().extension() == ".lua") FileUtils::remove(entry.path());
}

// Of a run by commands, which leaves nothing behind unless it is told where; nor does one that Ctrl+C ends.
char ownHome[32];

void removeOwnHome(int signal) {
    if (vfork() == 0) _exit(execl("/bin/rm", "rm", "-rf", ownHome, nullptr));
    std::signal(signal, SIG_DFL);
    std::raise(signal);
}

std::string besideProgram() {
    char path[4096];
    ssize_t length = readlink("/proc/self/exe", path, sizeof path);
    std::string program(path, length > 0 ? size_t(length) : 0);
    return program.substr(0, program.rfind('/') + 1) + "data";
}
}

Host::Host(const Options& options, Application& application) : GameRunner(application), m_options(options) {
    becomeMainThread();
    if (options.headless) setenv("TZ", "UTC", 1);  // what is played by commands shows the same times anywhere
    if (m_options.data.empty()) m_options.data = besideProgram();
    if (m_options.home.empty()) {
        std::strcpy(ownHome, "/tmp/ferrowmark.XXXXXX");
        m_ownsHome = options.headless && mkdtemp(ownHome);
        m_options.home = m_ownsHome ? ownHome : usualHome();
        if (m_ownsHome) std::signal(SIGINT, removeOwnHome);
    }
    // A relative path would be looked for among the packaged files.
    for (std::string* folder : {&m_options.data, &m_options.home}) *folder = std::filesystem::absolute(*folder);
    openFolder();
    m_clockFile = m_options.home + "/clock";
    if (options.headless && options.connect.empty() && !options.serverOnly) gameClock::useSteps();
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

    if (options.headless) SDL_SetHint(SDL_HINT_NO_SIGNAL_HANDLERS, "1");  // Ctrl+C ends it; SDL would only tell a window
    // No sound card: everything works, unheard.
    if (options.headless || options.serverOnly || !hasSoundCard()) setenv("SDL_AUDIODRIVER", "dummy", 1);
}

Host::~Host() {
    // Where the game writes down what it keeps.
    if (isLaunched()) {
        toBackground();
        letRequestsOut();
    }
    Director* director = Director::getInstance();
    director->setNotificationNode(nullptr);
    director->runWithScene(nullptr);
    AutoreleasePool::current().drain();
    if (m_hasServer) serverHook().stop();
    UserDefault::getInstance().flush();
    if (m_options.connect.empty()) {
        if (gameClock::lead() > 1) FileUtils::write(m_clockFile, std::to_string(gameClock::lead()));
        else FileUtils::remove(m_clockFile);  // the device's clock was put right meanwhile
    }
    // Workers may still write a file; nobody waits long for the network at the end.
    for (int i = 0; i < 200 && workersAreBusy(); ++i) std::this_thread::sleep_for(std::chrono::milliseconds(10));
    director->setBackend(nullptr);
    if (m_ownsHome) FileUtils::remove(m_options.home);
}

void Host::openFolder() {
    const std::string& home = m_options.home;
    if (m_options.serverOnly) {
        useFolders(m_options.data, home);
        // The settings are the player's, who may use this home at the same time.
        return UserDefault::getInstance().open("");
    }
    takeOverOldHome(home);
    const std::string& server = m_options.connect;
    const std::string address = server.empty() ? ownServer(m_options) : numericAddress(server);
    if (!server.empty()) {
        // From now on in numbers: the next time, a name may lead elsewhere.
        useServer(address);
        setServices(m_options.services);
    }
    const auto folder = server.empty() ? ownServerFolder(home) : joinedServerFolder(home, server);
    m_findsNobody = !folder;
    if (m_findsNobody) {
        logError("nobody answers at {}: does the server run there, and may its port be reached?", server);
        return UserDefault::getInstance().open("");
    }
    useFolders(m_options.data, *folder);
    if (!server.empty()) takeArchivesFrom(m_options.data + "/server/packages");
    if (*folder != ownServerFolder(home)) {
        removeScripts(*folder);
        takeForeignScripts(m_options.trust);
    }
    forgetOtherAddress(address);
}

bool Host::openScreen(int width, int height) {
    if (m_view) {
        m_view->resize(width, height);
        surfaceResized(m_view->getFrameSize());
    } else if (!m_options.pictures) {
        m_view = std::make_unique<NoView>();
        m_view->resize(width, height);
        Director::getInstance()->setBackend(std::make_unique<RecorderBackend>());
        surfaceResized(m_view->getFrameSize());
    } else {
        m_view = m_options.headless ? View::openOffscreen(width, height) : View::openWindow("Ferrowmark", width, height);
        if (!m_view) return false;
        surfaceMade(m_view->getFrameSize());
    }
    return true;
}

bool Host::hasData() const {
    if (FileUtils::exists(m_options.data + "/local")) return true;
    logError("{} doesn't hold the game's data. --data says where they are", m_options.data);
    return false;
}

bool Host::canKeep() const {
    const std::string probe = m_options.home + "/.writable";
    if (FileUtils::write(probe, "", 0) && FileUtils::remove(probe)) return true;
    logError("{} can't be written to. Choose another folder with --home", m_options.home);
    UserDefault::getInstance().open("");  // nor the settings
    return false;
}

// After a month away the server has much to make up for. Meanwhile the picture is up that the game begins with.
bool Host::waitForServer() {
    constexpr double kAtOnce = 0.2, kPortion = 0.03;
    const bool hasWindow = m_view && !m_options.headless;
    if (serverHook().catchUp(hasWindow ? kAtOnce : 1e9)) return true;
    Director* director = Director::getInstance();
    director->setDesignWidth(640);
    Scene* scene = Scene::create();
    Sprite* picture = Sprite::create("loading.png");
    picture->setPosition(Vec2(director->getWinSize()) / 2);
    picture->setScale(1.1f);
    scene->addChild(picture);
    director->runWithScene(scene);
    bool isDone = false;
    while (!isDone && !SDL_QuitRequested()) {
        frame(true);
        m_view->present();
        isDone = serverHook().catchUp(kPortion);
    }
    return isDone;
}

bool Host::launch() {
    if (std::exchange(m_hasBegun, true)) return isLaunched();
    if (m_options.connect.empty() && serverHook().start) {
        const int port = serverHook().start(m_options);
        if (!port) return false;
        m_hasServer = true;
        if (!waitForServer()) return false;
        useServer(fmt::format("{}:{}", ownServer(m_options), port));
        // again: they hold over what follows from the server's address.
        setServices(m_options.services);
    }
    return GameRunner::launch();
}

void Host::step(bool draw) {
    double start = gameClock::processorTime();
    if (gameClock::usesSteps()) gameClock::step(interval());
    else if (m_options.headless)
        std::this_thread::sleep_for(std::chrono::duration<double>(interval()));  // with a server elsewhere, time is real
    if (m_hasServer) serverHook().step();
    frame(draw);
    if (isInBackground()) return;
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

// What the game has sent at last still reaches its server. Elsewhere than on a stepped clock, the line has a thread of its own.
void Host::letRequestsOut() {
    for (int i = 0; i < (gameClock::usesSteps() ? 1 : 10); ++i) {
        if (!gameClock::usesSteps()) std::this_thread::sleep_for(std::chrono::milliseconds(10));
        if (m_hasServer) serverHook().step();
    }
}

void Host::setClock(int hour, int minute) {
    const int ahead = (hour * 60 + minute) * 60 - int(std::time_t(gameClock::wall()) % (24 * 3600));
    gameClock::setLead(gameClock::lead() + (ahead < 0 ? ahead + 24 * 3600 : ahead));
}
