// The home page of an alliance with its log, the editor of its announcement, and the page of further functions.
#include "Ext/GUI/InputFieldMultiLine.h"
#include "Ext/GUI/game/ParticleFireAni.h"
#include "allianceKit.h"
#include "controller/chat/ChatController.h"
#include "controller/platform/GATrackingController.h"
#include "controller/world/WorldController.h"
#include "controller/world/WorldMap.h"
#include "engine/scene/actions.h"
#include "engine/scene/director.h"
#include "records/alliance/notices.h"
#include "records/allianceevents/AllianceExchangeInfo.h"
#include "records/alliancewar/notices.h"
#include "records/data.h"
#include "view/allianceevents/allianceevents.h"
#include "view/allianceservices/allianceservices.h"
#include "view/alliancewar/alliancewar.h"
#include "view/kit/draft.h"

namespace {

// --- the functions of the home page

struct HomeEntry {
    const char *title, *icon;
    void (*open)(const AllianceInfo& alliance);  // null: it isn't listed
    bool (*atWar)();                             // then it stays shut, where there are territories
    int (*count)(const AllianceInfo& alliance) = nullptr;
    bool needsTerritories = false;
};
int rewardsWaiting(const AllianceInfo& own) {
    return own.allianceWageNum + own.allianceActiveRewardNum + own.allianceContributionRewardNum;
}
using CCCommonUtils::checkWangzhan, CCCommonUtils::isKuaFuWangZhan;

// clang-format off
constexpr HomeEntry homeEntries[] = {
    {"115190",  "allianceWar.png",          [](auto&) { openAllianceWar(); }, checkWangzhan, [](auto& own) { return own.militaryNum; }},
    {"115301",  "AllianceTerritory.png",    [](auto&) { openTerritory(world().getSelfCityIndex()); }, isKuaFuWangZhan, nullptr, true},
    {"115159",  "allianceScience.png",      [](auto&) { openAllianceScience(); }, isKuaFuWangZhan},
    {"115206",  "allianceShop.png",         [](auto&) { openAllianceShop(); }, isKuaFuWangZhan},
    {"115077",  "allianceHelp.png",         [](auto&) { openAllianceHelp(); }, checkWangzhan, [](auto& own) { return own.helpCount; }},
    {"5000105", "allianceSalary.png",       [](auto&) { openAllianceSign(); }, checkWangzhan, rewardsWaiting},
    {"115929",  "allianceleavemessage.png", [](auto& alliance) { openAllianceBoard(alliance.uid); }, isKuaFuWangZhan},
};
// clang-format on

void openHomeEntry(std::string_view title, const AllianceInfo& alliance) {
    const HomeEntry& entry = *std::ranges::find(homeEntries, title, &HomeEntry::title);
    if (entry.open && !(world().switches.hasTerritories && isBarredByWar(entry.atWar))) entry.open(alliance);
}

class AllianceFunCell : public LayoutCell<AllianceFunCell> {
public:
    bool init() override { return load("AllianceFunCell"); }
    void setData(const HomeEntry& entry, bool isOwn) {
        setName(std::string("entry:") + entry.title);
        m_nameTxt->setString(lang(entry.title));
        icon(m_iconNode, entry.icon, 68);
        Badge::on(m_helpNumNode,
                  [count = isOwn ? entry.count : nullptr] { return count ? count(ownAlliance()) : 0; },
                  {notice::alliedMarchesChanged, notice::donationsChanged, notice::allianceBadges, notice::allianceDutiesChanged});
    }

private:
    BIND_ALL(m_nameTxt, m_iconNode, m_helpNumNode);
    CCSafeObject<CCLabelVQ> m_nameTxt;
    CCSafeObject<Node> m_iconNode, m_helpNumNode;
};

// --- the log

using EventRef = CCSafeObject<AllianceEventInfo>;

void showBattle(AllianceEventInfo& event, const AllianceInfo&) {
    event.getContent();  // reads its place
    const worldGrid::Place place = event.place;
    closeAllWindows();
    showOnWorldMap(place);
}

void editAnnouncement(AllianceEventInfo&, const AllianceInfo& alliance) {
    openAnnouncementEditor(!alliance.announce.empty() ? alliance.announce : lang(alliance.rank == kLeaderRank ? "115086" : "115087"));
}

struct EventLook {
    enum Tone { red, blue, green };
    int type;
    const char* icon;
    Tone tone = green;
    void (*tapped)(AllianceEventInfo& event, const AllianceInfo& alliance) = nullptr;
};
constexpr EventLook eventLooks[] = {
    {kGatherersAttacked, "event_fail.png", EventLook::red, showBattle},
    {kCityAttacked, "event_fail.png", EventLook::red, showBattle},
    {kScienceRaised, "event_science.png", EventLook::blue, [](auto&, auto& alliance) { openHomeEntry("115159", alliance); }},
    {kMemberJoined, "event_add.png", EventLook::green, [](auto&, auto&) { openAllianceMembers(player().getAllianceId()); }},
    {kMemberLeft, "event_exit.png"},
    {kAnnouncement, "event_announce.png", EventLook::green, editAnnouncement},
    {6, "event_announce.png"},
    {7, "tile_pop_icon21.png"},
    {kBossBeaten, "tile_pop_icon21.png"},
    {kTerritoryPlaced, "event_announce.png", EventLook::green, [](auto&, auto& alliance) { openHomeEntry("115301", alliance); }},
    {kTerritoryGivenUp, "event_announce.png", EventLook::green, [](auto&, auto& alliance) { openHomeEntry("115301", alliance); }},
};

EventLook lookOfEvent(int type) {
    const auto* look = std::ranges::find(eventLooks, type, &EventLook::type);
    return look == std::end(eventLooks) ? EventLook{type, nullptr} : *look;
}

bool answersTaps(const AllianceEventInfo& event, const AllianceInfo& alliance) {
    return event.type == kAnnouncement ? alliance.isOwn() && AllianceManager::mayI(ANNOUNCEMENT) : event.type != kMemberLeft;
}

std::string textOfEvent(AllianceEventInfo& event) {
    const std::string text = event.getContent();
    return text.empty() && event.type == kAnnouncement ? lang("115087") : text;
}

// Two rows of 25 letters at most.
std::string summaryOf(const std::string& text) {
    constexpr int kRow = 25, kRows = 2;
    const auto cut = [](const std::string& line, int letters) { return CCCommonUtils::subStrByUtf8(line, 0, letters); };
    const std::vector<std::string> lines = CCCommonUtils::splitString(text, "\n");
    if (lines.size() <= 1) return cut(text, kRow * kRows) == text ? text : cut(text, kRow * kRows) + "...";
    if (cut(lines[0], kRow - 1) != lines[0]) return cut(lines[0], kRow * kRows) + "...";
    const std::string second = cut(lines[1], kRow);
    return lines[0] + "\n" + second + (second != lines[1] || lines.size() > kRows ? "..." : "");
}

class AllianceEventCell : public LayoutCell<AllianceEventCell> {
public:
    static constexpr float kGap = 8, kTimeLine = 30, kFlashSeconds = 0.45f;
    bool init() override { return load("AllianceEventCell"); }

    float plateHeight(const std::string& text) {
        m_contentTxt->setString(text);
        return std::max(56.f, std::floor(heightOfText(m_contentTxt)) + 16);
    }

    void setData(AllianceEventInfo& event, const std::string& text, bool showsTime) {
        const EventLook look = lookOfEvent(event.type);
        const float height = plateHeight(text);
        setName("event:" + std::to_string(event.type));
        setContentSize({getContentSize().width, height + kGap});
        for (Node* plate : m_cellBg->getChildren()) {
            plate->setVisible(plate->getTag() == look.tone);
            plate->setContentSize({plate->getContentSize().width, height});
        }
        m_clickBg->setContentSize({m_clickBg->getContentSize().width, height});
        if (m_event.get() != &event) {
            m_event = &event;
            m_clickBg->stopAllActions();
            m_clickBg->setOpacity(0);
        }
        m_moveNode->setPositionY(kGap / 2 + height / 2);
        m_icon->removeAllChildren();
        if (look.icon) icon(m_icon, look.icon, 44);
        m_node2->setVisible(showsTime);
        m_node2->setPositionY(height + kGap);
        const bool isOfToday = CCCommonUtils::timeStampToYMD(event.time) == CCCommonUtils::timeStampToYMD(data().getTimeStamp());
        m_timeTxt->setString(isOfToday ? CCCommonUtils::timeStampToHour(event.time) : CCCommonUtils::timeStampToDHM(event.time));
    }

    void flash() { m_clickBg->runAction(Sequence::create(FadeTo::create(0.25f, 100), FadeTo::create(0.15f, 0))); }

private:
    BIND_ALL(m_cellBg, m_clickBg, m_moveNode, m_icon, m_node2, m_timeTxt, m_contentTxt);
    EventRef m_event;
    CCSafeObject<Node> m_cellBg, m_clickBg, m_moveNode, m_icon, m_node2;
    CCSafeObject<CCLabelVQ> m_timeTxt, m_contentTxt;
};

class AllianceInfoView : public PopupBaseView {
public:
    static AllianceInfoView* create(AllianceInfo* alliance) { return make<AllianceInfoView>(alliance); }
    using PopupBaseView::init;
    bool init(AllianceInfo* alliance) {
        if (!load("NewAllianceInfoView02")) return false;
        m_alliance = alliance;
        makeFunctions();
        makeLog();
        Badge::on(m_applyNode, [] { return ownAlliance().getApplyCount(); }, {notice::applicationsChanged, notice::allianceChanged});
        alliances().addAnnounceEvent();
        m_observers.on({notice::allianceFlagChanged, notice::allianceChanged, notice::announcementChanged, notice::allianceScienceChanged},
                       [this] { refill(); });
        m_observers.on(notice::allianceEvent, [this] {
            showEvents();
            showLog(true);
        });
        showLog(false);
        return true;
    }

    void onShown() override {
        setTitleName(lang(m_alliance->isOwn() ? "115000" : "115025"));
        refill();
        if (player().isInAlliance()) askForEvents("0");  // the server pushes none that the player has caused
    }

private:
    void makeFunctions() {
        for (const HomeEntry& entry : homeEntries)
            if (entry.open && (!entry.needsTerritories || world().switches.hasTerritories)) m_entries.push_back(&entry);
        m_functions.make(m_funList, {608, 97}, [this](int row) { openHomeEntry(m_entries[row]->title, *m_alliance); });
        m_functions.show(int(m_entries.size()),
                         [this](AllianceFunCell* cell, int row) { cell->setData(*m_entries[row], m_alliance->isOwn()); });
    }

    void makeLog() {
        m_EditNode->addChild(m_summary = AllianceEventCell::create());
        m_ruler = AllianceEventCell::create();
        TapArea::over(m_EditNode, [this] {
            playConfirmSound();
            showLog(true);
        });
        m_log.make(
            m_eventNode,
            {608, 64},
            [this](int row) { onEventTapped(row); },
            {.lengthOf = [this](int row) { return m_heights[row]; }, .more = [this] { askForEvents(alliances().oldestEventKey()); }});
    }

    void refill() {
        m_facts.show(*m_alliance, 140);
        const auto announcement = alliances().events.find(AllianceManager::kAnnouncementKey);
        if (announcement == alliances().events.end() || announcement->second->text != ownAlliance().announce)
            alliances().addAnnounceEvent();
        showEvents();
    }

    void askForEvents(const std::string& before) {
        (new AllianceEventCommand(before))
            ->fills(m_log)
            ->then(this,
                   [this](const Dictionary& params) {
                       m_eventNum = params.getInt("eventNum");
                       showEvents();
                   })
            ->sendAndRelease();
    }

    bool beginsGroup(int row) const { return row == 0 || m_events[row - 1]->time - m_events[row]->time >= 600; }

    void showEvents() {
        m_events.clear();
        m_heights.clear();
        for (auto each = alliances().events.rbegin(); each != alliances().events.rend(); ++each) m_events.push_back(each->second);
        std::ranges::stable_sort(m_events, std::greater(), [](const EventRef& event) { return event->time; });
        for (int row = 0; row < int(m_events.size()); ++row)
            m_heights.push_back(m_ruler->plateHeight(textOfEvent(*m_events[row])) + AllianceEventCell::kGap +
                                beginsGroup(row) * AllianceEventCell::kTimeLine);
        m_log.setHasMore(int(m_events.size()) <= m_eventNum);  // one of them is the announcement
        m_log.show(int(m_events.size()), [this](AllianceEventCell* cell, int row) {
            cell->setData(*m_events[row], textOfEvent(*m_events[row]), beginsGroup(row));
        });
        m_summary->setVisible(!m_events.empty());
        if (m_events.empty()) return;
        m_summary->setData(*m_events[0], summaryOf(textOfEvent(*m_events[0])), false);
        m_summary->setName("m_summary");
        m_summary->setPositionY((m_EditNode->getContentSize().height - m_summary->getContentSize().height) / 2);
    }

    void onEventTapped(int row) {
        const EventRef event = m_events[row];
        if (m_flash.isRunning() || !answersTaps(*event, *m_alliance)) return;
        if (AllianceEventCell* cell = m_log.cellAt(row)) cell->flash();
        m_flash.once(AllianceEventCell::kFlashSeconds, [this, event] {
            const auto tapped = lookOfEvent(event->type).tapped;
            if (tapped && !isClosing() && m_eventNode->isVisible()) tapped(*EventRef(event), *AllianceRef(m_alliance));
        });
    }

    void showLog(bool isShown) {
        if (isShown && !m_eventNode->isVisible()) m_log.scrollTo(0, false);
        for (Node* part : {m_eventNode, m_bottomNode}) part->setVisible(isShown);
        for (Node* part : {m_funList, m_btnNode, m_EditNode}) part->setVisible(!isShown);
    }

    void onArrowBtnClick() { showLog(false); }
    void onMailClick() {
        if (!isBarredByWar()) writeMailTo(lang("105564"), player().uid);
    }
    void onInviteClick() {
        if (!isBarredByWar()) openPlayerPicker();
    }
    void onMemberClick() {
        if (!isBarredByWar()) openAllianceMembers(player().getAllianceId());
    }
    void onManagerClick() {
        if (!isBarredByWar()) openAllianceManagement();
    }

    void bindLayout(const Layout& layout) override {
        BIND_MEMBERS(m_funList, m_eventNode, m_EditNode, m_btnNode, m_bottomNode, m_applyNode, onArrowBtnClick, onMailClick, onInviteClick,
                     onMemberClick, onManagerClick);
        m_facts.bind(layout);
    }
    CCSafeObject<Node> m_funList, m_eventNode, m_EditNode, m_btnNode, m_bottomNode, m_applyNode;
    AllianceFacts m_facts;
    AllianceRef m_alliance;
    std::vector<const HomeEntry*> m_entries;
    std::vector<EventRef> m_events;  // newest first
    std::vector<float> m_heights;
    int m_eventNum = 0;  // on the server
    CCSafeObject<AllianceEventCell> m_summary, m_ruler;
    ListOf<AllianceFunCell> m_functions;
    ListOf<AllianceEventCell> m_log;
    Timer m_flash{this};
    Observers m_observers{this};
};

class AllianceEditAnnounceView : public PopupBaseView {
public:
    static AllianceEditAnnounceView* create(const std::string& text, bool isEditable) {
        return make<AllianceEditAnnounceView>(text, isEditable);
    }
    using PopupBaseView::init;
    bool init(const std::string& text, bool isEditable) {
        if (!load("AllianceEditAnnounceView")) return false;
        closeOutside(m_bg);
        m_announceTxt->setString(text);
        m_btnSave->setVisible(isEditable);
        if (isEditable) TapArea::over(m_textNode, [this] { beginEditing(); });
        return true;
    }

private:
    void beginEditing() {
        if (m_field) return;
        m_announceTxt->setString("");
        m_field = InputFieldMultiLine::create(m_textNode->getContentSize(), "UI_chat_text2.png", 24);
        m_field->setBgVisible(false);
        m_field->setMaxChars(kLongestIntro);
        m_field->setLineNumber(8);
        m_field->setFontColor(palette::bone);
        m_textNode->addChild(m_field);
        keepDraft(m_field, "announcement:" + ownAlliance().announce);  // after a new one it begins anew
        if (m_field->getText().empty()) m_field->setText(ownAlliance().announce);
        m_field->openIME();
    }

    void onSaveClick() {
        if (!m_field || m_field->getText() == ownAlliance().announce) return closeSelf();
        m_btnSave->setEnabled(false);
        (new ChangeAllianceAttributesCommand("announce", m_field->getText()))
            ->then([](const Dictionary&) {
                toast("115205");
                if (!ownAlliance().announce.empty()) chats().sayAutomatically(ownAlliance().announce);
            })
            ->then(this,
                   [this] {
                       m_field->setText("");  // leaves no draft
                       closeSelf();
                   })
            ->orElse(this, [this] { m_btnSave->setEnabled(true); })
            ->sendAndRelease();
    }

    BIND_ALL(m_bg, m_textNode, m_announceTxt, m_btnSave, onSaveClick);
    CCSafeObject<Node> m_bg, m_textNode;
    CCSafeObject<CCLabelVQ> m_announceTxt;
    CCSafeObject<ControlButton> m_btnSave;
    CCSafeObject<InputFieldMultiLine> m_field;
};

// --- further functions

bool leadsAlone() { return ownAlliance().rank == kLeaderRank && ownAlliance().curMember <= 1; }

void sendFarewell(CommandBase* request) {
    request->withSpinner()->then([](const Dictionary&) {
        CCCommonUtils::addGAEvent("quit", "alliance", 1, "");
        closeAllWindows();
    });
    request->sendAndRelease();
}

void leaveOrDissolve() {
    if (ownAlliance().rank == kLeaderRank && !leadsAlone()) return hintOfKind(lang("115249"), 2);
    const char* question = sharesInPurchase(player().uid) > 0 ? "171817" : leadsAlone() ? "115040" : "115042";
    confirm(lang(question), holding(leadsAlone(), [](bool dissolves) {
                if (dissolves) return sendFarewell(new DismissAllianceCommand);
                // On the scene, so that closing the page meanwhile doesn't call it off.
                Director::getInstance()->getRunningScene()->scheduleOnce(
                    [](float) { sendFarewell(new LeaveAllianceCommand); }, 0.3f, "leave alliance");
            }));
}

struct ManagementButton {
    const char *title, *icon;
    void (*tapped)();
    bool (*isOffered)() = [] { return true; };
};
constexpr ManagementButton managementButtons[] = {
    {"115250", "changeAllianceName.png", [] { openAllianceSettings(); }, [] { return AllianceManager::mayI(ALLIANCE_LANGUAGE); }},
    {"115256", "alliance_changeFlag.png", [] { openFlagChange(); }},
    {"115211", "alliance_search.png", [] { openAllianceLobby(); }},
    {"115210", "alliance_view.png", [] { openAlliancePage(&ownAlliance()); }},
    {"115823", "alliance_paihang.png", [] { openDonationRanking(); }},
    {"115924", "icon_remove_comment.png", [] { openBoardBlocks(); }, [] { return ownAlliance().rank >= kOfficerRank; }},
    {"115039", "icon_alliance_quit.png", leaveOrDissolve, [] { return !leadsAlone(); }},
    {"115037", "icon_alliance_quit.png", leaveOrDissolve, leadsAlone},
};

class AllianceFunBtnCell : public LayoutCell<AllianceFunBtnCell> {
public:
    bool init() override { return load("AllianceFunBtnCell"); }
    void setData(const ManagementButton* button) {
        setName(std::string("entry:") + button->title);
        m_nameText1->setString(lang(button->title));
        icon(m_btnNode1, button->icon, 76);
    }

private:
    BIND_ALL(m_btnNode1, m_nameText1);
    CCSafeObject<Node> m_btnNode1;
    CCSafeObject<CCLabelVQ> m_nameText1;
};

class AllianceFunView : public PopupBaseView {
public:
    static AllianceFunView* create() { return make<AllianceFunView>(); }
    bool init() override {
        if (!load("AlliancefunView")) return false;
        for (Node* place : {m_fireNode1.get(), m_fireNode2.get()}) place->addChild(ParticleFireAni::create());
        m_grid.make(m_funList, {202, 160}, [this](int index) { m_buttons[index]->tapped(); }, {.columns = 3});
        m_observers.on({notice::allianceFlagChanged, notice::allianceChanged}, [this] { onShown(); });
        return true;
    }

    void onShown() override {
        setTitleName(lang("115258"));
        AllianceFlagPar::in(m_icon, ownAlliance().getAllianceIcon(), 180);
        m_nameTxt->setString(nameWithTag(ownAlliance().name, ownAlliance().abbr));
        m_buttons.clear();
        for (const ManagementButton& button : managementButtons)
            if (button.isOffered()) m_buttons.push_back(&button);
        m_grid.show(m_buttons);
    }

private:
    BIND_ALL(m_icon, m_funList, m_nameTxt, m_fireNode1, m_fireNode2);
    CCSafeObject<Node> m_icon, m_funList, m_fireNode1, m_fireNode2;
    CCSafeObject<CCLabelVQ> m_nameTxt;
    std::vector<const ManagementButton*> m_buttons;
    ListOf<AllianceFunBtnCell> m_grid;
    Observers m_observers{this};
};
}

PopupBaseView* openAlliance() { return player().isInAlliance() ? openAllianceHome() : openAllianceLobby(); }
PopupBaseView* openAllianceHome(AllianceInfo* alliance) { return asPanel(AllianceInfoView::create(alliance ? alliance : &ownAlliance())); }
PopupBaseView* openAllianceManagement() { return asPanel(AllianceFunView::create()); }
PopupBaseView* openAnnouncementEditor(const std::string& text, bool isEditable) {
    return asDialog(AllianceEditAnnounceView::create(text, isEditable));
}
