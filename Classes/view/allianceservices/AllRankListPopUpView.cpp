// The leaderboards, the menu that lists them, and the ranking of an alliance's donors.
#include "Ext/CCDevice.h"
#include "Ext/GUI/TipsView.h"
#include "Ext/JsonConverters.h"
#include "Ext/tell.h"
#include "Ext/utils/written.h"
#include "controller/city/FunBuildController.h"
#include "controller/events/ActivityController.h"
#include "controller/quests/AchievementController.h"
#include "records/account/notices.h"
#include "records/alliance/notices.h"
#include "records/alliance/rankBoards.h"
#include "records/data.h"
#include "servicesKit.h"
#include "view/alliance/AllianceFlagPar.h"
#include "view/lord/lord.h"

namespace {

void grow(Node* node, float by) { node->setContentSize({node->getContentSize().width, node->getContentSize().height + by}); }

// "Alliance power ranking": each piece is a title elsewhere.
std::string lowered(std::string words) {
    if (!words.empty() && words[0] >= 'A' && words[0] <= 'Z') words[0] += 'a' - 'A';
    return words;
}

std::string titleOf(const RankBoard& board) {
    std::string title;
    for (const char* key : board.names)
        if (key) title = title.empty() ? lang(key) : written::joined(title, lowered(lang(key)));
    return title;
}

// By whom a board ranks: the list in its reply, and the heading of their names.
constexpr struct {
    const char *list, *nameKey;
} rankedKinds[] = {{"serverRanking", "108101"}, {"allianceRanking", "108102"}, {"arr", "79000404"}};

// An entry of the reply, as the kit's ranking shows it.
RankEntry entryOf(const RankBoard& board, const Dictionary& entry, int rank) {
    RankEntry shown{.rank = rank, .lord = LordFace::from(entry), .value = written::count(entry.getLong(board.value))};
    const std::string alliance = entry.getString("alliancename");
    if (board.of == RankBoard::lords) {
        shown.detail = alliance.empty() ? "" : lang("108596", alliance);
        shown.own = shown.lord.uid == player().uid;
    } else if (board.of == RankBoard::alliances) {
        shown.lord.name = alliance;
        shown.detail = lang("105403") + entry.getString("leader");
        shown.picture = AllianceFlagPar::pictureOf(entry.getString("icon"));
        shown.own = player().isInAlliance() && shown.lord.uid == ownAlliance().uid;
    } else {
        shown.lord.name = entry.getString("serverName").empty() ? "State#" + entry.getString("serverId") : entry.getString("serverName");
        shown.picture = "u_rank_icon00.png";
        shown.own = entry.getInt("serverId") == homeStateOf(player());
    }
    return shown;
}

class RankingView : public PopupBaseView {
public:
    static RankingView* create(const RankBoard& board) { return make<RankingView>(board); }
    using PopupBaseView::init;
    bool init(const RankBoard& board) {
        if (!load("AllianceRank", {common(111)})) return false;
        m_board = &board;
        const bool isMerging = events().getMergeActiviySwitch();
        m_hefuNode->setVisible(isMerging);
        if (isMerging) {
            grow(m_infoList, -m_hefuNode->getContentSize().height - 8);
            m_tabs.use({m_btnBendi, m_btnHefu}, [this](int) { ask(false); });
        }
        m_ranks.make(m_infoList,
                     {.nameKey = rankedKinds[board.of].nameKey,
                      .valueKey = board.valueKey,
                      .row = board.of == RankBoard::alliances ? "AllianceRankCell" : "PlayerRankCell",
                      .ownRow = board.of != RankBoard::kingdoms,
                      .tapped = [this](const RankEntry& entry) { onEntryTapped(entry); }});
        if (isMerging) m_tabs.mark(0);
        return true;
    }
    void onShown() override {
        setTitleName(titleOf(*m_board));
        ask(true);
    }

private:
    void ask(bool keepsPlace) {
        const bool asksMerged = m_tabs.count() && m_tabs.selected() == 0;
        CommandBase* request = Request::make(m_board->request);
        request->with("ismerge", int(asksMerged))
            ->fills(m_ranks.list())
            ->then(this, [this, keepsPlace](const Dictionary& params) { showRanking(params, keepsPlace); })
            ->sendAndRelease();
    }

    void showRanking(const Dictionary& params, bool keepsPlace) {
        std::vector<RankEntry> entries;
        eachDictionary(params.getArray(rankedKinds[m_board->of].list),
                       [&](const Dictionary& entry) { entries.push_back(entryOf(*m_board, entry, int(entries.size()) + 1)); });
        const int place = params.getInt("selfRanking");
        const auto own = std::ranges::find(entries, true, &RankEntry::own);
        const bool isListed = own != entries.end();
        const std::string value = params.has("selfValue") ? written::count(params.getLong("selfValue")) : "";
        RankEntry mine = isListed ? *own : RankEntry{.rank = place, .lord = ownFace(), .value = value, .own = true};
        if (m_board->of == RankBoard::kingdoms) {
            m_rankText->setString(isListed ? lang("79000403", mine.rank) : lang("79000406"));
            if (!isListed) entries.clear();
        } else if (m_board->of == RankBoard::alliances && !player().isInAlliance()) {
            m_rankText->setString(lang("108105"));
        } else {
            m_rankText->setString(lang("108104", place > 0 ? CC_ITOA(place) : "-"));
        }
        if (!isListed && m_board->of == RankBoard::alliances && player().isInAlliance()) mine.picture = ownAlliance().getAllianceIcon();
        m_ranks.show(std::move(entries), mine, keepsPlace);
    }
    LordFace ownFace() const {
        return m_board->of == RankBoard::lords || !player().isInAlliance()
                   ? LordFace::own()
                   : LordFace{ownAlliance().uid, ownAlliance().name, ownAlliance().abbr};
    }

    void onEntryTapped(const RankEntry& entry) {
        if (m_board->of == RankBoard::alliances) openAllianceOf(entry.lord.name);
        else if (m_board->of == RankBoard::lords) openLordOf(entry);
    }

    // The page opens empty, and is filled by what the search finds. The name outlives the row.
    static void openAllianceOf(const std::string& name) {
        const CCSafeObject<PopupBaseView> page = openAlliancePage(nullptr);
        (new GetAllianceListCommand(name, 1, GetAllianceListCommand::kSearch))
            ->then([name, page](const Dictionary& params) {
                AllianceInfo* found = nullptr;
                eachDictionary(params.getArray("list"), [&](const Dictionary& each) {
                    if (!found && each.getString("alliancename") == name) found = AllianceInfo::create(each);
                });
                if (found) return postNotification(notice::allianceFound, found);
                tell("115204");
                if (page && page->isRunning()) page->closeSelf();
            })
            ->orElse([page] {
                if (page && page->isRunning()) page->closeSelf();
            })
            ->sendAndRelease();
    }

    void onTipBtnClick() { openDialog(TipsView::create(lang(m_board->of == RankBoard::kingdoms ? "79000407" : "108106"))); }

    BIND_ALL(m_infoList, m_hefuNode, m_rankText, m_btnBendi, m_btnHefu, onTipBtnClick);
    CCSafeObject<Node> m_infoList, m_hefuNode;
    CCSafeObject<ControlButton> m_btnBendi, m_btnHefu;
    CCSafeObject<CCLabelVQ> m_rankText;
    const RankBoard* m_board = nullptr;
    Tabs m_tabs;
    RankList m_ranks;
};

// --- the menu

class AllRankListSmallCell : public LayoutCell<AllRankListSmallCell> {
public:
    bool init() override { return load("AllRankListSmallCell"); }
    void setData(const RankBoard& board) {
        setName(fmt::format("board:{}", board.type));
        m_nameLabel->setString(titleOf(board));
        icon(m_rankIcon, board.icon, 70);
    }

private:
    BIND_ALL(m_nameLabel, m_rankIcon);
    CCSafeObject<CCLabelVQ> m_nameLabel;
    CCSafeObject<Node> m_rankIcon;
};

class AllRankListPopUpView : public PopupBaseView {
public:
    static AllRankListPopUpView* create() { return make<AllRankListPopUpView>(); }
    bool init() override {
        if (!load("AllRankListView", {common(20), common(16)})) return false;
        for (const RankBoard& board : rankBoards)
            if (board.type != kKingdomBoard || CCCommonUtils::checkIsOpenByKey("hero_win_rank")) m_boards.push_back(&board);
        const bool hasPlatform = isOn("market_global") || isOn("AppStore");
        m_nodeContent->setVisible(hasPlatform);
        if (!hasPlatform) {
            grow(m_infoList, m_nodeContent->getContentSize().height);
            m_infoList->setPositionY(m_nodeContent->getPositionY());
        }
        m_list.make(m_infoList, {608, 94}, [this](int row) { openRanking(m_boards[row]->type); });
        m_list.show(int(m_boards.size()), [this](AllRankListSmallCell* cell, int row) { cell->setData(*m_boards[row]); });
        m_hintText->setString(lang(isOn("market_global") ? "137052" : "111084"));
        showSignedIn(isOn("market_global") && CCDevice::isConnected_Platform(kPlatform));
        m_observers.on(notice::platformAnswered, [this](String* json) {
            const Dictionary* answer = CCJSONConverter::sharedConverter()->dictionaryFrom(json->str().c_str());
            showSignedIn(answer && answer->getString("msgId") == "login_sucess_google");
        });
        return true;
    }
    void onShown() override { setTitleName(lang("108100")); }

private:
    static constexpr int kPlatform = 0;
    static bool isOn(const char* region) { return data().publishRegion == region; }

    void showSignedIn(bool isSignedIn) {
        CCCommonUtils::setButtonTitle(m_gameCenterBtn, lang(!isOn("market_global") ? "111083" : isSignedIn ? "7801003" : "137051").c_str());
        for (ControlButton* button : {m_achievementsBtn.get(), m_rankBtn.get()}) button->setVisible(isSignedIn);
    }
    void onGameCenterClick() {
        if (!isOn("market_global")) return;
        CCDevice::isConnected_Platform(kPlatform) ? CCDevice::logout_Platform(kPlatform) : CCDevice::login_Platform(kPlatform);
    }
    void onGoogleAchievement() { achievements().doOpenGooglePlayAchievement(); }
    void onGoogleRank() { achievements().doOpenGooglePlay(); }

    BIND_ALL(m_infoList, m_nodeContent, m_hintText, m_gameCenterBtn, m_achievementsBtn, m_rankBtn, onGameCenterClick, onGoogleAchievement,
             onGoogleRank);
    CCSafeObject<Node> m_infoList, m_nodeContent;
    CCSafeObject<CCLabelVQ> m_hintText;
    CCSafeObject<ControlButton> m_gameCenterBtn, m_achievementsBtn, m_rankBtn;
    std::vector<const RankBoard*> m_boards;
    ListOf<AllRankListSmallCell> m_list;
    Observers m_observers{this};
};

// --- donors

class AllianceDonateRankView : public PopupBaseView {
public:
    static AllianceDonateRankView* create() { return make<AllianceDonateRankView>(); }
    bool init() override {
        if (!load("AllianceDonateRank")) return false;
        m_ranks.make(m_infoList, {.nameKey = "115811", .valueKey = "115810", .row = "AllianceDonateRankCell", .tapped = openLordOf});
        m_tabs.use({m_todayBtn, m_weekBtn, m_historyBtn}, [this](int tab) {
            m_ranks.list().scrollTo(0, false);
            showTab(tab);
        });
        m_observers.on(notice::memberChanged, [this] { onShown(); });
        m_tabs.mark(0);
        return true;
    }
    void onShown() override {
        setTitleName(lang("115823"));
        for (Ranking& ranking : m_rankings) ranking.wasAsked = false;
        showTab(m_tabs.selected());
    }

private:
    static constexpr int kEver = 2;
    struct Ranking {
        const char* request;
        bool wasAsked = false;
        std::vector<RankEntry> entries = {};
        double end = 0;      // world seconds: then it is counted anew
        double askedAt = 0;  // likewise
    };

    void showTab(int tab) {
        m_timeNode->setVisible(tab != kEver);
        Ranking& ranking = m_rankings[tab];
        // Until it has come, the old rows stay.
        if (!std::exchange(ranking.wasAsked, true)) return ask(tab);
        m_ranks.show(ranking.entries);
        m_timeLeft.stop();
        if (tab != kEver && ranking.end > 0)
            m_timeLeft.start([this](int left) { m_timeLeftText->setString(lang("115824", written::countdown(left))); },
                             ranking.end,
                             [this, tab] { askAgain(tab); });
    }

    // An end that lies in the past mustn't ask without end.
    void askAgain(int tab) {
        constexpr double kPause = 60;
        const double wait = m_rankings[tab].askedAt + kPause - data().getWorldTime();
        if (wait <= 0) ask(tab);
        else m_pause.once(float(wait), [this, tab] { ask(tab); });
    }

    void ask(int tab) {
        m_rankings[tab].askedAt = data().getWorldTime();
        (new DonationRankingCommand(m_rankings[tab].request))
            ->busy(m_infoList)
            ->then(this,
                   [this, tab](const Dictionary& params) {
                       take(m_rankings[tab], params);
                       if (m_tabs.selected() == tab) showTab(tab);
                   })
            ->orElse(this, [this, tab] { m_rankings[tab].wasAsked = false; })
            ->sendAndRelease();
    }

    static void take(Ranking& ranking, const Dictionary& params) {
        ranking.entries = rankEntriesOf(params.getArray("donateRank"), "alliance_honor");
        ranking.end = data().changeTime(std::trunc(params.getDouble("refreshTime") / 1000));
        int place = 0;
        eachDictionary(params.getArray("donateRank"), [&](const Dictionary& entry) {
            RankEntry& shown = ranking.entries[place];
            shown.rank = ++place;
            shown.allianceRank = entry.getInt("rank");
            shown.detail =
                fmt::format("R{}   {} {}", entry.getInt("rank"), lang("alliance_progress"), written::count(entry.getInt("donation")));
        });
    }

    BIND_ALL(m_infoList, m_todayBtn, m_weekBtn, m_historyBtn, m_timeNode, m_timeLeftText);
    CCSafeObject<Node> m_infoList, m_timeNode;
    CCSafeObject<ControlButton> m_todayBtn, m_weekBtn, m_historyBtn;
    CCSafeObject<CCLabelVQ> m_timeLeftText;
    std::array<Ranking, 3> m_rankings{{{"al.donate.rank.today"}, {"al.donate.rank.week"}, {"al.donate.rank.all"}}};
    Tabs m_tabs;
    RankList m_ranks;
    Countdown m_timeLeft{this};
    Timer m_pause{this};
    Observers m_observers{this};
};
}

PopupBaseView* openRankings() {
    if (buildings().getMainCityLv() >= data().rankingK3) return asPanel(AllRankListPopUpView::create());
    CCCommonUtils::flyHint("quest_icon_1.png", "", lang("108111", data().rankingK3));
    return nullptr;
}
PopupBaseView* openRanking(int type) { return asPanel(RankingView::create(*std::ranges::find(rankBoards, type, &RankBoard::type))); }
PopupBaseView* openDonationRanking() { return asPanel(AllianceDonateRankView::create()); }

void openLordOf(const RankEntry& entry) {
    openPlayerMenu({.uid = entry.lord.uid, .name = entry.lord.name, .allianceRank = entry.allianceRank});
}
