// How the connection plugs in.
#include "Ext/GUI/PopupViewController.h"
#include "Ext/GUI/YesNoDialog.h"
#include "Ext/GUI/uiHooks.h"
#include "Ext/utils/utilHooks.h"
#include "NetController.h"
#include "NetControllerAdvanced.h"
#include "commands/core/smallCommands.h"
#include "commands/init/InitCommand.h"
#include "controller/Features.h"
#include "netHooks.h"
#include "records/GlobalData.h"

// There is no way on without an answer, so only its buttons close it.
static Node* ask(const std::string& text, const std::vector<DialogButton>& buttons) {
    Question question;
    question.text = text;
    question.ok = buttons[0].title;
    question.yes = CallFunc::create(buttons[0].action);
    question.mustAnswer = true;
    if (buttons.size() > 1) {
        question.hasCancel = true;
        question.cancel = buttons[1].title;
        question.no = CallFunc::create(buttons[1].action);
    }
    return YesNoDialog::open(question);
}

constexpr InitRow initRows[] = {
    {45,
     "",
     [](Ref*, Dictionary*) {
         if (g_useSmallLogin) DataConfigCommand::skipDataConfigCommand();
     }},
};

constexpr LogoutRow logouts[] = {
    {100, [] { NetControllerAdvanced::purgeShared(); }},
};

void registerNetworkPushes();

void registerNetwork() {
    registerNetworkPushes();
    features::add(initRows);
    features::add(logouts);
    uiHooks().hasNetwork = NetController::isConnectedToNetwork;
    uiHooks().isConnected = [] { return net().isConnected(); };
    utilHooks().serverLog = [](int type, const std::string& text) { (new QHLogCommand(type, text))->sendAndRelease(); };

    NetHooks& dialogs = netHooks();
    dialogs.ask = ask;
    dialogs.isAsking = [] { return dynamic_cast<YesNoDialog*>(popups().getCurrentPopupView()) != nullptr; };
}
