// The game's own account: linking an e-mail address, playing the game that belongs to one, and what becomes of either.
#include "Ext/shorthands.h"
#include "Ext/tell.h"
#include "accountWindows.h"
#include "commands/account/MailAccountCommands.h"
#include "engine/ui/edit_box.h"
#include "records/account/notices.h"
#include "records/data.h"
#include "view/kit/draft.h"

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

static std::string ownAddress() { return settings().getStringForKey("QJ_Account"); }
static bool answersYes(const Dictionary& reply) { return reply.getBool("success"); }

// --- windows that only tell, and lead on

class MailNoteView : public PopupBaseView {
protected:
    bool loadNote(const char* layout) {
        if (!load(layout)) return false;
        closeOutside(m_bg);
        return true;
    }
    void bindLayout(const Layout& layout) override { BIND_MEMBERS(m_bg, onClickClose); }
    void onClickClose() { closeSelf(); }
    CCSafeObject<Node> m_bg;
};

class QJAcountWarningView : public MailNoteView {
public:
    static QJAcountWarningView* create() { return make<QJAcountWarningView>(); }
    bool init() override { return loadNote("QJAcountWarningView"); }

private:
    void bindLayout(const Layout& layout) override {
        MailNoteView::bindLayout(layout);
        BIND_MEMBERS(onOkBtnClick, onCancelBtnClick);
    }
    void onOkBtnClick() {
        closeSelf();
        openMailForm(true);
    }
    void onCancelBtnClick() { closeSelf(); }
};

class QJAcountSwitchView : public MailNoteView {
public:
    static QJAcountSwitchView* create() { return make<QJAcountSwitchView>(); }
    bool init() override { return loadNote("QJAcountSwitchView"); }

private:
    void bindLayout(const Layout& layout) override {
        MailNoteView::bindLayout(layout);
        BIND_MEMBERS(onLoginBtnClick, onNewBtnClick);
    }
    void onLoginBtnClick() {
        closeSelf();
        openDialog(QJAcountWarningView::create());
    }
    void onNewBtnClick() {
        closeSelf();
        openMailForm(false);
    }
};

class QJAcountMsgView : public MailNoteView {
public:
    enum Type { linked = 1, reset = 2 };
    using PopupBaseView::init;
    static QJAcountMsgView* create(Type type, const std::string& address) { return make<QJAcountMsgView>(type, address); }
    bool init(Type type, const std::string& address) {
        if (!loadNote("QJAcountNormalView")) return false;
        const bool isLinked = type == linked;
        m_nameLabel->setString(lang(isLinked ? "79010614" : "79010621"));
        m_label1->setString(isLinked ? lang("79010615") : "");
        m_label2->setString(isLinked ? "" : lang("79010627", address));
        m_label3->setString(isLinked ? address : "");
        return true;
    }

private:
    void bindLayout(const Layout& layout) override {
        MailNoteView::bindLayout(layout);
        BIND_MEMBERS(m_nameLabel, m_label1, m_label2, m_label3, onFuncBtnClick);
    }
    void onFuncBtnClick() { closeSelf(); }
    CCSafeObject<CCLabelVQ> m_nameLabel, m_label1, m_label2, m_label3;
};
static void tellSent(QJAcountMsgView::Type type, const std::string& address) { openDialog(QJAcountMsgView::create(type, address)); }

class QJAcountBindSuccessView : public MailNoteView {
public:
    using PopupBaseView::init;
    static QJAcountBindSuccessView* create(bool isRewarded) { return make<QJAcountBindSuccessView>(isRewarded); }
    bool init(bool isRewarded) {
        if (!loadNote("QJAcountBindSuccessView")) return false;
        m_label2->setVisible(isRewarded);
        return true;
    }

private:
    void bindLayout(const Layout& layout) override {
        MailNoteView::bindLayout(layout);
        BIND_MEMBERS(m_label2, onOkBtnClick);
    }
    void onOkBtnClick() { closeSelf(); }
    CCSafeObject<CCLabelVQ> m_label2;
};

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
                               if (answersYes(reply)) tellSent(QJAcountMsgView::reset, to);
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
        if (!signsIn) closeOnceChanged(ownAddress);
        m_nameLabel->setString(lang(signsIn ? "79010633" : "79010604"));
        if (!signsIn) m_desLabel->setString(lang("79010605"));
        for (Node* node : std::initializer_list<Node*>{m_pwdConfirmLabel, m_pwdConfirmNode, m_okBtn, m_cancelBtn})
            node->setVisible(!signsIn);
        for (Node* node : std::initializer_list<Node*>{m_forgetTouchNode, m_loginBtn}) node->setVisible(signsIn);
        m_addressEdit->setMaxLength(100);
        keepDraft(m_addressEdit, "address");  // he may look up his password in another app
        for (EditBox* box : {m_pwdEdit.get(), m_pwdConfirmEdit.get()}) {
            box->setMaxLength(20);
            box->setPassword(true);
        }
        TapArea::over(m_forgetTouchNode, [] { openDialog(QJAcountResetPwdView::create()); });
        return true;
    }

private:
    void onOkBtnClick() {
        const std::string address = m_addressEdit->getText(), password = m_pwdEdit->getText();
        m_desLabel->setString("");  // what it found wrong may be right now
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
                       tellSent(QJAcountMsgView::linked, address);
                   })
            ->sendAndRelease();
    }
    void onLoginBtnClick() { onOkBtnClick(); }
    void onCancelBtnClick() { closeSelf(); }
    void onClickClose() { closeSelf(); }
    BIND_ALL(m_bg, m_nameLabel, m_desLabel, m_pwdConfirmLabel, m_pwdConfirmNode, m_forgetTouchNode, m_addressEdit, m_pwdEdit,
             m_pwdConfirmEdit, m_okBtn, m_cancelBtn, m_loginBtn, onOkBtnClick, onCancelBtnClick, onLoginBtnClick, onClickClose);
    CCSafeObject<Node> m_bg, m_pwdConfirmNode, m_forgetTouchNode;
    CCSafeObject<CCLabelVQ> m_nameLabel, m_desLabel, m_pwdConfirmLabel;
    CCSafeObject<EditBox> m_addressEdit, m_pwdEdit, m_pwdConfirmEdit;
    CCSafeObject<ControlButton> m_okBtn, m_cancelBtn, m_loginBtn;
    bool m_signsIn = false;
};

PopupBaseView* openMailForm(bool signsIn) { return asDialog(QJAcountView::create(signsIn)); }

// --- another address: first that, then the password

class QJAcountChangeEmailView : public PopupBaseView {
public:
    static QJAcountChangeEmailView* create() { return make<QJAcountChangeEmailView>(); }
    bool init() override {
        if (!load("QJAcountChangeEmailView")) return false;
        closeOnceChanged(ownAddress);
        m_addressEdit->setMaxLength(100);
        m_pwdEdit->setMaxLength(20);
        m_pwdEdit->setPassword(true);
        askForPassword(false);
        return true;
    }
    void onShown() override { setTitleName(lang("79010645")); }

private:
    void askForPassword(bool now) {
        m_colorlayer->setVisible(now);
        m_inputPwdNode->setVisible(now);
        m_addressEdit->setEnabled(!now);
        m_changeBtn->setEnabled(!now);
        m_pwdEdit->setText("");
        m_desLabel->setString(now ? "" : lang("79010646"));
        m_pwdDes->setString(lang("79010648"));
        for (CCLabelVQ* label : {m_desLabel.get(), m_pwdDes.get()}) label->setColor(palette::bone);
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
                       if (reply.getInt("status") == 2) return tell("mail_password_wrong");
                       if (!answersYes(reply)) return;
                       keepAddress(address);
                       closeSelf();
                       tellSent(QJAcountMsgView::linked, address);
                   })
            ->sendAndRelease();
    }
    BIND_ALL(m_desLabel, m_pwdDes, m_colorlayer, m_inputPwdNode, m_addressEdit, m_pwdEdit, m_changeBtn, onChangeClick, onClickClose, onCommitBtnClick);
    CCSafeObject<CCLabelVQ> m_desLabel, m_pwdDes;
    CCSafeObject<Node> m_colorlayer, m_inputPwdNode;
    CCSafeObject<EditBox> m_addressEdit, m_pwdEdit;
    CCSafeObject<ControlButton> m_changeBtn;
};

class QJAccountInfoView : public PopupBaseView {
public:
    static QJAccountInfoView* create() { return make<QJAccountInfoView>(); }
    bool init() override {
        m_observers.on(notice::accountLinked, [this] { onShown(); });  // he may have opened the letter meanwhile
        return load("QJAccountInfoView");
    }
    void onShown() override {
        setTitleName(lang("79010600"));
        const bool isConfirmed = isMailConfirmed();
        m_name->setString(player().name);
        m_email->setString(ownAddress());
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
    Observers m_observers{this};
};

PopupBaseView* openMailAccount() {
    return ownAddress().empty() ? asDialog(QJAcountSwitchView::create()) : asPanel(QJAccountInfoView::create());
}

// --- the server says that the address has been confirmed

static void onAddressConfirmed(Dictionary* params) {
    if (const std::string error = params->getString("errorCode"); !error.empty()) return toast(error);
    settings().setIntegerForKey("QJ_AccountStatus", 1);
    settings().flush();
    const bool isRewarded = params->getInt("reward") == 1;
    if (isRewarded) player().bindFlag = true;
    postNotification(notice::accountLinked);
    openDialog(QJAcountBindSuccessView::create(isRewarded));
}
extern const PushRow mailAccountPush = {"qj.account.mailconfirmed", onAddressConfirmed};

static PopupBaseView* sampleAddress() {
    keepAddress("marguerite@example.org");
    return asPanel(QJAccountInfoView::create());
}

extern const std::vector<WindowRow> mailAccountWindowRows = {
    {"QJAccountInfoView", sampleAddress},
    {"QJAcountBindSuccessView", [] { return asDialog(QJAcountBindSuccessView::create(true)); }},
    {"QJAcountChangeEmailView", [] { return asPanel(QJAcountChangeEmailView::create()); }},
    {"QJAcountMsgView", [] { return asDialog(QJAcountMsgView::create(QJAcountMsgView::linked, "marguerite@example.org")); }},
    {"QJAcountMsgView.reset", [] { return asDialog(QJAcountMsgView::create(QJAcountMsgView::reset, "marguerite@example.org")); }},
    {"QJAcountResetPwdView", [] { return asDialog(QJAcountResetPwdView::create()); }},
    {"QJAcountSwitchView", [] { return asDialog(QJAcountSwitchView::create()); }},
    {"QJAcountView", [] { return openMailForm(false); }},
    {"QJAcountView.signIn", [] { return openMailForm(true); }},
    {"QJAcountWarningView", [] { return asDialog(QJAcountWarningView::create()); }},
};
