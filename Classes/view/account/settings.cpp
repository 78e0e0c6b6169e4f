// The settings: their entries, the game's switches, and the notices that the phone shows.
#include "Ext/CCDevice.h"
#include "Ext/LocalTextController.h"
#include "Ext/notices.h"
#include "Ext/serviceSettings.h"
#include "Ext/shorthands.h"
#include "Ext/tell.h"
#include "accountWindows.h"
#include "commands/net/LogoutCommand.h"
#include "commands/platform/PushCommands.h"
#include "controller/account/TestFeedBackController.h"
#include "controller/battle/BattleManager.h"
#include "controller/battle/GmController.h"
#include "controller/chat/ChatServiceNative.h"
#include "controller/core/GameController.h"
#include "controller/platform/ECServiceNative.h"
#include "controller/platform/SoundController.h"
#include "controller/queue/QueueController.h"
#include "engine/host/files.h"
#include "engine/scene/actions.h"
#include "engine/scene/stats_overlay.h"
#include "records/account/AccountState.h"
#include "records/account/AccountStore.h"
#include "records/account/languages.h"
#include "records/core/textLimits.h"
#include "records/data.h"
#include "view/chat/chat.h"
#include "view/items/itemWindows.h"
#include "view/kit/draft.h"
#include "view/social/social.h"

// --- the entries

static bool isGameMaster() { return player().isGameMaster(); }
static bool isOpen(const char* key) { return CCCommonUtils::checkIsOpenByKey(key); }

static std::string languagePicture() { return languageFlag(LocalTextController::shared()->getLanguageFileName()); }
static std::string ownFlag() { return player().getCountryFlagPicName(""); }
static std::string accountPicture() {
    const std::string& store = data().publishRegion;
    return store == "market_global" ? "facebook_icon2.png" : store == "AppStore" ? "icon_game-center.png" : "icon_facebook2.png";
}

static void switchStats() {
    const bool shown = !settings().getBoolForKey("displayStats");
    settings().setBoolForKey("displayStats", shown);
    settings().flush();
    setDisplayStats(shown);
}

// The entry's picture is the tick: it shows only while his marches are demo battles.
constexpr int kDemoBattle = 21;
static void showDemoBattles(Node* tick, bool on) { gameMaster().setDemoBattle(tick, on, on); }
static void switchDemoBattles() { showDemoBattles(Node::create(), !gameMaster().getDemoBattle()); }

struct SettingEntry {
    int id;
    const char* label;  // text key, or as it stands
    std::function<std::string()> picture;
    std::function<bool()> isListed;
    std::function<void()> open;
};
static std::function<std::string()> always(const char* picture) {
    return [picture] { return std::string(picture); };
}
static bool toEverybody() { return true; }

static const std::vector<SettingEntry>& entries() {
    static const std::vector<SettingEntry> all = {
        {0, "105253", accountPicture, [] { return isGameMaster() || data().publishRegion != "common"; }, [] { openAccount(); }},
        {1, "102910", languagePicture, toEverybody, [] { openLanguages(); }},
        {2, "101216", always("icon_help.png"), toEverybody, [] { CCCommonUtils::showHelpShiftFAQSimple(); }},
        {3, "101217", always("setconfig_push_pic.png"), toEverybody, [] { openNoticeSettings(); }},
        {4, "101343", always("icon_gear.png"), toEverybody, [] { openGameSettings(); }},
        {7, "101264", always("fans_event_icon.png"), isGameMaster, [] { openSocialPages(); }},
        {8, "101219", always("block.png"), toEverybody, [] { openBlockList(); }},
        {9, "101271", always("cd_key_icon.png"), [] { return isGameMaster() || data().openCdcode; }, [] { openGiftCode(); }},
        {10, "Lobi", always("Setting_Lobi_btn.png"), isGameMaster, [] { game().goTurntoUrl(service::text("communityPage")); }},
        {11, "101204", always("setting_suggest.png"), isGameMaster, [] { openSuggestions(); }},
        {12, "105253", always("setting_server.png"), isGameMaster, [] { openServerChoice(); }},
        {13, "battle", always("setting_battle.png"), isGameMaster, [] { battles().requestBattleInfo(0, 0, 0); }},
        {14, "ChangeServer", always("setting_change.png"), isGameMaster, [] { openServerSwitch(false); }},
        {15, "105052", always("settingicon_invite.png"), [] { return isOpen("Friend_request"); }, [] { openInvitations(); }},
        {16, "104903", always("icon_proxy.png"), [] { return data().functionOn3K7; }, [] { openAgentModes(); }},
        {17, "5000004", ownFlag, [] { return ownFlag() != "CountryFlag.png"; }, [] { openFlags(); }},
        {18, "DisplayStats", always("invite_icon.png"), isGameMaster, switchStats},
        {19, "79010600", always("QJ_account_icon.png"), [] { return isOpen("mail_confirm"); }, [] { openMailAccount(); }},
        {20, "105075", always("invite_icon.png"), [] { return isOpen("new_invite"); }, [] { openInviteCodes(); }},
        {kDemoBattle, "DemoBattle", always("icon_complete.png"), isGameMaster, switchDemoBattles},
        {23, "132000", always("setting_moderator.png"), toEverybody, [] { openModeratorContact(); }},
        {24, "132005", always("setting_desk.png"), [] { return player().isMOD(); }, [] { openModeratorDesk(); }},
    };
    return all;
}

class SettingCell : public LayoutCell<SettingCell> {
public:
    bool init() override { return load("SettingCell"); }
    void setData(const SettingEntry* entry) {
        setName(fmt::format("setting:{}", entry->id));
        m_itemName->setString(hasText(entry->label) ? lang(entry->label) : entry->label);
        Sprite* picture = icon(m_iconBG, entry->picture(), 76);
        if (entry->id == kDemoBattle) showDemoBattles(picture, gameMaster().getDemoBattle());
        m_hint->stopAllActions();
        m_hint->setVisible(entry->id == 0 && CCCommonUtils::accountNeedBind());
        m_hint->runAction(RepeatForever::create(Sequence::create(FadeIn::create(0.5f), FadeOut::create(0.5f))));
    }

private:
    BIND_ALL(m_itemName, m_iconBG, m_hint);
    CCSafeObject<CCLabelVQ> m_itemName;
    CCSafeObject<Node> m_iconBG, m_hint;
};

class SettingPopUpView : public PopupBaseView {
public:
    static SettingPopUpView* create() { return make<SettingPopUpView>(); }
    bool init() override {
        if (!load("SettingView", {common(108)})) return false;
        m_list.make(m_listContainer,
                    {150, 180},
                    [this](int index) {
                        const SettingEntry& entry = *m_entries[index];
                        entry.open();
                        if (entry.id == kDemoBattle) m_list.refresh();
                    },
                    {.columns = 4});
        m_clock.every(1, [this] { showTime(); });
        return true;
    }
    ~SettingPopUpView() override {
        if (!IsQuitGame()) postNotification(notice::windowRemoved, String::create("5"));
    }
    void onShown() override {
        setTitleName(lang("101218"));
        m_entries.clear();
        for (const SettingEntry& entry : entries())
            if (entry.isListed()) m_entries.push_back(&entry);
        m_list.show(m_entries);
        showTime();
    }

private:
    void showTime() {
        std::string line;
        if (isGameMaster())
            line = fmt::format("serverxml:{}\ndownloadedxml: {}\nusingxml: {}\n",
                               data().xmlVersion,
                               settings().getStringForKey("current-version-code"),
                               data().downloadedXmlVersion);
        m_timeText->setString(line + lang("105259") + " " + CCCommonUtils::timeStampToUTCDate(long(data().getWorldTime())));
    }
    BIND_ALL(m_listContainer, m_timeText);
    CCSafeObject<Node> m_listContainer;
    CCSafeObject<CCLabelVQ> m_timeText;
    std::vector<const SettingEntry*> m_entries;
    ListOf<SettingCell> m_list;
    Timer m_clock{this};
};

PopupBaseView* openSettings() { return asPanel(SettingPopUpView::create()); }

// --- the game's switches

struct GameSwitch {
    const char *setting, *caption;
    bool usual;
    const char *on, *off;   // what is told after a change
    bool ofPlayer = false;  // the setting's name ends with his uid
    std::string key() const { return ofPlayer ? setting + AccountStore::load().uid : setting; }
};
struct GameSetting {
    int kind;
    const char *title, *text;
    std::vector<GameSwitch> switches;
    void (*clear)();  // or a button in their place
};

static void playMusic() {
    if (settings().getBoolForKey("isBGMusicOn", true)) sounds().playBGMusic(std::string(sounds().getBG_NAME()));
    else sounds().stopAllMusic();
}

static void clearChat() {
    ChatServiceNative::rmDataBaseFile();
    LogoutCommand::leaveNow();
}

// All that the game keeps here, but for purchases that the server hasn't heard of. What the player loses by it was asked before.
static void clearData() {
    AccountStore::clear();
    for (const char* key : {"account_info", "BranchLinkData", "Guide_Fake", "zombieGuide", "onZombieGuide", "firstOpenAlliance", "Rescued"})
        settings().setStringForKey(key, "");
    settings().setScrambledForKey("tmpFaceBook_token", "");
    settings().setStringForKey("onFixWatchTower", "watchTowerUnFixed");
    settings().setStringForKey("hideQuestGuide", "hideQuest");
    settings().setBoolForKey("TASK_TIPS_ON", true);
    settings().flush();
    const std::string folder = FileUtils::getInstance().getWritablePath();
    for (const char* file : {"database.local.xml", "lua_v3/luaVersion.bin"})
        if (FileUtils::exists(folder + file)) FileUtils::remove(folder + file);
    CCDevice::clearApplicationData();
    LogoutCommand::leaveNow();
}

static const std::vector<GameSetting>& gameSettings() {
    const GameSwitch newcomersHelp{"isNewUserHelpOn_", "170669", true, "170677", "170676", true},
        newcomersGuide{"isNewUserGuideOn_", "170670", true, "170677", "170676", true};
    static const std::vector<GameSetting> all = {
        {0, "101341", "", {{"isEffectOn", "", true, "101349", "101346"}, {"isBGMusicOn", "", true, "101348", "101345"}}},
        {1, "101344", "101342", {{"TASK_TIPS_ON", "", true, "101399", "101347"}}},
        {8, "113870", "113871", {{"ISetting_CastleClickPriority", "", false, "113873", "113872"}}},
        {10, "108901", "108902", {{"ISetting_3DWorld", "", true, "113979", "113979"}}},
        {11, "101216", "", {newcomersHelp, newcomersGuide}},
        {9, "113977", "113978", {{"ISetting_HideStatusBar", "", true, "113979", "113979"}}},
        {4, "132126", "132128", {}, clearChat},
        {12, "171203", "171204", {}, clearData},
        {14, "191012", "191013", {{"ISetting_ShakeCity", "", true, "", ""}}},
    };
    return all;
}

static bool isThere(const GameSetting& setting) {
    return setting.kind == 11 ? data().newPlayerGuideSwitch : setting.kind == 4 ? ChatServiceNative::enableNativeMail : true;
}

class InnerCell : public LayoutCell<InnerCell> {
public:
    bool init() override { return load("InnerSettingCell"); }
    void setData(const GameSetting* setting) {
        m_setting = setting;
        setName(fmt::format("row:{}", setting->kind));
        const auto& switches = setting->switches;
        m_TitleText->setString(lang(setting->title));
        for (CCLabelVQ* text : {m_2desText.get(), m_3desText.get()}) text->setString(*setting->text ? lang(setting->text) : "");
        centreBlock({m_TitleText, setting->clear ? m_3desText : m_2desText});
        m_nodeType1->setVisible(switches.size() == 2);
        m_nodeType2->setVisible(switches.size() == 1);
        m_nodeType3->setVisible(setting->clear);
        if (switches.size() == 1) {
            showSwitch(m_2touchBtnBg, switches[0]);
        } else if (switches.size() == 2) {
            m_nodeUpText->setString(captionOf(switches[0]));
            m_nodeDownText->setString(captionOf(switches[1]));
            showSwitch(m_11touchBtnBg, switches[0]);
            showSwitch(m_12touchBtnBg, switches[1]);
        }
        showSoundMarks();
    }

private:
    static std::string captionOf(const GameSwitch& row) { return *row.caption ? lang(row.caption) : ""; }
    static bool isOn(const GameSwitch& row) { return settings().getBoolForKey(row.key(), row.usual); }
    void showSwitch(Node* place, const GameSwitch& row) {
        OnOff::in(place, isOn(row), [this, &row](bool on) {
            flip(row, on);
            showSoundMarks();
        });
    }
    void showSoundMarks() {
        constexpr int kSound = 0;
        Node* const marks[][2] = {{m_soundOffSpr, m_soundOnSpr}, {m_musicOffSpr, m_musicOnSpr}};
        for (int i = 0; i < 2; ++i)
            for (int on = 0; on < 2; ++on) marks[i][on]->setVisible(m_setting->kind == kSound && isOn(m_setting->switches[i]) == bool(on));
    }
    static void flip(const GameSwitch& row, bool on) {
        settings().setBoolForKey(row.key(), on);
        settings().flush();
        if (row.setting == std::string("isBGMusicOn")) playMusic();
        if (*row.on) toast(on ? row.on : row.off);
    }
    void onCleanClick() { ask(m_setting->kind == 4 ? "132129" : "171206", m_setting->clear); }

    BIND_ALL(m_TitleText, m_nodeType1, m_nodeUpText, m_nodeDownText, m_soundOnSpr, m_soundOffSpr, m_musicOnSpr, m_musicOffSpr,
             m_11touchBtnBg, m_12touchBtnBg, m_nodeType2, m_2desText, m_2touchBtnBg, m_nodeType3, m_3desText, onCleanClick);
    CCSafeObject<CCLabelVQ> m_TitleText, m_nodeUpText, m_nodeDownText, m_2desText, m_3desText;
    CCSafeObject<Node> m_nodeType1, m_soundOnSpr, m_soundOffSpr, m_musicOnSpr, m_musicOffSpr, m_11touchBtnBg, m_12touchBtnBg, m_nodeType2,
        m_2touchBtnBg, m_nodeType3;
    const GameSetting* m_setting = nullptr;
};

class InnerSettingView : public PopupBaseView {
public:
    static InnerSettingView* create() { return make<InnerSettingView>(); }
    bool init() override {
        if (!load("LanguageSettingView")) return false;
        m_list.make(m_listContainer, {608, 140});
        std::vector<const GameSetting*> shown;
        for (const GameSetting& setting : gameSettings())
            if (isThere(setting)) shown.push_back(&setting);
        m_list.show(shown);
        return true;
    }
    void onShown() override { setTitleName(lang("101343")); }

private:
    BIND_ALL(m_listContainer);
    CCSafeObject<Node> m_listContainer;
    ListOf<InnerCell> m_list;
};

PopupBaseView* openGameSettings() { return asPanel(InnerSettingView::create()); }

// --- notices

struct NoticeKind {
    int kind;
    const char *title, *text;
};
constexpr NoticeKind noticeKindTexts[] = {
    {1, "105600", "105630"},
    {2, "105601", "105631"},
    {3, "105606", "105635"},
    {5, "105602", "105632"},
    {6, "105609", "105637"},
    {7, "105604", "105633"},
    {8, "105605", "105634"},
    {9, "105607", "105636"},
    {11, "105610", "105638"},
    {12, "105611", "105639"},
};

class PushCell : public LayoutCell<PushCell> {
public:
    bool init() override { return load("PushCell"); }
    void setData(const CCSafeObject<PushSettingInfo>& setting) {
        m_setting = setting;
        setName(fmt::format("notice:{}", setting->type));
        const auto texts = std::ranges::find(noticeKindTexts, setting->type, &NoticeKind::kind);
        m_TitleText->setString(lang(texts->title));
        m_desText->setString(lang(texts->text));
        centreBlock({m_TitleText, m_desText});
        refreshView();
    }

private:
    void refreshView() {
        OnOff::in(m_touchBtnBg, m_setting->status == 1, [this](bool on) { change(on, on); });
        m_soundOnSpr->setVisible(m_setting->audio == 1);
        m_soundOffSpr->setVisible(m_setting->audio != 1);
        TapArea::over(m_soundOnSpr, [this] { change(m_setting->status, 0); });
        TapArea::over(m_soundOffSpr, [this] { change(m_setting->status, 1); });
    }

    // Sound alone can't be on: it brings the notice with it.
    void change(int status, int audio) {
        if (audio && !status) status = 1;
        const int before[] = {m_setting->status, m_setting->audio};
        apply(*m_setting, status, audio);
        refreshView();
        (new PushSettingCommand(m_setting->type, status, audio))
            ->orElse(holding(std::tuple(m_setting, before[0], before[1]),
                             [](const std::tuple<CCSafeObject<PushSettingInfo>, int, int>& old) {
                                 apply(*std::get<0>(old), std::get<1>(old), std::get<2>(old));
                             }))
            ->orElse(this, [this] { refreshView(); })
            ->sendAndRelease();
    }
    static void apply(PushSettingInfo& setting, int status, int audio) {
        constexpr int kQueueNotices = 1;
        setting.status = status;
        setting.audio = audio;
        if (setting.type == kQueueNotices) queues().ResetNoticeParam(status, audio);
    }

    BIND_ALL(m_TitleText, m_desText, m_touchBtnBg, m_soundOnSpr, m_soundOffSpr);
    CCSafeObject<CCLabelVQ> m_TitleText, m_desText;
    CCSafeObject<Node> m_touchBtnBg, m_soundOnSpr, m_soundOffSpr;
    CCSafeObject<PushSettingInfo> m_setting;
};

class PushSettingView : public PopupBaseView {
public:
    static PushSettingView* create() { return make<PushSettingView>(); }
    bool init() override {
        if (!load("LanguageSettingView")) return false;
        m_list.make(m_listContainer, {608, 110});
        std::vector<CCSafeObject<PushSettingInfo>> known;
        for (auto& setting : accountState().pushSettingList)
            if (std::ranges::find(noticeKindTexts, setting->type, &NoticeKind::kind) != std::end(noticeKindTexts)) known.push_back(setting);
        m_list.show(known);
        return true;
    }
    void onShown() override {
        setTitleName(lang("101217"));
        m_list.refresh();
    }

private:
    BIND_ALL(m_listContainer);
    CCSafeObject<Node> m_listContainer;
    ListOf<PushCell> m_list;
};

PopupBaseView* openNoticeSettings() { return asPanel(PushSettingView::create()); }

// --- what the player would change

class SuggestionView : public PopupBaseView {
public:
    static SuggestionView* create() { return make<SuggestionView>(); }
    bool init() override {
        if (!load("SuggestionView")) return false;
        m_field = InputFieldMultiLine::create(m_infoNode->getContentSize(), "u_spite28.png", 24);
        m_field->setName("m_editText");
        m_field->setLineNumber(12);
        m_field->setMaxChars(textLimits::kSuggestion);
        m_field->setPlaceHolder(lang("105205"));
        m_infoNode->addChild(m_field);
        keepDraft(m_field, "suggestion");
        return true;
    }
    void onShown() override { setTitleName(lang("105202")); }

private:
    void onPostBtnClick() {
        const std::string text = m_field->getText();
        if (text.find_first_not_of(' ') == text.npos || text == lang("105205")) return void(tell("105206"));
        (new SuggestionCommand(text))->silently()->sendAndRelease();
        m_field->setText("");
        tell("105204");
    }
    BIND_ALL(m_infoNode, onPostBtnClick);
    CCSafeObject<Node> m_infoNode;
    CCSafeObject<InputFieldMultiLine> m_field;
};

PopupBaseView* openSuggestions() { return asPanel(SuggestionView::create()); }

extern const std::vector<WindowRow> settingWindowRows = {
    {"InnerSettingView", openGameSettings},
    {"PushSettingView", openNoticeSettings},
    {"SettingPopUpView", openSettings},
    {"SettingPopUpView.gm", openSettings, "server gm 1; wait 1"},
    {"SuggestionView", openSuggestions},
};
