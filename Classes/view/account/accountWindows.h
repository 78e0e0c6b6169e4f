#pragma once
// What the account's windows share.
#include "Ext/GUI/InputFieldMultiLine.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/GUI/screenOwner.h"
#include "controller/Features.h"
#include "records/account/accountKinds.h"
#include "view/account/account.h"
#include "view/kit/kit.h"

// Before a step that can lose a game. The texts are no keys. With a `button` there is no other one.
PopupBaseView* warn(const std::string& title, const std::string& text, std::function<void()> yes = nullptr, const std::string& button = "");

bool isOffered(const AccountKind& kind, bool whenQuitting = false);  // in this store and language
void linkAccount(const AccountKind& kind, Node* window);             // signs in, and links who did

PopupBaseView* openMailForm(bool signsIn);  // else it links an address
PopupBaseView* openMailAccount();           // the address that is linked, or the way to link one
PopupBaseView* openServerChoice();
PopupBaseView* openServerSwitch(bool beforeLogin);
PopupBaseView* openAgentModes();
PopupBaseView* openNoticeSettings();
PopupBaseView* openGameSettings();
