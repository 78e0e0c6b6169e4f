#include "linking.h"
#include "Ext/CCCommonUtils.h"
#include "FBUtilies.h"
#include "commands/account/LinkCommands.h"
#include "controller/account/signIn.h"
#include "records/social/OutsideFriends.h"

void refuseOtherAccount() {
    constexpr int kTrouble = 2;
    CCCommonUtils::flyHint("", "", lang("107078"), kTrouble);
    FBUtilies::fbLogout();
}

void linkOutsideAccount(Node* window, std::function<void()> linked) {
    signIn(accountKind("fb"), window, [window, linked = std::move(linked)](const OutsideAccount& account) {
        if (const std::string known = linkedOutsideId(); !known.empty()) return known == account.id ? linked() : refuseOtherAccount();
        (new UserBindCommand(account, UserBindCommand::link))
            ->then(window,
                   [linked] {
                       if (!linkedOutsideId().empty()) linked();  // it may belong to another game
                   })
            ->sendAndRelease();
    });
}
