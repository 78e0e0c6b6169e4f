// The forge of one kind: a material for each of its places, the chances that these give, and what each quality is worth.
#include "Ext/GUI/ParticleController.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/GUI/TipsView.h"
#include "Ext/GUI/YesNoDialog.h"
#include "Ext/GUI/fireBorder.h"
#include "Ext/utils/written.h"
#include "controller/queue/QueueController.h"
#include "equipmentParts.h"
#include "records/data.h"
#include "records/equipment/forging.h"
#include "records/items/notices.h"
#include "records/queue/queueTypes.h"

class EquipAbilityCell : public LayoutCell<EquipAbilityCell> {
public:
    bool init() override { return load("EquipAbilityCell"); }
    void setData(const std::string& name, const std::string& value) {
        m_abilityName->setString(name);
        m_abilityData->setString(value);
    }

private:
    BIND_ALL(m_abilityName, m_abilityData);
    CCSafeObject<CCLabelVQ> m_abilityName, m_abilityData;
};

class EquipmentManufactureView : public PopupBaseView {
public:
    static EquipmentManufactureView* create(int itemId) { return make<EquipmentManufactureView>(itemId); }
    using PopupBaseView::init;
    bool init(int itemId);
    void onShown() override {
        setTitleName(lang("77100014"));
        fillByItself();
    }
    void onNewLogin() override { dropWhatIsGone(); }
    Node* getGuideNode(const std::string&) { return whyNot().empty() && oilLeft() >= 0 ? m_upBtn : nullptr; }
    void setGuideLight() { fireBorder(m_upBtn); }

private:
    static constexpr int kPlaces = 5;
    BIND_ALL(m_equipNode, m_equipName, m_energy, m_oilContent, m_addOil, m_materialDes, m_slotRow, m_gradeRow, m_chanceRow, m_listNode,
             m_upBtn, m_timeLabel, m_instantBtn, m_inBtnGoldNum, onCreateOrUpClick, onInstantClick, onAddOil, onHeChengClick,
             onTipBtnClick1);

    int count() const { return int(m_record->materialSeries.size()); }
    int oilLeft() const { return goods(m_record->resourceId).getCNT() - m_record->resourceNum; }
    int oilPrice() const { return int(std::max(0, -oilLeft()) * double(goods(m_record->resourceId).price)); }
    int instantPrice() const { return oilPrice() + CCCommonUtils::getGoldByTime(equipment().forgeSeconds(*m_record)); }
    int freeCount(int item) const { return goods(item).getCNT() - int(std::ranges::count(m_chosen, item)); }
    bool isFull() const { return std::ranges::count(m_chosen, 0) == 0; }

    void fillByItself();
    void dropWhatIsGone();
    void choose(int item);
    void refresh();
    void showCosts();
    void showSlots();
    void showGrades();
    void showChances();
    void showQuality();
    std::string whyNot() const;
    void forge(bool instant);
    void askForLevel(bool instant);
    void start(bool instant);
    void buyOil(bool instant);

    void onCreateOrUpClick() { forge(false); }
    void onInstantClick() { forge(true); }
    void onAddOil() { openSupply(Supply::item, m_record->resourceId); }
    void onHeChengClick();
    void onTipBtnClick1();

    QJEquipmentInfo* m_record = nullptr;
    std::vector<int> m_chosen;  // a material for each place; 0: none yet
    int m_slot = 0, m_quality = 1;
    CCSafeObject<Node> m_equipNode, m_energy, m_slotRow, m_gradeRow, m_chanceRow, m_listNode;
    CCSafeObject<CCLabelVQ> m_equipName, m_oilContent, m_materialDes, m_timeLabel, m_inBtnGoldNum;
    CCSafeObject<ControlButton> m_addOil, m_upBtn, m_instantBtn;
    MixedList m_list;
    Observers m_observers{this};
};

bool EquipmentManufactureView::init(int itemId) {
    m_record = equipment().getEquipmentInfoByItemId(itemId);
    if (!m_record || m_record->materialSeries.empty() || !load("EquipmentManufacture", {common(26), equipIcons(), itemIcons()}))
        return false;
    ItemCell::in(m_equipNode, pieceReward(itemId), 110, {.counted = false});
    m_equipName->setString(lang(m_record->name));
    ItemCell::in(
        m_energy, Reward::item(m_record->resourceId, 0), 52, {.description = lang("77100121", goods(m_record->resourceId).getName())});
    m_list.make(m_listNode, {600, 40});
    m_chosen.assign(count(), 0);
    hudRecord().equipButton = 1;
    m_observers.on(notice::toolsChanged, [this] { dropWhatIsGone(); });
    return true;
}

// What is empty, with the best that the player holds, up to the first place that stays so.
void EquipmentManufactureView::fillByItself() {
    dropWhatIsGone();
    for (int place = 0; place < count(); ++place) {
        if (m_chosen[place]) continue;
        m_slot = place;
        for (int grade = forging::kQualities; grade > 0 && !m_chosen[place]; --grade)
            if (const int item = QJEquipmentController::getMateBySeriesAndRank(m_record->materialSeries[place], grade); freeCount(item) > 0)
                m_chosen[place] = item;
        if (!m_chosen[place]) break;
    }
    if (isFull()) {
        const auto chances = equipment().makeEquipmentPro(m_chosen);
        for (int quality = 1; quality <= forging::kQualities; ++quality)
            if (chances[quality - 1] > 0) m_quality = quality;
    }
    refresh();
}

// It was merged or used elsewhere.
void EquipmentManufactureView::dropWhatIsGone() {
    for (int& item : m_chosen)
        if (item && freeCount(item) < 0) item = 0;
    refresh();
}

void EquipmentManufactureView::choose(int item) {
    if (m_chosen[m_slot] != item && freeCount(item) < 1) return toast("102198");
    m_chosen[m_slot] = item;
    refresh();
}

void EquipmentManufactureView::refresh() {
    showCosts();
    showSlots();
    showGrades();
    showChances();
    showQuality();
}

void EquipmentManufactureView::showCosts() {
    m_oilContent->setString(written::count(goods(m_record->resourceId).getCNT()) + "/" + written::count(m_record->resourceNum));
    m_oilContent->setColor(oilLeft() < 0 ? palette::red : palette::green);
    m_addOil->setVisible(oilLeft() < 0);
    m_timeLabel->setString(written::countdown(equipment().forgeSeconds(*m_record)));
    m_inBtnGoldNum->setString(written::count(instantPrice()));
}

// Nodes side by side in the middle of an area.
static std::vector<Node*> placesIn(Node* area, int count, float step) {
    area->removeAllChildren();
    std::vector<Node*> places;
    const Size size = area->getContentSize();
    for (int i = 0; i < count; ++i) {
        Node* place = Node::create();
        place->setPosition(size.width / 2 + step * (i - (count - 1) / 2.f), size.height / 2);
        area->addChild(place);
        places.push_back(place);
    }
    return places;
}
static void mark(Node* place, const char* frame, float size) {
    Sprite* frameSprite = Sprite::createWithSpriteFrameName(frame);
    CCCommonUtils::setSpriteMaxSize(frameSprite, int(size), true);
    frameSprite->setName("chosen");
    place->addChild(frameSprite, 5);
}

void EquipmentManufactureView::showSlots() {
    const auto places = placesIn(m_slotRow, count(), 116);
    for (int slot = 0; slot < count(); ++slot) {
        places[slot]->setName(fmt::format("slot{}", slot + 1));
        auto tapped = [this, slot] {
            m_slot = slot;
            refresh();
        };
        const int item = m_chosen[slot];
        ItemCell::in(places[slot], Reward::item(item ? item : m_record->materialSeries[slot], 0), 100, {.gray = !item, .tapped = tapped});
        if (slot == m_slot) mark(places[slot], "sel_general.png", 114);
    }
}

void EquipmentManufactureView::showGrades() {
    const auto places = placesIn(m_gradeRow, forging::kQualities, 98);
    const int series = m_record->materialSeries[m_slot];
    m_materialDes->setString(goods(series).getNameWithoutLv());
    for (int grade = 1; grade <= forging::kQualities; ++grade) {
        const int item = QJEquipmentController::getMateBySeriesAndRank(series, grade);
        const bool isChosen = m_chosen[m_slot] == item;
        const int free = std::max(0, freeCount(item) + isChosen);
        Node* place = places[grade - 1];
        place->setName(fmt::format("grade{}", grade));
        ItemCell::in(place, Reward::item(item, 0), 84, {.gray = free == 0, .tapped = [this, item] { choose(item); }});
        addText(place, "count", {36, -32}, {.font = 20, .anchor = 1})->setString(std::to_string(free));
        if (isChosen) mark(place, "green_yes.png", 34);
    }
}

void EquipmentManufactureView::showChances() {
    const bool isReady = isFull();
    const auto chances = isReady ? equipment().makeEquipmentPro(m_chosen) : std::array<int, 6>{};
    const auto places = placesIn(m_chanceRow, forging::kQualities, 98);
    for (int quality = 1; quality <= forging::kQualities; ++quality) {
        Node* place = places[quality - 1];
        place->setName(fmt::format("quality{}", quality));
        const Color3B color = CCCommonUtils::getToolTitleByColor(quality - 1);
        Scale9Sprite* plate = addPlate(place, m_quality == quality ? "tab_on.png" : "tab_off.png", {{-46, -24}, Size(92, 48)});
        const int chance = chances[quality - 1];
        addText(place, "chance", {}, {.font = 22, .color = color, .anchor = 0.5f, .max = 86})
            ->setString(isReady ? fmt::format("{:.1f}%", chance / 10.) : "0%");
        TapArea::over(plate, [this, quality] {
            m_quality = quality;
            refresh();
        });
    }
}

void EquipmentManufactureView::showQuality() {
    const QJEquipmentInfo* record = equipment().getEquipmentInfoByItemId(m_record->seriesId + m_quality - 1);
    if (record)
        for (auto& [slot, show] : record->shows) m_list.add<EquipAbilityCell>(40, lang(show), record->getPartValues(slot));
    const auto owned = equipment().getBagEquipments(*m_record);
    if (!owned.empty()) m_list.add<HeadingRow>(40, lang("656000"));
    constexpr size_t kInRow = 4;
    for (size_t first = 0; first < owned.size(); first += kInRow) {
        FourThings row;
        row.uuids.assign(owned.begin() + first, owned.begin() + std::min(first + kInRow, owned.size()));
        row.tapped = [uuids = row.uuids](int place) { openPiece(uuids[place]); };
        m_list.add<EquipMateCell>(EquipMateCell::kHeight, row);
    }
    m_list.show();
}

std::string EquipmentManufactureView::whyNot() const {
    if (queues().getQueueNumByType(queueTypes::kForging) > 0) return "77100031";
    for (int item : m_chosen)
        if (item && freeCount(item) < 0) return "77100025";
    return isFull() ? "" : "77100068";
}

void EquipmentManufactureView::forge(bool instant) {
    if (instant && instantPrice() > player().gold) return void(YesNoDialog::gotoPayTips());
    if (const std::string reason = whyNot(); !reason.empty()) return toast(reason);
    if (oilLeft() >= 0) return askForLevel(instant);
    if (instant) return buyOil(true);
    askText(lang("3110128", written::count(oilPrice())), [this] { buyOil(false); }, oilPrice());
}

// The price is worked out anew behind the purchase: the oil is paid by then.
void EquipmentManufactureView::buyOil(bool instant) {
    const ToolInfo& oil = goods(m_record->resourceId);
    CommandBase* request =
        oil.isHot ? tools().buyHotTool(oil.itemId, -oilLeft(), nullptr, 0, "StoreMall") : tools().buyInStore(oil.itemId, -oilLeft());
    if (request) request->busy(instant ? m_instantBtn : m_upBtn)->then(this, [this, instant] { forge(instant); });
}

void EquipmentManufactureView::askForLevel(bool instant) {
    if (player().level >= m_record->heroLevelLimit) return start(instant);
    ask("77100085", [this, instant] { start(instant); });
}

void EquipmentManufactureView::start(bool instant) {
    CommandBase* request = equipment().startCreateEquipment(m_record->makeId, m_chosen, instant);
    request->busy(instant ? m_instantBtn : m_upBtn)->then(this, [this, instant] {
        if (!instant) return closeAllWindows();
        ParticleController::burst(m_equipNode, "WQhecheng1_", 5);
        fillByItself();
    });
}

void EquipmentManufactureView::onHeChengClick() {
    const int item = m_chosen[m_slot] ? m_chosen[m_slot] : m_record->materialSeries[m_slot];
    openMerging(goods(item).type, item);
}

void EquipmentManufactureView::onTipBtnClick1() {
    std::string text;
    for (const char* key : {"77100101", "77100102", "77100103", "77100104", "77100105", "77100106"}) text += lang(key) + "\n";
    openDialog(TipsView::create(text));
}

PopupBaseView* openForge(int itemId) { return asPanel(EquipmentManufactureView::create(itemId)); }
Node* forgeGuideNode(PopupBaseView* window, bool lit) {
    auto* forge = dynamic_cast<EquipmentManufactureView*>(window);
    Node* button = forge ? forge->getGuideNode("") : nullptr;
    if (button && lit) forge->setGuideLight();
    return button;
}
