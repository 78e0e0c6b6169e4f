#pragma once
// Leads this device to another game of its player, found by an outside account or an e-mail address. It is asked twice, for the game
// that is played now may be lost by it. Every change of player ends here.
#include "engine/fwd.h"
#include "records/account/AccountStore.h"
#include <functional>

struct FoundGame {
    Account account;
    std::string commander, level;
    static FoundGame from(const Dictionary& reply);
    std::string offer() const;  // who plays it
};

// Two buttons, one of which must be pressed.
void askTo(const std::string& text, std::function<void()> yes, std::function<void()> no);
// The second question comes a moment after the first, which would else be answered by the same finger.
void askOnceMore(const char* key, std::function<void()> yes, std::function<void()> no);
// `before` remembers what led there, and forgets other sign-ins. A game without a server that can be reached switches nothing.
void switchTo(const FoundGame& game, const std::function<void()>& before, const std::function<void()>& failed);
void reloadAs(const Account& account);  // at once, without a question

void tellBannedGame(const Dictionary& refusal);
void tellMailStatus(int status);  // of an e-mail address that couldn't be used
void forgetSocialLogin();         // before another player comes
