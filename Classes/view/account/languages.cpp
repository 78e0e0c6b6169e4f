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
    // For a flag the code can differ from the picture and name beside it; the code is what a
    // choice sends or compares.
    std::string code, picture, name;
    // Worked out when the list is built and not updated afterwards, so whoever reads it later sees
    // the state of that moment.
    bool isCurrent = false;
};

// One picture with a name under it, used both in the flag list and, placed by hand, inside the
// rows of the language pages.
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

// --- the flag

class FlagView : public PopupBaseView {
public:
    static FlagView* create() { return make<FlagView>(); }
    bool init() override {
        if (!load("LanguageSettingView", {common(108)})) return false;
        // A tap gives only an index, which is looked up in m_shown, so m_shown must stay the very
        // list that was last shown.
        m_flags.make(m_listContainer, {152, 152}, [this](int index) { choose(m_shown[index].code); }, {.columns = 4});
        return true;
    }
    void onShown() override {
        setTitleName(lang("5000004"));
        // The assignment keeps the choices and hands the same ones to the list, so an index from a
        // tap fits both.
        m_flags.show(m_shown = choices());
    }

private:
    static std::vector<Choice> choices() {
        std::string codes = kCountryCodes;
        // Further codes come from the text table. The comma is added only when there are some, so
        // that the list does not end in an empty code.
        if (const std::string more = CCCommonUtils::getPropById("countryId", "name"); !more.empty()) codes += "," + more;
        std::vector<Choice> flags;
        for (const std::string& code : CCCommonUtils::splitString(codes, ",")) {
            if (code == "TW" && player().regCountry == "CN") continue;
            // Only the look changes: with the check on, the entry "TW" shows CN.png and "CN", but
            // its code stays "TW", and that is what gets compared and sent.
            const std::string shown = code == "TW" && CCCommonUtils::checkTaiWanFlag() ? "CN" : code;
            flags.push_back({code, shown + ".png", shown, code == player().countryFlag});
        }
        return flags;
    }
    void choose(const std::string& code) {
        // The code is copied, because the parameter refers into m_shown and the answer comes after
        // this call has returned.
        ask("110092", [this, code] {
            // The flag in use needs no command: the notification goes out at once and only this
            // window closes, while a real change closes all windows once the command is done.
            if (code == player().countryFlag) {
                postNotification(notice::flagChanged);
                return closeSelf();
            }
            (new SetCountryFlagCommand(code))->withSpinner()->then(this, [] { closeAllWindows(); })->sendAndRelease();
        });
    }
    BIND_ALL(m_listContainer);
    CCSafeObject<Node> m_listContainer;
    std::vector<Choice> m_shown;
    ListOf<LanguageSettingCell> m_flags;
};

PopupBaseView* openFlags() { return asPanel(FlagView::create()); }

// --- the language

constexpr const char* gameLanguages[] = {"en", "zh_CN"};

class LanguageTranslationCell : public LayoutCell<LanguageTranslationCell> {
public:
    bool init() override { return load("LanguageTranslationSettingCell"); }
    void setData(const CCSafeObject<Dictionary>& record) {
        constexpr float kSlop = 30;
        // Each language has a key of its own: type "fr" is kept under
        // "LanguageTranslation.set.fr".
        const std::string setting = "LanguageTranslation.set." + record->getString("type");
        setName("translate:" + record->getString("type"));
        m_nameText->setString(lang(record->getString("name")));
        OnOff::in(
            m_touchBtnCloseBg,
            settings().getStringForKey(setting).empty(),
            [setting](bool on) {
                // Stored the other way round: "1" means off and an empty string means on. A
                // language that was never touched has no entry and so starts as on.
                settings().setStringForKey(setting, on ? "" : "1");
                settings().flush();
                // Comes after the write, since the call is not told which language changed.
                chats().setDisableTranslateLang();
            },
            kSlop);
    }

private:
    BIND_ALL(m_nameText, m_touchBtnCloseBg);
    CCSafeObject<CCLabelVQ> m_nameText;
    CCSafeObject<Node> m_touchBtnCloseBg;
};

// A titled row of the pages below: pictures to choose from, or switches.
struct ChoiceRow {
    // A row is filled with either choices or translations. If there are translations, they alone
    // decide the cell size, the columns and the height.
    std::string title, description;
    std::vector<Choice> choices;
    std::vector<CCSafeObject<Dictionary>> translations;
    std::function<void(const Choice& choice)> choose;

    // Both grids come to the same width: four columns of 150 or two of 300 make 600.
    Size grid() const { return translations.empty() ? Size(150, 152) : Size(300, 84); }
    int columns() const { return translations.empty() ? 4 : 2; }
    // The integer division rounds up to whole lines. Two pictures without a description give (2 +
    // 3) / 4 = 1 line, so 62 + 152 = 214; five switches with one give (5 + 1) / 2 = 3 lines, so 88
    // + 252 = 340.
    float height() const {
        const int cells = int(translations.empty() ? choices.size() : translations.size());
        return (description.empty() ? 62.f : 88.f) + grid().height * float((cells + columns() - 1) / columns());
    }
};

class LanguageSettingAndTranslationCell : public LayoutCell<LanguageSettingAndTranslationCell> {
public:
    bool init() override { return load("LanguageTranslationCell"); }
    void setData(const ChoiceRow& row) {
        m_translationTitle->setString(row.title);
        m_translationDes->setString(row.description);
        m_listBG->setContentSize({m_listBG->getContentSize().width, row.height() - 8});
        // The contents hang from the top edge of the cell, which is why everything below is placed
        // at negative heights.
        m_totalNode->setPositionY(row.height());
        m_listNode->setPositionY(row.description.empty() ? -46 : -76);
        // Must come before the cells are added, because add() takes the place of a cell from the
        // number of children already there.
        m_listNode->removeAllChildren();
        for (const Choice& choice : row.choices) {
            auto* cell = add(LanguageSettingCell::create(), row);
            cell->setData(choice);
            // The choice and the function are copied into the tap, which outlives the row passed
            // in here.
            TapArea::over(cell, [choice, choose = row.choose] { choose(choice); });
        }
        for (const auto& record : row.translations) add(LanguageTranslationCell::create(), row)->setData(record);
    }

private:
    template <class Cell> Cell* add(Cell* cell, const ChoiceRow& row) {
        const int index = int(m_listNode->getChildren().size());
        // Cells fill lines from left to right, downwards. With four columns, index 5 is column 1
        // of the second line: x = 150, y = -152 * 2 = -304. The + 1 puts the first line below the
        // list's origin instead of above it.
        cell->setPosition(row.grid().width * float(index % row.columns()), -row.grid().height * float(index / row.columns() + 1));
        m_listNode->addChild(cell);
        return cell;
    }
    BIND_ALL(m_translationTitle, m_translationDes, m_listNode, m_totalNode, m_listBG);
    CCSafeObject<CCLabelVQ> m_translationTitle, m_translationDes;
    CCSafeObject<Node> m_listNode, m_totalNode, m_listBG;
};

// A page made of titled rows. A derived class passes the title key and supplies rows(), which is
// asked once, while the page is set up; a later change of state does not rebuild them.
class ChoiceRowsView : public PopupBaseView {
public:
    using PopupBaseView::init;
    bool init(const char* title) {
        if (!load("LanguageSettingView", {common(108)})) return false;
        // Only the pointer is kept, so the title must outlive the window, as a string literal
        // does.
        m_title = title;
        m_list.make(m_listContainer, {608, 0});
        for (const ChoiceRow& row : rows()) m_list.add<LanguageSettingAndTranslationCell>(row.height(), row);
        m_list.show();
        return true;
    }
    void onShown() override { setTitleName(lang(m_title)); }

protected:
    virtual std::vector<ChoiceRow> rows() = 0;

private:
    BIND_ALL(m_listContainer);
    CCSafeObject<Node> m_listContainer;
    const char* m_title = "";
    MixedList m_list;
};

class LanguageSettingView : public ChoiceRowsView {
public:
    static LanguageSettingView* create() { return make<LanguageSettingView>("102910"); }

private:
    std::vector<ChoiceRow> rows() override {
        ChoiceRow languages{.title = lang("102910"), .choose = [this](const Choice& language) { choose(language); }};
        ChoiceRow translations{lang("102911"), lang("102912")};
        for (const std::string code : gameLanguages)
            languages.choices.push_back(
                {code, languageFlag(code), languageName(code), code == LocalTextController::shared()->getLanguageFileName()});
        // One switch for each record of the group, except those whose "open" is "1"; entries that
        // are no dictionaries are skipped.
        for (auto& [id, entry] : *LocalController::shared()->getGroupByKey("changeLanguage"))
            if (auto* record = dynamic_cast<Dictionary*>(entry); record && record->getString("open") != "1")
                translations.translations.emplace_back(record);
        return {languages, translations};
    }
    void choose(const Choice& language) {
        // Only the code is copied, not the window, so the answer needs nothing of this page.
        askText(lang("113996", languageInWords(language.code)), [code = language.code] {
            // Choosing the language in use still asks, but a yes then changes nothing and does not
            // log out.
            if (code == LocalTextController::shared()->getLanguageFileName()) return;
            LocalTextController::shared()->setLanguage(code);
            LogoutCommand::leaveNow();
            closeAllWindows();
        });
    }
};

PopupBaseView* openLanguages() { return asPanel(LanguageSettingView::create()); }

// --- straight to the server, or through a relay

class LanguageNewSettingView : public ChoiceRowsView {
public:
    static LanguageNewSettingView* create() { return make<LanguageNewSettingView>("104903"); }

private:
    std::vector<ChoiceRow> rows() override {
        return {{
            .title = lang("77770158"),
            .choices = {{"direct", "US.png", "Normal", !data().agent}, {"relay", "HK.png", "HK", data().agent}},
            .choose = [this](const Choice& way) { choose(way); },
        }};
    }
    void choose(const Choice& way) {
        // The command flips the way instead of setting one, so a tap on the current way has to be
        // ignored: it would switch to the other.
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
    // Both buttons flip the same state. That works because init disables the one for the way in
    // use, which leaves only the button that leads to the other.
    void onClickAgent1() { net().toggleAgent(); }
    void onClickAgent2() { net().toggleAgent(); }
    BIND_ALL(m_sprBG, m_agent1, m_agent2, onClickAgent1, onClickAgent2);
    CCSafeObject<Node> m_sprBG;
    CCSafeObject<ControlButton> m_agent1, m_agent2;
};

// Without extern, a const at namespace scope would be visible in this file only.
extern const std::vector<WindowRow> languageWindowRows = {
    {"LanguageNewSettingView", openAgentModes},
    {"LanguageSettingView", openLanguages},
    {"LanguageSettingView.flags", openFlags},
    {"ToggleAgentView", [] { return asDialog(ToggleAgentView::create()); }},
};
