// Which outside accounts lead to this game: linking, unlinking, and going over to another game of one's own.
#include "Ext/GUI/YesNoDialog.h"
#include "Ext/LocalController.h"
#include "Ext/LocalTextController.h"
#include "Ext/notices.h"
#include "Ext/shorthands.h"
#include "Ext/utils/written.h"
#include "accountWindows.h"
#include "commands/account/LinkCommands.h"
#include "commands/net/LogoutCommand.h"
#include "controller/account/signIn.h"
#include "controller/city/FunBuildController.h"
#include "controller/core/GameController.h"
#include "controller/platform/ECServiceNative.h"
#include "controller/platform/loadingRecords.h"
#include "engine/scene/actions.h"
#include "records/account/notices.h"
#include "records/data.h"

static bool readsChinese() { return LocalTextController::shared()->getLanguageFileName() == "zh_CN"; }

bool isOffered(const AccountKind& kind, bool whenQuitting) {
    const std::string& store = data().publishRegion;
    if (kind.name == "fb") return true;
    if (kind.name == "gp") return (store == "market_global" || store == "AppStore") && !(whenQuitting && readsChinese());
    return kind.name == "weibo" && readsChinese() && CCCommonUtils::checkIsOpenByKey("sina_weibo");
}

void linkAccount(const AccountKind& kind, Node* window) {
    signIn(kind, window, [](const OutsideAccount& account) { (new UserBindCommand(account, UserBindCommand::link))->sendAndRelease(); });
}

// --- warnings

class WarningView : public PopupBaseView {
public:
    using PopupBaseView::init;
    static WarningView* create(const std::string& title, const std::string& text, std::function<void()> yes, const std::string& button) {
        return make<WarningView>(title, text, std::move(yes), button);
    }
    bool init(const std::string& title, const std::string& text, std::function<void()> yes, const std::string& button) {
        if (!load("WarningView")) return false;
        closeOutside(m_touchNode);
        m_titleLabel->setString(title);
        m_infoLabel->setString(text);
        m_yes = std::move(yes);
        if (button.empty()) return true;
        CCCommonUtils::setButtonTitle(m_okBtn, button);
        m_cancelBtn->setVisible(false);
        m_okBtn->setPositionX(m_touchNode->getContentSize().width / 2);
        return true;
    }

private:
    void onOKClick() {
        const auto yes = std::exchange(m_yes, nullptr);
        closeSelf();
        if (yes) yes();
    }
    void onCancelClick() { closeSelf(); }
    BIND_ALL(m_touchNode, m_titleLabel, m_infoLabel, m_okBtn, m_cancelBtn, onOKClick, onCancelClick);
    CCSafeObject<Node> m_touchNode;
    CCSafeObject<CCLabelVQ> m_titleLabel, m_infoLabel;
    CCSafeObject<ControlButton> m_okBtn, m_cancelBtn;
    std::function<void()> m_yes;
};

PopupBaseView* warn(const std::string& title, const std::string& text, std::function<void()> yes, const std::string& button) {
    return asDialog(WarningView::create(title, text, std::move(yes), button));
}

// --- unlinking

static void unlink(const AccountKind& kind) { (new UserBindCancelCommand(kind.cancelCode))->sendAndRelease(); }

class LinkedRow : public LayoutCell<LinkedRow> {
public:
    bool init() override { return load("RelieveBindCell"); }
    void setData(const AccountKind* kind) {
        icon(m_iconNode, kind->icon, 60);
        m_nameLabel->setString(written::joined(lang(kind->label), lang("105232")));
    }

private:
    BIND_ALL(m_iconNode, m_nameLabel);
    CCSafeObject<Node> m_iconNode;
    CCSafeObject<CCLabelVQTTF> m_nameLabel;
};

static std::vector<const AccountKind*> linkedKinds() {
    std::vector<const AccountKind*> linked;
    for (const AccountKind& kind : accountKinds)
        if (!linkedId(kind).empty() && (kind.platform <= 0 || readsChinese())) linked.push_back(&kind);
    return linked;
}

class RelieveBindView : public PopupBaseView {
public:
    static RelieveBindView* create() { return make<RelieveBindView>(); }
    bool init() override {
        if (!load("RelieveBindPop")) return false;
        closeOutside(m_newClickArea);
        m_kinds = linkedKinds();
        const auto tapped = [this](int row) {
            warn(lang("105261"), lang("105250"), live([this, row] {
                     unlink(*m_kinds[row]);
                     closeSelf();
                 }));
        };
        m_list.make(m_listContainer, {500, 84}, tapped, {.plate = m_newClickArea});
        m_list.show(m_kinds);
        return true;
    }

private:
    void onCloseClick() { closeSelf(); }
    BIND_ALL(m_newClickArea, m_listContainer, onCloseClick);
    CCSafeObject<Node> m_newClickArea, m_listContainer;
    std::vector<const AccountKind*> m_kinds;
    ListOf<LinkedRow> m_list;
};

class AccountBindPopUp : public PopupBaseView {
public:
    static AccountBindPopUp* create() { return make<AccountBindPopUp>(); }
    bool init() override {
        if (!load("AccountBindPopUp")) return false;
        resizeOnPlate(m_plate, m_tableNode, std::min(m_text->getContentSize().height, m_tableNode->getContentSize().height));
        scrollText(m_tableNode, m_text);
        return true;
    }

private:
    void onCloseClick() { closeSelf(); }
    BIND_ALL(m_plate, m_tableNode, m_text, onCloseClick);
    CCSafeObject<Node> m_plate, m_tableNode;
    CCSafeObject<CCLabelVQ> m_text;
};

// --- the kinds of sign-in: to link one, or to play the game that one leads to

enum class SignInFor { linking, changing };

struct KindEntry {
    const AccountKind* kind;  // null: an e-mail address
    SignInFor purpose;
};

class KindRow : public LayoutCell<KindRow> {
public:
    bool init() override { return load("AccountKindCell"); }
    void setData(const KindEntry& entry) {
        const bool isLinked = entry.kind && entry.purpose == SignInFor::linking && !linkedId(*entry.kind).empty();
        setName(entry.kind ? fmt::format("kind:{}", entry.kind->name) : "kind:mail");
        icon(m_iconNode, entry.kind ? entry.kind->icon : "icon_mail_account.png", 64);
        if (!entry.kind) m_titleLabel->setString(lang("79010600"));
        else
            m_titleLabel->setString(
                written::joined(lang(entry.kind->label), lang(entry.purpose == SignInFor::linking ? "105231" : "105253")));
        m_stateLabel->setString(isLinked ? lang("105295") + "  " + linkedName(*entry.kind) : "");
        m_titleLabel->setPositionY(getContentSize().height / 2 + (isLinked ? 13 : 0));
        m_linkedSpr->setVisible(isLinked);
        m_openSpr->setVisible(!isLinked);
    }

private:
    BIND_ALL(m_iconNode, m_titleLabel, m_stateLabel, m_linkedSpr, m_openSpr);
    CCSafeObject<Node> m_iconNode, m_linkedSpr, m_openSpr;
    CCSafeObject<CCLabelVQTTF> m_titleLabel, m_stateLabel;
};

class SetAccountNextView : public PopupBaseView {
public:
    using PopupBaseView::init;
    static SetAccountNextView* create(SignInFor purpose) { return make<SetAccountNextView>(purpose); }
    bool init(SignInFor purpose) {
        if (!load("SetAccountNext")) return false;
        m_purpose = purpose;
        m_list.make(m_Listnode, {608, 110}, [this](int row) { choose(m_kinds[row]); });
        m_description->setString(lang(isLinking() ? "105289" : "105252"));
        m_description->setVisible(isOffered(accountKind("gp")));
        m_relieveNode->setVisible(isLinking());
        for (const char* change : {notice::accountLinked, notice::linkCancelled}) m_observers.onAny(change, [this](Ref*) { showKinds(); });
        showKinds();
        return true;
    }
    void onShown() override { setTitleName(lang(isLinking() ? "105258" : "105282")); }
    void onExit() override {
        data().supportViewOpened = false;
        PopupBaseView::onExit();
    }

private:
    bool isLinking() const { return m_purpose == SignInFor::linking; }

    void showKinds() {
        m_kinds.clear();
        for (const AccountKind& kind : accountKinds)
            if (isOffered(kind)) m_kinds.push_back({&kind, m_purpose});
        if (!isLinking() && CCCommonUtils::checkIsOpenByKey("mail_confirm")) m_kinds.push_back({nullptr, m_purpose});
        m_list.show(m_kinds);
    }

    void choose(const KindEntry& entry) {
        if (!isLinking()) {
            const auto leave = live([this, kind = entry.kind] { signInToLeave(kind); });
            if (hasLinkedAccount()) leave();
            else warn(lang("105261"), lang("105277"), leave);
        } else if (linkedId(*entry.kind).empty()) {
            linkAccount(*entry.kind, this);
        } else {
            warn(lang("105261"), lang("105250"), [kind = entry.kind] { unlink(*kind); });
        }
    }

    void signInToLeave(const AccountKind* kind) {
        if (!kind) return void(openMailForm(true));
        signIn(
            *kind, this, [](const OutsideAccount& account) { (new UserBindCommand(account, UserBindCommand::change))->sendAndRelease(); });
    }

    void onRelieveClick() {
        if (linkedKinds().empty()) toast("101292");
        else openDialog(RelieveBindView::create());
    }

    BIND_ALL(m_Listnode, m_description, m_relieveNode, onRelieveClick);
    CCSafeObject<Node> m_Listnode, m_relieveNode;
    CCSafeObject<CCLabelVQ> m_description;
    SignInFor m_purpose = SignInFor::linking;
    std::vector<KindEntry> m_kinds;
    ListOf<KindRow> m_list;
    Observers m_observers{this};
};

// --- the account

class SetAccountView : public PopupBaseView {
public:
    static SetAccountView* create() { return make<SetAccountView>(); }
    bool init() override {
        if (!load("SetAccount")) return false;
        hudRecord().help = true;
        m_nameLabel->setString(fmt::format("{}  ({}{})", player().name, lang("108755"), player().serverId));
        m_castleLabel->setString(lang("105249") + std::to_string(buildings().getMainCityLv()));
        PlayerHead::in(m_iconNode, LordFace::own(), 96);
        m_newActLabel->setString(lang(data().deviceBindTimes < data().accountK1 ? "105235" : "137437"));
        TapArea::over(m_findTouch, [this] { askText(lang(data().aiServiceSwitch ? "171025" : "171026"), findCountLink); });
        m_observers.on(notice::accountWarningBack, [this] { warn(lang("105262"), lang("105265"), live([this] { onSendNewAccount(); })); });
        m_observers.on(notice::helpWanted, [] { CCCommonUtils::showSingleFAQ("45212"); });
        for (const char* change : {notice::accountLinked, notice::linkCancelled})
            m_observers.onAny(change, [this](Ref*) { onUpdateState(); });
        m_safetyTips.once(0.1f, showSafetyTips);
        return true;
    }
    void onShown() override {
        setTitleName(lang("105253"));
        onUpdateState();
    }
    void onExit() override {
        data().supportViewOpened = false;
        PopupBaseView::onExit();
    }

private:
    static void showSafetyTips() {  // once for each level of the headquarters
        constexpr const char* kShown = "AccountBindPopUp";
        if (!CCCommonUtils::checkIsOpenByKey("Safety tips") || settings().getBoolForKey(kShown)) return;
        settings().setBoolForKey(kShown, true);
        settings().flush();
        openDialog(AccountBindPopUp::create());
    }

    static std::string stateOf(const AccountKind& kind) {
        const std::string name = linkedName(kind);
        return name.empty() ? lang("105230") : name + " " + lang("105295");
    }

    void onUpdateState() {
        m_fbActLabel->setString(written::titled(lang("105269")));
        m_gpActLabel->setString(written::titled(lang("105270")));
        m_fbActMsgLabel->setString(stateOf(accountKind("fb")));
        m_gpActMsgLabel->setString(stateOf(accountKind("gp")));
        const bool isSafe = hasLinkedAccount() || isMailConfirmed();
        m_noAct1Label->setString(lang("105255") + lang(isSafe ? "105256" : "103748"));
        m_noAct2Label->setString(isSafe ? "" : lang("105257") + lang("105258"));
        m_guideLight->setVisible(!isSafe);
        m_rdMsgLabel->setVisible(!player().bindFlag);
    }

    void onBindClick() { openPanel(SetAccountNextView::create(SignInFor::linking)); }

    void onChangeClick() {
        const Dictionary* limits = LocalController::shared()->getGroupByKey("new_player_guide_settings", kXmlPlayerGuide);
        const Dictionary* limit = limits->getDictionary("switch_account_setting");
        const int level = limit && limit->has("k1") ? limit->getInt("k1") : 10;
        const bool isLimited = CCCommonUtils::checkIsOpenByKey("switch_account_limit") && buildings().getMainCityLv() >= level &&
                               !hasLinkedAccount() && !isMailConfirmed();
        if (isLimited) YesNoDialog::show(lang("171234", level));
        else openPanel(SetAccountNextView::create(SignInFor::changing));
    }

    // --- a new game on this device

    static int newGamesLeft() { return data().accountK1 - data().deviceBindTimes; }

    void onNewAccountClick() {
        const int left = newGamesLeft();
        const std::string state = std::to_string(player().serverId);
        const auto start = live([this] { onStartNewAccount(); });
        if (left > 2) start();
        else if (left > 0) warn(lang("105261"), lang("137436", state, data().deviceBindTimes, left), start);
        else warn(lang("105261"), lang("137438", state), start);
    }

    void onStartNewAccount() {
        const auto send = live([this] { onSendNewAccount(); });
        if (data().functionOn3K8 && linkedId(accountKind("fb")).empty() && linkedId(accountKind("gp")).empty())
            warn(lang("105261"), lang("106011"), nullptr, lang("106012"));
        else if (newGamesLeft() < 1)
            warn(lang("105261"), lang(CCCommonUtils::checkIsOpenByKey("ban_newgame") ? "79001000" : "137441"), send);
        else if (!hasLinkedAccount()) warn(lang("105261"), lang("171044"), send);
        else YesNoDialog::open({.text = lang("171043"), .hasCancel = true, .yes = CallFunc::create(send)});
    }

    void onSendNewAccount() {
        constexpr int kSameState = 1, kConfirmed = 2;
        (new NewACCCommand(kSameState, kConfirmed))->sendAndRelease();
    }

    static void findCountLink() {
        data().supportViewOpened = true;
        ECServiceNative::showElva(player().name, player().uid, player().serverId, data().parseRegisterId, "1", supportConfig(true));
    }

    BIND_ALL(m_nameLabel, m_castleLabel, m_iconNode, m_fbActLabel, m_fbActMsgLabel, m_gpActLabel, m_gpActMsgLabel, m_noAct1Label,
             m_noAct2Label, m_newActLabel, m_rdMsgLabel, m_guideLight, m_findTouch, onBindClick, onChangeClick, onNewAccountClick);
    CCSafeObject<CCLabelVQ> m_nameLabel, m_castleLabel, m_noAct1Label, m_noAct2Label, m_newActLabel, m_rdMsgLabel;
    CCSafeObject<CCLabelVQTTF> m_fbActLabel, m_fbActMsgLabel, m_gpActLabel, m_gpActMsgLabel;
    CCSafeObject<Node> m_iconNode, m_guideLight, m_findTouch;
    Observers m_observers{this};
    Timer m_safetyTips{this};
};

PopupBaseView* openAccount() { return asPanel(SetAccountView::create()); }

void remindToLink() {
    constexpr int kSilentUpTo = 19;
    const std::string today = CCCommonUtils::timeStampToYMD(data().getTimeStamp());
    const bool isLinked = !linkedId(accountKind("fb")).empty() || !linkedId(accountKind("gp")).empty();
    if (isInTutorial() || player().level <= kSilentUpTo || isLinked || settings().getStringForKey("bindingTime") == today) return;
    settings().setStringForKey("bindingTime", today);
    settings().flush();
    openAccount();
}

// --- quitting

class QuitGameView : public PopupBaseView {
public:
    static QuitGameView* create() { return make<QuitGameView>(); }
    bool init() override {
        if (!load("QuitGameView")) return false;
        m_list.make(m_Listnode, {608, kRowHeight}, [this](int row) { choose(*m_kinds[row].kind); });
        m_observers.on(notice::accountLinked, [this] {
            if (m_chosen && *m_chosen->linkedStep) CCCommonUtils::recordStep(m_chosen->linkedStep);
            m_chosen = nullptr;
            updateButtonState();
        });
        m_observers.onAny(notice::linkCancelled, [this](Ref*) { updateButtonState(); });
        updateButtonState();
        return true;
    }
    void onShown() override { setTitleName(lang("dialog_message_exit_confirm")); }

private:
    void updateButtonState() {
        m_kinds.clear();
        for (const AccountKind& kind : accountKinds)
            if (isOffered(kind, true)) m_kinds.push_back({&kind, SignInFor::linking});
        m_list.show(m_kinds);
        const float room =
            m_Listnode->getContentSize().height - kRowHeight * float(m_kinds.size()) - kGap - m_buttonNode->getContentSize().height;
        m_buttonNode->setPositionY(m_Listnode->getPositionY() + std::max(0.f, room));  // right below the rows
        const bool isLinked = hasLinkedAccount();
        m_tipsTxt1->setString(lang(isLinked ? "105295" : "170040"));
        m_warningNode->setVisible(!isLinked);
    }
    void choose(const AccountKind& kind) {
        CCCommonUtils::recordStep(kind.linkStep);
        if (!linkedId(kind).empty()) return;
        m_chosen = &kind;
        linkAccount(kind, this);
    }
    void onBackClick() { closeSelf(); }
    void onQuitClick() { game().quitGame(); }

    static constexpr float kRowHeight = 110, kGap = 24;
    BIND_ALL(m_Listnode, m_tipsTxt1, m_warningNode, m_buttonNode, onBackClick, onQuitClick);
    CCSafeObject<Node> m_Listnode, m_warningNode, m_buttonNode;
    CCSafeObject<CCLabelVQ> m_tipsTxt1;
    const AccountKind* m_chosen = nullptr;
    std::vector<KindEntry> m_kinds;
    ListOf<KindRow> m_list;
    Observers m_observers{this};
};

PopupBaseView* openQuitGame() { return asPanel(QuitGameView::create()); }

// --- two small choices that no button leads to

class SelServerView : public PopupBaseView {  // where a new game begins
public:
    static SelServerView* create() { return make<SelServerView>(); }
    bool init() override {
        if (!load("SelServerView")) return false;
        closeOutside(m_touchNode);
        return true;
    }

private:
    void onOldClick() { begin(1); }
    void onNewClick() { begin(0); }
    void begin(int old) {
        closeSelf();
        (new NewACCCommand(old, 2))->sendAndRelease();
    }
    BIND_ALL(m_touchNode, onOldClick, onNewClick);
    CCSafeObject<Node> m_touchNode;
};

class ChangeAccountView : public PopupBaseView {  // another account of this kind, or none
public:
    using PopupBaseView::init;
    static ChangeAccountView* create(const AccountKind& kind) { return make<ChangeAccountView>(kind); }
    bool init(const AccountKind& kind) {
        if (!load("ChangeAccountView")) return false;
        closeOutside(m_touchNode);
        m_kind = &kind;
        m_changeText->setString(lang("105267", lang(kind.label)));
        icon(m_iconNode, kind.icon, 70);
        return true;
    }

private:
    void onChangeClick() {
        signIn(*m_kind, this, [this](const OutsideAccount& account) {
            (new UserBindCommand(account, UserBindCommand::change))->sendAndRelease();
            closeSelf();
        });
    }
    void onCutLinkClick() {
        if (linkedId(*m_kind).empty()) return;
        ask("105292", [this] {
            unlink(*m_kind);
            closeSelf();
        });
    }
    BIND_ALL(m_touchNode, m_changeText, m_iconNode, onChangeClick, onCutLinkClick);
    CCSafeObject<Node> m_touchNode, m_iconNode;
    CCSafeObject<CCLabelVQ> m_changeText;
    const AccountKind* m_kind = nullptr;
};

// --- under test

static void linkSample() { rememberLink(accountKind("fb"), "fb70001", "Ada Moreno"); }
static PopupBaseView* withLink(PopupBaseView* (*open)()) {
    linkSample();
    return open();
}

extern const std::vector<WindowRow> linkWindowRows = {
    {"AccountBindPopUp", [] { return asDialog(AccountBindPopUp::create()); }},
    {"ChangeAccountView", [] { return asDialog(ChangeAccountView::create(accountKind("gp"))); }},
    {"QuitGameView", openQuitGame},
    {"RelieveBindView", [] { return withLink([] { return asDialog(RelieveBindView::create()); }); }},
    {"SelServerView", [] { return asDialog(SelServerView::create()); }},
    {"SetAccountNextView", [] { return withLink([] { return asPanel(SetAccountNextView::create(SignInFor::linking)); }); }},
    {"SetAccountNextView.change", [] { return asPanel(SetAccountNextView::create(SignInFor::changing)); }},
    {"SetAccountView", openAccount},
    {"WarningView", [] { return warn(lang("105261"), lang("137436", 1, 1, 2)); }},
};
