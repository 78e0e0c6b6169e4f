#include "accountSwitch.h"
#include "Ext/CCCommonUtils.h"
#include "Ext/CCDevice.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/GUI/YesNoDialog.h"
#include "Ext/shorthands.h"
#include "Ext/tell.h"
#include "commands/core/smallCommands.h"
#include "commands/net/LogoutCommand.h"
#include "controller/chat/ChatServiceNative.h"
#include "controller/net/NetController.h"
#include "controller/social/FBUtilies.h"
#include "engine/scene/scheduler.h"
#include "records/account/notices.h"
#include "records/data.h"

FoundGame FoundGame::from(const Dictionary& reply) {
    const std::string zone = reply.getString("zone");
    return {{reply.getString("gameUid"), reply.getString("uuid"), serverIdOfZone(zone), reply.getString("ip"), zone, reply.getInt("port")},
            reply.getString("gameUserName"),
            reply.getString("gameUserLevel")};
}

static std::string whoPlays(const std::string& commander, const std::string& level) {
    constexpr const char* kIndent = "          ";
    return fmt::format("\n{0}{1}  {2}\n{0}{3}  {4}\n", kIndent, lang("105297"), commander, lang("105298"), level);
}

std::string FoundGame::offer() const { return lang("105296") + whoPlays(commander, level) + lang("105286") + "\n"; }

void askTo(const std::string& text, std::function<void()> yes, std::function<void()> no) {
    YesNoDialog::open({.text = text,
                       .hasCancel = true,
                       .yes = CallFunc::create(std::move(yes)),
                       .no = CallFunc::create(std::move(no)),
                       .mustAnswer = true});
}

void askOnceMore(const char* key, std::function<void()> yes, std::function<void()> no) {
    Scheduler::getInstance().schedule(GlobalData::shared(), "askOnceMore", [=](float) { askTo(lang(key), yes, no); }, 0, 0, 1);
}

void switchTo(const FoundGame& game, const std::function<void()>& before, const std::function<void()>& failed) {
    if (!game.account.leadsToPlayer()) {
        tell("E100048");
        return failed();
    }
    before();
    reloadAs(game.account);
}

void reloadAs(const Account& account) {
    AccountStore::save(account);
    settings().setStringForKey("nextUpdateHeadPicTime", "");  // that was the other one's
    CCDevice::cancelNotice(CCDevice::kAllNotices);
    ChatServiceNative::changeGameUid();
    (new QuietCommand("user.clean.post"))->sendAndRelease();
    net().setServer(account);
    net().disconnect();
    LogoutCommand::reloadNow(true);
}

void tellBannedGame(const Dictionary& refusal) {
    YesNoDialog::show("Your account has been banned!" + whoPlays(refusal.getString("gameUserName"), refusal.getString("gameUserLevel")));
}

void tellMailStatus(int status) {
    settings().setStringForKey("custom_uid", "");
    settings().flush();
    if (status != 1 && status != 2) return;
    tellText(status == 1 ? "email not confirm!" : "passsword error!");
    postNotification(notice::accountLinked);
}

void forgetSocialLogin() {
    settings().setScrambledForKey("tmpFaceBook_token", "");
    if (FBUtilies::fbIsLogin()) {
        FBUtilies::fbLogout();
        settings().setIntegerForKey("fun_build_main_level", 0);
    }
    settings().flush();
}
