// Where forging begins: the sets and places, the kinds of one of them with what they take, and what a set gives.
#include "Ext/GUI/PopupViewController.h"
#include "Ext/LocalController.h"
#include "Ext/notices.h"
#include "Ext/utils/written.h"
#include "controller/platform/ECServiceNative.h"
#include "controller/queue/QueueController.h"
#include "engine/base/convert.h"
#include "equipmentParts.h"
#include "records/data.h"
#include "records/equipment/notices.h"
#include "records/items/notices.h"
#include "records/queue/QueueState.h"
#include "records/queue/notices.h"
#include "view/queue/AcceleratePropsView.h"
#include "view/tutorial/HelpViews.h"

// --- sets and places

class QJEquipmentSiteCell : public LayoutCell<QJEquipmentSiteCell> {
public:
    bool init() override { return load("QJEquipmentSiteCell"); }
    void setData(const CCSafeObject<Dictionary>& entry) {
        icon(m_picNode, entry->getString("icon") + ".png", 100);
        m_nameLabel->setString(lang(entry->getString("name")));
        m_desLabel->setString(lang(entry->getString("description")));
        const std::string place = entry->getString("location");
        m_locationLabel2->setString(place.empty() ? "" : lang("656001") + lang(place));
        centreBlock({m_nameLabel, m_desLabel, m_locationLabel2});
    }

private:
    BIND_ALL(m_picNode, m_nameLabel, m_desLabel, m_locationLabel2);
    CCSafeObject<Node> m_picNode;
    CCSafeObject<CCLabelVQ> m_nameLabel, m_desLabel, m_locationLabel2;
};

class QJEquipmentSetView : public PopupBaseView {
public:
    static QJEquipmentSetView* create(int armory, bool suits) { return make<QJEquipmentSetView>(armory, suits); }
    using PopupBaseView::init;
    bool init(int armory, bool suits);
    void onShown() override;
    Node* getGuideNode() const { return m_list.cellAt(0); }

private:
    BIND_ALL(m_listNode, m_noItemLabel, m_bottomNode, m_itemName, m_proText, m_progress, m_btnSpeedUp, onStopClick, onSpeedUpClick);
    void open(const Dictionary& entry);
    void showForging();
    void onStopClick() {
        if (m_qid == QUEUE_NONE) return;
        ask("77100052", [this] {
            showForging();
            if (m_qid == QUEUE_NONE) toast("equip_collect_first");  // it was ready before the answer
            else queues().startCancelQueue(m_qid);
        });
    }
    void onSpeedUpClick() {
        if (m_qid != QUEUE_NONE) openPanel(AcceleratePropsView::create(kForgingItems, m_armory, m_qid));
    }

    static constexpr int kForgingItems = 8;
    int m_armory = 0, m_qid = QUEUE_NONE;
    std::vector<CCSafeObject<Dictionary>> m_entries;
    CCSafeObject<Node> m_listNode, m_bottomNode, m_progress;
    CCSafeObject<CCLabelVQ> m_noItemLabel, m_itemName, m_proText;
    CCSafeObject<ControlButton> m_btnSpeedUp;
    ListOf<QJEquipmentSiteCell> m_list;
    Countdown m_timeLeft{this};
    Observers m_observers{this};
};

bool QJEquipmentSetView::init(int armory, bool suits) {
    if (!load("QJEquipmentSetView", {common(26), equipIcons()})) return false;
    m_armory = armory;
    for (auto& [id, record] : *LocalController::shared()->getGroupByKey(suits ? "suit_equip" : "equipClassification"))
        if (auto* entry = CCCommonUtils::castDict(record); CCCommonUtils::isOnlineServerId(entry->getString("is_visible")))
            m_entries.emplace_back(entry);
    m_list.make(m_listNode, {608, 128}, [this](int index) { open(*m_entries[index]); });
    hudRecord().help = true;
    m_observers.on(notice::helpWanted, [] { CCCommonUtils::showSingleFAQ("45209"); });
    m_observers.on({notice::queueAdded, notice::queueRemoved, notice::queueTimeChanged}, [this] { showForging(); });
    return true;
}

void QJEquipmentSetView::onShown() {
    setTitleName(lang("77100020"));
    m_list.show(m_entries);
    showForging();
}

void QJEquipmentSetView::open(const Dictionary& entry) {
    const int position = entry.getInt("position");
    if (position < 0) openEquipmentSets(m_armory, false);
    else if (entry.has("position")) openEquipmentList(position);
    else if (!CCCommonUtils::isOnlineServerId(entry.getString("online"))) toast("5000303");
    else openSuitEquipmentList(entry.getString("suitid"));
}

void QJEquipmentSetView::showForging() {
    m_qid = queues().getMinTimeQidByType(queueTypes::kForging);
    const QueueInfo* queue = queues().getQueueInfoById(m_qid);
    const bool isMade = queue && queue->hasJob() && !queue->isBusy(data().getWorldTime());
    if (queue && !queue->isBusy(data().getWorldTime())) queue = nullptr;
    if (!queue) m_qid = QUEUE_NONE;
    m_bottomNode->setVisible(queue);
    m_noItemLabel->setVisible(!queue);
    m_noItemLabel->setString(lang(isMade ? "equip_collect_first" : "77100058"));
    m_timeLeft.stop();
    if (!queue) return;
    m_itemName->setString(CCCommonUtils::getNameById(std::to_string(queue->itemId)));
    const double whole = std::max(1., queue->finishTime - queue->startTime);
    m_timeLeft.start(
        [this, whole](int left) {
            m_proText->setString(written::countdown(left));
            m_progress->setScaleX(float(std::clamp(1 - left / whole, 0., 1.)));
        },
        queue->finishTime,
        [this] { showForging(); });
    m_btnSpeedUp->setEnabled(tools().getSPDItem(kForgingItems) != -1);
}

PopupBaseView* openEquipmentSets(int armory, bool suits) { return asPanel(QJEquipmentSetView::create(armory, suits)); }

// --- what a piece takes

struct Requirement {
    enum Kind { level, oil, material } kind;
    int itemId;  // of the thing that is missing
    int held, needed;
    bool isMet() const { return held >= needed; }
};

static std::vector<Requirement> requirementsOf(const QJEquipmentInfo& record, bool ofSuit) {
    std::vector<Requirement> all;
    if (!ofSuit) all.push_back({Requirement::level, 0, player().level, record.heroLevelLimit});
    all.push_back({Requirement::oil, record.resourceId, goods(record.resourceId).getCNT(), record.resourceNum});
    std::map<int, int> earlier;
    for (int series : record.materialSeries)  // one that is needed twice is there twice
        all.push_back({Requirement::material, series, equipment().getSeriesMateCount(series), ++earlier[series]});
    return all;
}

class ResCell : public LayoutCell<ResCell> {
public:
    bool init() override { return load("EquipResCell"); }
    void setData(const Requirement& need);

private:
    BIND_ALL(m_iconNode, m_nameLabel, m_numLabel, m_yesSprite, m_noSprite, m_getBtn, onGetClick);
    void onGetClick() {
        if (m_need.kind == Requirement::oil) openSupply(Supply::item, m_need.itemId);
        else openSupply(Supply::materials, m_need.itemId);
    }
    Requirement m_need{};
    CCSafeObject<Node> m_iconNode, m_yesSprite, m_noSprite;
    CCSafeObject<CCLabelVQ> m_nameLabel, m_numLabel;
    CCSafeObject<ControlButton> m_getBtn;
};

void ResCell::setData(const Requirement& need) {
    m_need = need;
    const bool isLevel = need.kind == Requirement::level;
    icon(m_iconNode, isLevel ? "lvIcon.png" : CCCommonUtils::getIcon(std::to_string(need.itemId)), 42);
    m_nameLabel->setString(isLevel ? lang("77100066", need.needed) : goods(need.itemId).getNameWithoutLv());
    m_numLabel->setString(need.kind == Requirement::oil ? written::count(need.held) + "/" + written::count(need.needed) : "");
    for (CCLabelVQ* label : {m_nameLabel.get(), m_numLabel.get()}) label->setColor(need.isMet() ? palette::bone : palette::red);
    m_yesSprite->setVisible(need.isMet());
    m_noSprite->setVisible(!need.isMet());
    m_getBtn->setVisible(!need.isMet() && !isLevel && (need.kind == Requirement::material || goods(need.itemId).price > 0));
}

// --- the kinds of a set or place

class EquipListView;
class EquipListCell : public LayoutCell<EquipListCell> {
public:
    bool init() override { return load("QJEquipmentListCell2"); }
    void setData(int itemId, bool ofSuit, EquipListView* window);
    ControlButton* forgeButton() const { return m_upBtn->isVisible() ? m_upBtn.get() : nullptr; }
    ControlButton* viewButton() const { return m_viewBtn; }

private:
    BIND_ALL(m_picNode, m_nameLabel, m_lvLabel, m_attribute1, m_attribute2, m_attribute3, m_notEnough, m_upBtn, m_viewBtn, onUpClick,
             onViewBtnClick);
    void onUpClick() { openForge(m_itemId); }
    void onViewBtnClick();
    int m_itemId = 0;
    EquipListView* m_window = nullptr;
    CCSafeObject<Node> m_picNode, m_notEnough;
    CCSafeObject<CCLabelVQ> m_nameLabel, m_lvLabel, m_attribute1, m_attribute2, m_attribute3;
    CCSafeObject<ControlButton> m_upBtn, m_viewBtn;
};

class EquipListView : public PopupBaseView {
public:
    static EquipListView* create(int position, const std::string& suitId) { return make<EquipListView>(position, suitId); }
    using PopupBaseView::init;
    bool init(int position, const std::string& suitId);
    void onShown() override;
    void toggle(int itemId) {
        m_opened = m_opened == itemId ? 0 : itemId;
        refresh();
    }
    Node* getGuideNode(int) const;

private:
    BIND_ALL(m_infoList, m_infoNode, m_equipNode, m_equipName);
    void refresh();
    void showSuit();
    void explain(CCLabelVQ* word, const std::string& key);
    std::string m_suitId;
    std::vector<int> m_kinds;
    int m_opened = 0;
    CCSafeObject<Node> m_infoList, m_infoNode, m_equipNode;
    CCSafeObject<CCLabelVQ> m_equipName;
    MixedList m_list;
    Observers m_observers{this};
};

bool EquipListView::init(int position, const std::string& suitId) {
    const Dictionary* suit = suitId.empty() ? nullptr : equipment().getSuitEquipData(suitId);
    if (!load(suit ? "QJEquipmentListView" : "EquipmentListView", {common(26), equipIcons()})) return false;
    m_suitId = suitId;
    if (suit) {
        for (auto& item : CCCommonUtils::splitString(suit->getString("itemid"), "|")) m_kinds.push_back(toInt(item));
        showSuit();
    } else m_kinds = equipment().findEquipmentsByType(position, false);
    m_list.make(m_infoList, {608, 150});
    hudRecord().equipButton = 1;
    m_observers.on(notice::toolsChanged, [this] { refresh(); });
    return true;
}

void EquipListView::showSuit() {
    const Dictionary& suit = *equipment().getSuitEquipData(m_suitId);
    m_equipName->setString(lang(suit.getString("name")));
    float y = m_equipNode->getContentSize().height - 16;
    for (auto& entry : CCCommonUtils::splitString(suit.getString("effect"), "|")) {
        enum { kIsPercent, kPieces, kValue, kEffect, kQuality, kCount };
        const auto fields = CCCommonUtils::splitString(entry, ";");
        if (fields.size() < kCount) continue;
        const float value = float(toDouble(fields[kValue]));
        CCLabelVQ* gain = addText(m_equipNode, "", {0, y}, {.font = 20, .max = 400});
        gain->setString(lang("77100125", fields[kPieces]) + lang(fields[kEffect]));
        explain(gain, fields[kEffect]);
        CCLabelVQ* amount = addText(m_equipNode, "", {m_equipNode->getContentSize().width, y}, {.font = 20, .anchor = 1});
        amount->setString(fmt::format("{}{:g}{}", value > 0 ? "+" : "", value, fields[kIsPercent] == "1" ? "%" : ""));
        amount->setColor(CCCommonUtils::getItemColor(toInt(fields[kQuality]) - 1));
        y -= 30;
    }
    TapArea::over(m_infoNode, [this] { openSuitDescription(toInt(m_suitId)); })->setLocalZOrder(-1);
}

void EquipListView::explain(CCLabelVQ* word, const std::string& key) {
    ExplainController& explainer = *ExplainController::getInstance();
    Sprite* mark = explainer.addExplainNode(key, word, 26);
    if (!mark) return;
    mark->setPositionX(mark->getPositionX() + 6);
    const auto tell = [text = explainer.getTextID(key)] { CCCommonUtils::flyHint("explain.png", "", lang(text)); };
    for (Node* part : std::initializer_list<Node*>{word, mark}) TapArea::over(part, tell)->setSwallowsTouches(true);
}

void EquipListView::onShown() {
    setTitleName(lang("77100024"));
    refresh();
}

void EquipListView::refresh() {
    for (int kind : m_kinds) {
        QJEquipmentInfo* record = equipment().getEquipmentInfoByItemId(kind);
        if (!record) continue;
        equipment().checkEquipCanCrt(record);
        m_list.add<EquipListCell>(156, kind, !m_suitId.empty(), this);
        if (kind != m_opened) continue;
        m_list.add<HeadingRow>(40, lang("77100057"));
        for (const Requirement& need : requirementsOf(*record, !m_suitId.empty())) m_list.add<ResCell>(58, need);
    }
    m_list.show();
}

Node* EquipListView::getGuideNode(int) const {
    for (int row = 0; row < m_list.count(); ++row)
        if (auto* cell = m_list.cellAt<EquipListCell>(row); cell && cell->forgeButton()) return cell->forgeButton();
    // The simplest pieces stand at the end. If none can be forged, the last one tells what it lacks.
    const Vec2 end = m_list.table()->clampedOffset({});
    if (m_list.table()->getContentOffset() != end) {
        m_list.table()->setContentOffset(end);
        return nullptr;  // it stands still in the next frame
    }
    auto* last = m_list.cellAt<EquipListCell>(m_list.count() - 1);
    return last ? last->viewButton() : nullptr;
}

void EquipListCell::setData(int itemId, bool ofSuit, EquipListView* window) {
    m_itemId = itemId;
    m_window = window;
    const QJEquipmentInfo& record = *equipment().getEquipmentInfoByItemId(itemId);
    ItemCell::in(m_picNode, pieceReward(itemId), 116, {.counted = false});
    m_nameLabel->setString(lang(record.name));
    m_lvLabel->setString(ofSuit ? "" : lang("115422", record.heroLevelLimit));
    CCLabelVQ* const lines[] = {m_attribute1, m_attribute2, m_attribute3};
    for (int slot = 1; slot <= 3; ++slot) {
        const auto show = record.shows.find(slot);
        lines[slot - 1]->setString(show == record.shows.end() ? "" : lang(show->second) + record.getPartValues(slot));
    }
    m_upBtn->setVisible(record.canForge);
    m_viewBtn->setVisible(!record.canForge);
    m_notEnough->setVisible(!record.canForge);
    centreBlock({m_nameLabel, m_attribute1, m_attribute2, m_attribute3, m_notEnough}, 1);
    TapArea::over(m_picNode->getParent(), {{}, {410, 150}}, [this] { onViewBtnClick(); });
}
void EquipListCell::onViewBtnClick() { m_window->toggle(m_itemId); }

bool isEquipmentListOpen() { return dynamic_cast<EquipListView*>(popups().getCurrentPopupView()); }
PopupBaseView* openEquipmentList(int position) { return asPanel(EquipListView::create(position, "")); }
PopupBaseView* openSuitEquipmentList(const std::string& suitId) {
    return equipment().getSuitEquipData(suitId) ? asPanel(EquipListView::create(0, suitId)) : nullptr;
}

// --- what a set gives

class QJEquipDescriptionCell : public LayoutCell<QJEquipDescriptionCell> {
public:
    static constexpr float kHeight = 36;
    struct Line {
        std::string effect, quality;
        bool isReached;
        int color;
    };
    bool init() override { return load("QJEquipDescriptionCell"); }
    void setData(const Line& line) {
        m_effectLabel->setString(line.effect);
        m_qualityLabel->setString(line.quality);
        m_litNode->setVisible(line.isReached);
        m_qualityLabel->setColor(line.isReached ? CCCommonUtils::getItemColor(line.color) : palette::dim);
        m_effectLabel->setColor(line.isReached ? palette::amber : palette::dim);
    }

private:
    BIND_ALL(m_litNode, m_effectLabel, m_qualityLabel);
    CCSafeObject<Node> m_litNode;
    CCSafeObject<CCLabelVQ> m_effectLabel, m_qualityLabel;
};

// What enough pieces of a set give, by their quality.
struct SetBonus {
    std::string heading;
    std::vector<QJEquipDescriptionCell::Line> lines;
    float height() const { return kHead + QJEquipDescriptionCell::kHeight * float(lines.size()) + kFoot; }
    static constexpr float kHead = 44, kFoot = 20;
};
class SetBonusCard : public TableViewCell {
public:
    static SetBonusCard* create() { return createNode<SetBonusCard>(); }
    void setCellSize(Size size) { setContentSize(size); }
    void setData(const SetBonus& bonus) {
        const float width = getContentSize().width, height = bonus.height();
        setContentSize({width, height});
        removeAllChildren();
        addPlate(this, "list_cell_bg2.png", {{0, 8}, {width, height - 8}});
        addText(this, "heading", {20, height - 24}, {.font = 22, .color = palette::amber})->setString(bonus.heading);
        float y = height - SetBonus::kHead;
        for (const auto& line : bonus.lines) {
            auto* row = QJEquipDescriptionCell::create();
            row->setData(line);
            row->setPosition(0, y -= QJEquipDescriptionCell::kHeight);
            addChild(row);
        }
    }
};

class QJEquipDescriptionView : public PopupBaseView {
public:
    static QJEquipDescriptionView* create(int suitId) { return make<QJEquipDescriptionView>(suitId); }
    using PopupBaseView::init;
    bool init(int suitId);
    void onShown() override {
        setTitleName(lang("77100124"));
        showMembers();
        showBonuses();
    }

private:
    BIND_ALL(m_infoList, m_equipNode, m_equipName, m_equipDesName);
    void showMembers();
    void showBonuses();
    int m_suitId = 0;
    CCSafeObject<Dictionary> m_texts, m_effects;
    CCSafeObject<Node> m_infoList, m_equipNode;
    CCSafeObject<CCLabelVQ> m_equipName, m_equipDesName;
    MixedList m_list;
    Observers m_observers{this};
};

bool QJEquipDescriptionView::init(int suitId) {
    m_suitId = suitId;
    m_texts = equipment().getSuitEquipData(std::to_string(suitId));
    m_effects = equipment().getSuitEquipEffectData(std::to_string(suitId));
    if (!m_texts || !m_effects || !load("QJEquipDescriptionView", {common(26), equipIcons()})) return false;
    m_list.make(m_infoList, {600, 40});
    m_equipName->setString(lang(m_texts->getString("name")));
    m_equipDesName->setString(lang(m_effects->getString("description")));
    m_observers.on({notice::piecePutOn, notice::pieceTakenOff}, [this] { onShown(); });
    return true;
}

void QJEquipDescriptionView::showMembers() {
    constexpr int kShown = 7;
    const QJEquipSuitInfo* suit = equipment().getSuitInfo(m_suitId);
    m_equipNode->removeAllChildren();
    const auto members = CCCommonUtils::splitString(m_texts->getString("itemid"), "|");
    const int count = std::min<int>(kShown, int(members.size()));
    const float step = m_equipNode->getContentSize().width / kShown;
    for (int i = 0; i < count; ++i) {
        const int item = toInt(members[i]);
        const std::vector<int>* group = suit ? suit->findEquipItemId(i + 1) : nullptr;
        const bool isWorn = group && std::ranges::any_of(*group, [](int each) { return equipment().isSuitEquipped(each); });
        Node* place = Node::create();
        place->setPosition(step * (i + 0.5f), 76);
        m_equipNode->addChild(place);
        ItemCell::in(place, pieceReward(item), 70, {.counted = false, .gray = !isWorn});
        const QJEquipmentInfo* record = equipment().getEquipmentInfoByItemId(item);
        CCLabelVQ* name = addText(place, "name", {0, -58}, {.font = 18, .color = isWorn ? palette::amber : palette::dim, .anchor = 0.5f});
        name->Label::setDimensions(step - 4, 40);
        name->Label::setAlignment(TextHAlignment::center, TextVAlignment::top);
        name->setString(record ? lang(record->name) : "");
    }
}

void QJEquipDescriptionView::showBonuses() {
    enum { kIsPercent, kPieces, kValue, kEffect, kQuality, kCount };
    const auto bonuses = CCCommonUtils::splitString(m_texts->getString("effect"), "|");
    std::map<int, int> worn;  // by quality
    for (int item : equipment().getSuitEquipped(m_suitId)) ++worn[equipment().getEquipmentInfoByItemId(item)->color];
    for (size_t number = 0; number < bonuses.size(); ++number) {
        const auto fields = CCCommonUtils::splitString(bonuses[number], ";");
        const auto lines = CCCommonUtils::splitString(m_effects->getString("effect" + std::to_string(number + 1)), "|");
        if (fields.size() < kCount || lines.empty()) continue;
        const int needed = toInt(fields[kPieces]);
        SetBonus bonus{lang("77100128", needed)};
        // From the best quality down, the first of which enough is worn.
        int reached = -1, count = 0;
        std::vector<std::vector<std::string>> parts;
        for (auto& line : lines) parts.push_back(CCCommonUtils::splitString(line, ";"));
        for (int i = int(parts.size()) - 1; i >= 0 && reached < 0; --i)
            if (parts[i].size() > 2 && (count += worn[toInt(parts[i][2])]) >= needed) reached = i;
        for (int i = 0; i < int(parts.size()); ++i) {
            if (parts[i].size() < 3) continue;
            const float value = float(toDouble(parts[i][0]));
            const std::string text =
                fmt::format("{} {}{:g}{}", lang(fields[kEffect]), value > 0 ? "+" : "", value, fields[kIsPercent] == "1" ? "%" : "");
            bonus.lines.push_back({text, lang(parts[i][1]), i == reached, toInt(parts[i][2]) - 1});
        }
        m_list.add<SetBonusCard>(bonus.height(), bonus);
    }
    m_list.show();
}

PopupBaseView* openSuitDescription(int suitId) { return asPanel(QJEquipDescriptionView::create(suitId)); }

Node* equipmentListGuideNode(PopupBaseView* window, const std::string& name) {
    if (name == "set") {
        auto* sets = dynamic_cast<QJEquipmentSetView*>(window);
        return sets ? sets->getGuideNode() : nullptr;
    }
    auto* list = dynamic_cast<EquipListView*>(window);
    return list ? list->getGuideNode(0) : nullptr;
}
