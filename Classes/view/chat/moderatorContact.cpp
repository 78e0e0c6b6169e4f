// How a player reaches a moderator who speaks his language.
#include "chatWindows.h"
#include "commands/chat/ModCommands.h"
#include "controller/city/FunBuildController.h"
#include "controller/mail/MailController.h"
#include "controller/platform/ECServiceNative.h"
#include "engine/base/convert.h"
#include "engine/host/settings.h"
#include "records/account/languages.h"
#include "records/data.h"
#include "records/fillRecord.h"
#include "records/mail/mailTypes.h"

constexpr const char *kLanguageSetting = "usd_mod_language", *kLanguageChosen = "changeFlagIcon";

static std::string chosenLanguage() { return UserDefault::getInstance().getStringForKey(kLanguageSetting, "en"); }

// --- the languages

class MODLanguageViewCell : public LayoutCell<MODLanguageViewCell> {
public:
    bool init() override { return load("MODLanguageViewCell"); }
    void setData(const std::string& code) {
        icon(m_picNode, languageFlag(code), 92);
        m_name->setString(languageName(code));
    }

private:
    BIND_ALL(m_picNode, m_name);
    CCSafeObject<Node> m_picNode;
    CCSafeObject<CCLabelVQTTF> m_name;
};

class MODLanguageView2 : public PopupBaseView {
public:
    static MODLanguageView2* create(const std::vector<std::string>& codes) { return make<MODLanguageView2>(codes); }
    using PopupBaseView::init;
    bool init(const std::vector<std::string>& codes) {
        if (!load("MODLanguageView2")) return false;
        m_codes = codes;
        m_grid.make(m_container, {152, 152}, [this](int index) { choose(m_codes[index]); }, {.columns = 4});
        m_grid.show(m_codes);
        return true;
    }
    void onShown() override { setTitleName(lang("132000")); }

private:
    void choose(const std::string& code) {
        UserDefault::getInstance().setStringForKey(kLanguageSetting, code);
        UserDefault::getInstance().flush();
        closeSelf();
        postNotification(kLanguageChosen);
    }
    BIND_ALL(m_container);
    CCSafeObject<Node> m_container;
    std::vector<std::string> m_codes;
    ListOf<MODLanguageViewCell> m_grid;
};

PopupBaseView* openLanguageList() { return asPanel(MODLanguageView2::create(languageCodes())); }

// --- what they are

class IntroPopUpView : public PopupBaseView {
public:
    static IntroPopUpView* create() { return make<IntroPopUpView>(); }
    bool init() override {
        if (!load("IntroPopUpView")) return false;
        m_list.make(m_container, {m_container->getContentSize().width, 60});
        constexpr float kGap = 16;
        constexpr const char* keys[] = {"132004", "132025", "132026", "132027", "132028", "132029", "132030", "132031", "132032"};
        for (const char* key : keys) {
            const std::string_view name = key;
            const bool isHeading = name == "132025" || name == "132029" || name == "132031";
            if (isHeading) m_list.add<HeadingRow>(52, lang(key));
            else m_list.add<ParagraphRow>(ParagraphRow::heightOf(lang(key), m_container->getContentSize().width) + kGap, lang(key));
        }
        m_list.show();
        return true;
    }
    void onShown() override { setTitleName(lang("132003")); }

private:
    BIND_ALL(m_container);
    CCSafeObject<Node> m_container;
    MixedList m_list;
};

// --- the way to one

class MODContactView : public PopupBaseView {
public:
    static MODContactView* create() { return make<MODContactView>(); }
    bool init() override {
        if (!load("MODContactView")) return false;
        m_introText->setString(lang("132002"));
        m_observers.on(kLanguageChosen, [this] { showLanguage(); });
        return true;
    }
    void onShown() override {
        setTitleName(lang("132000"));
        showLanguage();
        (new MODLanGetCommand)
            ->busy(m_lanBtn)
            ->then(this,
                   [this](const Dictionary& reply) {
                       m_languages.clear();
                       eachDictionary(reply.getArray("langlist"),
                                      [this](const Dictionary& each) { m_languages.push_back(each.getString("lang")); });
                   })
            ->sendAndRelease();
    }

private:
    BIND_ALL(m_introText, m_lanNode, m_lanText, m_lanBtn, m_contactBtn, onClickSendMail, onClickIntro, onClickLanBtn, onClickMailBtn);

    void showLanguage() {
        icon(m_lanNode, languageFlag(chosenLanguage()), 88);
        m_lanText->setString(languageName(chosenLanguage()));
    }
    void onClickSendMail() {
        (new MODCommand(chosenLanguage()))
            ->busy(m_contactBtn)
            ->then(this,
                   [](const Dictionary& moderator) {
                       mails().openMailDialogViewFirst(
                           moderator.getString("name"), moderator.getString("uid"), moderator.getString("lang"), mailType::ownModLine);
                   })
            ->sendAndRelease();
    }
    void onClickIntro() {
        constexpr int kFromLevel = 10;
        if (buildings().getMainCityLv() < kFromLevel) return toast("132034");
        openPanel(IntroPopUpView::create());
    }
    void onClickLanBtn() {
        if (!m_languages.empty()) openPanel(MODLanguageView2::create(m_languages));
    }
    void onClickMailBtn() {
        ECServiceNative::showConversation(player().uid, toInt(UserDefault::getInstance().getStringForKey("server_id")));
    }

    CCSafeObject<Node> m_lanNode;
    CCSafeObject<CCLabelVQ> m_introText, m_lanText;
    CCSafeObject<ControlButton> m_lanBtn, m_contactBtn;
    std::vector<std::string> m_languages;
    Observers m_observers{this};
};

PopupBaseView* openModeratorContact() { return asPanel(MODContactView::create()); }
PopupBaseView* openModeratorIntro() { return asPanel(IntroPopUpView::create()); }
