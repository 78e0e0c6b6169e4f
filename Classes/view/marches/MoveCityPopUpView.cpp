// A likeness of the city, which the player drags to its new place. Four tiles under it show whether it may stand there.
#include "Ext/GUI/YesNoDialog.h"
#include "Ext/QJCommonUtils.h"
#include "Ext/utils/written.h"
#include "commands/marches/PlaceCommands.h"
#include "controller/city/FunBuildController.h"
#include "controller/city/cityShorthands.h"
#include "controller/items/ToolController.h"
#include "marches.h"
#include "scene/world/MapTiles.h"
#include "scene/world/mapKit.h"
#include "records/alliance/AllianceInfo.h"

namespace {
constexpr int kMoveItem = 200002, kFreeMoveItem = 200005, kMergeMoveItem = 200453, kLeaderMoveItem = 200008, kEntryTicket = 200455,
              kKingdomMoveItem = 200009;

bool isAbroad() { return !world().isInSelfServer(world().getCurrentServerId()); }
bool holdsItem(int id) { return ToolController::getInstance()->isHaveToolByID(id); }
bool isYoungCity() { return buildings().getMainCityLv() < data().beginnerMoveLevel; }

// Whether one tile could carry part of the city. Tiles of the player's own city count as free, so
// it can shift by a single tile; a young city must also keep off claimed territory.
bool isCanRelocationTile(worldGrid::Tile place) {
    const WorldController& map = world();
    // Checked first, so that no index is worked out for a place outside the grid.
    if (!worldGrid::isInside(place)) return false;
    if (map.isInGreatLaunchCenter() && worldGrid::fromMiddle(place) > map.getGreatLaunchCenterRange() / 2) return false;
    const WorldCityInfo tile = world().tileOrLand(worldGrid::indexOf(place));
    if (tile.type == kCityTile && tile.ownerName == data().playerInfo->name) return true;
    const bool isClaimed = !tile.territory.isBlankArea && (tile.territory.isInArea || !tile.territory.allianceId.empty());
    return tile.isFreeLand() && !(isYoungCity() && isClaimed);
}

// cdTimeMap holds seconds, worldNow() milliseconds. With no entry, or an end already past, the
// wait is 0.
int secondsUntilLeaderMove() {
    const auto& ends = ToolController::getInstance()->cdTimeMap;
    return ends.contains(kLeaderMoveItem) ? std::max(0, int(ends.at(kLeaderMoveItem) - worldNow() / 1000)) : 0;
}

struct Relocation {
    int index = 0, item = 0;  // without an item: for gold
    std::string mail;
};

void moveAbroad(const Relocation& move) {
    using Move = WorldCrossCityMoveCommand;
    const int kingdom = world().getCurrentServerId();
    // The first match counts. Home and the launch centre are dealt with before it, so
    // movesForGood() here only tells kForGood from kToFight.
    const Move::Type type = kingdom == data().playerInfo->crossFightSrcServerId ? Move::kHome
                            : world().isInGreatLaunchCenter()                   ? Move::kToLaunchCentre
                            : movesForGood()                                    ? Move::kForGood
                                                                                : Move::kToFight;
    auto uuidOf = [](int id) { return ToolController::getInstance()->getToolInfoById(id).uuid; };
    // Tested before the purchase below, so that no move item is bought when the ticket is missing.
    if (type == Move::kToLaunchCentre && !holdsItem(kEntryTicket)) return toast("171777");
    // The uuids are looked up when send runs, so that a move item bought just before can be found.
    // It copies what it uses, as it may run after moveAbroad() has returned.
    auto send = [=] {
        (new Move(move.index, uuidOf(move.item ? move.item : kMoveItem), kingdom, type,
                  type == Move::kToLaunchCentre ? uuidOf(kEntryTicket) : ""))
            ->sendAndRelease();
    };
    if (move.item) send();
    else ToolController::getInstance()->buyTool(kMoveItem, 1, send, 0, true);
}

// Abroad, one command serves items and gold alike. At home the item decides between two ways, and
// the invitation's mail goes with either.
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
        m_hintText->setString(lang(::world().canBattle_kill() ? "79000010" : "108750"));
        return true;
    }

private:
    BIND_ALL(m_hintText, onClickOKBtn, onClickCancelBtn);
    void onClickOKBtn() {
        // Closing may destroy this view and m_yes with it, so the callback is copied out first.
        const auto yes = m_yes;
        closeSelf();
        yes();
    }
    void onClickCancelBtn() { closeSelf(); }
    CCSafeObject<CCLabelVQ> m_hintText;
    std::function<void()> m_yes;
};

// m_target is the tile chosen; from it reDraw() derives m_move.index, the four blocks and whether
// the button works, and showPrice() then picks the item. The likeness lives in the map's bars
// layer, the buttons in this window.
class MoveCityPopUpView : public PopupBaseView {
public:
    static MoveCityPopUpView* create(int index, const std::string& mail) { return make<MoveCityPopUpView>(index, mail); }
    using PopupBaseView::init;
    bool init(int index, const std::string& mail) {
        // The window works on an open world map; without one it is not created.
        if (!view() || !load("MoveCityPopUpView", {itemIcons()})) return false;
        m_move.mail = mail;
        setModelLayerOpacity(0);
        m_likeness = Node::create();
        m_likeness->setName("cityLikeness");
        for (Sprite*& block : m_blocks)
            (block = placeOn(m_likeness.get(), CCLoadSprite::createSprite("green_block.png"), {}))->runAction(pulse(110, 230, 1));
        m_city = placeOn(m_likeness.get(), citySprite(findPlayerTile(data().playerInfo->name)), {0, kHalfTile.y});
        m_city->setOpacity(190);
        m_target = worldGrid::tileOf(index);
        m_observers.on("worldMapRefresh", [this] { reDraw(); });
        // The wait for kLeaderMoveItem runs down, and its end changes the item offered.
        m_second.every(1, [this] { showPrice(); });
        return true;
    }
    void onEnter() override {
        PopupBaseView::onEnter();
        view()->layers().bars->addChild(m_likeness);
        setTouchEnabled(true);
        scheduleUpdate();
        // reDraw() places the likeness, from which update() then places the buttons, so the order
        // matters and neither waits for the first frame.
        reDraw();
        update(0);
    }
    void onExit() override {
        // The likeness is no child of this window and would otherwise stay on the map after
        // closing.
        m_likeness->removeFromParent();
        PopupBaseView::onExit();
    }

    bool onTouchBegan(Touch* touch, Event*) override {
        const Vec2 away = view()->ground().convertTouchToNodeSpace(touch) - cityFoot();
        // The city can be gripped up to two half tiles to either side, and from one below its foot
        // to four above. The offset is kept, so the city does not jump to the finger.
        m_grip =
            std::abs(away.x) < 2 * kHalfTile.x && away.y > -kHalfTile.y && away.y < 4 * kHalfTile.y ? std::optional(away) : std::nullopt;
        m_finger = touch->getLocation();
        return true;
    }
    void onTouchMoved(Touch* touch, Event*) override {
        m_finger = touch->getLocation();
        followFinger();
    }
    void onTouchEnded(Touch* touch, Event*) override {
        // exchange() ends the drag and tells whether there was one. A touch that began off the
        // city and ends off the buttons closes the window.
        if (!std::exchange(m_grip, std::nullopt) && !isTouchInside(m_buttonNode, touch)) closeSelf();
    }
    void onTouchCancelled(Touch*, Event*) override { m_grip.reset(); }

    // The map gives way when the likeness comes near the window's edge.
    void update(float) override {
        if (!view()) return;
        DynamicTiledMap& ground = view()->ground();
        const Vec2 foot = ground.convertToWorldSpace(cityFoot());
        const Vec2 allowed{std::clamp(foot.x, 170.f, window().width - 170), std::clamp(foot.y, 360.f, window().height - 300)};
        // At most 15 points a frame: a foot 70 beyond the margin moves the map by 15, one 6 beyond
        // by the whole 6. The finger is followed afterwards even when it rests, since the map
        // slides under it.
        if (const Vec2 push = allowed - foot; push.length() > 1)
            ground.setPosition(ground.getPosition() + push * std::min(1.f, 15 / push.length()));
        followFinger();
        m_buttonNode->setPosition(convertToNodeSpace({std::clamp(foot.x, 200.f, window().width - 200), allowed.y - 110}));
    }

private:
    BIND_ALL(m_buttonNode, m_moveBtn, m_iconNode, m_countLabel, m_timerLabel, onCancelClick, onMoveCityClick);
    static WorldMapView* view() { return WorldMapView::instance(); }
    // In the ground's view points. The city sprite hangs half a tile above its foot, which is
    // taken off again here.
    Vec2 cityFoot() const { return m_likeness->getPosition() + m_city->getPosition() - Vec2(0, kHalfTile.y); }
    std::vector<worldGrid::Tile> footprint() const { return worldGrid::footprint(m_target, 2); }
    template <class Test> long countTiles(Test test) const {
        return std::ranges::count_if(footprint(),
                                     [&](worldGrid::Tile place) { return test(::world().tileOrLand(worldGrid::indexOf(place))); });
    }

    void followFinger() {
        if (!m_grip) return;
        const DynamicTiledMap& ground = view()->ground();
        const Vec2 point = ground.convertToNodeSpace(m_finger) - *m_grip;
        // Over another kingdom, or over no tile, the index is 0 and the last target stays.
        const int index = ground.getServerIdByViewPoint(point) == ::world().getCurrentServerId() ? ground.indexAt(point) : 0;
        if (index && index != m_move.index) m_target = worldGrid::tileOf(index), reDraw();
        // reDraw() may just have moved the likeness, so this offset is worked out after it.
        m_city->setPosition(point - m_likeness->getPosition() + Vec2(0, kHalfTile.y));  // it follows the finger, its ground the tiles
    }

    void reDraw() {
        m_move.index = worldGrid::indexOf(m_target);
        const Vec2 foot = view()->getViewPointByTilePoint(Vec2(m_target.x, m_target.y));
        m_likeness->setPosition(foot);
        const long inCentre = countTiles([](const WorldCityInfo& tile) { return tile.terrainType == worldGrid::Terrain::neutrally; });
        // At home the city's own tiles pass as free, so staying where it stands has to be ruled
        // out separately.
        bool fits = isAbroad() || m_move.index != ::world().getSelfCityIndex();
        for (size_t i = 0; worldGrid::Tile place : footprint()) {
            const bool isFree = isCanRelocationTile(place) && inCentre % 4 == 0;  // nobody stands astride the centre's border
            Sprite* block = m_blocks[i++];
            block->setSpriteFrame(CCLoadSprite::loadResource(isFree ? "green_block.png" : "red_block.png"));
            block->setName(isFree ? "free" : "taken");
            block->setPosition(view()->getViewPointByTilePoint(Vec2(place.x, place.y)) - foot);
            fits &= isFree;
        }
        m_moveBtn->setEnabled(fits);
        showPrice();
    }

    void showPrice() {
        const bool isNearLeader = !isAbroad() && holdsItem(kLeaderMoveItem) &&
                                  data().playerInfo->allianceInfo->leaderUid != data().playerInfo->uid &&
                                  countTiles([](const WorldCityInfo& tile) { return ::world().isInALeaderRang(tile.index); }) == 4;
        const int wait = isNearLeader ? secondsUntilLeaderMove() : 0;
        m_timerLabel->setString(wait > 0 ? lang("104409") + " " + written::countdown(wait) : "");
        // The first match wins: with 40 seconds still to wait, kLeaderMoveItem is passed over and
        // the lines below decide. 0 means gold.
        m_move.item = movesForGood()                                                  ? kKingdomMoveItem
                      : isNearLeader && wait == 0                                     ? kLeaderMoveItem
                      : QJCommonUtils::isInMergeServer() && holdsItem(kMergeMoveItem) ? kMergeMoveItem
                      : holdsItem(kFreeMoveItem)                                      ? kFreeMoveItem
                      : holdsItem(kMoveItem)                                          ? kMoveItem
                                                                                      : 0;
        icon(m_iconNode, m_move.item ? CCCommonUtils::getIcon(std::to_string(m_move.item)) : "ui_gold.png", 34);
        m_countLabel->setString(written::count(m_move.item ? 1 : goldPrice()));
    }
    static int goldPrice() { return CCCommonUtils::getGoldBuyItem(std::to_string(kMoveItem)); }

    void onCancelClick() { closeSelf(); }
    void onMoveCityClick() {
        // Counts of 0 and 4 mean wholly outside or wholly inside; for an alliance member at home,
        // 1 to 3 brings a question first.
        const long inArea = countTiles([](const WorldCityInfo& tile) { return tile.territory.isBlankArea; });
        if (isYoungCity() && ::world().isInFresherForbidenArea(m_move.index)) toast(isAbroad() ? "104948" : "108878");
        else if (isAbroad())
            openCrossServerAlert([self = CCSafeObject<MoveCityPopUpView>(this)] {
                // self keeps this window alive while the alert is open; if it is closing by then,
                // the yes does nothing.
                if (!self->isClosingNow()) self->confirmMove();
            });
        else if (data().playerInfo->isInAlliance() && inArea % 4 != 0) ask("115468", [this] { confirmMove(); });
        else confirmMove();
    }
    void confirmMove() {
        // Works on a copy of m_move: showPrice() may change the item while the question is open,
        // and what was agreed to is what is sent.
        auto go = [this, move = m_move] { relocate(move), closeSelf(); };
        if (m_move.item) ask("108761", go);
        else if (CCCommonUtils::isLackOfGold(goldPrice())) YesNoDialog::gotoPayTips();
        else askGold("move_for_gold", goldPrice(), go);
    }

    CCSafeObject<Node> m_buttonNode, m_iconNode, m_likeness;
    CCSafeObject<ControlButton> m_moveBtn;
    CCSafeObject<CCLabelVQ> m_countLabel, m_timerLabel;
    Sprite* m_city = nullptr;
    std::array<Sprite*, 4> m_blocks{};
    worldGrid::Tile m_target;
    Relocation m_move;
    std::optional<Vec2> m_grip;  // from the likeness to the finger that drags it, in view points
    Vec2 m_finger;
    Timer m_second{this};
    Observers m_observers{this};
};
}

PopupBaseView* openMoveCity(int index, const std::string& invitationMail) {
    return asDialog(MoveCityPopUpView::create(index, invitationMail));
}

PopupBaseView* openCrossServerAlert(std::function<void()> yes) { return asDialog(CrossServerAlertPopUpView::create(std::move(yes))); }

void offerMoveTo(int index, const std::string& invitationMail) {
    // The offer is stored before the map is called up, so that it is already there when the map
    // opens.
    world().moveOffer = {index, invitationMail};
    showOnWorldMap(index, world().getSelfServerId());
}

// showPrice() picks the item by this and moveAbroad() the kind of move, so the two agree.
bool movesForGood() {
    return isAbroad() && !world().canBattle_kill() && !world().isInGreatLaunchCenter() &&
           world().getCurrentServerId() != data().playerInfo->crossFightSrcServerId;
}
