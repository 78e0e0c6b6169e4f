// What the player owns: pieces to put on, take off or scrap, and the materials.
#include "Ext/GUI/CCModelLayer.h"
#include "Ext/GUI/screenOwner.h"
#include "Ext/shorthands.h"
#include "controller/core/SceneController.h"
#include "engine/base/convert.h"
#include "engine/base/find.h"
#include "engine/scene/actions.h"
#include "equipmentParts.h"
#include "records/equipment/notices.h"
#include "records/items/notices.h"
#include "view/lord/lord.h"

// --- a piece with all that can be done with it

class EquipWareroomInfoPromptPanel : public LayoutCell<EquipWareroomInfoPromptPanel> {
public:
    static constexpr float kHeight = 256;
    bool init() override {
        if (!load("EquipWareroomInfoPromptPanel")) return false;
        m_lines.make(m_infoList, {286, 32});
        return true;
    }
    void setData(const std::string& uuid, int openedPlace);

private:
    BIND_ALL(m_headNode, m_text_name, m_infoList, m_equipment, m_remove, m_suitInfor, m_infoClickNode, onEquipment, onRemove, onSuitInfor);
    void onEquipment();
    void onRemove() { busyWith(equipment().startTakeOffEquipment(m_uuid)); }
    void onSuitInfor();
    void busyWith(CommandBase* request) {
        if (request) request->busy(this);
    }
    std::string m_uuid;
    int m_openedPlace = 0;
    CCSafeObject<Node> m_headNode, m_infoList, m_infoClickNode;
    CCSafeObject<CCLabelVQ> m_text_name;
    CCSafeObject<ControlButton> m_equipment, m_remove, m_suitInfor;
    ListOf<QJEquipmentInfoCell> m_lines;
};

void EquipWareroomInfoPromptPanel::setData(const std::string& uuid, int openedPlace) {
    m_uuid = uuid;
    m_openedPlace = openedPlace;
    const EQUIP_ON_INFO* piece = equipment().getEquipmentByUuid(uuid);
    const QJEquipmentInfo* record = equipment().getEquipmentInfoByUuid(uuid);
    if (!piece || !record) return;
    showPiece(m_headNode, uuid, 112);
    m_text_name->setString(lang(record->name));
    m_text_name->setColor(CCCommonUtils::getToolTitleByColor(record->color - 1));
    m_lines.show(attributeLines(*piece));
    m_equipment->setVisible(!piece->isEquipped);
    m_remove->setVisible(piece->isEquipped);
    const bool isOfSet = equipment().isNewSuitEquip(record->suitId);
    m_suitInfor->setVisible(isOfSet);
    CCCommonUtils::setButtonTitle(m_suitInfor, lang(piece->isEquipped ? "77100136" : "77100135"));
    if (isOfSet) TapArea::over(m_infoClickNode, [suit = record->suitId] { openSuitDescription(suit); });
    m_infoClickNode->setVisible(isOfSet);
}

void EquipWareroomInfoPromptPanel::onEquipment() {
    busyWith(equipment().startPutOnEquipment(m_uuid, equipment().placeFor(m_uuid, m_openedPlace)));
}

void EquipWareroomInfoPromptPanel::onSuitInfor() {
    const int suit = equipment().getEquipmentInfoByUuid(m_uuid)->suitId;
    equipment().isEquippedByUuid(m_uuid) ? equipment().putOffAllEquipBySuitId(suit) : equipment().putOnAllEquipBySuitId(suit);
}

// --- what both lists of goods share: a tap beside the list gives up the choice, which outlives the window

class GoodsWindow : public PopupBaseView {
public:
    bool onTouchBegan(Touch* touch, Event*) override { return !isTouchInside(list(), touch); }
    void onTouchEnded(Touch* touch, Event*) override {
        if (chosen().empty() || !touch->isTap(10)) return;
        chosen().clear();
        refresh();
    }

protected:
    virtual Node* list() = 0;
    virtual std::string& chosen() = 0;
    virtual void refresh() = 0;
    void toggle(const std::string& id) {
        chosen() = chosen() == id ? "" : id;
        m_panel = -1;
        refresh();
        if (m_panel > 0 && !m_list.isInSight(m_panel)) m_list.scrollTo(m_panel - 1);
        tellGuide("GD_first");
    }
    MixedList m_list;
    int m_panel = -1;  // the row that tells of the chosen thing, below its own
};

// --- the pieces of one place

class EquipWareroomView : public GoodsWindow {
public:
    static EquipWareroomView* create(int position) { return make<EquipWareroomView>(position); }
    using PopupBaseView::init;
    bool init(int position);
    void onShown() override {
        setTitleName(lang("76600000"));
        refresh();
    }

private:
    BIND_ALL(m_headNode, m_tipsLabel, m_equipInfor, m_infoList);
    Node* list() override { return m_infoList; }
    std::string& chosen() override { return equipment().chosenPiece; }
    void refresh() override;
    int m_position = 0;
    CCSafeObject<CCLabelVQ> m_tipsLabel;
    CCSafeObject<Node> m_headNode, m_equipInfor, m_infoList;
    Observers m_observers{this};
};

bool EquipWareroomView::init(int position) {
    if (!load("EquipWareroomView", {common(26), equipIcons()})) return false;
    m_position = position;
    m_list.make(m_infoList, {616, EquipMateCell::kHeight}, nullptr, {.empty = "equip_none_here"});
    PlayerHead::in(m_headNode, LordFace::own(), 180);
    setTouchEnabled(true);
    m_observers.onAny(notice::piecePutOn, [this](Ref* news) {
        // An accessory takes the first free place, whichever was tapped.
        const auto* piece = dynamic_cast<String*>(news);
        for (auto& [place, uuid] : equipment().getSelfEquipPosList())
            if (m_position > 0 && piece && piece->str() == uuid) m_position = place;
        refresh();
    });
    m_observers.on({notice::pieceTakenOff, notice::pieceScrapped}, [this] { refresh(); });
    return true;
}

// Rows of four; behind the one that holds the selected piece stands its panel.
template <class Panel, class Select>
static void addRows(MixedList& list, const std::vector<std::string>& uuids, const std::string& selected, Panel addPanel, Select select) {
    constexpr size_t kInRow = 4;
    for (size_t first = 0; first < uuids.size(); first += kInRow) {
        FourThings row;
        row.uuids.assign(uuids.begin() + first, uuids.begin() + std::min(first + kInRow, uuids.size()));
        row.chosen = indexIn(row.uuids, selected);
        row.tapped = [select, uuids = row.uuids](int place) { select(uuids[place]); };
        list.add<EquipMateCell>(EquipMateCell::kHeight, row);
        if (row.chosen >= 0) addPanel(selected);
    }
}

void EquipWareroomView::refresh() {
    const std::string worn = m_position > 0 ? equipment().findOnEquipByIndex(m_position) : "";
    m_equipInfor->removeAllChildren();
    m_headNode->setVisible(worn.empty());
    m_tipsLabel->setVisible(worn.empty());
    if (!worn.empty()) {
        auto* panel = EquipWareroomInfoPromptPanel::create();
        panel->setData(worn, m_position);
        m_equipInfor->addChild(panel);
    }
    const auto uuids = m_position < 0 ? equipment().getAllBagEquipments() : equipment().findEquipmentsByType(std::min(m_position, 5));
    if (!std::ranges::count(uuids, chosen())) chosen().clear();
    addRows(
        m_list,
        uuids,
        chosen(),
        [this](const std::string& uuid) {
            m_panel = m_list.add<EquipWareroomInfoPromptPanel>(EquipWareroomInfoPromptPanel::kHeight, uuid, m_position);
        },
        [this](const std::string& uuid) { toggle(uuid); });
    m_list.show();
}

PopupBaseView* openWardrobe(int position) { return asPanel(EquipWareroomView::create(position)); }

// --- all pieces and materials, by set

class MaterialDetails : public LayoutCell<MaterialDetails> {
public:
    static constexpr float kHeight = 130;
    bool init() override { return load("EquipMaterialDetails"); }
    void setData(int itemId, bool isSetLive) {
        m_itemId = itemId;
        m_nameLabel->setString(goods(itemId).getName());
        m_desLabel->setString(lang(goods(itemId).description));
        m_useBtn->setVisible(goods(itemId).color < 6);
        m_useBtn->setEnabled(isSetLive);
    }

private:
    BIND_ALL(m_nameLabel, m_desLabel, m_useBtn, onUseClick);
    void onUseClick() { openMerging(goods(m_itemId).type, m_itemId); }
    int m_itemId = 0;
    CCSafeObject<CCLabelVQ> m_nameLabel, m_desLabel;
    CCSafeObject<ControlButton> m_useBtn;
};

class SetHeading : public LayoutCell<SetHeading> {
public:
    bool init() override { return load("QJEquipTotalMateInfoCell"); }
    void setData(const std::string& name, int count, bool isOpen, std::function<void()> tapped) {
        m_nameLabel->setString(name);
        m_numLabel->setString(std::to_string(count));
        m_arrowSpr->setRotation(isOpen ? 90 : 0);
        TapArea::over(m_touchNode, std::move(tapped));
    }

private:
    BIND_ALL(m_nameLabel, m_numLabel, m_arrowSpr, m_touchNode);
    CCSafeObject<CCLabelVQ> m_nameLabel, m_numLabel;
    CCSafeObject<Node> m_arrowSpr, m_touchNode;
};

class QJEquipMaterialsWareroom : public GoodsWindow {
public:
    static QJEquipMaterialsWareroom* create(bool fromHud, bool materials) { return make<QJEquipMaterialsWareroom>(fromHud, materials); }
    using PopupBaseView::init;
    bool init(bool fromHud, bool materials);
    void onShown() override {
        setTitleName(lang("77100045"));
        refresh();
    }

private:
    enum { kPieces, kMaterials };
    BIND_ALL(m_Btn1, m_Btn2, m_infoList);
    Node* list() override { return m_infoList; }
    std::string& chosen() override { return equipment().chosenMaterial; }
    void refresh() override;
    void addMaterials(const std::vector<int>& items, bool isSetLive);
    int m_opened = 0;
    CCSafeObject<ControlButton> m_Btn1, m_Btn2;
    CCSafeObject<Node> m_infoList;
    Tabs m_tabs;
    Observers m_observers{this};
};

bool QJEquipMaterialsWareroom::init(bool fromHud, bool materials) {
    if (!load("QJEquipMaterialsWareroom", {common(26), equipIcons(), itemIcons()})) return false;
    if (!fromHud) hudRecord().equipButton = 2;
    m_list.make(m_infoList, {616, EquipMateCell::kHeight});
    m_tabs.use({m_Btn1, m_Btn2}, [this](int) {
        m_opened = 0;
        chosen().clear();
        refresh();
    });
    m_tabs.mark(materials ? kMaterials : kPieces);
    setTouchEnabled(true);
    m_observers.on({notice::piecePutOn, notice::pieceTakenOff, notice::pieceScrapped, notice::piecesMerged, notice::toolsChanged},
                   [this] { refresh(); });
    return true;
}

void QJEquipMaterialsWareroom::refresh() {
    int section = 0;
    for (const Dictionary* suit : equipment().getSuitEquipDataList()) {
        const int id = suit->getInt("suitid");
        const bool isLive = CCCommonUtils::isOnlineServerId(suit->getString("is_visible"));
        const auto pieces = equipment().getSuitBagEquipments(id);
        std::vector<int> items = equipment().getSuitBagMetas(id);
        std::erase_if(items, [](int item) { return goods(item).isShow == 1; });
        const size_t count = m_tabs.selected() == kPieces ? pieces.size() : items.size();
        if (!isLive && count == 0) continue;
        const int number = section++;
        m_list.add<SetHeading>(60, lang(suit->getString("name")), int(count), number == m_opened, std::function<void()>([this, number] {
                                   m_opened = m_opened == number ? -1 : number;
                                   refresh();
                               }));
        if (number != m_opened) continue;
        if (m_tabs.selected() == kMaterials) addMaterials(items, isLive);
        else addRows(m_list, pieces, "", [](const std::string&) {}, [](const std::string& uuid) { openPiece(uuid); });
    }
    m_list.show();
}

void QJEquipMaterialsWareroom::addMaterials(const std::vector<int>& items, bool isSetLive) {
    constexpr size_t kInRow = 4;
    for (size_t first = 0; first < items.size(); first += kInRow) {
        FourThings row;
        row.items.assign(items.begin() + first, items.begin() + std::min(first + kInRow, items.size()));
        row.chosen = indexIn(row.items, toInt(chosen()));
        row.tapped = [this, items = row.items](int place) { toggle(std::to_string(items[place])); };
        m_list.add<EquipMateCell>(EquipMateCell::kHeight, row);
        if (row.chosen >= 0) m_panel = m_list.add<MaterialDetails>(MaterialDetails::kHeight, toInt(chosen()), isSetLive);
    }
}

PopupBaseView* openWarehouse(bool fromHud, bool materials) { return asPanel(QJEquipMaterialsWareroom::create(fromHud, materials)); }

// --- one piece

class EquipmentInfoPromptView : public PopupBaseView {
public:
    static EquipmentInfoPromptView* create(const std::string& uuid) { return make<EquipmentInfoPromptView>(uuid); }
    using PopupBaseView::init;
    bool init(const std::string& uuid);

private:
    BIND_ALL(m_viewBg, m_headNode, m_text_name, m_infoList, m_remove, m_equipment, onRemove, onEquipment);
    void onEquipment() {
        closeSelf();
        openProfile();  // its places lead to the wardrobe
    }
    void onRemove();
    std::string m_uuid;
    CCSafeObject<Node> m_viewBg, m_headNode, m_infoList;
    CCSafeObject<CCLabelVQ> m_text_name;
    CCSafeObject<ControlButton> m_remove, m_equipment;
    ListOf<QJEquipmentInfoCell> m_lines;
    Observers m_observers{this};
};

bool EquipmentInfoPromptView::init(const std::string& uuid) {
    const EQUIP_ON_INFO* piece = equipment().getEquipmentByUuid(uuid);
    const QJEquipmentInfo* record = equipment().getEquipmentInfoByUuid(uuid);
    if (!piece || !record || !load("EquipmentInfoPromptView", {common(19), equipIcons()})) return false;
    m_uuid = uuid;
    showPiece(m_headNode, uuid, 120);
    m_text_name->setString(lang(record->name));
    m_text_name->setColor(CCCommonUtils::getToolTitleByColor(record->color - 1));
    m_lines.make(m_infoList, {500, 40});
    m_lines.show(attributeLines(*piece));
    m_equipment->setVisible(!piece->isEquipped);
    CCCommonUtils::setButtonTitle(m_remove, lang(piece->isEquipped ? "77100010" : "77100012"));
    if (piece->isEquipped) m_remove->setPositionX(m_viewBg->getContentSize().width / 2);
    m_observers.on(notice::pieceScrapped, [this] { closeSelf(); });
    closeWithout([uuid] { return equipment().getEquipmentByUuid(uuid); });
    closeOutside(m_viewBg);
    return true;
}

void EquipmentInfoPromptView::onRemove() {
    if (!equipment().isEquippedByUuid(m_uuid)) return void(openScrapping(m_uuid));
    equipment().startTakeOffEquipment(m_uuid)->withSpinner();
    closeSelf();
}

PopupBaseView* openPiece(const std::string& uuid) { return asDialog(EquipmentInfoPromptView::create(uuid)); }

// --- scrapping

class EquipmentSplitInfoPromptView : public PopupBaseView {
public:
    static EquipmentSplitInfoPromptView* create(const std::string& uuid) { return make<EquipmentSplitInfoPromptView>(uuid); }
    using PopupBaseView::init;
    bool init(const std::string& uuid) {
        const QJEquipmentInfo* record = equipment().getEquipmentInfoByUuid(uuid);
        if (!record || !load("EquipmentSplitInfoPromptView", {common(19), equipIcons()})) return false;
        m_uuid = uuid;
        Rewards back;
        for (auto [series, count] : record->materialNeeds)
            back.push_back(Reward::item(QJEquipmentController::getMateBySeriesAndRank(series, record->color), count));
        RewardGrid::in(m_itemNode, back, {.size = 88, .centred = true});
        m_observers.on(notice::pieceScrapped, [this] { closeSelf(); });
        closeWithout([uuid] { return equipment().getEquipmentByUuid(uuid); });
        closeOutside(m_sprBG);
        return true;
    }

private:
    BIND_ALL(m_sprBG, m_itemNode, m_button0, onOkClick, onCancelClick);
    void onOkClick() { equipment().startDesEquipment(m_uuid)->busy(m_button0); }
    void onCancelClick() { closeSelf(); }
    std::string m_uuid;
    CCSafeObject<Node> m_sprBG, m_itemNode;
    CCSafeObject<ControlButton> m_button0;
    Observers m_observers{this};
};

PopupBaseView* openScrapping(const std::string& uuid) { return asDialog(EquipmentSplitInfoPromptView::create(uuid)); }

// --- a new piece

class GainEquipPopupView : public PopupBaseView {
public:
    static GainEquipPopupView* create(const std::string& uuid) { return make<GainEquipPopupView>(uuid); }
    using PopupBaseView::init;
    bool init(const std::string& uuid) {
        const EQUIP_ON_INFO* piece = equipment().getEquipmentByUuid(uuid);
        const QJEquipmentInfo* record = equipment().getEquipmentInfoByUuid(uuid);
        if (!piece || !record || !load("QJEquipmentSetPopUp", {common(26), equipIcons()})) return false;
        showPiece(m_equipIcon, uuid, 130);
        m_equipName->setString(lang(record->name));
        m_equipName->setColor(CCCommonUtils::getToolTitleByColor(record->color - 1));
        m_lines.make(m_infoList, {460, 40});
        m_lines.show(attributeLines(*piece));
        closeWithout([uuid] { return equipment().getEquipmentByUuid(uuid); });
        closeOutside(m_touchNode);
        return true;
    }

private:
    BIND_ALL(m_touchNode, m_equipIcon, m_equipName, m_infoList, onWearClick, onCloseClick);
    void onWearClick() {
        closeSelf();
        openProfile();
    }
    void onCloseClick() { closeSelf(); }
    CCSafeObject<Node> m_touchNode, m_equipIcon, m_infoList;
    CCSafeObject<CCLabelVQ> m_equipName;
    ListOf<QJEquipmentInfoCell> m_lines;
};

PopupBaseView* openNewPiece(const std::string& uuid) { return asDialog(GainEquipPopupView::create(uuid)); }

void flyNewPiece(const std::string& uuid) {
    constexpr int kPopupLevel = 4;
    const QJEquipmentInfo* record = equipment().getEquipmentInfoByUuid(uuid);
    Node* layer = sceneSwitch().getCurrentLayerByLevel(kPopupLevel);
    if (!record || !layer) return;
    const Size screen = window();
    auto* shade = CCModelLayerColor::create();  // a second tap doesn't forge another
    shade->setOpacity(125);
    Node* flyer = Node::create();
    flyer->setName("new piece");
    flyer->setPosition(screen.width / 2, screen.height / 3);
    flyer->setScale(0);
    ItemCell::in(flyer, pieceReward(record->id), 130, {.counted = false, .tip = false});
    layer->addChild(shade, 999);
    layer->addChild(flyer, 1000);
    auto* rise = Spawn::create(EaseBackOut::create(ScaleTo::create(1, 0.9f)),
                               EaseBackOut::create(MoveTo::create(1, {screen.width / 2, screen.height * 2 / 3})));
    flyer->runAction(Sequence::create(rise,
                                      DelayTime::create(0.1f),
                                      ScaleTo::create(0.1f, 0),
                                      CallAction::create([shade, uuid] {
                                          shade->removeFromParent();
                                          openNewPiece(uuid);
                                      }),
                                      RemoveSelf::create()));
}
