#include "LinkCommands.h"
#include "Ext/CCCommonUtils.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/GUI/YesNoDialog.h"
#include "Ext/shorthands.h"
#include "Ext/tell.h"
#include "controller/account/accountSwitch.h"
#include "controller/account/signIn.h"
#include "controller/social/FBUtilies.h"
#include "engine/base/convert.h"
#include "records/account/notices.h"
#include "records/data.h"

UserBindCommand::UserBindCommand(const OutsideAccount& account, Type type) : CommandBase("user.bind"), m_account(account), m_type(type) {
    // The server looks for all of them.
    for (const char* field : {"googlePlay",
                              "gmail",
                              "facebook",
                              "fbEmail",
                              "deviceId",
                              "mail",
                              "pass",
                              "googleAccountName",
                              "facebookAccountName",
                              "accessToken",
                              "oicq",
                              "oicqName",
                              "weibo",
                              "weiboName"})
        putParam(field, "");
    putParam("optType", int(type));
    const AccountKind& kind = *account.kind;
    putParam(kind.idField, account.id);
    if (kind.sendsName) putParam(kind.nameField, account.name);
    if (*kind.mailField) putParam(kind.mailField, account.mail);
    putParam("accessToken", account.token);
    m_spinner = true;
    if (type == change) askAgain();
}

// Whoever was signed in for it is so no more.
static void cancelled(const std::string& name) {
    const auto kind = std::ranges::find(accountKinds, std::string_view(name), &AccountKind::name);
    if (kind != std::end(accountKinds)) signOut(*kind);
    postNotification(notice::linkCancelled, String::create(name));
}

void UserBindCommand::undo() { cancelled(std::string(m_account.kind->name)); }

bool UserBindCommand::handleRecieve(Dictionary* reply) {
    const Dictionary* params = reply->getDictionary("params");
    if (params && !params->getString("errorCode").empty()) tellRefusal(*params);
    return CommandBase::handleRecieve(reply);
}

void UserBindCommand::tellRefusal(const Dictionary& params) {
    m_errors = Errors::none;  // it has words of its own
    if (params.getString("errorCode") == "E100200") tellBannedGame(params);
    else tellText(m_type == change ? lang("105275", lang(m_account.kind->label)) : lang("105291"));
}

void UserBindCommand::onReply(const Dictionary& params) {
    if (!params.getString("gameUid").empty()) return offerGame(params);
    if (const int status = params.getInt("status")) return tellMailStatus(status);
    if (m_type == change) {
        YesNoDialog::show(lang("105299"));
        return undo();
    }
    rememberLink(*m_account.kind, m_account.id, m_account.name);
    player().bindFlag = true;
    toast("105290");
    postNotification(notice::accountLinked);
    if (m_account.kind->name == "fb") FBUtilies::getAppRequestList();
}

void UserBindCommand::offerGame(const Dictionary& params) {
    const FoundGame game = FoundGame::from(params);
    const std::string kind(m_account.kind->name);
    const auto giveUp = [kind] { cancelled(kind); };
    const auto remember = [account = m_account] {
        if (account.kind->name != "fb") forgetSocialLogin();
        rememberLink(*account.kind, account.id, account.name);
    };
    const auto goThere = [=] { askOnceMore("105294", [=] { switchTo(game, remember, giveUp); }, giveUp); };
    if (m_type == change) return askTo(game.offer(), goThere, giveUp);
    const auto moveHere = [account = m_account] { (new UserBindCommand(account, move))->sendAndRelease(); };
    const auto askToMove = [=, asks = m_type == link] {
        if (asks) askOnceMore("105279", moveHere, giveUp);
        else moveHere();
    };
    YesNoDialog::open({.text = game.offer(),
                       .ok = lang("101302"),
                       .cancel = lang("101300"),
                       .hasCancel = true,
                       .yes = CallFunc::create(goThere),
                       .no = CallFunc::create(askToMove),
                       .closed = CallFunc::create(giveUp),
                       .offersTwoWays = true});
}

// --- unlinking

UserBindCancelCommand::UserBindCancelCommand(const std::string& type) : CommandBase("bind.cancel"), m_type(type) {
    putParam("type", type);
    m_spinner = true;
}

void UserBindCancelCommand::onReply(const Dictionary&) {
    toast("105293");
    // The game centre's stands where the other store's does.
    const std::string type = m_type == "4" ? "2" : m_type;
    const auto kind = std::ranges::find_if(accountKinds, [&](const AccountKind& each) { return type == each.cancelCode; });
    if (kind != std::end(accountKinds)) {
        rememberLink(*kind, "", "");
        cancelled(std::string(kind->name));
        return;
    }
    constexpr std::pair<const char*, std::pair<const char*, const char*>> others[] = {{"0", {"device_uid", "de"}},
                                                                                      {"3", {"custom_uid", "cu"}}};
    for (auto& [code, forgotten] : others) {
        if (type != code) continue;
        settings().setStringForKey(forgotten.first, "");
        settings().flush();
        cancelled(forgotten.second);
    }
}

void UpdateGoogleName::onReply(const Dictionary& params) {
    const std::string name = params.getString("newName");
    settings().setStringForKey("googleName", name);
    settings().flush();
    if (!name.empty()) player().name = player().nickName = name;
}
