// Looks for the city: tried on at once, on the city itself or on the map; below them the store's, or those that the player has.
#include "Ext/GUI/CCBLoadFile.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/utils/written.h"
#include "cityviews.h"
#include "controller/city/FunBuildController.h"
#include "controller/cityviews/AvatarController.h"
#include "controller/items/ToolController.h"
#include "controller/world/WorldController.h"
#include "engine/host/files.h"
#include "engine/scene/actions.h"
#include "records/city/notices.h"
#include "records/data.h"
#include "records/download/notices.h"
#include "records/payment/StoreState.h"
#include "scene/cropscene/DozizedoBaseScene.h"
#include "scene/world/MapTiles.h"
#include "view/kit/kit.h"
#include "view/payment/paymentWindows.h"
#include "view/store/storeKit.h"

static void tryOn(int itemId) { postNotification(notice::skinTried, String::create(std::to_string(itemId))); }

// What a cell shows: a look of the store, or a piece of the wardrobe.
struct Look {
    AvatarController::Piece piece;
    bool isForSale = false;
    int itemId() const { return piece.look ? piece.look->itemId : kPlainCityItem; }
    int statusId() const { return piece.look ? piece.look->statusId : stateIds::kPlainCity; }
    bool isWorn() const { return !isForSale && !piece.isInBag && statusId() == looks().getActiveStatus(); }
    bool operator==(const Look& other) const {
        return itemId() == other.itemId() && isForSale == other.isForSale && piece.isInBag == other.piece.isInBag;
    }
};

class AvatarIconCell : public LayoutCell<AvatarIconCell> {
public:
    bool init() override { return load("AvatarIconCell", {itemIcons()}); }
    void onEnter() override {
        LayoutCell::onEnter();
        play("Loop");
    }
    void setData(const Look& look, bool isChosen);

private:
    BIND_ALL(m_selectedBG, m_iconNode, m_nameTxt, m_cnt, m_timeLabel, m_timeBG, m_receiveGlow);
    CCSafeObject<Node> m_selectedBG, m_iconNode, m_timeBG, m_receiveGlow;
    CCSafeObject<CCLabelVQ> m_nameTxt, m_cnt, m_timeLabel;
    Countdown m_timeLeft{this};
};

void AvatarIconCell::setData(const Look& look, bool isChosen) {
    const AvatarInfo* info = look.piece.look;
    m_selectedBG->setVisible(isChosen);
    icon(m_iconNode, info ? info->icon + ".png" : "pic400000_2.png", 100);
    m_nameTxt->setString(lang(info ? info->name : "79010475"));
    m_receiveGlow->setVisible(look.isWorn());
    m_cnt->setString(look.piece.isInBag ? std::to_string(toolOf(info->itemId).getCNT()) : "");
    const bool hasTime = info && !look.isForSale;
    m_timeBG->setVisible(hasTime);
    m_timeLeft.stop();
    m_timeLabel->setString("");
    if (!hasTime) return;
    if (look.piece.isInBag) m_timeLabel->setString(lang(info->duration));
    else if (look.piece.endTime < 0) m_timeLabel->setString(lang("171306"));
    else m_timeLeft.start(m_timeLabel, look.piece.endTime, [] { postNotification(notice::avatarPieceUsed); });
}

// The player's city on a piece of the map.
class VirtualWorld : public Node {
public:
    static VirtualWorld* create() { return createNode<VirtualWorld>(); }
    bool init() override;
    void wear(const AvatarInfo* look);
    void fit(float height) { m_castle->setScale(std::min(1.f, height / kCastle)); }

private:
    static constexpr float kCastle = 320;
    CCSafeObject<Node> m_castle;
};

bool VirtualWorld::init() {
    constexpr float kTile = 256;
    constexpr const char* kOwnGround = "Avatar_Res/Avatar_Res.plist";  // an art pack may bring it
    const bool isTiled = !FileUtils::getInstance().isFileExist(kOwnGround);
    CCLoadSprite::autoDoResourceByWorldIndex(1, this);
    if (!isTiled) {
        CCLoadSprite::autoDoResourceByPath(kOwnGround, this);
        Sprite* ground = CCLoadSprite::createSprite("avatar_world_bg.png");
        ground->setAnchorPoint({0.5f, 0.55f});
        ground->setPositionY(100);
        addChild(ground);
    }
    for (int row = 0; isTiled && row < 18; ++row)
        for (int column = 0; column < 5; ++column) {
            Sprite* ground = CCLoadSprite::createSprite("u_CitySkin/Avatar_world_bg_1.png");
            ground->setPosition(kTile * (column - 2.f) + (row % 2 ? kTile / 2 : 0), 64 * (8.f - row));
            addChild(ground);
        }
    m_castle = Node::create();
    addChild(m_castle, 1);
    return true;
}

void VirtualWorld::wear(const AvatarInfo* look) {
    m_castle->removeAllChildren();
    const std::string plain = WorldController::getCityUrlByLv(buildings().getMainCityLv());
    const bool isSkin = look && look->isResOk();
    if (isSkin) CCLoadSprite::autoDoResourceByPath("dresource/" + look->outerName + ".plist", this);
    Sprite* city = CCLoadSprite::createSprite(isSkin ? "icon_" + look->outerName + ".png" : plain);
    m_castle->addChild(city);
    if (isSkin) addSkinEffects(*city, look->outerName);
}

// The clouds between scenes, over the window alone.
class PreviewCloud : public Node, public LayoutView {
public:
    static PreviewCloud* create() { return make<PreviewCloud>(); }
    bool init() override { return load("Cloud"); }
    void hide(std::function<void()> change, std::function<void()> done) {  // what lies behind, while it is changed
        play("FadeIn", [this, change = std::move(change), done = std::move(done)] {
            change();
            play("FadeOut", done);
        });
    }

private:
    void bindLayout(const Layout&) override {}
};

class AvatarView : public PopupBaseView {
public:
    static AvatarView* create() { return make<AvatarView>(); }
    bool init() override;
    HudMode hudMode() const override { return HudMode::accelerate; }
    void onShown() override {
        setTitleName(lang("79010461"));
        refresh();
    }
    void onExit() override;
    bool onTouchBegan(Touch* touch, Event*) override {
        const bool isOutside = !isTouchInside(m_dozizedoTouchNode, touch);
        // A second finger over the preview moves nothing.
        if (isOutside) holdCity(true);
        return m_isWorld || isOutside;
    }
    void onTouchEnded(Touch*, Event*) override { holdCity(false); }
    void onTouchCancelled(Touch*, Event*) override { holdCity(false); }

private:
    BIND_ALL(m_dozizedoTouchNode, m_worldNode, m_cloudNode, m_coverSpr, m_zoomNode, m_zoomInSpr, m_zoomOutSpr, m_sceneNode, m_worldSpr,
             m_citySpr, m_bgNode, m_storeBtn, m_wardrobeBtn, m_listNode, m_nonLabel, m_listBG, onClickStoreBtn, onClickWardrobeBtn);
    void onClickStoreBtn() {}  // the tabs answer
    void onClickWardrobeBtn() {}
    static void holdCity(bool held) {
        if (DozizedoBaseScene* city = DozizedoBaseScene::shown()) city->setUnMoveScence(held);
    }
    void refresh();
    void choose(int index);
    void act();
    void changeScene();
    void showScene();
    void placeMap();
    void changeSize();
    void showChosen();

    std::vector<Look> m_looks;
    int m_chosen = 0;
    bool m_isWorld = false, m_isWide = false;
    float m_bgY = 0;
    CCSafeObject<Node> m_dozizedoTouchNode, m_worldNode, m_cloudNode, m_coverSpr, m_zoomNode, m_zoomInSpr, m_zoomOutSpr, m_sceneNode,
        m_worldSpr, m_citySpr, m_bgNode, m_listNode, m_listBG;
    CCSafeObject<ControlButton> m_storeBtn, m_wardrobeBtn;
    CCSafeObject<CCLabelVQ> m_nonLabel;
    CCSafeObject<VirtualWorld> m_map;
    CCSafeObject<class AvatarTmpCell> m_line;
    Tabs m_tabs;
    Observers m_observers{this};
};

// The line of looks, and what the chosen one is.
class AvatarTmpCell : public Node, public LayoutView {
public:
    static AvatarTmpCell* create(std::function<void(int)> tapped, std::function<void()> act) {
        return createNode<AvatarTmpCell>(std::move(tapped), std::move(act));
    }
    using Node::init;
    bool init(std::function<void(int)> tapped, std::function<void()> act) {
        if (!load("AvatarTmpCell")) return false;
        m_act = std::move(act);
        m_list.make(m_infoList, {156, 205}, std::move(tapped), {.horizontal = true});
        return true;
    }
    static constexpr int kMiddle = 2;  // of the looks in sight
    void show(const std::vector<Look>& all, int chosen);
    void reveal(int index) { m_list.scrollTo(std::max(0, index - kMiddle), false); }
    ControlButton* button() const { return m_buyBtn; }

private:
    BIND_ALL(m_infoList, m_btnUseGoldTxt, m_ConstructionTips, m_btnTitle, m_buyBtn, m_diamandNode, m_buyNode, onBuyBtnClick);
    void onBuyBtnClick() { m_act(); }
    std::function<void()> m_act;
    CCSafeObject<Node> m_infoList, m_diamandNode, m_buyNode;
    CCSafeObject<CCLabelVQ> m_btnUseGoldTxt, m_ConstructionTips, m_btnTitle;
    CCSafeObject<ControlButton> m_buyBtn;
    ListOf<AvatarIconCell> m_list;
};

void AvatarTmpCell::show(const std::vector<Look>& all, int chosen) {
    m_list.show(int(all.size()), [all, chosen](AvatarIconCell* cell, int index) { cell->setData(all[index], index == chosen); });
    const Look& look = all[chosen];
    const AvatarInfo* info = look.piece.look;
    const bool isPackage = info && !info->giftId.empty(), isPrice = look.isForSale && !isPackage;
    const bool isOwn = !look.isForSale && !look.piece.isInBag;
    m_ConstructionTips->setString(lang(!info ? "79010476" : isOwn ? info->ownDescription : info->description));
    m_buyNode->setVisible(look.isForSale ? !isPackage || storeState().find(info->giftId) : !look.isWorn());
    m_diamandNode->setVisible(isPrice);
    m_btnTitle->setString(lang("102620"));
    m_btnUseGoldTxt->setString(info ? written::count(info->price) : "");
    CCCommonUtils::setButtonTitle(m_buyBtn, isPrice ? "" : lang(look.isForSale ? "115018" : "171008"));
}

bool AvatarView::init() {
    DozizedoBaseScene* city = DozizedoBaseScene::shown();
    if (!city || !city->getZhuDaoBuild() || !load("AvatarView", {common(15), common(16)})) return false;
    removeModelLayer();
    m_bgY = m_bgNode->getPositionY();
    m_line = AvatarTmpCell::create([this](int index) { choose(index); }, [this] { act(); });
    m_line->setPosition(0, m_listNode->getContentSize().height - m_line->getContentSize().height);
    m_listNode->addChild(m_line);
    CCCommonUtils::setButtonTitle(m_storeBtn, lang("104900"));
    CCCommonUtils::setButtonTitle(m_wardrobeBtn, lang("79010462"));
    m_tabs.use({m_storeBtn, m_wardrobeBtn}, [this](int) {
        m_chosen = -1;
        refresh();
    });
    m_tabs.mark(0);
    m_citySpr->setVisible(false);
    TapArea::over(m_sceneNode, [this] { changeScene(); });
    TapArea::over(m_zoomNode, [this] { changeSize(); });
    setTouchEnabled(true);
    city->onSaveCurPos();
    city->setTouchFailer(true);
    changeSize();
    m_observers.on({notice::avatarPieceUsed, notice::artPacksCame}, [this] { refresh(); });
    m_observers.on(notice::upgradeNeedsChanged, [this] { showChosen(); });  // the castle has risen, and wears what it did
    return true;
}

void AvatarView::onExit() {
    if (DozizedoBaseScene* city = DozizedoBaseScene::shown()) {
        city->setTouchFailer(false);
        city->onGoBackOldPos();
    }
    postNotification(notice::skinReady);  // what is really worn
    PopupBaseView::onExit();
}

void AvatarView::refresh() {
    const std::optional<Look> before = m_chosen >= 0 && m_chosen < int(m_looks.size()) ? std::optional(m_looks[m_chosen]) : std::nullopt;
    m_looks.clear();
    if (m_tabs.selected() == 0)
        for (const AvatarInfo* look : looks().store()) m_looks.push_back({{look, 0}, true});
    else
        for (const auto& piece : looks().wardrobe()) m_looks.push_back({piece});
    m_line->setVisible(!m_looks.empty());
    m_nonLabel->setVisible(m_looks.empty());
    m_nonLabel->setString(lang(looks().awaitsArt(m_tabs.selected() != 0) ? "city_skins_coming" : "79010463"));
    if (m_looks.empty()) return showChosen();
    auto chosen = before ? std::ranges::find(m_looks, *before) : m_looks.end();
    const bool isNew = chosen == m_looks.end();
    if (isNew)
        chosen = std::ranges::find_if(m_looks,
                                      [](const Look& look) { return !look.piece.isInBag && look.statusId() == looks().getActiveStatus(); });
    m_chosen = chosen == m_looks.end() ? std::min(int(m_looks.size()) / 2, AvatarTmpCell::kMiddle) : int(chosen - m_looks.begin());
    showChosen();
    if (isNew) m_line->reveal(m_chosen);
}

void AvatarView::choose(int index) {
    m_chosen = index;
    showChosen();
}

void AvatarView::showChosen() {
    if (m_looks.empty()) {
        postNotification(notice::skinReady);  // nothing to try on
        if (m_map) m_map->wear(nullptr);
        return;
    }
    m_line->show(m_looks, m_chosen);
    tryOn(m_looks[m_chosen].itemId());
    if (m_map) m_map->wear(m_looks[m_chosen].piece.look);
}

void AvatarView::act() {
    const Look look = m_looks[m_chosen];
    const AvatarInfo* info = look.piece.look;
    if (look.isForSale && !info->giftId.empty()) return void(openPackageContents(info->giftId));
    if (look.isForSale) {
        askText(
            lang("104919"),
            [this, item = info->itemId] {
                CommandBase* request = sendItemPurchase(item, 1, "UseItemStatusView");
                if (request) request->busy(m_line->button())->then(holding(item, [](int id) { sendItemUse(id, 1, true); }));
            },
            info->price);
        return;
    }
    CommandBase* request =
        look.piece.isInBag ? sendItemUse(info->itemId, 1, true) : (new SkinSeletCommand(look.statusId()))->sendAndRelease();
    if (!request) return;
    request->busy(m_line->button());
    if (!look.piece.isInBag)
        request->then(this, [info] {
            CCCommonUtils::flyHintWithDefault(
                info ? info->icon + ".png" : "", lang("104908"), lang("104909", lang(info ? info->name : "79010475")), 1);
        });
}

void AvatarView::changeScene() {
    if (m_cloudNode->getChildrenCount()) return;
    auto* cloud = PreviewCloud::create();
    m_cloudNode->addChild(cloud);
    cloud->setPosition(m_cloudNode->convertToNodeSpace(Vec2(getContentSize()) / 2));
    cloud->hide([this] { showScene(); }, [this] { m_cloudNode->removeAllChildren(); });
}

void AvatarView::showScene() {
    m_isWorld = !m_isWorld;
    m_worldSpr->setVisible(!m_isWorld);
    m_citySpr->setVisible(m_isWorld);
    m_worldNode->removeAllChildren();
    m_map = nullptr;
    if (!m_isWorld) return;
    m_map = VirtualWorld::create();
    placeMap();
    m_map->setScale(0.9f);
    m_map->runAction(ScaleTo::create(1, 1));
    m_worldNode->addChild(m_map);
    showChosen();
}

void AvatarView::placeMap() {  // the castle stands whole in the middle of what is in sight
    const float inSight = m_dozizedoTouchNode->getContentSize().height;
    m_map->setPosition(320, m_bgNode->getPositionY() + inSight / 2 - m_worldNode->getPositionY());
    m_map->fit(inSight);
}

void AvatarView::changeSize() {
    constexpr int kWideView = 9, kCloseView = 8;
    constexpr float kDrop = 300;
    m_isWide = !m_isWide;
    m_zoomInSpr->setVisible(m_isWide);
    m_zoomOutSpr->setVisible(!m_isWide);
    m_bgNode->setPositionY(m_bgY - (m_isWide ? kDrop : 0));
    const float inSight = m_dozizedoTouchNode->getPositionY() - m_bgNode->getPositionY();  // of the city, on any phone
    m_dozizedoTouchNode->setContentSize({m_dozizedoTouchNode->getContentSize().width, inSight});
    m_coverSpr->setScaleY(inSight / m_coverSpr->getContentSize().height);
    if (m_map) placeMap();
    if (DozizedoBaseScene* city = DozizedoBaseScene::shown())
        city->onMoveToBuildAndOpen(buildingIds::kHeadquarters, m_isWide ? kWideView : kCloseView, 0.25f, false);
}

PopupBaseView* openSkins() { return asPanel(AvatarView::create()); }
