// The contest for the launch centre: its phase, who may go there, the guests and the alliances' points.
#include "Ext/utils/written.h"
#include "allianceevents.h"
#include "controller/city/FunBuildController.h"
#include "controller/download/DynamicResourceController.h"
#include "controller/items/ToolController.h"
#include "controller/world/WorldController.h"
#include "controller/world/WorldMap.h"
#include "records/allianceevents/LaunchCentre.h"
#include "records/data.h"
#include "records/fillRecord.h"
#include "records/world/worldGrid.h"
#include "view/alliance/AllianceFlagPar.h"
#include "view/kit/kit.h"
#include "view/lord/lord.h"

namespace {
bool showLaunchCentre() {
    if (!supportPacks().onCheckResReady(kLaunchCentrePacks, showLaunchCentre)) return false;
    showOnWorldMap(placeAt(worldGrid::kThroneIndex, world().getGreatLaunchCenterServerId()));
    return true;
}

class GreatLaunchCenterDetailView : public PopupBaseView {
public:
    static GreatLaunchCenterDetailView* create() { return make<GreatLaunchCenterDetailView>(); }
    bool init() override {
        if (!load("GreatLaunchCenterDetailView", {common(19)})) return false;
        showConditions();
        m_users.make(m_usersNode,
                     {.valueKey = "102163", .emptyKey = "launch_centre_no_users", .ownRow = false, .tapped = [](const RankEntry& entry) {
                          openProfile(entry.lord.uid);
                      }});
        m_scores.make(m_scoresNode, {.nameKey = "108102", .emptyKey = "launch_centre_no_scores", .ownRow = false});
        m_tabs.make(m_tabNode, {"launch_centre_scores", "launch_centre_users"});
        m_tabs.setPages({m_scoresNode, m_usersNode});
        m_tabs.select(0);
        m_tick.every(1, [this] { showPhase(); });
        showPhase();
        return true;
    }
    void onShown() override {
        setTitleName(lang("171738"));
        Request::make("launch.center.info")
            ->fills(m_scores.list())
            ->then(this, [this](const Dictionary& params) { showLists(params); })
            ->sendAndRelease();
    }

private:
    BIND_ALL(m_phaseLabel, m_winLabel, m_levelLabel, m_powerLabel, m_ticketLabel, m_levelMark, m_powerMark, m_ticketMark, m_tabNode,
             m_usersNode, m_scoresNode, onMapClick);

    void showPhase() {
        const GreatLaunchCenterInfo& centre = launchCentre();
        const int now = data().getWorldTime();
        const struct {
            int end;
            const char* key;
        } phases[] = {{centre.startTime, "105804"},
                      {centre.preheatEndTime, "launch_centre_announced"},
                      {centre.prepareEndTime, "launch_centre_preparing"},
                      {centre.endTime, "launch_centre_fighting"}};
        const auto phase = std::ranges::find_if(phases, [now](auto& each) { return now < each.end; });
        m_phaseLabel->setString(phase == std::end(phases) ? lang("launch_centre_over")
                                                          : lang(phase->key, written::countdown(phase->end - now)));
        m_winLabel->setString(centre.winScore ? lang("171769", centre.winScore) : "");
    }

    void showConditions() {
        const GreatLaunchCenterInfo& centre = launchCentre();
        const auto show = [](CCLabelVQ* label, Node* mark, const std::string& text, bool isMet) {
            label->setString(text);
            label->setColor(isMet ? palette::bone : palette::red);
            icon(mark, isMet ? "green_yes.png" : "red_no.png", 28);
        };
        show(m_levelLabel,
             m_levelMark,
             lang("launch_centre_level", centre.crossFightMoveLevel),
             buildings().getMainCityLv() >= centre.crossFightMoveLevel);
        show(m_powerLabel,
             m_powerMark,
             lang("launch_centre_power", written::count(centre.crossPlayerPower)),
             player().getTotalPower() >= centre.crossPlayerPower);
        show(m_ticketLabel, m_ticketMark, lang("launch_centre_ticket"), tools().getToolInfoById(centre.crossTicket).getCNT() > 0);
    }

    void showLists(const Dictionary& params) {
        std::vector<RankEntry> users, scores;
        eachDictionary(params.getArray("users"), [&](const Dictionary& row) {
            GreatLaunchCenterSatisfiedPeopleInfo guest;
            guest.parse(row);
            users.push_back({.rank = int(users.size()) + 1,
                             .lord = {guest.uid, guest.name, guest.abbr, guest.pic, guest.picVer},
                             .value = written::count((long long)guest.power)});
        });
        eachDictionary(params.getArray("scoreInfo"), [&](const Dictionary& row) {
            GreatLaunchCenterAllianceScoreInfo alliance;
            alliance.parse(row);
            scores.push_back({.rank = int(scores.size()) + 1,
                              .lord = {alliance.allianceId, alliance.allianceName, alliance.allianceAbbr},
                              .value = written::count(alliance.score),
                              .detail = alliance.allianceLeaderName,
                              .picture = AllianceFlagPar::pictureOf(alliance.allianceIcon)});
        });
        m_users.show(users);
        m_scores.show(scores);
        // The contest may have ended before its time.
        if (!params.has("endTime")) return;
        launchCentre().parse(params);
        showPhase();
    }
    void onMapClick() {
        closeSelf();
        showLaunchCentre();
    }

    CCSafeObject<Node> m_levelMark, m_powerMark, m_ticketMark, m_tabNode, m_usersNode, m_scoresNode;
    CCSafeObject<CCLabelVQ> m_phaseLabel, m_winLabel, m_levelLabel, m_powerLabel, m_ticketLabel;
    Tabs m_tabs;
    RankList m_users, m_scores;
    Timer m_tick{this};
};

// A small sign with its name, on the map of all States.
class GreatLaunchCenterTilePopuoView : public Node, public LayoutView {
public:
    static GreatLaunchCenterTilePopuoView* create() { return make<GreatLaunchCenterTilePopuoView>(); }
    bool init() override { return load("GreatLaunchCenterTilePopuoView"); }

private:
    BIND_ALL(onMapClick);
    void onMapClick() { showLaunchCentre(); }
};
}

PopupBaseView* openLaunchCentre() { return asPanel(GreatLaunchCenterDetailView::create()); }

void toggleLaunchCentreSign(Node* holder) {
    constexpr const char* kSign = "GreatLaunchCenterTilePopuoView";
    if (Node* sign = holder->findByName(kSign)) return sign->removeFromParent();
    if (auto* sign = GreatLaunchCenterTilePopuoView::create()) {
        sign->setName(kSign);
        holder->addChild(sign, 10);
    }
}
