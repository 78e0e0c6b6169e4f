// How the loading scene plugs in, and how connection and login speak to the player.
#include "Ext/CCCommonUtils.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/GUI/YesNoDialog.h"
#include "LoadingFlow.h"
#include "LoadingScene.h"
#include "SceneTransition.h"
#include "commands/net/LogoutCommand.h"
#include "controller/platform/ECServiceNative.h"
#include "controller/core/GameController.h"
#include "controller/net/NetController.h"
#include "controller/net/netHooks.h"
#include "engine/base/convert.h"
#include "engine/host/settings.h"
#include "records/account/AccountStore.h"
#include "records/GlobalData.h"
#include "records/core/gameHooks.h"

constexpr SceneRow scenes[] = {
    {0, [](const SceneRequest&) -> Node* { return LoadingScene::create(); }, false, false, nullptr},
};

static void beginAnew() {
    AccountStore::forgetPlayer();
    if (g_isInLoadingScene) postNotification("msg_onRelogin");
    else LogoutCommand::reloadNow();
}

static void quit() { GameController::getInstance()->quitGame(); }

// "TITLE|TEXT", or only a text.
static void showAnnouncement(const std::string& message) {
    if (netHooks().isAsking()) return;
    const std::string text = message.empty() ? lang("E100069") : replaceAll(message, "|", "\n");
    netHooks().ask(text, {{lang("170828"), quit}, {lang("170829"), [] { CCCommonUtils::showSingleFAQ("8720"); }}});
}

// "4;END;LEVEL;NAME", the end in milliseconds, or a number that no clock will reach.
static void showBan(const std::string& reason) {
    constexpr const char* kForGood = "9223372036854775806";
    std::string text = lang("170817") + "\n" + lang("170830");
    if (const auto parts = splitText(reason, ";"); parts.size() == 4) {
        text += "\n" + lang("170822") +
                (parts[1] == kForGood ? lang("171306") : CCCommonUtils::timeStampToDate(long(toDouble(parts[1]) / 1000)));
        text += "\n" + lang("170818") + std::string(parts[3]) + "\n" + lang("105298") + std::string(parts[2]);
    }
    text += "\n" + lang("108755") + serverIdOfZone(NetController::shared()->getZone());
    if (!g_isInLoadingScene) NetController::shared()->setIsLogout(true);  // the city behind it is dead
    netHooks().ask(text, {{lang("105260"), quit}, {lang("105263"), beginAnew}});
}

void showTerms(const std::vector<std::string>& service, const std::vector<std::string>& privacy) {
    const auto accept = [] {
        UserDefault::getInstance().setStringForKey("service_terms_check", "1");
        UserDefault::getInstance().flush();
    };
    netHooks().ask(fmt::format("{}", fmt::join(service, "\n")),
                   {{lang("confirm"), [=] { netHooks().ask(fmt::format("{}", fmt::join(privacy, "\n")), {{lang("confirm"), accept}}); }}});
}

void registerLoading() {
    features::add(scenes);
    NetHooks& hooks = netHooks();
    hooks.showAnnouncement = showAnnouncement;
    hooks.showBan = showBan;
    gameHooks().startTransition = [](const SceneRequest& request, bool save, bool cleanUp, bool animated, int extra) {
        if (auto* transition = SceneTransition::createTransition(request, save, cleanUp, animated, extra)) transition->start();
    };
    gameHooks().abandonTransition = SceneTransition::abandon;
}
