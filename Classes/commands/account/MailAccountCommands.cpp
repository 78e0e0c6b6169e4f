#include "MailAccountCommands.h"
#include "Ext/CCCommonUtils.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/GUI/YesNoDialog.h"
#include "Ext/ciphers.h"
#include "Ext/shorthands.h"
#include "Ext/tell.h"
#include "controller/account/accountSwitch.h"
#include "records/account/notices.h"
#include "records/data.h"

static std::string enciphered(const std::string& password) { return AesEncryptor(player().uid).EncryptString(password); }

QJAcountBindCommand::QJAcountBindCommand(const std::string& address, const std::string& password) : CommandBase("qj.account.bind") {
    putParam("userName", address);
    putParam("pwd", enciphered(password));
    m_errors = Errors::hint;
}

QJAcountChangeEmailCommand::QJAcountChangeEmailCommand(const std::string& newAddress, const std::string& password)
    : CommandBase("qj.account.changemail") {
    putParam("newEmail", newAddress);
    putParam("pwd", enciphered(password));
    m_errors = Errors::hint;
}

QJAcountLoginCommand::QJAcountLoginCommand(const std::string& address, const std::string& password)
    : CommandBase("qj.account.login"), m_address(address) {
    putParam("userName", address);
    putParam("pwd", enciphered(password));
    withSpinner()->askAgain();
}

static void calledOff() { postNotification(notice::linkCancelled, String::create("qj")); }
void QJAcountLoginCommand::undo() { calledOff(); }

bool QJAcountLoginCommand::handleRecieve(Dictionary* reply) {
    const Dictionary* params = reply->getDictionary("params");
    if (params && !params->getString("errorCode").empty()) dealErrorAction(*params);
    return CommandBase::handleRecieve(reply);
}

void QJAcountLoginCommand::dealErrorAction(const Dictionary& refusal) {
    const std::string error = refusal.getString("errorCode");
    if (error != "E100200" && error != "105275") return;  // the usual dialog tells it
    m_errors = Errors::none;
    if (error == "E100200") tellBannedGame(refusal);
    else tell("105275", lang("TQ Account"));
}

void QJAcountLoginCommand::onReply(const Dictionary& params) {
    if (const int status = params.getInt("status"); status && params.getString("gameUid").empty()) return tellMailStatus(status);
    if (params.getString("gameUid").empty()) {
        YesNoDialog::show(lang("105299"));
        return calledOff();
    }
    const FoundGame game = FoundGame::from(params);
    const auto remember = [address = m_address] {
        forgetSocialLogin();
        settings().setStringForKey("QJ_Account", address);
    };
    askTo(game.offer(), [=] { askOnceMore("105294", [=] { switchTo(game, remember, calledOff); }, calledOff); }, calledOff);
}
