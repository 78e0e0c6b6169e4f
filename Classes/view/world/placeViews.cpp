// Places on the map: marking one, the list of the marked, and going to one by its numbers.
#include "Ext/GUI/touchTests.h"
#include "Ext/QJCommonUtils.h"
#include "Ext/utils/written.h"
#include "commands/world/PlaceCommands.h"
#include "controller/marches/marchActions.h"
#include "engine/scene/clip.h"
#include "engine/ui/edit_box.h"
#include "records/core/textLimits.h"
#include "records/world/notices.h"
#include "scene/world/mapKit.h"
#include "view/hud/UIComponent.h"
#include "world.h"

namespace {
// Builds three popups that work on the state held by world(), while the screens themselves keep
// only copies of places. The list copies the stored favorites, filters and sorts them, and hands
// them to its cells; a cell can show its place on the map, open the edit popup or ask for
// deletion. Edits and deletions go out as commands and do not touch the stored favorites here; the
// list redraws when favoritesChanged is raised. The coordinate popup checks what was typed,
// remembers it in world() and then moves the map.
const char* favoriteIcon(int type) { return type == 1 ? "world_friend_icon.png" : type == 2 ? "world_enemy_icon.png" : "world_favo_3.png"; }

class AddFavorite : public PopupBaseView {
public:
    static AddFavorite* create(const FavoriteTile& place, bool isNew) { return make<AddFavorite>(place, isNew); }
    using PopupBaseView::init;
    bool init(const FavoriteTile& place, bool isNew) {
        if (!load("addFavorite")) return false;
        m_place = place;
        m_isNew = isNew;
        m_location->setString(written::place(int(place.point.x), int(place.point.y)));
        m_nameEdit->setMaxLength(textLimits::kPlaceName);
        m_nameEdit->setText(place.name);
        // The name is read back from the box after the length limit is set, so the fallback is the
        // text as the box holds it. It doubles as the placeholder, which shows what will be sent
        // if the box is left empty.
        m_nameEdit->setPlaceHolder(m_place.name = m_nameEdit->getText());
        m_types.use({m_icon1, m_icon2, m_icon3}, [this](int type) { m_place.type = type; });
        // There are three icons, so a type outside 0 to 2 is pulled to the nearest one: 5 selects
        // the third.
        m_types.select(std::clamp(place.type, 0, 2));
        closeOutside(m_tileBg);
        return true;
    }

private:
    BIND_ALL(m_tileBg, m_location, m_nameEdit, m_icon1, m_icon2, m_icon3, keyPressedBtnOk);
    void keyPressedBtnOk() {
        const std::string name = m_nameEdit->getText().empty() ? m_place.name : m_nameEdit->getText();
        const int index = WorldController::getIndexByPoint(m_place.point);
        CommandBase* request = m_isNew ? addFavorite(name, index, m_place.type, true)
                                       : new WorldAddFavoriteCommand(name, index, m_place.type, m_place.server, -1, -1);
        request->sendAndRelease();
        closeSelf();
    }

    CCSafeObject<Node> m_tileBg;
    CCSafeObject<CCLabelVQ> m_location;
    CCSafeObject<EditBox> m_nameEdit;
    CCSafeObject<ControlButton> m_icon1, m_icon2, m_icon3;
    Tabs m_types;
    FavoriteTile m_place;
    bool m_isNew = false;
};

// Lets a finger slide a row to the left, which brings its buttons into sight. A touch anywhere else slides it back.
class RowSlider : public Touchable<Node> {
public:
    // The slider is a child of the row it moves, so its touch area travels along with the row.
    static void attach(Node* row) {
        auto* slider = createNode<RowSlider>();
        slider->setContentSize(row->getContentSize());
        slider->setTouchEnabled(true);
        row->addChild(slider);
    }

    bool onTouchBegan(Touch* touch, Event*) override {
        const Vec2 point = convertTouchToNodeSpace(touch);
        const Size size = getContentSize();
        // The area reaches kReach past the right edge because an open row has its buttons there.
        // The point is in the slider's own space, which shifts with the row, while the clip test
        // takes the position on screen.
        const bool isOnRow =
            Rect(0, 0, size.width + kReach, size.height).containsPoint(point) && !isClippedAway(this, touch->getLocation());
        // This runs even though the touch is then refused, and it must come before m_from is read,
        // so that the start position is the closed one.
        if (!isOnRow) getParent()->setPositionX(0);
        m_from = getParent()->getPositionX();
        m_slides = m_scrolls = false;
        return isOnRow && isNodeVisible(this);
    }
    void onTouchMoved(Touch* touch, Event*) override {
        constexpr float kSlop = 12;
        const Vec2 way = touch->getLocation() - touch->getStartLocation();
        // The first direction to pass the slop wins and locks the other out until the next touch.
        // A move of (5, 20) counts as scrolling, and going on to (100, 20) does not start a slide;
        // (-30, 10) slides. An exact diagonal such as (15, 15) scrolls, as this line comes first.
        m_scrolls |= !m_slides && std::abs(way.y) > kSlop && std::abs(way.y) >= std::abs(way.x);
        m_slides |= !m_scrolls && std::abs(way.x) >= kSlop;
        // The offset adds to where the row stood at the start: from 0, a pull of -50 gives -50 and
        // one of -300 stops at -230.
        if (m_slides) getParent()->setPositionX(std::clamp(m_from + way.x, -kReach, 0.f));
    }
    void onTouchEnded(Touch* touch, Event*) override {
        // Only the side on which the finger ended counts, not the distance, so an open row dragged
        // 20 to the right closes fully.
        if (m_slides) getParent()->setPositionX(touch->getLocation().x < touch->getStartLocation().x ? -kReach : 0);
    }
    void onTouchCancelled(Touch*, Event*) override { getParent()->setPositionX(m_from); }

private:
    // Both the travel of an open row and the extra touch width, so the two stay equal.
    static constexpr float kReach = 230;
    float m_from = 0;
    bool m_slides = false, m_scrolls = false;
};

class FavoriteListCell : public LayoutCell<FavoriteListCell> {
public:
    bool init() override {
        if (!load("FavoriteCell")) return false;
        // The place is looked up at the moment of the tap, so this one handler stays right after
        // setData gives the cell another place.
        TapArea::over(m_gotoTileBG1, [this] { showOnWorldMap(placeAt(index(), m_place.server), true); });
        RowSlider::attach(m_gotoButtonNode);
        return true;
    }
    void setData(const FavoriteTile& place) {
        m_place = place;
        // A cell that was slid open for its previous place must start closed for the new one.
        m_gotoButtonNode->setPositionX(0);
        icon(m_icon, favoriteIcon(place.type), 56);
        m_name->setString(place.name);
        m_position->setString(lang("108763", place.server, int(place.point.x), int(place.point.y)));
        m_newMark->setVisible(place.isNew);
    }

private:
    BIND_ALL(m_gotoButtonNode, m_gotoTileBG1, m_icon, m_name, m_position, m_newMark, onEditFavorite, onDeleteFavorite);
    int index() const { return WorldController::getIndexByPoint(m_place.point); }
    void onEditFavorite() { openAddFavorite(m_place, false); }
    void onDeleteFavorite() {
        // The index and server are fixed before the question is asked, and the handler does not
        // use the cell. If the cell shows another place by the time of the answer, the one asked
        // about is still the one deleted.
        confirm(lang("108526"), holding(std::pair(index(), m_place.server), [](const auto& place) {
                    (new WorldDelFavoriteCommand(place.first, place.second))->sendAndRelease();
                }));
    }
    CCSafeObject<Node> m_gotoButtonNode, m_gotoTileBG1, m_icon, m_newMark;
    CCSafeObject<CCLabelVQ> m_name, m_position;
    FavoriteTile m_place;
};

class FavoriteList : public PopupBaseView {
public:
    static FavoriteList* create() { return make<FavoriteList>(); }
    bool init() override {
        if (!load("FavoriteList")) return false;
        m_list.make(m_subNode, {616, 100}, nullptr, {.empty = "102378"});
        m_tabs.make(m_tabNode, {"108522", "108505", "108506", "108520"}, [this](int) { updateList(); });
        m_tabs.mark(0);
        m_observers.on(notice::favoritesChanged, [this] { updateList(); });
        return true;
    }
    void onShown() override {
        setTitleName(lang("108521"));
        // What is already stored appears at once, without waiting for the request sent next.
        updateList();
        (new WorldGetFavoriteCommand)->sendAndRelease();
    }
    void onExit() override {
        // The marks are cleared in the stored favorites only on closing, so new places keep their
        // mark and their rank for as long as the list is open.
        for (auto& [key, place] : world().favorites) place.isNew = false;
        if (UIComponent* hud = UIComponent::getInstance()) hud->setFavoriteIconVisible(false);
        PopupBaseView::onExit();
    }

private:
    BIND_ALL(m_tabNode, m_subNode);
    // The new ones, those of the kingdom that is looked at, the rest; in each group the latest first.
    void updateList() {
        std::vector<FavoriteTile> places;
        // Tab 0 takes every type, and the other tabs are one ahead of the type they show: tab 1
        // shows type 0, tab 3 shows type 2.
        for (auto& [key, place] : world().favorites)
            if (m_tabs.selected() == 0 || place.type == m_tabs.selected() - 1) places.push_back(place);
        std::ranges::stable_sort(places, std::greater(), [](const FavoriteTile& place) {
            // For new places the second field is true whatever their kingdom, so time alone orders
            // them: (1, 1, 200) from elsewhere precedes (1, 1, 100) from here. Among the others
            // kingdom beats time: (0, 1, 50) precedes (0, 0, 900). Equal keys keep the order of
            // the stored favorites.
            return std::tuple(place.isNew, place.isNew || place.server == world().getCurrentServerId(), place.createTime);
        });
        m_list.show(places);
    }
    CCSafeObject<Node> m_tabNode, m_subNode;
    Tabs m_tabs;
    ListOf<FavoriteListCell> m_list;
    Observers m_observers{this};
};

class MoveToView : public PopupBaseView {
public:
    static MoveToView* create() { return make<MoveToView>(); }
    bool init() override {
        if (!load("MoveToView")) return false;
        const WorldController& map = world();
        const Vec2 shown = WorldMapView::instance() ? WorldMapView::instance()->ground().centreTile() : map.getSelfPoint();
        // The last target is offered again only if there is one (-1 means none), the player is not
        // closed in, and its kingdom is still known.
        const bool isClosedIn = map.isInGreatLaunchCenter(), recalls = map.gotoServer != -1 && !isClosedIn && isKnown(map.gotoServer);
        fill(m_x, m_xEdit, recalls ? map.gotoX : int(shown.x));
        fill(m_y, m_yEdit, recalls ? map.gotoY : int(shown.y));
        fill(m_z, m_zEdit, recalls ? map.gotoServer : map.getCurrentServerId());
        const bool isMerged = QJCommonUtils::isInMergeServer();
        // A hidden box still holds the number filled in above, and keyPressedBtnGoto reads it as
        // usual.
        m_zEdit->setVisible(!isClosedIn && !isMerged);
        if (isMerged) m_kingdom1->setString(lang("79001052"));
        // Comes after the merged label so that this one wins when both conditions hold.
        if (isClosedIn) m_kingdom1->setString(lang("171738"));
        closeOutside(m_touchNode);
        return true;
    }

private:
    BIND_ALL(m_touchNode, m_xEdit, m_yEdit, m_zEdit, m_kingdom1, m_hintText, keyPressedBtnGoto);
    void fill(BoxListener& listener, EditBox* box, int number) {
        box->setText(std::to_string(number));
        listener.listenForNumber(box, 4, [this, box] { settle(box); });
    }
    // The launch center's server counts as known only while the player is inside it; another
    // kingdom must be the player's own or be found in the server list.
    static bool isKnown(int kingdom) {
        const WorldController& map = world();
        return kingdom == map.getGreatLaunchCenterServerId() ? map.isInGreatLaunchCenter()
                                                             : map.isInSelfServer(kingdom) || map.findServer(kingdom);
    }
    static int onMap(int coordinate) {
        const WorldController& map = world();
        return map.isInGreatLaunchCenter()
                   ? std::clamp(coordinate, map.getGreatLaunchCenterRangeMinX(), map.getGreatLaunchCenterRangeMaxX())
                   : std::clamp(coordinate, 0, worldGrid::kSide - 1);
    }
    void settle(EditBox* box) {
        const int typed = toInt(box->getText());
        // The kingdom is left as typed, since it has no range to clamp to; isKnown judges it when
        // the button is pressed.
        box->setText(std::to_string(box == m_zEdit.get() ? typed : onMap(typed)));
    }
    void keyPressedBtnGoto() {
        WorldController& map = world();
        // Settles all three boxes again before reading them, so the jump does not depend on their
        // edit callbacks having run.
        for (EditBox* box : {m_xEdit.get(), m_yEdit.get(), m_zEdit.get()}) settle(box);
        const int x = toInt(m_xEdit->getText()), y = toInt(m_yEdit->getText()), kingdom = toInt(m_zEdit->getText());
        // An unknown kingdom leaves the popup open with a hint, and the remembered target stays as
        // it was.
        if (!isKnown(kingdom)) return m_hintText->setString(lang("108757"));
        map.gotoX = x;
        map.gotoY = y;
        map.gotoServer = kingdom;
        showOnWorldMap(placeAt(worldGrid::indexOf({x, y}), kingdom));
    }

    CCSafeObject<Node> m_touchNode;
    CCSafeObject<EditBox> m_xEdit, m_yEdit, m_zEdit;
    BoxListener m_x, m_y, m_z;
    CCSafeObject<CCLabelVQ> m_kingdom1, m_hintText;
};
}

// The classes above are local to this file, so these three functions are the way in from outside;
// the edit button of a list cell uses this one too.
PopupBaseView* openAddFavorite(const FavoriteTile& place, bool isNew) { return asDialog(AddFavorite::create(place, isNew)); }
PopupBaseView* openFavorites() { return asPanel(FavoriteList::create()); }
PopupBaseView* openMoveTo() { return asDialog(MoveToView::create()); }
