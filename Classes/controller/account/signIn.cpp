#include "signIn.h"
#include "Ext/CCCommonUtils.h"
#include "Ext/CCDevice.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/GUI/LayoutView.h"
#include "Ext/GUI/YesNoDialog.h"
#include "Ext/shorthands.h"
#include "controller/city/FunBuildController.h"
#include "controller/core/GameController.h"
#include "controller/platform/AppLibHelper.h"
#include "controller/social/FBUtilies.h"
#include "engine/host/json.h"
#include "engine/scene/scheduler.h"
#include "records/account/notices.h"
#include "records/data.h"
#include "records/social/notices.h"

namespace {

// How the device says that a platform's sign-in has ended. The spelling is its own.
struct PlatformAnswer {
    std::string_view message;
    const char* kind;
    enum End { signedIn, failed, scored } end;
};
constexpr PlatformAnswer platformAnswers[] = {
    {"login_canceled_google", "gp", PlatformAnswer::failed},
    {"login_failed_gamecenter", "gp", PlatformAnswer::failed},
    {"login_failed_google", "gp", PlatformAnswer::failed},
    {"login_failed_oicq", "oicq", PlatformAnswer::failed},
    {"login_failed_weibo", "weibo", PlatformAnswer::failed},
    {"login_sucess_gamecenter", "gp", PlatformAnswer::scored},
    {"login_sucess_google", "gp", PlatformAnswer::signedIn},
    {"login_sucess_oicq", "oicq", PlatformAnswer::signedIn},
    {"login_success_weibo", "weibo", PlatformAnswer::signedIn},
};

class SignIn : public Ref {
public:
    static SignIn& only() {
        static const auto sign = CCSafeObject<SignIn>::adopt(new SignIn);
        return *sign;
    }

    void begin(const AccountKind& kind, std::function<void(const OutsideAccount&)> signedIn) {
        m_kind = &kind;
        m_signedIn = std::move(signedIn);
        auto* bus = CCSafeNotificationCenter::getInstance();
        bus->addObserver(this, &SignIn::onSocialNetwork, notice::networkSignedIn);
        bus->addObserver(this, &SignIn::onPlatform, notice::platformAnswered);
        // The touch that asked for it ends first.
        Scheduler::getInstance().schedule(this, &SignIn::open, 0, 0, 0.01f);
    }

private:
    void open(float) {
        if (!m_kind) return;
        signOut(*m_kind);
        data().supportViewOpened = true;
        if (m_kind->platform >= 0) {
            if (m_kind->platform > 0) game().showWaitInterface();
            CCDevice::login_Platform(m_kind->platform);
        } else if (!FBUtilies::fbLogin()) {
            data().supportViewOpened = false;
            CCCommonUtils::flyHint("", "", lang("107080"), 2);
            end({});
        }
    }

    void onSocialNetwork(Ref*) {
        const auto last = [](const char* key) { return settings().getStringForKey(key); };
        if (m_kind && m_kind->platform < 0)
            end({m_kind,
                 last("tmpFaceBook_uid"),
                 last("tmpFaceBook_Name"),
                 last("tmpFaceBook_email"),
                 settings().getScrambledForKey("tmpFaceBook_token")});
    }

    void onPlatform(Ref* json) {
        const auto* text = dynamic_cast<String*>(json);
        const Value answer = Value::parse(text ? text->str() : "");
        const std::string message = answer["msgId"].asString();
        const auto row = std::ranges::find(platformAnswers, message, &PlatformAnswer::message);
        if (row == std::end(platformAnswers) || !m_kind || m_kind->name != row->kind) return;
        OutsideAccount account{m_kind,
                               answer["userId"].asString(),
                               answer["userName"].asString(),
                               answer["gmail"].asString(),
                               answer["accessToken"].asString()};
        if (row->end == PlatformAnswer::failed) return end({});
        if (message == "login_sucess_google" && account.name.empty()) {
            end({});
            YesNoDialog::showConfirmCloseAllView("login failed google+", "OK");
            return;
        }
        if (!account.id.empty()) {
            settings().setStringForKey(m_kind->lastId, account.id);
            settings().setStringForKey(m_kind->lastName, account.name);
            if (m_kind->name == "gp") settings().setStringForKey("tmpGooglePlay_gmail", account.mail);
            settings().flush();
        }
        end(account);
        if (row->end == PlatformAnswer::scored && !account.id.empty()) AppLibHelper::updatePlatformScore(buildings().getMainCityLv());
    }

    void end(const OutsideAccount& account) {
        CCSafeNotificationCenter::getInstance()->removeAllObserver(this);
        game().removeWaitInterface();
        m_kind = nullptr;
        const auto signedIn = std::exchange(m_signedIn, nullptr);
        if (signedIn && !account.id.empty()) signedIn(account);
    }

    const AccountKind* m_kind = nullptr;
    std::function<void(const OutsideAccount&)> m_signedIn;
};
}

void signIn(const AccountKind& kind, Node* window, std::function<void(const OutsideAccount&)> signedIn) {
    SignIn::only().begin(kind, live(window, std::move(signedIn)));
}

void signOut(const AccountKind& kind) {
    if (kind.platform < 0) {
        // Its kit may have forgotten him since, the settings haven't.
        settings().setScrambledForKey("tmpFaceBook_token", "");
        if (FBUtilies::fbIsLogin()) FBUtilies::fbLogout();
    } else if (CCDevice::isConnected_Platform(kind.platform)) {
        CCDevice::logout_Platform(kind.platform);
    }
}
