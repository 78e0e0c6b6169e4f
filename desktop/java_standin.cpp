#include "java_standin.h"
#include "Ext/CCCommonUtils.h"
#include "Ext/CCDevice.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/javaMethods.h"
#include "Ext/ownFiles.h"
#include "Ext/tell.h"
#include "engine/base/convert.h"
#include "engine/gfx/texture.h"
#include "engine/host/files.h"
#include "engine/host/threads.h"
#include <SDL.h>
#include <filesystem>
#include <malloc.h>
#include <random>

namespace {
using Args = std::vector<JavaValue>;

void answer(const JavaMethod& method, JavaFunction function) {
    JavaBridge::getInstance().provide(method.className, method.name, std::move(function));
}
void answer(const JavaMethod& method, JavaValue value) {
    answer(method, [value = std::move(value)](const Args&) { return value; });
}

// "zh_CN.UTF-8" taken apart.
std::pair<std::string, std::string> languageAndCountry() {
    const char* set = nullptr;
    for (const char* name : {"LC_ALL", "LC_MESSAGES", "LANG"})
        if (!set || !*set) set = std::getenv(name);
    std::string text = set ? set : "";
    text = text.substr(0, text.find('.'));
    size_t line = text.find('_');
    if (text.size() < 2 || text == "POSIX") return {"en", "US"};
    return {text.substr(0, line), line == text.npos ? "US" : text.substr(line + 1)};
}

std::string freshId() {
    std::random_device random;
    std::string id;
    for (int i = 0; i < 4; ++i) id += fmt::format("{:08x}", random());
    return id;
}
}

// The screens of the platform's game service and of customer support say that there is nothing behind them.
static void provideOutsideScreens() {
    using namespace java::support;
    for (const JavaMethod* screen : {&java::googlePlus::openLeaderBoards,
                                     &java::googlePlus::openAchievements,
                                     &showFAQList,
                                     &showFAQSection,
                                     &showFAQ,
                                     &showConversation,
                                     &showElvaChatServiceFrom2dx,
                                     &showElvaChatServiceOPFrom2dx})
        answer(*screen, [](const Args&) -> JavaValue {
            toast("desktop_platform_screen");
            return {};
        });
}

// --- photos: nobody takes one, so the picker draws it

static std::optional<std::string> nextPhoto;
void setNextPhoto(const std::string& file) { nextPhoto = file; }

static std::string drawnPhoto() {
    constexpr int kSide = 256;
    Pixels picture{kSide, kSide, Pixels::rgba, {}};
    for (int y = 0; y < kSide; ++y)
        for (int x = 0; x < kSide; ++x) {
            const float fromHead = std::hypot(x - 128.f, y - 104.f), fromBody = std::hypot(x - 128.f, (y - 250.f) * 1.1f);
            const bool isPerson = fromHead < 52 || fromBody < 100;
            const int tone = isPerson ? 235 - y / 4 : 90 + y / 4;
            for (int part : {tone, isPerson ? tone * 3 / 4 : tone * 4 / 5, isPerson ? tone / 2 : tone, 255})
                picture.bytes.push_back(uint8_t(part));
        }
    std::vector<uint8_t> png;
    const std::string file = FileUtils::getInstance().getWritablePath() + "photo.png";
    return encodePng(picture, png) && FileUtils::write(file, std::string(png.begin(), png.end())) ? file : "";
}

static void providePhotos() {
    answer(java::services::onUploadPhoto, [](const Args&) -> JavaValue {
        runOnMainThread([] {
            const std::string file = nextPhoto ? *std::exchange(nextPhoto, std::nullopt) : drawnPhoto();
            postNotification("MSG_GetHeadImgUrl", file.empty() ? nullptr : String::create(file));
        });
        return {};
    });
}

// The app's files go, as a phone would clear them.
static void clearAppFiles() {
    std::error_code error;
    for (const auto& entry : std::filesystem::directory_iterator(FileUtils::getInstance().getWritablePath(), error))
        if (!isPlayersOwn(entry.path().filename().native())) std::filesystem::remove_all(entry.path(), error);
}

void provideJavaPart() {
    auto [language, country] = languageAndCountry();
    CCDevice::setPackageName("ferrowmark.desktop");
    // The game keeps the first one in its folder.
    answer(java::device::getUid, freshId());
    // Chinese is told by its script.
    if (language == "zh") language += country == "TW" || country == "HK" || country == "MO" ? "-Hant" : "-Hans";
    answer(java::device::getLanguage, language);
    answer(java::device::getCountry, country);
    answer(java::device::getChannel, std::string("desktop"));
    answer(java::device::getVersionName, std::string("1.0.0"));
    answer(java::device::getVersionCode, std::string("1"));
    answer(java::device::getOSVersion, std::string("13"));
    answer(java::device::getHandSetInfo, std::string("desktop"));
    answer(java::helper::getDeviceModel, std::string("desktop"));
    answer(java::activity::getNetWorkType, 1);
    answer(java::activity::isExternalStoragePermissionAvailable, true);
    answer(java::activity::getDefaultBrightness, 1.);
    answer(java::debug::getNativeHeapAllocatedSize, [](const Args&) -> JavaValue { return static_cast<long long>(mallinfo2().uordblks); });
    answer(java::device::hasEnoughSpace, [](const Args& args) -> JavaValue {
        std::error_code error;
        auto space = std::filesystem::space(FileUtils::getInstance().getWritablePath(), error);
        return !error && space.available >= uint64_t(std::max(0, std::get<int>(args[0])));
    });

    // What the game itself copied, for runs without a window.
    static std::string copied;
    answer(java::device::clipboardSetText, [](const Args& args) -> JavaValue {
        copied = std::get<std::string>(args[0]);
        if (SDL_WasInit(SDL_INIT_VIDEO)) SDL_SetClipboardText(copied.c_str());
        return {};
    });
    answer(java::device::clipboardGetText, [](const Args&) -> JavaValue {
        std::unique_ptr<char, void (*)(void*)> text(SDL_WasInit(SDL_INIT_VIDEO) ? SDL_GetClipboardText() : nullptr, SDL_free);
        return text && *text ? std::string(text.get()) : copied;
    });
    provideOutsideScreens();
    providePhotos();
    answer(java::services::clearApplicationData, [](const Args&) -> JavaValue {
        clearAppFiles();
        return JavaValue();
    });
    JavaBridge::getInstance().setLogCalls(true);
}
