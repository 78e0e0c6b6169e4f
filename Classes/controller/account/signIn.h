#pragma once
// One way to sign in to an outside account of any kind, for all windows:
//
//     signIn(accountKind("fb"), this, [](const OutsideAccount& account) {
//         (new UserBindCommand(account, UserBindCommand::link))->sendAndRelease();
//     });
//
// It ends outside of the game, in a screen of that kind's own, or never. Only the window that began hears of it, while it lives; who
// begins another one first gives it up.
#include "engine/fwd.h"
#include "records/account/accountKinds.h"
#include <functional>

void signIn(const AccountKind& kind, Node* window, std::function<void(const OutsideAccount&)> signedIn);
void signOut(const AccountKind& kind);
