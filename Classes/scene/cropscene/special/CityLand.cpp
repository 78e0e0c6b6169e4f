#include "CityLand.h"
#include "CitySpecials.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/GUI/PopupViewController.h"
#include "commands/city/CityCommands.h"
#include "controller/city/FunBuildController.h"
#include "records/GlobalData.h"
#include "records/city/notices.h"
#include "records/core/notices.h"
#include "records/hud/notices.h"
#include "scene/cropscene/FunBuild.h"
#include "view/hud/UIComponent.h"

constexpr int kLastZonePlace = 11, kFirstLandCloud = 9922;

CityLand::CityLand(DozizedoScene& city)
    : CityPart(city), m_coverLayer(city.addLayer(2001)), m_cloudLayer(city.addLayer(2001)), m_signLayer(city.addLayer(99)) {
    city.onTap(TapRank::land, [this](Touch* touch) { return takeTap(touch); });
    m_observers.on(notice::tileOpened, [this](Integer* id) { unLockTile(id->getValue()); });
    m_observers.on(notice::initDone, [this] {  // land may have been won while the line was down
        if (m_shownZone == buildings().currentZoneOrder || warRunning) return;
        postNotification(notice::tileOpened);
        updateCityZone();
    });
}

void CityLand::onBuildingsUp() {
    refreashTile();
    updateCityZone();
    if (std::exchange(buildings().comesFromZone, false)) m_return.once(1, [] { postNotification(notice::backFromZoneWar); });
}

bool CityLand::takeTap(Touch* touch) {
    auto takes = [touch](auto& entry) { return entry.second->takeTap(touch); };
    return std::ranges::any_of(m_tiles, takes) || std::ranges::any_of(m_zones, takes);
}

// --- big tiles

SpeBuild* CityLand::tile(int bigTileId) const { return m_tiles.contains(bigTileId) ? m_tiles.at(bigTileId).get() : nullptr; }

// Follows the records: the main building rises, and a new login may bring land that was bought elsewhere or whose answer was lost.
void CityLand::refreashTile() {
    for (auto& [id, land] : buildings().bigTiles) {
        const bool wanted = land.state == 1 && !buildings().blockingTileSwitch;
        SpeBuild* ruins = tile(id);
        if (ruins ? wanted && ruins->isUnlockable() == (buildings().getMainCityLv() >= land.lv) : !wanted) continue;
        if (ruins) {
            ruins->onBuildDelete();
            m_tiles.erase(id);
            for (FunBuild* actor : m_city.actors()) actor->showTileWithoutBuild();
        }
        if (!wanted) continue;
        if (SpeBuild* made = SpeBuild::standOn(m_city, id, m_city.anchor(fmt::format("m_bigTileNode{}", land.pos)))) m_tiles[id] = made;
    }
}

void CityLand::unLockTile(int bigTileId) {
    SpeBuild* ruins = tile(bigTileId);
    if (!ruins) return;
    ruins->onPlayUnlock([ruins] { ruins->onBuildDelete(); });  // its anchor holds it until then
    m_tiles.erase(bigTileId);
}

void CityLand::openTileSoon(int bigTileId) {
    m_opening.once(2, [this, bigTileId] {
        if (tile(bigTileId)) buildings().startOpenTile(bigTileId, 1);
    });
}

// --- zones

CityZoneBuild* CityLand::zoneBuilding(int blockId) const { return m_zones.contains(blockId) ? m_zones.at(blockId).get() : nullptr; }

// A city from before the zones has buildings in them: those count as won.
bool CityLand::openIfBuiltOn(const CityZoneBlock& block) {
    auto& units = buildings().zoneUnits;
    auto isBuiltOn = [&](int unit) {
        const FunBuildInfo* building =
            units.contains(unit) ? buildings().getFunbuildById(buildings().getBuildIdByPos(units[unit].position)) : nullptr;
        return building && building->level > 0;
    };
    if (std::ranges::none_of(block.units, isBuiltOn)) return false;
    for (int unit : block.units)
        if (units.contains(unit)) units[unit].status = 2;
    postNotification(notice::tileOpened);
    return true;
}

CityZoneBuild* CityLand::addCover(const CityZoneBlock& block, bool foughtFor) {
    CityZoneBuild* cover = CityZoneBuild::create(m_city, *this, specialIds::kZoneLocks + block.position);
    if (Node* place = m_city.anchor(fmt::format("m_unlockCityZoneNode{}", block.position))) cover->setPosition(place->getPosition());
    m_coverLayer->addChild(cover);
    if (Node* clouds = cover->member("m_cloudNode")) clouds->setVisible(!foughtFor);
    if (CCSafeObject<Node> fence = cover->member("m_sprNode")) {
        fence->setVisible(foughtFor && block.position != 2);
        // It lies on the ground, behind the buildings.
        if (foughtFor) {
            fence->removeFromParentAndCleanup(false);
            fence->setPosition(fence->getPosition() + cover->getPosition());
            m_signLayer->addChild(fence);
        }
    }
    if (foughtFor) cover->addZombieAction();
    return cover;
}

void CityLand::updateCityZone() {
    if (!buildings().blockingTileSwitch || !m_city.areBuildingsUp()) return;
    for (auto& old : std::exchange(m_zoneBuildings, {})) old->onBuildDelete();
    m_zones.clear();
    m_shownZone = buildings().currentZoneOrder;
    m_signLayer->removeAllChildren();
    const CityZoneBuild* front = nullptr;
    for (auto& [id, block] : buildings().zoneBlocks) {
        if (block.position < 1 || block.position > kLastZonePlace) continue;
        const bool foughtFor = buildings().isCityZoneListUnlocking(id);
        if (!buildings().isCityZoneListUnlock(id) && !openIfBuiltOn(block)) {
            m_zones[id] = m_zoneBuildings.emplace_back(addCover(block, foughtFor));
            if (foughtFor) front = m_zones[id];
        }
        if (!foughtFor) continue;
        m_zones[id] = m_zoneBuildings.emplace_back(CityZoneBuild::create(m_city, *this, specialIds::kZoneClouds + block.position));
        m_cloudLayer->addChild(m_zones[id]);
    }
    moveDefences(front);
    for (auto& [id, outside] : buildings().zoneExternals)
        m_city.part<CitySpecials>().showAt(outside.build, outside.zone < buildings().currentZoneOrder);
    claimWithoutReward();
}

// A block that is free has a box to tap; one without a reward has none.
void CityLand::claimWithoutReward() {
    if (!buildings().blockComplete || buildings().isBlockNeedUnlockReward()) return;
    if (m_claimed != buildings().currentBlockId) {
        m_claimed = buildings().currentBlockId;
        (new UnlockCityZonePVECommand)->sendAndRelease();
    }
}

// The cover of the block that is fought for marks where the gate and the towers stand meanwhile.
void CityLand::moveDefences(const CityZoneBuild* front) {
    constexpr struct {
        int site;
        const char* marker;
    } defences[] = {
        {1, "m_wallNode"},
        {2, "m_wallNode1"},
        {3, "m_wallNode2"},
    };
    for (auto [site, name] : defences) {
        Node* node = m_city.getSiteNode(site);
        if (!node) continue;
        Vec2 place = m_homes.try_emplace(site, node->getPosition()).first->second;
        if (Node* marker = front ? front->member(name) : nullptr) {
            place = front->getPosition() + marker->getPosition() - (site == 1 ? Vec2() : Vec2(marker->getContentSize()) / 2 + Vec2(10, 20));
            marker->setVisible(false);
        }
        const FunBuild* actor = m_city.getBuildNodeByPos(site);
        if (!actor || actor->isSite() || place == node->getPosition()) continue;
        node->setPosition(place);
        m_city.onUpgradeNewBuild(actor->getBuildId());
    }
}

void CityLand::onMoveWarCityZone(int clickId) {
    popups().cityBuildIndex = -1;
    m_city.setClickId(clickId ? clickId : kFirstLandCloud);
    const auto block =
        std::ranges::find_if(buildings().zoneBlocks, [](auto& entry) { return !buildings().isCityZoneListUnlock(entry.first); });
    const CityZoneBuild* building = block == buildings().zoneBlocks.end() ? nullptr : zoneBuilding(block->first);
    const Node* target = building ? building->getMovePosition() : nullptr;
    if (!target) return;
    const Vec2 point = m_city.getTouchLayer()->convertToNodeSpace(target->convertToWorldSpaceAR({}));
    m_city.onMoveToPos(point.x, point.y, kMoveCentre, 0.7f, m_city.getTouchLayerScale(), true, true);
    m_city.zoomInOnArrival();
    if (GlobalData::shared()->gameUiVisible) postNotification(notice::hideHudButtons);
}

CityZoneBuild* CityLand::front() const {
    for (auto& [id, block] : buildings().zoneBlocks)
        if (buildings().isCityZoneListUnlocking(id)) return zoneBuilding(id);
    return nullptr;
}

void CityLand::pointAtNext() {
    onMoveWarCityZone(0);
    if (const Node* target = front() ? front()->getMovePosition() : nullptr)
        m_city.pointAt(m_city.getTouchLayer()->convertToNodeSpace(target->convertToWorldSpaceAR({})), false);
}

Node* CityLand::touchAreaOf(int zone) const { return front() ? front()->member("m_touchNode" + std::to_string(zone)) : nullptr; }

void CityLand::searchCurrent() {
    selectedZone = -1;
    if (buildings().blockComplete) onMoveWarCityZone(0);  // to its box
    else if (CityZoneBuild* cloud = front()) cloud->tapCloud();
}

void CityLand::leaveZone() {
    selectedZone = -1;
    m_city.setUnMoveScence(false);
    const Node* target = front() ? front()->getMovePosition() : nullptr;
    if (target) {
        const Vec2 point = m_city.getTouchLayer()->convertToNodeSpace(target->convertToWorldSpaceAR({}));
        m_city.onMoveToPos(point.x, point.y, kMoveCentre, 0.5f, 0.8f, true);
    }
    if (UIComponent* hud = UIComponent::getInstance()) hud->UIMove(true);
}
