#include "TileOpenView.h"
#include "controller/city/FunBuildController.h"
#include "engine/scene/actions.h"
#include "records/city/notices.h"
#include "records/core/notices.h"
#include "view/store/store.h"

constexpr float kRowHeight = 46;

void TileOpenView::bindLayout(const Layout& layout) {
    using W = TileOpenView;
    static constexpr Binding<W> table[] = {
        SAME_NAMES(W, m_mainNode, m_infoList, m_upBtn, m_upBtn_mid, m_upBtnMsgLabel, m_nextMsgLabel, m_destroyNode),
        {"titleSpr", &W::m_titleSpr},
        SAME_NAMES(W, onMoreClick),
        {"onDestroyClick", &W::closeSelf},  // the layout's other button, hidden here
    };
    layout.bind(*this, table);
}

bool TileOpenView::init(int tileId) {
    if (!ArcPopupBaseView::init(5, 1) || !load("ResBuildView02", {common(11), common(17)})) return false;
    m_tileId = tileId;
    hudRecord().resources = true;
    hudRecord().popupPlaces = true;
    m_titleSpr->setVisible(false);
    m_destroyNode->setVisible(false);
    m_nextMsgLabel->setString(lang("102112"));
    m_upBtnMsgLabel->setString(lang("102113"));
    m_upBtn->setPosition(m_upBtn_mid->getPosition());
    m_upBtnMsgLabel->setPosition(m_upBtn_mid->getPosition());
    m_mainNode->setPositionY(m_mainNode->getPositionY() - 200);
    m_mainNode->runAction(MoveBy::create(0.25f, {0, 200}));

    const auto& tiles = buildings().bigTiles;
    const BigTileInfo land = tiles.contains(tileId) ? tiles.at(tileId) : BigTileInfo();
    m_costs = {{0, land.wood}, {1, land.stone}, {2, land.iron}, {3, land.food}, {4, land.silver}};
    std::erase_if(m_costs, [](auto& cost) { return cost.second <= 0; });
    const Size room = m_infoList->getContentSize();
    const float step = std::min(kRowHeight, room.height / std::max<size_t>(m_costs.size(), 1));
    for (auto [resource, amount] : m_costs) {
        UpgradeCell* row = m_rows.emplace_back(UpgradeCell::create(Need::resource, resource, amount, true));
        row->setBgDisplay(int(m_rows.size()));
        row->setPosition(30, room.height + 25 - 2 - step * m_rows.size());
        row->setTouchNode(m_infoList, tileId);
        m_infoList->addChild(row);
    }
    m_observers.on(notice::resourcesChanged, [this] { updateInfo(); });
    m_observers.on(notice::upgradeNeedsChanged, [this] { m_upBtn->setEnabled(canPay()); });  // a row has turned
    return true;
}

void TileOpenView::onShown() { updateInfo(); }

bool TileOpenView::canPay() const {
    return std::ranges::all_of(m_costs, [](auto& cost) { return isMet(Need::resource, cost.first, cost.second); });
}

void TileOpenView::updateInfo() {
    for (auto& row : m_rows) row->refresh();
    m_upBtn->setEnabled(canPay());
}

void TileOpenView::onMoreClick() {
    constexpr int kFencedLand = 9995;
    const int id = m_tileId;
    closeSelf();
    if (buildings().startOpenTile(id, 0) && id == kFencedLand) postNotification(notice::outerWallShown);
}
