// The game's own account: linking an e-mail address, playing the game that belongs to one, and what becomes of either.
#include "Ext/shorthands.h"
#include "Ext/tell.h"
#include "accountWindows.h"
#include "commands/account/MailAccountCommands.h"
#include "controller/net/PushBase.h"
#include "engine/ui/edit_box.h"
#include "records/account/notices.h"
#include "records/data.h"

static void say(CCLabelVQ* label, const char* key) {
    label->setString(lang(key));
    label->setColor(palette::red);
}

static const char* whyNotPassword(const std::string& password) {  // its length counts bytes
    return password.empty() ? "79010661" : password.size() < 8 || password.size() > 15 ? "79010654" : nullptr;
}

static void keepAddress(const std::string& address) {  // it isn't confirmed yet
    settings().setStringForKey("QJ_Account", address);
    settings().setIntegerForKey("QJ_AccountStatus", 0);
    settings().flush();
}

bool isMailConfirmed() { return settings().getIntegerForKey("QJ_AccountStatus") == 1; }

static bool answersYes(const Dictionary& reply) { return reply.getBool("success"); }

// --- windows that only tell, and lead on. One class for all, by their texts.

struct MailNote {
    const char* name;
    const char* title;
    std::vector<const char*> lines;  // text keys; "{}" is the address
    const char *first, *second;      // buttons; "": none
    void (*onFirst)();
    void (*onSecond)();
};
static void stayHere() {}
enum MailNoteType { kNoteSwitch, kNoteLinked, kNoteReset, kNoteConfirmed, kNoteWarning, kNoteConfirmedAgain };  // as they are listed
static void warnFirst() { openMailNote(kNoteWarning, ""); }
static const std::vector<MailNote>& mailNotes() {
    static const std::vector<MailNote> all = {
        {"QJAcountSwitchView", "79010600", {"79010601"}, "79010603", "79010602", warnFirst, [] { openMailForm(false); }},
        {"QJAcountMsgView.linked", "79010614", {"79010615", "{}"}, "79010616", "", stayHere, nullptr},
        {"QJAcountMsgView.reset", "79010621", {"79010627"}, "79010616", "", stayHere, nullptr},
        {"QJAcountBindSuccessView", "79010621", {"79010622", "79010659", "79010624"}, "79010616", "", stayHere, nullptr},
        {"QJAcountWarningView", "79010635", {"79010636"}, "79010616", "79010612", [] { openMailForm(true); }, stayHere},
        {"QJAcountBindSuccessView.again", "79010621", {"79010622", "79010624"}, "79010616", "", stayHere, nullptr},
    };
    return all;
}

class MailNoteView : public PopupBaseView {
public:
    using PopupBaseView::init;
    static MailNoteView* create(int type, const std::string& address) { return make<MailNoteView>(type, address); }
    bool init(int type, const std::string& address) {
        if (!load("QJAcountNote")) return false;
        closeOutside(m_bg);
        m_note = &mailNotes().at(type);
        m_nameLabel->setString(lang(m_note->title));
        std::string text;
        for (const std::string line : m_note->lines) text += (text.empty() ? "" : "\n\n") + (line == "{}" ? address : lang(line, address));
        m_desLabel->setString(text);
        CCCommonUtils::setButtonTitle(m_okBtn, lang(m_note->first));
        m_cancelBtn->setVisible(*m_note->second);
        if (*m_note->second) CCCommonUtils::setButtonTitle(m_cancelBtn, lang(m_note->second));
        else m_okBtn->setPositionX(m_bg->getContentSize().width / 2);
        return true;
    }

private:
    void onOkBtnClick() { leaveFor(m_note->onFirst); }
    void onCancelBtnClick() { leaveFor(m_note->onSecond); }
    void onClickClose() { closeSelf(); }
    void leaveFor(void (*next)()) {
        closeSelf();
        next();
    }
    BIND_ALL(m_bg, m_nameLabel, m_desLabel, m_okBtn, m_cancelBtn, onOkBtnClick, onCancelBtnClick, onClickClose);
    CCSafeObject<Node> m_bg;
    CCSafeObject<CCLabelVQ> m_nameLabel, m_desLabel;
    CCSafeObject<ControlButton> m_okBtn, m_cancelBtn;
    const MailNote* m_note = nullptr;
};

PopupBaseView* openMailNote(int type, const std::string& address) { return asDialog(MailNoteView::create(type, address)); }

// --- a new password

class QJAcountResetPwdView : public PopupBaseView {
public:
    static QJAcountResetPwdView* create() { return make<QJAcountResetPwdView>(); }
    bool init() override {
        if (!load("QJAcountResetPwdView")) return false;
        closeOutside(m_bg);
        m_addressEdit->setMaxLength(100);
        return true;
    }

private:
    void onOkBtnClick() {
        const std::string address = m_addressEdit->getText();
        if (address.empty()) return say(m_desLabel, "79010662");
        (new QJAcountResetPwdCommand(address))
            ->then(holding(address,
                           [](const std::string& to, const Dictionary& reply) {
                               if (answersYes(reply)) openMailNote(kNoteReset, to);
                           }))
            ->sendAndRelease();
        closeSelf();
    }
    void onClickClose() { closeSelf(); }
    BIND_ALL(m_bg, m_desLabel, m_addressEdit, onOkBtnClick, onClickClose);
    CCSafeObject<Node> m_bg;
    CCSafeObject<CCLabelVQ> m_desLabel;
    CCSafeObject<EditBox> m_addressEdit;
};

// --- address and password

class QJAcountView : public PopupBaseView {
public:
    using PopupBaseView::init;
    static QJAcountView* create(bool signsIn) { return make<QJAcountView>(signsIn); }
    bool init(bool signsIn) {
        if (!load("QJAcountLoginView")) return false;
        closeOutside(m_bg);
        m_signsIn = signsIn;
        m_nameLabel->setString(lang(signsIn ? "79010633" : "79010604"));
        m_desLabel->setString(signsIn ? "" : lang("79010605"));
        m_confirmNode->setVisible(!signsIn);
        m_forgetTouchNode->setVisible(signsIn);
        m_addressEdit->setMaxLength(100);
        for (EditBox* box : {m_pwdEdit.get(), m_pwdConfirmEdit.get()}) {
            box->setMaxLength(20);
            box->setPassword(true);
        }
        CCCommonUtils::setButtonTitle(m_okBtn, lang(signsIn ? "79010634" : "79010613"));
        TapArea::over(m_forgetTouchNode, [] { openDialog(QJAcountResetPwdView::create()); });
        return true;
    }

private:
    void onOkBtnClick() {
        const std::string address = m_addressEdit->getText(), password = m_pwdEdit->getText();
        if (address.empty()) return say(m_desLabel, "79010662");
        if (const char* why = whyNotPassword(password)) return say(m_desLabel, why);
        if (!m_signsIn && password != m_pwdConfirmEdit->getText()) return say(m_desLabel, "79010667");
        if (m_signsIn) {
            (new QJAcountLoginCommand(address, password))->sendAndRelease();
            return closeSelf();
        }
        (new QJAcountBindCommand(address, password))
            ->busy(m_okBtn)
            ->then(this,
                   [this, address](const Dictionary& reply) {
                       if (!answersYes(reply)) return;
                       keepAddress(address);
                       closeSelf();
                       openMailNote(kNoteLinked, address);
                   })
            ->sendAndRelease();
    }
    void onClickClose() { closeSelf(); }
    BIND_ALL(m_bg, m_nameLabel, m_desLabel, m_confirmNode, m_forgetTouchNode, m_addressEdit, m_pwdEdit, m_pwdConfirmEdit, m_okBtn,
             onOkBtnClick, onClickClose);
    CCSafeObject<Node> m_bg, m_confirmNode, m_forgetTouchNode;
    CCSafeObject<CCLabelVQ> m_nameLabel, m_desLabel;
    CCSafeObject<EditBox> m_addressEdit, m_pwdEdit, m_pwdConfirmEdit;
    CCSafeObject<ControlButton> m_okBtn;
    bool m_signsIn = false;
};

PopupBaseView* openMailForm(bool signsIn) { return asDialog(QJAcountView::create(signsIn)); }

// --- another address: first that, then the password

class QJAcountChangeEmailView : public PopupBaseView {
public:
    static QJAcountChangeEmailView* create() { return make<QJAcountChangeEmailView>(); }
    bool init() override {
        if (!load("QJAcountChangeEmailView")) return false;
        m_addressEdit->setMaxLength(100);
        m_pwdEdit->setMaxLength(20);
        m_pwdEdit->setPassword(true);
        askForPassword(false);
        return true;
    }
    void onShown() override { setTitleName(lang("79010645")); }

private:
    void askForPassword(bool now) {
        m_inputPwdNode->setVisible(now);
        m_addressEdit->setEnabled(!now);
        m_changeBtn->setEnabled(!now);
        m_pwdEdit->setText("");
        if (!now) return;
        m_pwdDes->setString(lang("79010648"));
        m_pwdDes->setColor(palette::bone);
    }
    void onChangeClick() {
        if (m_addressEdit->getText().empty()) say(m_desLabel, "79010662");
        else askForPassword(true);
    }
    void onClickClose() { askForPassword(false); }
    void onCommitBtnClick() {
        const std::string address = m_addressEdit->getText(), password = m_pwdEdit->getText();
        if (password.empty()) return say(m_pwdDes, "79010661");
        if (const char* why = whyNotPassword(password)) return say(m_desLabel, why);
        askForPassword(false);
        (new QJAcountChangeEmailCommand(address, password))
            ->busy(m_changeBtn)
            ->then(this,
                   [this, address](const Dictionary& reply) {
                       if (reply.getInt("status") == 2) return tellText("passsword error!");
                       if (!answersYes(reply)) return;
                       keepAddress(address);
                       closeSelf();
                       openMailNote(kNoteLinked, address);
                   })
            ->sendAndRelease();
    }
    BIND_ALL(m_desLabel, m_pwdDes, m_inputPwdNode, m_addressEdit, m_pwdEdit, m_changeBtn, onChangeClick, onClickClose, onCommitBtnClick);
    CCSafeObject<CCLabelVQ> m_desLabel, m_pwdDes;
    CCSafeObject<Node> m_inputPwdNode;
    CCSafeObject<EditBox> m_addressEdit, m_pwdEdit;
    CCSafeObject<ControlButton> m_changeBtn;
};

class QJAccountInfoView : public PopupBaseView {
public:
    static QJAccountInfoView* create() { return make<QJAccountInfoView>(); }
    bool init() override { return load("QJAccountInfoView"); }
    void onShown() override {
        setTitleName(lang("79010600"));
        const bool isConfirmed = isMailConfirmed();
        m_name->setString(player().name);
        m_email->setString(settings().getStringForKey("QJ_Account"));
        m_status->setString(lang(isConfirmed ? "79010664" : "79010665"));
        m_status->setColor(isConfirmed ? palette::green : palette::amber);
        m_desLabel->setString(lang(isConfirmed ? "79010696" : "79010681"));
        m_changeEmailBtn->setVisible(!isConfirmed);
    }

private:
    void onChangeEmailClick() { openPanel(QJAcountChangeEmailView::create()); }
    BIND_ALL(m_name, m_email, m_status, m_desLabel, m_changeEmailBtn, onChangeEmailClick);
    CCSafeObject<CCLabelVQTTF> m_name, m_email;
    CCSafeObject<CCLabelVQ> m_status, m_desLabel;
    CCSafeObject<ControlButton> m_changeEmailBtn;
};

PopupBaseView* openMailAccount() {
    return settings().getStringForKey("QJ_Account").empty() ? openMailNote(kNoteSwitch, "") : asPanel(QJAccountInfoView::create());
}

// --- the server says that the address has been confirmed

static void onAddressConfirmed(Dictionary* params) {
    if (const std::string error = params->getString("errorCode"); !error.empty()) return toast(error);
    settings().setIntegerForKey("QJ_AccountStatus", 1);
    settings().flush();
    postNotification(notice::accountLinked);
    const bool isRewarded = params->getInt("reward") == 1;
    if (isRewarded) player().bindFlag = true;
    openMailNote(isRewarded ? kNoteConfirmed : kNoteConfirmedAgain, "");
}
extern const PushRow mailAccountPush = {"qj.account.mailconfirmed", withParams<onAddressConfirmed>};

static PopupBaseView* sampleAddress() {
    keepAddress("marguerite@example.org");
    return asPanel(QJAccountInfoView::create());
}

extern const std::vector<WindowRow> mailAccountWindowRows = {
    {"QJAccountInfoView", sampleAddress},
    {"QJAcountBindSuccessView", [] { return openMailNote(kNoteConfirmed, ""); }},
    {"QJAcountChangeEmailView", [] { return asPanel(QJAcountChangeEmailView::create()); }},
    {"QJAcountMsgView", [] { return openMailNote(kNoteLinked, "marguerite@example.org"); }},
    {"QJAcountMsgView.reset", [] { return openMailNote(kNoteReset, "marguerite@example.org"); }},
    {"QJAcountResetPwdView", [] { return asDialog(QJAcountResetPwdView::create()); }},
    {"QJAcountSwitchView", [] { return openMailNote(kNoteSwitch, ""); }},
    {"QJAcountView", [] { return openMailForm(false); }},
    {"QJAcountView.signIn", [] { return openMailForm(true); }},
    {"QJAcountWarningView", [] { return openMailNote(kNoteWarning, ""); }},
};
