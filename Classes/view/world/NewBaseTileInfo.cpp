#include "NewBaseTileInfo.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/tell.h"
#include "Ext/utils/written.h"
#include "controller/marches/marchActions.h"
#include "controller/platform/GATrackingController.h"
#include "records/data.h"
#include "records/world/notices.h"
#include "scene/world/MapTaps.h"
#include "scene/world/mapKit.h"
#include "view/marches/marches.h"
#include "world.h"

void reportMapScreen(const std::string& name) { tracking().changeScreen(name); }

void askPastOwnShield(std::function<void()> go) {
    if (player().protectEndTime > worldNow()) confirm(lang("101438"), std::move(go));
    else go();
}

void NewBaseTileInfo::bindLayout(const Layout& layout) {
    BIND_MEMBERS(m_addNode, m_infoNode, m_nameNode, m_pointLineSp9, m_infoBG, m_nameAndAlliance, m_tilePoint, m_gotoLb, m_iconNode,
                 m_resourceNode, m_faveIcon, m_title, keyPressedBtnFavorite, onClickButton);
}

bool NewBaseTileInfo::init() {
    if (!load("WorldTilePopUp")) return false;
    for (int position = 1; position <= 6; ++position) {
        auto member = [&](const char* name) { return findByName(name + std::to_string(position)); };
        m_orbs[position - 1] = {
            member("m_node"), member("m_btnIcon"), member("m_btn"), dynamic_cast<CCLabelVQ*>(member("m_nameText")), nullptr};
        if (!m_orbs[position - 1].name) return false;
    }
    const bool abroad = !world().isInSelfServer(m_tile.serverId) && !world().isInGreatLaunchCenter();
    const auto [x, y] = worldGrid::tileOf(m_tile.objectIndex());
    m_tilePoint->setString(written::place(x, y, abroad ? m_tile.serverId : 0));
    m_tilePoint->setMaxScaleXByWidth(190);
    setTitle("");
    showFavorite();
    play("FadeIn", [this] {
        play("Loop");
        if (m_tile.type != kResourceTile) return;
        for (const char* field : {"WL_wood", "WL_food"}) tellGuide(field);
    });
    m_observers.on(notice::mapChanged, [this] { onMapRefresh(); });
    m_observers.on(notice::favoriteAdded, [this] { showFavorite(); });
    return true;
}

void NewBaseTileInfo::addToParent() {
    WorldMapView* view = WorldMapView::instance();
    if (!view) return;
    refreshView();
    view->taps().addPopupView(this, m_tile);
    popups().waitForPause();
}

void NewBaseTileInfo::onMapRefresh() {
    if (m_isClosing || m_tile.index == 0) return;
    WorldCityInfo now = world().tileOrLand(m_tile.index);
    if (now.type != m_tile.type || now.mainIndex != m_tile.mainIndex) return closeThis();
    now.serverId = m_tile.serverId;
    m_tile = now;
    refreshView();
}

void NewBaseTileInfo::closeThis() {
    if (std::exchange(m_isClosing, true)) return;
    play("FadeOut", [this] { runAction(RemoveSelf::create()); });
}

std::vector<Rect> NewBaseTileInfo::parts() const {
    std::vector<Rect> parts{{-154, -134, 308, 72}};
    for (const Orb& orb : m_orbs)
        if (const Vec2 place = orb.node->getPosition(); orb.node->isVisible()) parts.push_back({place.x - 62, place.y - 60, 124, 114});
    return parts;
}

// --- buttons

void NewBaseTileInfo::setButtons(const std::vector<TileButton>& buttons) {
    for (Orb& orb : m_orbs) orb.node->setVisible(false);
    for (const TileButton& button : buttons) {
        Orb& orb = m_orbs[button.position - 1];
        const int state = button.look.state;
        orb.node->setVisible(true);
        orb.button->setName(button.look.name);
        orb.name->setString(lang(button.look.text));
        orb.name->setMaxScaleXByWidth(116);
        orb.act = button.act;
        std::string picture = fmt::format("tile_pop_icon{}.png", state);
        if (state == 19) picture = "icon_appoint.png";
        if (state == 32) picture = "2_missileIcon.png";
        icon(orb.icon, picture, 62)->setGray(button.gray);
    }
}

std::vector<TileButton> NewBaseTileInfo::linedUp(std::vector<TileButton> buttons) {
    constexpr int positions[5][5] = {{1}, {2, 3}, {2, 1, 3}, {2, 5, 4, 3}, {2, 5, 1, 4, 3}};
    if (buttons.size() > 5) buttons.erase(buttons.begin() + 5, buttons.end());
    for (size_t i = 0; i < buttons.size(); ++i) buttons[i].position = positions[buttons.size() - 1][i];
    return buttons;
}

void NewBaseTileInfo::onClickButton(Ref* sender) {
    const auto orb = std::ranges::find(m_orbs, sender, [](const Orb& one) -> Ref* { return one.button; });
    if (m_isClosing || orb == m_orbs.end()) return;
    // The action may close it, and fill its buttons anew.
    const CCSafeObject<Node> kept = this;
    const std::function<void()> act = orb->act;
    m_staysOpen = false;
    m_tapped = orb->button;
    playSound("ui_confirm");
    act();
    if (m_staysOpen) return;
    closeThis();
    popups().restUnderFinger();  // the land comes up there
}

void NewBaseTileInfo::refuse(const std::string& text) {
    toastText(text);
    stayOpen();
}

TileButton NewBaseTileInfo::scoutButton(int position) {
    return {position, kScoutButton, [this] {
                reportMapScreen("OthPCity_Scout");
                if (m_tile.cross == 1) return refuse(lang("79000011"));
                if (isInProtect()) return toast("108623");
                askPastOwnShield(holding(m_tile.objectIndex(), [](int index) {
                    if (const WorldCityInfo* tile = world().getWorldCityInfo(index)) openScout(*tile);
                }));
            }};
}

TileButton NewBaseTileInfo::recallButton(int position) {
    return {position, kRecallButton, [index = m_tile.objectIndex()] {
                if (const MarchInfo* march = world().ownMarchStayingAt(index)) afterMarchCancel(march->uuid);
            }};
}

TileButton NewBaseTileInfo::troopsButton(int position, TileButtonLook look) {
    return {position, look, [index = m_tile.objectIndex()] {
                reportMapScreen("Ptroop_Troopdetail");
                if (const MarchInfo* march = world().ownMarchStayingAt(index)) openMarchTroops(march->uuid);
            }};
}

void NewBaseTileInfo::noteWantToFight() const {
    world().wantToFight = !m_tile.ownerName.empty() ? 2 : world().haveMarchToIndex(m_tile.objectIndex()) ? 1 : 0;
}

void NewBaseTileInfo::forgetHolder() {
    if (m_tile.ownerName.empty()) return;
    std::erase_if(world().marches, [this](auto& entry) {
        return entry.second.state == kMarchStaying && entry.second.targetIndex == m_tile.index && !entry.second.isOwn();
    });
    m_tile.ownerName.clear();
    WorldMap::shown()->updateDynamicMap(m_tile.point, 0);
}

void NewBaseTileInfo::askDetail(std::function<void(const Dictionary&)> answered) {
    auto* request = new WorldDetailCommand(m_tile.objectIndex(), m_tile.serverId);
    request->askAgain()->then(this, CommandBase::Answer(std::move(answered)))->sendAndRelease();
}

void NewBaseTileInfo::withOwnerUid(const std::string& known, std::function<void(const std::string&)> act) {
    if (!known.empty()) return act(known);
    stayOpen();
    auto* request = new WorldDetailCommand(m_tile.objectIndex(), m_tile.serverId);
    request->busy(m_tapped)
        ->orElse(this, [] { toast("world_detail_failed"); })
        ->then(this, [this, act = std::move(act)](const Dictionary& detail) {
            if (!detail.has("uid")) return toast("world_detail_failed");
            if (!m_isClosing) act(detail.getString("uid"));
            closeThis();
        });
    request->sendAndRelease();
}

// --- the plate

void NewBaseTileInfo::setTitle(const std::string& text, const std::string& picture, Color3B color) {
    m_resourceNode->setVisible(!picture.empty());
    m_nameAndAlliance->setString(picture.empty() ? text : "");
    m_nameAndAlliance->setMaxScaleXByWidth(m_addNode->isVisible() ? 196 : 270);
    m_title->setString(text);
    m_title->setColor(color);
    m_tilePoint->setPositionY(text.empty() && picture.empty() ? 0 : -13);
    if (picture.empty()) return;
    if (m_iconNode->getChildrenCount() == 0) icon(m_iconNode, picture, 32);
    // In the middle, unless the star is in the way.
    constexpr float kPicture = 36, kStar = 94, kEdge = 140;
    const float width = kPicture + m_title->getContentSize().width * m_title->getScaleX();
    const float left = std::min(-width / 2, (m_addNode->isVisible() ? kStar : kEdge) - width);
    m_iconNode->setPositionX(left + 16);
    m_title->setPositionX(left + kPicture);
}

void NewBaseTileInfo::addNameNode() {
    m_nameNode->removeAllChildren();
    const PlayerTileInfo* owner = findPlayerTile(m_tile.ownerName);
    if (!owner || m_tile.ownerName == player().name) return;
    std::string text = nameWithTag(m_tile.ownerName, m_tile.allianceTag);
    const int from = m_tile.srcServer;
    const bool isMerged = data().serverType == 2 && from > 0 && from != player().crossFightSrcServerId;
    const bool isInvader =
        player().isInSelfServer() && (isMerged || (from < 0 ? CCCommonUtils::isKuaFuWangZhan() : player().crossFightSrcServerId == -1));
    if (isInvader) text += fmt::format("#{}", from < 0 ? player().currentServerId : from);
    CCLabelVQ* name =
        placeOn(m_nameNode.get(),
                mapLabel(text, 20, isInvader && (isMerged || owner->relation == kForeignMarch) ? palette::red : palette::bone),
                {},
                1);
    const float width = name->getContentSize().width * name->getScaleX() + 30;
    addPlate(m_nameNode, "name_bg.png", {-width / 2, -15, width, 30});
}

void NewBaseTileInfo::showFavorite() {
    m_faveIcon->setSpriteFrame(world().isInFavorite(m_tile, m_tile.serverId) ? "world_favo_2.png" : "world_favo_3.png");
}

void NewBaseTileInfo::keyPressedBtnFavorite() {
    if (m_isClosing) return;
    if (world().isInFavorite(m_tile, m_tile.serverId)) return toast("108873");
    playSound("ui_confirm");
    const FavoriteTile place{WorldController::getPointByIndex(m_tile.objectIndex()), favoriteName(), 0, m_tile.serverId};
    closeThis();
    openAddFavorite(place, true);
}
