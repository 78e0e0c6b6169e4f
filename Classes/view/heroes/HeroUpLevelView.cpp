// EXP items for a hero: a tap uses one, holding one uses more until the next level, and a button uses as many as that takes.
#include "Ext/GUI/YesNoDialog.h"
#include "Ext/utils/written.h"
#include "controller/items/ToolController.h"
#include "engine/scene/actions.h"
#include "heroTabs.h"
#include "records/data.h"
#include "records/heroes/notices.h"
#include "records/lord/levelRecords.h"

std::map<int, int> planUseAll(const std::vector<QJHeroController::ExpItem>& items, long long need) {
    std::map<int, int> plan;
    if (need <= 0) return plan;
    std::vector<QJHeroController::ExpItem> byExp = items;
    std::ranges::sort(byExp, std::greater(), &QJHeroController::ExpItem::exp);
    std::erase_if(byExp, [](auto& item) { return item.exp <= 0 || item.count <= 0; });
    for (auto& item : byExp) {
        const int count = int(std::min<long long>(item.count, need / item.exp));
        if (count > 0) {
            plan[item.id] = count;
            need -= (long long)count * item.exp;
        }
    }
    if (need <= 0) return plan;
    for (auto item = byExp.rbegin(); item != byExp.rend() && need > 0; ++item)  // the smallest that is left covers the rest
        for (; need > 0 && item->count > plan[item->id]; need -= item->exp) ++plan[item->id];
    for (auto& item : byExp)
        for (; plan[item.id] > 0 && item.exp <= -need; need += item.exp) --plan[item.id];
    std::erase_if(plan, [](auto& entry) { return entry.second == 0; });
    return plan;
}

static long long expOfLevel(int level) { return toInt(CCCommonUtils::getPropById(levelRecordId(level), "general_exp")); }

class HeroExpItem : public Node, public LayoutView {
public:
    static HeroExpItem* create() { return make<HeroExpItem>(); }
    bool init() override {
        if (!Node::init() || !load("HeroExpItem", {itemIcons()})) return false;
        m_area = TapArea::over(m_bg, [this] {
            if (tapped) tapped();
        });
        m_area->held = [this](bool down) {
            if (held) held(down);
        };
        return true;
    }
    std::function<void()> tapped;
    std::function<void(bool)> held;

    // The last one that he has; else the one that is sold.
    void setData(const std::vector<QJHeroController::ExpItem>& kinds) {
        const auto last = std::ranges::find_if(kinds.rbegin(), kinds.rend(), [](auto& kind) { return kind.count > 0; });
        const auto sold = std::ranges::find_if(kinds.rbegin(), kinds.rend(), [](auto& kind) { return kind.isSold; });
        item = last != kinds.rend() ? *last : sold != kinds.rend() ? *sold : QJHeroController::ExpItem();
        setName(fmt::format("item{}", item.id));
        m_goods->removeAllChildren();
        if (item.id) ItemCell::in(m_goods, Reward::item(item.id, 0), 88, {.tip = false, .gray = item.count == 0});
        m_add->setVisible(item.count == 0);
        m_numBack->setVisible(item.count > 0);
        showUsed(0);
    }
    void showUsed(int count) {
        m_numLabel->setString(item.count > 0 ? written::count(item.count - count) : "");
        m_itemNumLabel->setString(count > 0 ? written::times(count) : "");
    }
    QJHeroController::ExpItem item;

private:
    BIND_ALL(m_bg, m_goods, m_numBack, m_numLabel, m_itemNumLabel, m_add);
    CCSafeObject<Node> m_bg, m_goods, m_numBack, m_add;
    CCSafeObject<CCLabelVQ> m_numLabel, m_itemNumLabel;
    TapArea* m_area = nullptr;
};

class HeroUpLevelView : public HeroPage {
public:
    static HeroUpLevelView* create() { return make<HeroUpLevelView>(); }
    bool init() override {
        if (!Node::init() || !load("HeroUpLevelView")) return false;
        const float width = m_itemRow->getContentSize().width / 6;
        for (int slot = 0; slot < 6; ++slot) {
            auto* cell = HeroExpItem::create();
            cell->setPosition(slot * width + (width - 100) / 2, 0);
            cell->tapped = [this, slot] { tapItem(slot); };
            cell->held = [this, slot](bool down) { down ? press(slot) : letGo(); };
            m_itemRow->addChild(cell);
            m_items.push_back(cell);
        }
        makeAttributeList(m_attributes, m_propertyNode, 4, 2);
        m_desLabel->setString(lang("192016") + " " + lang("192017"));
        m_observers.on(notice::toolsChanged, [this] { showItems(); });
        return true;
    }
    void refresh() override {
        const HeroInfo* hero = this->hero();
        if (!hero) return;
        if (m_shownLevel >= 0 && hero->heroLevel > m_shownLevel) celebrate(*hero, hero->heroLevel - m_shownLevel);
        m_shownLevel = hero->heroLevel;
        showProgress(0);
        m_attributes.show(attributesOf(*hero));
        showItems();
    }
    Node* getGuideNode() override { return m_useAllBtn; }
    void onExit() override {
        letGo();
        Node::onExit();
    }

private:
    BIND_ALL(m_currentLevel, m_currentLevelValue, m_progrossBar, m_timeText, m_propertyNode, m_itemRow, m_desLabel, m_useAllBtn,
             onUseAllClick);
    static constexpr float kHold = 0.3f, kStep = 0.025f;

    void heroTurned() override {
        m_shownLevel = -1;
        m_counted.clear();
        endCelebration();
        letGo();
    }

    void showItems() {
        const auto slots = QJHeroController::expItems();
        for (size_t i = 0; i < m_items.size(); ++i) m_items[i]->setData(slots[i]);
    }

    void showProgress(long long more) {
        const HeroInfo& hero = *this->hero();
        const long long needed = hero.heroLvMaxExp, held = hero.heroCurrentExp + more;
        m_progrossBar->setScaleX(shareOf(double(held), double(needed)));
        m_timeText->setString(written::count(held) + "/" + written::count(needed));
        m_currentLevel->setString(written::level(hero.heroLevel));
        m_currentLevelValue->setString(lang("192087", config().levelCap(hero.quality)));
    }

    bool isAtCap() const { return hero()->heroLevel >= config().levelCap(hero()->quality); }

    // --- using them. One request at a time: the counts that the next one needs come with its answer. Taps add up meanwhile.

    void use(int item, int count) {
        CommandBase* request = tools().useTool(item, count, true, false, m_heroId);
        if (!request) return letGo();
        ++m_asking;
        request->orElse(this, [this] { m_counted.clear(); })->atEnd(this, [this] {
            --m_asking;
            if (m_asking || (m_counted.empty() && !m_count.isRunning())) return;
            if (!hero() || !isAtCap()) return useCounted();
            m_counted.clear();
            letGo();
            cantUpLevel();
        });
    }

    void useCounted() {
        if (m_asking || m_counted.empty() || !hero()) return;
        const auto [slot, count] = *m_counted.begin();
        m_counted.erase(slot);
        const QJHeroController::ExpItem& item = m_items[slot]->item;
        use(item.id, std::min(count, item.count));
    }

    void tapItem(int slot) {
        if (m_hasCounted) return;
        const QJHeroController::ExpItem& item = m_items[slot]->item;
        if (item.count <= 0) return void(openItemSources(item.id, 1));
        if (!canLearn()) return;
        if (isAtCap()) return cantUpLevel();
        ++m_counted[slot];
        useCounted();
    }

    void press(int slot) {
        m_hasCounted = false;
        m_slot = slot;
        if (m_items[slot]->item.count <= 0 || !hero() || !hero()->isAvailable()) return;
        m_hold.once(kHold, [this] {
            if (hero() && !isAtCap()) m_count.every(kStep, [this] { countOne(); });
        });
    }

    void countOne() {
        if (m_asking) return;
        const QJHeroController::ExpItem item = m_items[m_slot]->item;
        if (!hero() || item.count <= 0) return letGo();
        m_hasCounted = true;
        const int count = ++m_counted[m_slot];
        const long long more = (long long)count * item.exp;
        m_items[m_slot]->showUsed(count);
        showProgress(more);
        if (hero()->heroCurrentExp + more >= hero()->heroLvMaxExp || count >= item.count) useCounted();
    }

    void letGo() {
        m_hold.stop();
        m_count.stop();
        useCounted();
    }

    void onUseAllClick() {
        std::vector<QJHeroController::ExpItem> items;
        for (auto& cell : m_items)
            if (cell->item.count > 0) items.push_back(cell->item);
        if (items.empty()) return toast("192313");
        if (m_asking || !canLearn()) return;
        if (isAtCap()) return cantUpLevel();
        for (auto [item, count] : planUseAll(items, expOfLevel(hero()->heroLevel) - hero()->heroCurrentExp)) use(item, count);
    }

    void cantUpLevel() {
        if (dynamic_cast<YesNoDialog*>(popups().getCurrentPopupView())) return;
        if (!config().promotion(hero()->quality)) return toast("192084");
        YesNoDialog::open({.text = lang("192086"), .ok = lang("192020"), .hasCancel = true, .onOk = live([] {
                                                                                                postNotification(notice::openHeroAdvance);
                                                                                            })});
    }

    // --- a new level

    void endCelebration() {
        if (Node* party = getChildByName("OfficerLevelUpAnim")) party->removeFromParent();
    }
    void celebrate(const HeroInfo& hero, int levels) {
        endCelebration();
        Node* party = Node::create();
        party->setName("OfficerLevelUpAnim");
        party->setPosition(getContentSize().width / 2, getContentSize().height);  // over the portrait
        addChild(party, 10);
        float y = 0;
        for (int id : config().attributes) {
            const int gain = config().attribute(id, hero.heroLevel, hero.quality, hero.star) -
                             config().attribute(id, hero.heroLevel - levels, hero.quality, hero.star);
            if (gain <= 0) continue;
            addText(party, "m_gain", {0, y += 34}, {.font = 26, .color = palette::green, .anchor = 0.5f})
                ->setString(fmt::format("{} +{}", lang(QJHeroController::getHeroAttributeName(id)), gain));
        }
        addText(party, "m_levelUp", {0, y + 44}, {.font = 34, .color = palette::amber, .anchor = 0.5f})
            ->setString(written::level(hero.heroLevel));
        party->runAction(Sequence::create(MoveBy::create(0.8f, {0, 60}), DelayTime::create(0.8f), RemoveSelf::create()));
    }

    CCSafeObject<Node> m_progrossBar, m_propertyNode, m_itemRow;
    CCSafeObject<ControlButton> m_useAllBtn;
    CCSafeObject<CCLabelVQ> m_currentLevel, m_currentLevelValue, m_timeText, m_desLabel;
    std::vector<CCSafeObject<HeroExpItem>> m_items;
    ListOf<HeroAttributeRow> m_attributes;
    int m_shownLevel = -1;         // -1: none yet, so nothing is celebrated
    int m_slot = 0;                // that was touched last
    std::map<int, int> m_counted;  // by slot: how many aren't sent yet
    int m_asking = 0;
    bool m_hasCounted = false;
    Timer m_hold{this}, m_count{this};
    Observers m_observers{this};
};

HeroPage* makeHeroUpLevelView() { return HeroUpLevelView::create(); }
