// Each request of the account's windows refused and lost: the player is told, no spinner stays, and he is who he was.
#include "tests/mishaps.h"
#include "Ext/shorthands.h"
#include "quickPasswords.h"
#include "records/account/AccountStore.h"
#include "records/account/accountKinds.h"
#include "records/data.h"
#include "tests/game.h"
#include "tests/test.h"

TEST_CASE("a request of the account's windows that fails changes nothing") {
    const struct {
        const char *name, *story;
    } stories[] = {
        {"a flag", "open LanguageSettingView.flags; wait 0.6; tap choice:AE; until YesNoDialog 3; wait 0.3; tap m_btnOk; wait 1"},
        {"a name", "server item 200021 1; open ChangeNickNameView; wait 0.3; tap m_nameEdit; type Margot\\n; wait 1; tap m_okBtn; wait 1"},
        {"linking an address",
         "open QJAcountView; wait 0.3; tap m_addressEdit; type me@example.org\\n; tap m_pwdEdit; type rainy-days\\n; tap m_pwdConfirmEdit; "
         "type rainy-days\\n; tap m_okBtn; wait 1"},
        {"signing in with one",
         "open QJAcountView.signIn; wait 0.3; tap m_addressEdit; type me@example.org\\n; tap m_pwdEdit; type rainy-days\\n; tap m_loginBtn; "
         "wait 1"},
        {"a new password", "open QJAcountResetPwdView; wait 0.3; tap m_addressEdit; type me@example.org\\n; tap m_okBtn; wait 1"},
        {"unlinking", "open RelieveBindView; wait 0.6; tap m_facebookNode; until WarningView 3; tap m_okBtn; wait 1"},
        {"testers' questions", "server feedback 24; open TestFeedBackView; wait 1"},
    };
    const QuickPasswords quick;
    for (auto& row : stories) {
        INFO(row.name);
        replayWithMishaps({.level = 5}, row.story, [&](Game&, const Mishap& mishap) {
            CHECK((mishap.isLost || mishap.wasTold));
            CHECK(AccountStore::load().uid == "1001");
            CHECK(data().playerInfo->name == "Commander1001");
            CHECK(data().playerInfo->countryFlag != "AE");
            CHECK(settings().getStringForKey("QJ_Account") == "");
            // The sample's link is only the client's: after a lost answer the server's word holds.
            if (mishap.request == "bind.cancel" && !mishap.isLost) CHECK(linkedId(accountKind("fb")) == "fb70001");
        });
    }
}
