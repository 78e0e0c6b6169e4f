// Which outside accounts lead to this game: linking, unlinking, and going over to another game of one's own.
#include "Ext/GUI/ParticleController.h"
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
#include "controller/net/NetController.h"
#include "controller/payment/PayController.h"
#include "controller/platform/ECServiceNative.h"
#include "controller/platform/loadingRecords.h"
#include "engine/scene/actions.h"
#include "records/account/notices.h"
#include "records/data.h"

static bool readsChinese() { return LocalTextController::shared()->getLanguageFileName() == "zh_CN"; }

// Decides by kind: "fb" is offered everywhere, "gp" in two stores, "weibo" to readers of Chinese
// while its switch is open. Any other name, such as "oicq", ends at the last line with false, so
// its row stays hidden.
bool isOffered(const AccountKind& kind, bool whenQuitting) {
    const std::string& store = data().publishRegion;
    if (kind.name == "fb") return true;
    // The quitting window is stricter: in "AppStore" a reader of Chinese is offered "gp" in the
    // account windows but not when leaving the game.
    if (kind.name == "gp") return (store == "market_global" || store == "AppStore") && !(whenQuitting && readsChinese());
    return kind.name == "weibo" && readsChinese() && CCCommonUtils::checkIsOpenByKey("sina_weibo");
}

// Returns before anything is linked. The windows that show links redraw themselves on
// notice::accountLinked and do not wait for this call.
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
        // Without a button text the layout's two buttons stay as they are. With one, the cancel
        // button is hidden and the other takes its text and moves to the middle of the plate.
        if (button.empty()) return true;
        CCCommonUtils::setButtonTitle(m_okBtn, button);
        m_cancelBtn->setVisible(false);
        m_okBtn->setPositionX(m_touchNode->getContentSize().width / 2);
        return true;
    }

private:
    void onOKClick() {
        // The function is taken out of the window before closing, since closing may destroy the
        // window and its members with it. It also leaves nothing for a second tap to run.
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
// The kind is kept by reference until the player answers, so it must outlive the dialog. What is
// passed as then runs as soon as the command is sent, not when the server has agreed.
static void askToUnlink(const AccountKind& kind, std::function<void()> then = nullptr) {
    warn(lang("105261"), lang("105250"), [&kind, then] {
        unlink(kind);
        if (then) then();
    });
}

struct LinkedRow {  // as the layout names it, from below
    // The kind is a key for accountKind(); the other two are names looked up in the layout at run
    // time, so a misspelt one is not caught by the compiler.
    const char *kind, *node, *title;
};
constexpr LinkedRow linkedRows[] = {
    {"fb", "m_facebookNode", "m_facebookLab"},
    {"weibo", "m_weiboNode", "m_weiboLab"},
    {"gp", "m_gameNode", "m_gameLab"},
    {"oicq", "m_qqNode", "m_qqLab"},
};
// Being linked is not enough: a kind whose platform is above 0 counts only for readers of Chinese,
// so for others such a link is neither listed nor offered for unlinking.
static bool isLinkedHere(const AccountKind& kind) { return !linkedId(kind).empty() && (kind.platform <= 0 || readsChinese()); }

class RelieveBindView : public PopupBaseView {
public:
    static RelieveBindView* create() { return make<RelieveBindView>(); }
    bool init() override {
        if (!load("RelieveBindPop")) return false;
        closeOutside(m_newClickArea);
        setButton();
        return true;
    }

private:
    void bindLayout(const Layout& layout) override {
        // Kept because setButton finds the nodes by name, after loading, instead of through bound
        // members.
        m_layout = layout;
        BIND_MEMBERS(m_newClickArea, m_listContainer, onFacebookClick, onGooglePlayClick, onWeiboClick, onOICQClick, onCloseClick);
    }
    // Shows a row for each linked kind and stacks them without gaps, so the plate is only as tall
    // as the links need.
    void setButton() {
        std::vector<const LinkedRow*> shown;
        for (const LinkedRow& row : linkedRows)
            if (isLinkedHere(accountKind(row.kind))) shown.push_back(&row);
        // Nothing is linked: the plate keeps its size, and the division by the number of rows
        // below is avoided.
        if (shown.empty()) return;
        constexpr float kRowHeight = 85;
        resizeOnPlate(m_newClickArea, m_listContainer, kRowHeight * float(shown.size()));
        // Read back from the container instead of taken from kRowHeight, so the rows follow the
        // size it really got. With three rows at the full 85 each, they stand at 42, 127 and 212.
        const float height = m_listContainer->getContentSize().height / float(shown.size());
        for (size_t i = 0; i < shown.size(); ++i) {
            if (Node* node = m_layout.find(shown[i]->node)) {
                node->setVisible(true);
                node->setPositionY(std::floor(height / 2) + std::floor(height) * float(i));
            }
            // A cast of null gives null, so a title that the layout lacks is passed over just like
            // one of another type.
            if (auto* title = dynamic_cast<Label*>(m_layout.find(shown[i]->title)))
                title->setString(written::joined(lang(accountKind(shown[i]->kind).label), lang("105232")));
        }
    }
    void askFor(const char* kind) {
        // The answer comes later, from another window, and then uses this one, hence live().
        askToUnlink(accountKind(kind), live([this] { closeSelf(); }));
    }
    void onFacebookClick() { askFor("fb"); }
    void onGooglePlayClick() { askFor("gp"); }
    void onWeiboClick() { askFor("weibo"); }
    void onOICQClick() { askFor("oicq"); }
    void onCloseClick() { closeSelf(); }

    Layout m_layout;
    CCSafeObject<Node> m_newClickArea, m_listContainer;
};

class AccountBindPopUp : public PopupBaseView {
public:
    static AccountBindPopUp* create() { return make<AccountBindPopUp>(); }
    bool init() override {
        if (!load("AccountBindPopUp")) return false;
        // The smaller height wins: a text of 300 in a space of 500 shrinks the plate to 300, while
        // a text of 800 leaves 500 and scrolls. The scrolling is set up afterwards, when the space
        // has its final size.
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

// Of signIn and linked, two buttons at one row, only one is visible at a time. The names must
// match the layout letter for letter, odd spellings included: for a name that is not found, part()
// gives null and that piece is silently left alone.
struct KindRow {  // as the layouts name it
    const char *kind, *node, *signIn, *linked, *title;
};
constexpr KindRow kindRows[] = {
    {"fb", "m_facebokNode", "m_facebookLoginBtn", "m_facebookBtn", "m_facebookLoginTitle1"},
    {"weibo", "m_weiboNode", "m_weiboLoginBtn", "m_weiboBtn", "m_weiboLoginTitle1"},
    {"gp", "m_gNode", "m_googlePlayLoginBtn", "m_googlePlayBtn", "m_googleLoginTitle1"},
    {"oicq", "m_oicqNode", "m_oicqLoginBtn", "m_oicqBtn", "m_oicqLoginTitle1"},
};

// The shared part of the windows that list the kinds of sign-in. It binds the buttons and sets the
// rows; a derived class says in choose() what a tap does, and its own bindLayout must call this
// one, or part() finds nothing.
class KindsView : public PopupBaseView {
protected:
    void bindLayout(const Layout& layout) override {
        m_layout = layout;
        BIND_MEMBERS(onFacebookClick, onGooglePlayClick, onWeiboClick);
    }
    virtual void choose(const AccountKind& kind) = 0;

    Node* part(const char* name) const { return m_layout.find(name); }  // null: the layout has none
    // Sets visibility and captions only, not positions, so it can run again whenever a link
    // changes.
    void showRows(SignInFor purpose, bool whenQuitting) {
        for (const KindRow& row : kindRows) {
            const AccountKind& kind = accountKind(row.kind);
            // When changing, no kind counts as linked: every offered row keeps its sign-in button,
            // because even a linked kind can lead to another game.
            const bool isLinked = purpose == SignInFor::linking && !linkedId(kind).empty();
            const std::string caption = written::joined(lang(kind.label), lang(purpose == SignInFor::linking ? "105231" : "105253"));
            if (Node* node = part(row.node)) node->setVisible(isOffered(kind, whenQuitting));
            if (Node* button = part(row.signIn)) button->setVisible(!isLinked);
            if (Node* button = part(row.linked)) button->setVisible(isLinked);
            if (auto* title = dynamic_cast<Label*>(part(row.title))) title->setString(isLinked ? lang("105295") : caption);
        }
    }

private:
    void onFacebookClick() { choose(accountKind("fb")); }
    void onGooglePlayClick() { choose(accountKind("gp")); }
    void onWeiboClick() {
        // Tested again here, apart from the visibility of the row, so the button does nothing for
        // other languages even if a layout shows it.
        if (readsChinese()) choose(accountKind("weibo"));
    }
    Layout m_layout;
};

class SetAccountNextView : public KindsView {
public:
    using PopupBaseView::init;
    static SetAccountNextView* create(SignInFor purpose) { return make<SetAccountNextView>(purpose); }
    bool init(SignInFor purpose) {
        if (!load("SetAccountNext")) return false;
        // Has to come before the first isLinking() below; until here the field's default, linking,
        // holds.
        m_purpose = purpose;
        m_description->setString(lang(isLinking() ? "105289" : "105252"));
        m_description->setVisible(isOffered(accountKind("gp")));
        m_relieveNode->setVisible(isLinking());
        m_QJNode->setVisible(!isLinking() && CCCommonUtils::checkIsOpenByKey("mail_confirm"));
        for (Node* fire : {m_fireNode1.get(), m_fireNode2.get()}) ParticleController::burst(fire, "UiFire_", 4);
        // Only buttons and captions are redone. The places can stay, since which rows are visible
        // depends on what is offered, not on what is linked.
        m_observers.on({notice::accountLinked, notice::linkCancelled}, [this] { showKinds(); });
        return true;
    }
    void onShown() override {
        setTitleName(lang(isLinking() ? "105258" : "105282"));
        // Must run before updateLayout, which counts and places only the rows that are visible.
        showKinds();
        updateLayout();
    }
    void onExit() override {
        // Also cleared when SetAccountView leaves the screen, whose findCountLink sets it.
        data().supportViewOpened = false;
        PopupBaseView::onExit();
    }

private:
    void bindLayout(const Layout& layout) override {
        KindsView::bindLayout(layout);
        BIND_MEMBERS(m_description, m_relieveNode, m_QJNode, m_fireNode1, m_fireNode2, onOICQClick, onQJClick, onRelieveClick);
    }
    bool isLinking() const { return m_purpose == SignInFor::linking; }
    void showKinds() { showRows(m_purpose, false); }

    // The first row stands a little above the middle, the others by turns over and under those before.
    void updateLayout() {
        constexpr float kMiddle = 326, kTall = 1.71875f;
        const Size screen = window();
        // Taller screens get wider steps: 720 x 1280 has a ratio of about 1.78 and takes 120, 640
        // x 960 has 1.5 and takes 105.
        const float base = screen.height * 0.55f, step = screen.height / screen.width < kTall ? 105 : 120;
        std::vector<Node*> rows;
        for (const KindRow& row : kindRows)
            if (Node* node = part(row.node); node && node->isVisible()) rows.push_back(node);
        // Joins the same order as the last row, so it gets the outermost place.
        if (m_QJNode->isVisible()) rows.push_back(m_QJNode);
        const int count = int(rows.size());
        // The offsets run 0, 1, -1, 2, -2 in steps. Three rows with a step of 120 stand at the
        // base, 120 above it and 120 below it. The minus binds before the division, so i = 2 gives
        // -1.
        for (int i = 0; i < count; ++i) rows[i]->setPosition(kMiddle, base + step * float(i % 2 ? i / 2 + 1 : -i / 2));
        // One step and 20 more below the lowest row: with three rows the lowest is at -1 and the
        // text at -2 steps; with two the lowest is at 0 and the text at -1.
        m_description->setPosition(kMiddle, base - step * float((count + 1) / 2) - 20);
    }

    // Three outcomes: when changing, sign in and go over to that account's game; when linking,
    // link a kind that is free, or ask to unlink one that is taken.
    void choose(const AccountKind& kind) override {
        if (!isLinking()) {
            // The kind is held by reference while a warning may wait for its answer, so it must
            // not be a temporary.
            leaveBy([this, &kind] {
                signIn(kind, this, [](const OutsideAccount& account) {
                    (new UserBindCommand(account, UserBindCommand::change))->sendAndRelease();
                });
            });
        } else if (linkedId(kind).empty()) {
            linkAccount(kind, this);
        } else {
            // Nothing is passed to run afterwards: the window stays open and redraws its rows on
            // notice::linkCancelled.
            askToUnlink(kind);
        }
    }
    // With an account linked the step starts at once. Without one the player has to confirm the
    // warning first, and a cancel drops the step.
    void leaveBy(std::function<void()> way) {
        if (hasLinkedAccount()) way();
        else warn(lang("105261"), lang("105277"), live(std::move(way)));
    }
    void onOICQClick() {  // no window shows it, but an art pack's may
        if (readsChinese() && !isLinking()) choose(accountKind("oicq"));
    }
    void onQJClick() { openMailForm(true); }

    void onRelieveClick() {
        // Uses the same test as the rows of RelieveBindView, so a link that is hidden from this
        // reader also leads to the toast.
        if (std::ranges::any_of(accountKinds, isLinkedHere)) openDialog(RelieveBindView::create());
        else toast("101292");
    }

    CCSafeObject<Node> m_relieveNode, m_QJNode, m_fireNode1, m_fireNode2;
    CCSafeObject<CCLabelVQ> m_description;
    SignInFor m_purpose = SignInFor::linking;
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
        // The same comparison as newGamesLeft() > 0. It is made once, at loading, so the label
        // does not follow a later change of the counts.
        m_newActLabel->setString(lang(data().deviceBindTimes < data().accountK1 ? "105235" : "137437"));
        TapArea::over(m_findTouch, [this] { askText(lang(data().aiServiceSwitch ? "171025" : "171026"), findCountLink); });
        // A second confirmation on the way to a new game: onStartNewAccount sends with asksAgain
        // true, and a yes given here sends again with false.
        m_observers.on(notice::accountWarningBack, [this] { warn(lang("105262"), lang("105265"), live([] { sendNewAccount(false); })); });
        m_observers.on(notice::helpWanted, [] { CCCommonUtils::showSingleFAQ("45212"); });
        m_observers.on({notice::accountLinked, notice::linkCancelled}, [this] { onUpdateState(); });
        // Delayed because init runs before this window is itself opened as a panel; the tips are
        // meant to open after it, not under it.
        m_safetyTips.once(0.1f, showSafetyTips);
        payments().collectOpenPurchases();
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

    // Goes by the linked name, not the id: a kind without a name reads as not linked, one named
    // Ann as "Ann" followed by the text for linked.
    static std::string stateOf(const AccountKind& kind) {
        const std::string name = linkedName(kind);
        return name.empty() ? lang("105230") : name + " " + lang("105295");
    }

    // Runs at showing and again at each change of a link, so it must set every label both ways and
    // not only on the way to being linked.
    void onUpdateState() {
        m_fbActLabel->setString(written::titled(lang("105269")));
        m_gpActLabel->setString(written::titled(lang("105270")));
        m_fbActMsgLabel->setString(stateOf(accountKind("fb")));
        m_gpActMsgLabel->setString(stateOf(accountKind("gp")));
        const bool isSafe = !CCCommonUtils::accountNeedBind();
        m_noAct1Label->setString(lang("105255") + lang(isSafe ? "105256" : "103748"));
        // The second line urges to link, so it is emptied as soon as there is no need.
        m_noAct2Label->setString(isSafe ? "" : lang("105257") + lang("105258"));
        m_guideLight->setVisible(!isSafe);
        // Follows the player's own flag, not isSafe, so this label and the guiding light can
        // differ.
        m_rdMsgLabel->setVisible(!player().bindFlag);
    }

    void onBindClick() { openPanel(SetAccountNextView::create(SignInFor::linking)); }

    // Stops a player with a grown but unlinked game from going over to another one. All three must
    // hold: the switch is open, the headquarters have reached the level, and the game still needs
    // a link.
    void onChangeClick() {
        const Dictionary* limits = LocalController::shared()->getGroupByKey("new_player_guide_settings", kXmlPlayerGuide);
        const Dictionary* limit = limits->getDictionary("switch_account_setting");
        // Without the record or its "k1" the limit is 10. The level itself is already limited:
        // with 12 set, a headquarters of 12 is stopped and one of 11 is not.
        const int level = limit && limit->has("k1") ? limit->getInt("k1") : 10;
        const bool isLimited = CCCommonUtils::checkIsOpenByKey("switch_account_limit") && buildings().getMainCityLv() >= level &&
                               CCCommonUtils::accountNeedBind();
        if (isLimited) YesNoDialog::show(lang("171234", level));
        else openPanel(SetAccountNextView::create(SignInFor::changing));
    }

    // --- a new game on this device

    static int newGamesLeft() { return data().accountK1 - data().deviceBindTimes; }

    // The first of two stages; it only warns about the count. With 5 allowed, 2 used leaves 3 and
    // goes straight on, 3 used leaves 2 and warns with the numbers, 5 used leaves 0 and warns with
    // another text. Each way leads on to onStartNewAccount.
    void onNewAccountClick() {
        const int left = newGamesLeft();
        const std::string state = std::to_string(player().serverId);
        const auto start = live([this] { onStartNewAccount(); });
        if (left > 2) start();
        else if (left > 0) warn(lang("105261"), lang("137436", state, data().deviceBindTimes, left), start);
        else warn(lang("105261"), lang("137438", state), start);
    }

    // The second stage, where the first case that fits decides: a required link is missing, no new
    // games are left, nothing is linked, or else a plain question. So a player may confirm twice
    // before anything is sent.
    void onStartNewAccount() {
        const auto send = live([] { sendNewAccount(true); });
        // The one case that ends here: the warning gets no function and a single button, so
        // closing it sends nothing.
        if (data().functionOn3K8 && linkedId(accountKind("fb")).empty() && linkedId(accountKind("gp")).empty())
            warn(lang("105261"), lang("106011"), nullptr, lang("106012"));
        else if (newGamesLeft() < 1)
            warn(lang("105261"), lang(CCCommonUtils::checkIsOpenByKey("ban_newgame") ? "79001000" : "137441"), send);
        else if (!hasLinkedAccount()) warn(lang("105261"), lang("171044"), send);
        else YesNoDialog::open({.text = lang("171043"), .hasCancel = true, .yes = CallFunc::create(send)});
    }

    // Static, so the answers that call it need no window. The 1 and 2 are the same values that
    // SelServerView sends for its old choice.
    static void sendNewAccount(bool asksAgain) {
        constexpr int kSameState = 1, kConfirmed = 2;
        (new NewACCCommand(kSameState, kConfirmed, asksAgain))->sendAndRelease();
    }

    static void findCountLink() {
        // Set before the support view is opened and cleared in onExit.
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

// Opens the account window by itself, at most once a day and only when the game still needs a
// link. Levels up to 19 are left in peace; 20 is the first that is reminded.
void remindToLink() {
    constexpr int kSilentUpTo = 19;
    // The day is taken from the game's own time stamp, and the stored text is only compared for
    // equality.
    const std::string today = CCCommonUtils::timeStampToYMD(data().getTimeStamp());
    // It fills the screen, below any dialog: there it would be found only afterwards.
    if (isInTutorial() || popups().getCurrentPopupView() || player().level <= kSilentUpTo || !CCCommonUtils::accountNeedBind() ||
        settings().getStringForKey("bindingTime") == today)
        return;
    // Written only when the window really opens. A call that came during the tutorial or under
    // another popup does not use up the day, and a later one can still remind.
    settings().setStringForKey("bindingTime", today);
    settings().flush();
    openAccount();
}

// Asks at exactly one level of the main building, so it has to be called with each new level; a
// call that skips the wanted one asks nothing.
void askToLink(int mainLevel) {
    if (!CCCommonUtils::checkIsOpenByKey("switch_account_limit") || !net().isChina() || net().isIran()) return;
    const int wanted =
        CCCommonUtils::getDictionaryData("new_player_guide_settings", "switch_account_setting", kXmlPlayerGuide)->getInt("k2");
    // The wanted level is never below 6: a "k2" of 4 asks at 6, one of 8 asks at 8. A yes opens
    // the account window.
    if (mainLevel == std::max(6, wanted)) YesNoDialog::show(lang("171408"), [] { openAccount(); }, 0, lang("101293").c_str());
}

// --- quitting

class QuitGameView : public KindsView {
public:
    static QuitGameView* create() { return make<QuitGameView>(); }
    bool init() override {
        if (!load("QuitGameView")) return false;
        m_observers.on(notice::accountLinked, [this] {
            // Recorded only if the link was begun from this window and the kind names a step. The
            // choice is then forgotten, so another notice does not record it twice.
            if (m_chosen && *m_chosen->linkedStep) CCCommonUtils::recordStep(m_chosen->linkedStep);
            m_chosen = nullptr;
            updateButtonState();
        });
        m_observers.on(notice::linkCancelled, [this] { updateButtonState(); });
        return true;
    }
    void onShown() override {
        setTitleName(lang("dialog_message_exit_confirm"));
        updateButtonState();
    }

private:
    void bindLayout(const Layout& layout) override {
        KindsView::bindLayout(layout);
        BIND_MEMBERS(m_tipsTxt1, m_warningNode, onBackClick, onQuitClick);
    }
    void updateButtonState() {
        // The rows are asked for as when quitting, which may hide a kind that the account windows
        // offer.
        showRows(SignInFor::linking, true);
        const bool isLinked = !CCCommonUtils::accountNeedBind();
        m_tipsTxt1->setString(lang(isLinked ? "105295" : "170040"));
        m_warningNode->setVisible(!isLinked);
    }
    void choose(const AccountKind& kind) override {
        // Recorded for every tap, even on a kind that is linked already; only after that does such
        // a tap end.
        CCCommonUtils::recordStep(kind.linkStep);
        if (!linkedId(kind).empty()) return;
        // Noted before signing in, because the observer above reads it when the notice of the link
        // arrives.
        m_chosen = &kind;
        linkAccount(kind, this);
    }
    void onBackClick() { closeSelf(); }
    void onQuitClick() { game().quitGame(); }

    CCSafeObject<Node> m_warningNode;
    CCSafeObject<CCLabelVQ> m_tipsTxt1;
    const AccountKind* m_chosen = nullptr;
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
    // Takes 1 for the old choice and 0 for the new. Nothing of the window is used after it closes,
    // only the parameter.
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
        // Only the address is kept and the buttons use it later, so the kind has to outlive the
        // window.
        m_kind = &kind;
        m_changeText->setString(lang("105267", lang(kind.label)));
        icon(m_iconNode, kind.icon, 70);
        return true;
    }

private:
    void onChangeClick() {
        signIn(*m_kind, this, [this](const OutsideAccount& account) {
            (new UserBindCommand(account, UserBindCommand::change))->sendAndRelease();
            // Closes only once the sign-in has given an account and the command is sent; until
            // then the window stays for another try.
            closeSelf();
        });
    }
    void onCutLinkClick() {
        // There is no link of this kind to cut, so no question is asked.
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

static PopupBaseView* openSampleUnlinking() {
    // Remembers a made-up link before the window is created, because its rows are chosen once, in
    // init, from the links known then.
    rememberLink(accountKind("fb"), "fb70001", "Ada Moreno");
    return asDialog(RelieveBindView::create());
}

// Names each window beside a function that opens it ready to look at. Those that need a purpose, a
// kind or a text get a fixed one here, and the two purposes of SetAccountNextView have an entry
// each.
extern const std::vector<WindowRow> linkWindowRows = {
    {"AccountBindPopUp", [] { return asDialog(AccountBindPopUp::create()); }},
    {"ChangeAccountView", [] { return asDialog(ChangeAccountView::create(accountKind("gp"))); }},
    {"QuitGameView", openQuitGame},
    {"RelieveBindView", openSampleUnlinking},
    {"SelServerView", [] { return asDialog(SelServerView::create()); }},
    {"SetAccountNextView", [] { return asPanel(SetAccountNextView::create(SignInFor::linking)); }},
    {"SetAccountNextView.change", [] { return asPanel(SetAccountNextView::create(SignInFor::changing)); }},
    {"SetAccountView", openAccount},
    {"WarningView", [] { return warn(lang("105261"), lang("137436", 1, 1, 2)); }},
};
