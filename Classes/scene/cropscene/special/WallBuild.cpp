#include "WallBuild.h"
#include "Ext/GUI/touchTests.h"
#include "controller/city/FunBuildController.h"
#include "controller/city/cityDefence.h"
#include "engine/base/convert.h"
#include "engine/scene/actions.h"
#include "records/GlobalData.h"
#include "records/city/notices.h"
#include "view/upgrade/CityDefenseView.h"

constexpr Color3B kWallGrey{166, 166, 166}, kWallUntinted{255, 255, 255};

int WallBuild::variantOf(int level, const std::vector<std::string>& picOrder) {
    const auto fits = std::ranges::find_if(picOrder, [level](const std::string& highest) { return toInt(highest) >= level; });
    return picOrder.empty() ? 1 : fits == picOrder.end() ? 5 : int(fits - picOrder.begin()) + 1;
}

void WallBuild::bindLayout(const Layout& layout) {
    static constexpr Binding<WallBuild> table[] = {{"m_fTouchNode", &WallBuild::m_fTouchNode}};
    layout.bind(*this, table);
    collect(layout.root());
}

void WallBuild::collect(Node* node) {
    const std::string& name = node->getName();
    if (name.starts_with("m_backWall") || name.starts_with("m_frontWall")) m_pieces.emplace_back(node);
    if (name.starts_with("m_touchNode")) m_touchAreas.emplace_back(node);
    for (auto& child : node->getChildren()) collect(child);
}

bool WallBuild::init() {
    const FunBuildInfo* wall = buildings().getFunbuildById(buildingIds::kWall);
    if (!wall || !load(fmt::format("DozizedoCities_2_wall_{}", variantOf(wall->level, wall->picOrder)))) return false;
    m_fTouchNode->setVisible(false);
    m_observers.on(notice::wallGreyed, [this] { tint(kWallGrey); });
    m_observers.on(notice::wallShadowPlays, [this] { playShadow(); });
    m_observers.on({notice::wallBrightened, notice::wallShadowStops}, [this] { tint(kWallUntinted); });
    m_fireCheck.every(1, [this] { checkFire(); });
    return true;
}

void WallBuild::setNamePos(Vec2 offset, Node* backParent, Node* frontParent) {
    for (auto& piece : m_pieces) {
        piece->removeFromParentAndCleanup(false);
        piece->setPosition(piece->getPosition() + offset);
        (piece->getName().starts_with("m_backWall") ? backParent : frontParent)->addChild(piece);
    }
}

void WallBuild::onBuildDelete() {
    for (auto& piece : std::exchange(m_pieces, {})) piece->removeFromParent();
}

void WallBuild::onPlayUnlock() {
    m_canClick = false;
    m_fireCheck.stop();
    play("Default", [this] { onBuildDelete(); });
}

void WallBuild::checkFire() {
    const bool burns = cityDefence(GlobalData::shared()->getExactTimeStamp() * 1000) < cityDefenceMax();
    if (m_burns == burns) return;
    m_burns = burns;
    m_fTouchNode->setVisible(burns);
    timelines()->runAnimationsForSequenceNamed(burns ? "Fire" : "Default");
}

void WallBuild::tint(Color3B color) {
    for (auto& piece : m_pieces) {
        piece->stopAllActions();
        piece->setColor(color);
    }
}

void WallBuild::playShadow() {
    tint(kWallUntinted);
    for (auto& piece : m_pieces)
        piece->runAction(RepeatForever::create(Sequence::create(TintTo::create(0.5f, kWallGrey), TintTo::create(0.5f, kWallUntinted))));
}

bool WallBuild::onTouchBegan(Touch* touch, Event*) {
    if (std::ranges::any_of(m_touchAreas, [touch](auto& area) { return isTouchInside(area, touch); })) return true;
    if (!m_fTouchNode->isVisible() || !isTouchInside(m_fTouchNode, touch)) return false;
    openPanel(CityDefenseView::create(buildingIds::kWall));
    return true;
}

void WallBuild::onTouchEnded(Touch*, Event*) {
    if (!m_canClick || m_tap.isRunning()) return;
    tint(kWallGrey);
    m_tap.once(0.1f, [this] {
        tint(kWallUntinted);
        m_tap.once(0.2f, [] {});
    });
}
