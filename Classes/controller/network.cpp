// How the connection plugs in.
#include "Ext/GUI/PopupViewController.h"
#include "Ext/GUI/YesNoDialog.h"
#include "NetController.h"
#include "PushBase.h"
#include "commands/InitCommand.h"
#include "commands/LogoutCommand.h"
#include "netHooks.h"
#include "records/gameHooks.h"

// A single button is the only way on, so closing the box counts as pressing it.
static void ask(const std::string& text, const std::vector<DialogButton>& buttons) {
    Question question;
    question.text = text;
    question.ok = buttons[0].title;
    question.yes = CallFunc::create(buttons[0].action);
    if (buttons.size() == 1) {
        question.closed = question.yes;
    } else {
        question.hasCancel = true;
        question.cancel = buttons[1].title;
        question.no = CallFunc::create(buttons[1].action);
    }
    YesNoDialog::open(question);
}

void registerNetworkPushes();

void registerNetwork() {
    registerNetworkPushes();
    GameHooks& hooks = gameHooks();
    hooks.clearRequests = [] { NetController::shared()->clearRequestQueue(); };
    hooks.connect = [] { NetController::shared()->connect(); };
    hooks.countConnectError = [] { NetController::shared()->countConnectError(); };
    hooks.disconnect = [] { NetController::shared()->disconnect(); };
    hooks.handlePush = PushBase::handleResponse;
    hooks.isConnected = [] { return NetController::shared()->isConnected(); };
    hooks.logout = LogoutCommand::reloadNow;
    hooks.port = [] { return NetController::shared()->getPort(); };
    hooks.setPort = [](int port) { NetController::shared()->setPort(port); };
    hooks.sendInit = [] { (new InitCommand)->sendAndRelease(); };

    NetHooks& dialogs = netHooks();
    dialogs.ask = ask;
    dialogs.isAsking = [] { return dynamic_cast<YesNoDialog*>(PopupViewController::getInstance()->getCurrentPopupView()) != nullptr; };
}
