// Looks by their items: an arc to turn, the days that each may be had for, and one button. The castle shows the chosen one.
#include "Ext/GUI/game/Carousel.h"
#include "Ext/utils/written.h"
#include "cityviews.h"
#include "controller/cityviews/AvatarController.h"
#include "controller/items/ToolController.h"
#include "records/city/buildingTypes.h"
#include "records/city/notices.h"
#include "records/data.h"
#include "records/download/notices.h"
#include "records/items/notices.h"
#include "scene/cropscene/DozizedoBaseScene.h"
#include "view/kit/kit.h"
#include "view/store/storeKit.h"

static bool isOwned(int item) { return toolOf(item).getCNT() > 0; }

struct SkinEntry {
    std::string icon, name, about, art;
    int goods = kPlainCityItem;  // the castle tries this one on
    std::vector<int> options;    // an item for each number of days
    std::string ownState;        // of one that is the player's for good
};

static void addTimedSkins(std::vector<SkinEntry>& skins, const std::vector<const ToolInfo*>& goods) {
    constexpr int kForGoodColor = 5;
    for (const ToolInfo* item : goods) {
        if (item->icon.empty() || (item->price <= 0 && !isOwned(item->itemId))) continue;
        if (auto entry = std::ranges::find(skins, item->icon, &SkinEntry::icon); entry != skins.end()) {
            entry->options.push_back(item->itemId);
            continue;
        }
        const auto texts = CCCommonUtils::splitString(item->para, ";");  // true for any number of days
        const std::string art = tools().skinOfGoods(item->itemId);
        if (item->color != kForGoodColor && texts.size() >= 2 && !art.empty())
            skins.push_back({item->icon, lang(texts[0]), lang(texts[1]), art, item->itemId, {item->itemId}});
    }
}

static void addOwnSkins(std::vector<SkinEntry>& skins, const std::vector<const ToolInfo*>& goods) {
    const auto owned = CCCommonUtils::splitString(player().seeUserEquip, ";");
    for (const std::string& state : std::set<std::string>(owned.begin(), owned.end())) {
        const auto art = CCCommonUtils::splitString(CCCommonUtils::getPropById(state, "effectart"), ";");
        const auto item = std::ranges::find(goods, state, &ToolInfo::para1);
        if (art.size() == 2 && item != goods.end() && art[1] != tools().getMaincitySkin())
            skins.push_back({(*item)->icon, (*item)->getName(), lang((*item)->description), art[1], (*item)->itemId, {}, state});
    }
}

// At most three: those in the bag first.
static std::vector<int> offered(const SkinEntry& skin) {
    std::vector<int> items;
    std::ranges::copy_if(skin.options, std::back_inserter(items), isOwned);
    for (int item : skin.options)
        if (!isOwned(item) && toolOf(item).price > 0 && items.size() < 3) items.push_back(item);
    std::ranges::stable_sort(items, {}, [](int item) { return toolOf(item).orderNum; });
    if (items.size() > 3) items.erase(items.begin(), items.end() - 3);
    return items;
}

class SkinListDayCell : public LayoutCell<SkinListDayCell> {
public:
    bool init() override { return load("SkinListDayCell"); }
    void setData(int item, std::function<void()> tapped) {
        m_item = item;
        m_dayLabel->setString(lang(CCCommonUtils::getPropById(std::to_string(item), "para2")));
        TapArea::over(m_touchNode, std::move(tapped));
    }
    void choose(int item) { m_spr->setVisible(item == m_item); }

private:
    BIND_ALL(m_touchNode, m_spr, m_dayLabel);
    int m_item = 0;
    CCSafeObject<Node> m_touchNode, m_spr;
    CCSafeObject<CCLabelVQ> m_dayLabel;
};

class SkinListView : public ArcPopupBaseView {
public:
    static SkinListView* create() { return make<SkinListView>(); }
    bool init() override;
    void onShown() override;
    void onNewLogin() override { refresh(m_index); }
    void onExit() override;

private:
    BIND_ALL(m_dayNode, m_okBtn, m_okLabel, m_goldNode, m_goldNum, m_buyNode, m_timeNode, m_timeLabel, m_desLabel, m_arcNode, onOkClick);
    void fill(int chosen = 0);  // the item of the look that stays in the middle; 0: the one that is worn
    void arcScollCallBack() { refresh(m_arc->getSelectedIndex()); }
    void refresh(int index);
    void refreshDayCells();
    void choose(int item);
    void onOkClick();
    void wear(CommandBase* request);

    std::vector<SkinEntry> m_skins;  // the last one stands leftmost
    int m_index = 0, m_item = 0;
    CCSafeObject<ArcScrollView> m_arc;
    std::vector<CCSafeObject<SkinListDayCell>> m_days;
    CCSafeObject<Node> m_dayNode, m_goldNode, m_buyNode, m_timeNode, m_arcNode;
    CCSafeObject<CCLabelVQ> m_okLabel, m_goldNum, m_timeLabel, m_desLabel;
    CCSafeObject<ControlButton> m_okBtn;
    Countdown m_timeLeft{this};
    Observers m_observers{this};
};

bool SkinListView::init() {
    constexpr int kListSpotAbovePlate = 5;
    if (!ArcPopupBaseView::init(kListSpotAbovePlate, 1) || !load("SkinListView", {common(11), common(17), itemIcons()})) return false;
    fill();
    m_observers.on(notice::artPacksCame, [this] {  // one more look can be shown
        const int chosen = m_skins.at(m_index).goods;
        fill(chosen);
        refresh(m_index);
    });
    m_observers.on(notice::toolsChanged, [this] { refresh(m_index); });
    m_observers.on(notice::skinsCame, [this] { closeSelf(); });
    return true;
}

void SkinListView::fill(int chosen) {
    std::vector<const ToolInfo*> goods;
    for (Ref* item : *CCCommonUtils::getTypeArray(ToolInfo::kSkin)) goods.push_back(&toolOf(CCCommonUtils::castDict(item)->getInt("id")));
    m_skins.clear();
    addTimedSkins(m_skins, goods);
    addOwnSkins(m_skins, goods);
    const auto worn = std::ranges::find(m_skins, tools().getReadySkin(), &SkinEntry::art);
    m_index = std::max(0, int(std::min(worn, m_skins.end() - !m_skins.empty()) - m_skins.begin()));
    m_skins.push_back({"pic400000_2", lang("79010475"), lang("101475"), ""});
    if (const auto kept = std::ranges::find(m_skins, chosen, &SkinEntry::goods); kept != m_skins.end())
        m_index = int(kept - m_skins.begin());

    Array* items = Array::create();
    for (const SkinEntry& skin : m_skins) {
        auto* item = autoreleased(new ArcInfo);
        item->index = int(items->count());
        item->title = skin.name;
        item->iconName = skin.icon + ".png";
        items->addObject(item);
    }
    m_arcNode->removeAllChildren();
    m_arc = ArcScrollView::create(items, 2, m_index, kSkinCells);
    m_arc->setCallback(this, &SkinListView::arcScollCallBack);
    m_arcNode->addChild(m_arc);
}

void SkinListView::onShown() {
    refresh(m_index);
    if (DozizedoBaseScene* city = DozizedoBaseScene::shown()) {
        city->setUnMoveScence(false);
        city->onMoveToBuildAndOpen(buildingIds::kHeadquarters, 5, 0.25f, false);
    }
}

void SkinListView::onExit() {
    postNotification(notice::skinReady);  // what is really worn
    ArcPopupBaseView::onExit();
}

void SkinListView::refresh(int index) {
    if (index < 0 || index >= int(m_skins.size())) return;
    m_index = index;
    const SkinEntry& skin = m_skins[index];
    postNotification(notice::skinTried, String::create(std::to_string(skin.goods)));
    m_desLabel->setString(skin.about);
    const ItemState* state = tools().runningState(ToolInfo::kSkin);
    const bool isTimed = state && state->endTime > 0 && !skin.art.empty() && skin.art == tools().getReadySkin();
    m_timeNode->setVisible(isTimed);
    m_timeLeft.stop();
    if (isTimed) m_timeLeft.start(m_timeLabel, data().changeTime(state->endTime / 1000), [this] { refresh(m_index); });
    refreshDayCells();
}

void SkinListView::refreshDayCells() {
    constexpr int kWidth = 600;
    m_dayNode->removeAllChildren();
    m_days.clear();
    const std::vector<int> items = offered(m_skins[m_index]);
    const int width = kWidth / std::max(1, int(items.size()));
    for (int item : items) {
        SkinListDayCell* cell = SkinListDayCell::create();
        cell->setData(item, [this, item] { choose(item); });
        cell->setPosition(float(int(m_days.size()) * width - kWidth / 2 + width / 2), 0);
        m_dayNode->addChild(cell);
        m_days.emplace_back(cell);
    }
    if (std::ranges::count(items, m_item)) return choose(m_item);
    const auto owned = std::ranges::find_if(items, isOwned);
    choose(owned != items.end() ? *owned : items.empty() ? 0 : items[0]);
}

void SkinListView::choose(int item) {
    m_item = item;
    for (auto& cell : m_days) cell->choose(item);
    const bool isForSale = item && !isOwned(item);
    m_buyNode->setVisible(item || m_skins[m_index].options.empty());
    m_goldNode->setVisible(isForSale);
    m_okLabel->setString(lang(isForSale ? "104906" : "102137"));
    m_okLabel->setPositionY(isForSale ? 13 : 0);
    m_goldNum->setString(isForSale ? written::count(int(toolOf(item).price)) : "");
}

void SkinListView::wear(CommandBase* request) {
    if (request) request->busy(m_okBtn);
}

void SkinListView::onOkClick() {
    const SkinEntry& skin = m_skins[m_index];
    if (skin.options.empty()) {
        ask("101499", [this, state = skin.ownState] {
            if (state.empty()) tools().cancelCustomSkin();
            else tools().useSkin(state);
            closeSelf();
        });
    } else if (isOwned(m_item)) {
        wear(sendItemUse(m_item, 1, true));
    } else if (m_item) {
        askText(
            lang("104919"),
            [this, item = m_item] {
                CommandBase* request = sendItemPurchase(item, 1, "UseItemStatusView");
                wear(request);
                if (request) request->then(holding(item, [](int id) { sendItemUse(id, 1, true); }));
            },
            int(toolOf(m_item).price));
    }
}

PopupBaseView* openSkinList() { return asPanel(SkinListView::create()); }
