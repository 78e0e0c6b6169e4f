// The language of the game, the languages that the chat translates, the flag, and the way by which the phone reaches the server.
#include "records/account/languages.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/GUI/YesNoDialog.h"
#include "Ext/LocalController.h"
#include "Ext/LocalTextController.h"
#include "Ext/shorthands.h"
#include "accountWindows.h"
#include "commands/account/FlagCommand.h"
#include "commands/net/LogoutCommand.h"
#include "controller/chat/ChatController.h"
#include "controller/net/NetController.h"
#include "records/account/countries.h"
#include "records/account/notices.h"
#include "records/data.h"

// A language, flag or way, as a picture with its name.
struct Choice {
    std::string code, picture, name;
    bool isCurrent = false;
};

class LanguageSettingCell : public LayoutCell<LanguageSettingCell> {
public:
    bool init() override { return load("LanguageSettingCell"); }
    void setData(const Choice& choice) {
        setName("choice:" + choice.code);
        icon(m_picNode, choice.picture, 92);
        m_name->setString(choice.name);
        m_iconBG->setVisible(choice.isCurrent);
    }

private:
    BIND_ALL(m_picNode, m_name, m_iconBG);
    CCSafeObject<Node> m_picNode, m_iconBG;
    CCSafeObject<CCLabelVQTTF> m_name;
};

// A window of such pictures.
class ChoiceView : public PopupBaseView {
public:
    using PopupBaseView::init;
    bool init(const char* title) {
        if (!load("LanguageSettingView", {common(108)})) return false;
        m_title = title;
        m_choices.make(m_listContainer, {152, 152}, [this](int index) { choose(m_shown[index]); }, {.columns = 4});
        return true;
    }
    void onShown() override {
        setTitleName(lang(m_title));
        m_choices.show(m_shown = choices());
    }

protected:
    virtual std::vector<Choice> choices() const = 0;
    virtual void choose(const Choice& choice) = 0;

private:
    BIND_ALL(m_listContainer);
    CCSafeObject<Node> m_listContainer;
    const char* m_title = "";
    std::vector<Choice> m_shown;
    ListOf<LanguageSettingCell> m_choices;
};

// --- the flag

class FlagView : public ChoiceView {
public:
    static FlagView* create() { return make<FlagView>("5000004"); }

private:
    std::vector<Choice> choices() const override {
        std::string codes = kCountryCodes;
        if (const std::string more = CCCommonUtils::getPropById("countryId", "name"); !more.empty()) codes += "," + more;
        std::vector<Choice> flags;
        for (const std::string& code : CCCommonUtils::splitString(codes, ",")) {
            if (code == "TW" && player().regCountry == "CN") continue;
            const std::string shown = code == "TW" && CCCommonUtils::checkTaiWanFlag() ? "CN" : code;
            flags.push_back({code, shown + ".png", shown, code == player().countryFlag});
        }
        return flags;
    }
    void choose(const Choice& flag) override {
        ask("110092", [this, code = flag.code] {
            if (code == player().countryFlag) {
                postNotification(notice::flagChanged);
                return closeSelf();
            }
            (new SetCountryFlagCommand(code))->withSpinner()->then(this, [] { closeAllWindows(); })->sendAndRelease();
        });
    }
};

PopupBaseView* openFlags() { return asPanel(FlagView::create()); }

// --- the language

constexpr const char* gameLanguages[] = {"en", "zh_CN"};

class LanguageTranslationCell : public LayoutCell<LanguageTranslationCell> {
public:
    bool init() override { return load("LanguageTranslationSettingCell"); }
    void setData(const CCSafeObject<Dictionary>& record) {
        constexpr float kSlop = 30;
        const std::string setting = "LanguageTranslation.set." + record->getString("type");
        setName("translate:" + record->getString("type"));
        m_nameText->setString(lang(record->getString("name")));
        OnOff::in(
            m_touchBtnCloseBg,
            settings().getStringForKey(setting).empty(),
            [setting](bool on) {
                settings().setStringForKey(setting, on ? "" : "1");
                settings().flush();
                ChatController::getInstance()->setDisableTranslateLang();
            },
            kSlop);
    }

private:
    BIND_ALL(m_nameText, m_touchBtnCloseBg);
    CCSafeObject<CCLabelVQ> m_nameText;
    CCSafeObject<Node> m_touchBtnCloseBg;
};

class LanguageSettingView : public PopupBaseView {
public:
    static LanguageSettingView* create() { return make<LanguageSettingView>(); }
    bool init() override {
        if (!load("GameLanguageView", {common(108)})) return false;
        m_languages.make(m_languageNode, {152, 152}, [this](int index) { choose(index); }, {.columns = 4});
        std::vector<Choice> languages;
        for (const std::string code : gameLanguages)
            languages.push_back(
                {code, languageFlag(code), languageName(code), code == LocalTextController::shared()->getLanguageFileName()});
        m_languages.show(languages);
        m_translations.make(m_listNode, {304, 84}, nullptr, {.columns = 2});
        std::vector<CCSafeObject<Dictionary>> records;
        for (auto& [id, entry] : *LocalController::shared()->getGroupByKey("changeLanguage"))
            if (auto* record = dynamic_cast<Dictionary*>(entry); record && record->getString("open") != "1") records.emplace_back(record);
        m_translations.show(records);
        return true;
    }
    void onShown() override { setTitleName(lang("102910")); }

private:
    void choose(int index) {
        askText(lang("113996", languageInWords(gameLanguages[index])), [code = std::string(gameLanguages[index])] {
            if (code == LocalTextController::shared()->getLanguageFileName()) return;
            LocalTextController::shared()->setLanguage(code);
            LogoutCommand::leaveNow();
            closeAllWindows();
        });
    }
    BIND_ALL(m_languageNode, m_listNode);
    CCSafeObject<Node> m_languageNode, m_listNode;
    ListOf<LanguageSettingCell> m_languages;
    ListOf<LanguageTranslationCell> m_translations;
};

PopupBaseView* openLanguages() { return asPanel(LanguageSettingView::create()); }

// --- straight to the server, or through a relay

class LanguageNewSettingView : public ChoiceView {
public:
    static LanguageNewSettingView* create() { return make<LanguageNewSettingView>("77770158"); }

private:
    std::vector<Choice> choices() const override {
        return {{"direct", "US.png", "Normal", !data().agent}, {"relay", "HK.png", "HK", data().agent}};
    }
    void choose(const Choice& way) override {
        if (!way.isCurrent) ask(data().agent ? "77770151" : "77770150", [] { net().toggleAgent(); });
    }
};

PopupBaseView* openAgentModes() { return asPanel(LanguageNewSettingView::create()); }

class ToggleAgentView : public PopupBaseView {
public:
    static ToggleAgentView* create() { return make<ToggleAgentView>(); }
    bool init() override {
        if (!load("toggleAgentView")) return false;
        closeOutside(m_sprBG);
        CCCommonUtils::setButtonTitle(m_agent1, "agent1");
        CCCommonUtils::setButtonTitle(m_agent2, "agent2");
        (data().agent ? m_agent2 : m_agent1)->setEnabled(false);
        return true;
    }

private:
    void onClickAgent1() { net().toggleAgent(); }
    void onClickAgent2() { net().toggleAgent(); }
    BIND_ALL(m_sprBG, m_agent1, m_agent2, onClickAgent1, onClickAgent2);
    CCSafeObject<Node> m_sprBG;
    CCSafeObject<ControlButton> m_agent1, m_agent2;
};

extern const std::vector<WindowRow> languageWindowRows = {
    {"LanguageNewSettingView", openAgentModes},
    {"LanguageSettingView", openLanguages},
    {"LanguageSettingView.flags", openFlags},
    {"ToggleAgentView", [] { return asDialog(ToggleAgentView::create()); }},
};
