// A likeness of the city, which the player drags to its new place. Four tiles under it show whether it may stand there.
#include "Ext/GUI/YesNoDialog.h"
#include "Ext/QJCommonUtils.h"
#include "Ext/utils/written.h"
#include "PlacingView.h"
#include "commands/world/PlaceCommands.h"
#include "controller/alliancewar/QJTerritoryController.h"
#include "controller/city/FunBuildController.h"
#include "controller/exploration/PrisonController.h"
#include "controller/items/ToolController.h"
#include "records/alliance/AllianceInfo.h"
#include "records/allianceevents/LaunchCentre.h"
#include "records/data.h"
#include "scene/world/MapTiles.h"
#include "scene/world/mapKit.h"
#include "world.h"

namespace {

bool isAbroad() { return !world().isInSelfServer(world().getCurrentServerId()); }
bool holdsItem(int id) { return tools().isHaveToolByID(id); }
bool isYoungCity() { return buildings().getMainCityLv() <= data().beginnerMoveLevel; }

bool isCanRelocationTile(worldGrid::Tile place) {
    if (!worldGrid::isInside(place)) return false;
    if (world().isInGreatLaunchCenter() && worldGrid::fromMiddle(place) > world().getGreatLaunchCenterRange() / 2) return false;
    const WorldCityInfo tile = world().tileOrLand(worldGrid::indexOf(place));
    if (tile.type == kCityTile && tile.ownerName == player().name) return true;
    return tile.isFreeLand();
}

int secondsUntilLeaderMove() {
    const auto& ends = tools().cdTimeMap;
    return ends.contains(itemIds::kAllianceRelocation) ? std::max(0, int(ends.at(itemIds::kAllianceRelocation) - worldNow() / 1000)) : 0;
}

struct Relocation {
    int index = 0, item = 0;  // without an item: for gold
    std::string mail;
};

void moveAbroad(const Relocation& move) {
    using Move = WorldCrossCityMoveCommand;
    const int kingdom = world().getCurrentServerId();
    const bool comesHome = kingdom == player().crossFightSrcServerId;
    const Move::Type type = comesHome && CCCommonUtils::isKuaFuWangZhan() ? Move::kToFight
                            : comesHome                                   ? Move::kHome
                            : world().isInGreatLaunchCenter()             ? Move::kToLaunchCentre
                            : movesForGood()                              ? Move::kForGood
                                                                          : Move::kToFight;
    auto uuidOf = [](int id) { return tools().getToolInfoById(id).uuid; };
    const int ticket = type == Move::kToLaunchCentre ? launchCentre().crossTicket : 0;
    if (ticket && !holdsItem(ticket)) return toast("171777");
    auto send = [=] {
        (new Move(move.index, uuidOf(move.item ? move.item : itemIds::kRelocation), kingdom, type, ticket ? uuidOf(ticket) : ""))
            ->sendAndRelease();
    };
    if (move.item) send();
    else tools().buyTool(itemIds::kRelocation, 1, send, 0, true);
}

void relocate(const Relocation& move) {
    if (isAbroad()) return moveAbroad(move);
    if (move.item) return void(moveCityByItem(move.index, move.item, move.mail));
    auto* request = new WorldCityMoveGoldCommand(move.index);
    request->addMailUid(move.mail);
    request->sendAndRelease();
}

class CrossServerAlertPopUpView : public PopupBaseView {
public:
    static CrossServerAlertPopUpView* create(std::function<void()> yes) {
        auto* view = make<CrossServerAlertPopUpView>();
        if (view) view->m_yes = std::move(yes);
        return view;
    }
    bool init() override {
        if (!load("crossserveralert")) return false;
        const bool leavesAlliance = movesForGood() && player().isInAlliance();
        const std::string hint = lang(world().canBattle_kill() ? "79000010" : leavesAlliance ? "move_leaves_alliance" : "108750");
        m_hintText->setString(PrisonController::convicts().empty() ? hint : hint + "\n" + lang("move_frees_prisoners"));
        resizeOnPlate(m_bg, m_hintText, m_hintText->getTextSize().height);
        return true;
    }

private:
    BIND_ALL(m_bg, m_hintText, onClickOKBtn, onClickCancelBtn);
    void onClickOKBtn() {
        const auto yes = m_yes;
        closeSelf();
        yes();
    }
    void onClickCancelBtn() { closeSelf(); }
    CCSafeObject<Node> m_bg;
    CCSafeObject<CCLabelVQ> m_hintText;
    std::function<void()> m_yes;
};

class MoveCityPopUpView : public PlacingView {
public:
    static MoveCityPopUpView* create(int index, const std::string& mail) { return make<MoveCityPopUpView>(index, mail); }
    using PopupBaseView::init;
    bool init(int index, const std::string& mail) {
        if (!view() || !load("MoveCityPopUpView", {itemIcons()})) return false;
        m_move.mail = mail;
        makeLikeness(citySprite(findPlayerTile(player().name)), index, 2);
        m_second.every(1, [this] { showPrice(); });
        return true;
    }

private:
    BIND_ALL(m_buttonNode, m_moveBtn, m_iconNode, m_countLabel, m_timerLabel, onCancelClick, onMoveCityClick);
    bool isOpen(worldGrid::Tile place) const override {
        const long inCentre = countTiles([](const WorldCityInfo& tile) { return tile.terrainType == worldGrid::Terrain::neutrally; });
        return isCanRelocationTile(place) && inCentre % 4 == 0;  // nobody stands astride the centre's border
    }
    void moved(bool fits) override {
        m_move.index = worldGrid::indexOf(m_target);
        m_moveBtn->setEnabled(fits && (isAbroad() || m_move.index != world().getSelfCityIndex()));
        showPrice();
    }

    // To the leader's side, or onto land around an alliance's building.
    bool takesLeaderMove() const {
        if (isAbroad() || !holdsItem(itemIds::kAllianceRelocation)) return false;
        const bool isLeader = player().allianceInfo->leaderUid == player().uid;
        return countTiles([isLeader](const WorldCityInfo& tile) {
                   return (!isLeader && world().isInALeaderRang(tile.index)) || territoryAround(tile.index);
               }) == 4;
    }

    void showPrice() {
        const bool isNearLeader = takesLeaderMove();
        const int wait = isNearLeader ? secondsUntilLeaderMove() : 0;
        m_timerLabel->setString(wait > 0 ? lang("104409") + " " + written::countdown(wait) : "");
        const std::pair<int, bool> payments[] = {
            {itemIds::kAllianceRelocation, isNearLeader && wait == 0},
            {itemIds::kMergerRelocation, QJCommonUtils::isInMergeServer()},
            {itemIds::kRelocationVoucher, true},
            {itemIds::kRelocation, true},
        };
        const auto payment = std::ranges::find_if(payments, [](auto& each) { return each.second && holdsItem(each.first); });
        m_move.item = payment == std::end(payments) ? 0 : payment->first;
        icon(m_iconNode, m_move.item ? CCCommonUtils::getIcon(std::to_string(m_move.item)) : "ui_gold.png", 34);
        m_countLabel->setString(written::count(m_move.item ? 1 : goldPrice()));
    }
    static int goldPrice() { return CCCommonUtils::getGoldBuyItem(std::to_string(itemIds::kRelocation)); }

    void onCancelClick() { closeSelf(); }
    void onMoveCityClick() {
        const long inArea = countTiles([](const WorldCityInfo& tile) {
            const WorldCityInfo* area = territoryAround(tile.index);
            return area && isOwnAlliance(area->territory.allianceId);
        });
        if (isYoungCity() && world().isInFresherForbidenArea(m_move.index)) toast(isAbroad() ? "104948" : "108878");
        else if (isAbroad())
            openCrossServerAlert([self = CCSafeObject<MoveCityPopUpView>(this)] {
                if (!self->isClosingNow()) self->confirmMove();
            });
        else if (player().isInAlliance() && inArea % 4 != 0) ask("115468", [this] { confirmMove(); });
        else confirmMove();
    }
    void confirmMove() {
        auto go = [this, move = m_move] {
            relocate(move);
            closeSelf();
        };
        if (m_move.item) ask("108761", go);
        else if (CCCommonUtils::isLackOfGold(goldPrice())) YesNoDialog::gotoPayTips();
        else askGold("move_for_gold", goldPrice(), go);
    }

    CCSafeObject<Node> m_iconNode;
    CCSafeObject<ControlButton> m_moveBtn;
    CCSafeObject<CCLabelVQ> m_countLabel, m_timerLabel;
    Relocation m_move;
    Timer m_second{this};
};
}

PopupBaseView* openMoveCity(int index, const std::string& invitationMail) {
    return asDialog(MoveCityPopUpView::create(index, invitationMail));
}

PopupBaseView* openCrossServerAlert(std::function<void()> yes) { return asDialog(CrossServerAlertPopUpView::create(std::move(yes))); }

void offerMoveTo(int index, const std::string& invitationMail) {
    showOnWorldMap(placeAt(index), {.moveTo = index, .invitationMail = invitationMail});
}

bool movesForGood() {
    return isAbroad() && !world().canBattle_kill() && !world().isInGreatLaunchCenter() &&
           world().getCurrentServerId() != player().crossFightSrcServerId;
}
