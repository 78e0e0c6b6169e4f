#include "MainCityView.h"
#include "Ext/CCCommonUtils.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/GUI/touchTests.h"
#include "Ext/utils/written.h"
#include "buildingTexts.h"
#include "controller/city/FunBuildController.h"
#include "controller/lord/GeneralManager.h"
#include "controller/troops/ArmyController.h"
#include "engine/base/convert.h"
#include "records/city/CityState.h"
#include "scene/cropscene/DozizedoBaseScene.h"
#include "view/kit/parts.h"
#include <ranges>

using namespace CCCommonUtils;
using Text = CCSafeObject<CCLabelVQ>;

static std::string perHour(double amount) { return written::perHour(saturated(amount)); }
static void putBefore(Node* label, Node* last) { label->setPositionX(last->boundingBox().getMinX() - 4 - label->boundingBox().size.width); }

static void goToBuilding(int id) {
    DozizedoBaseScene* city = DozizedoBaseScene::shown();
    if (!city || !city->hasActor(id)) return;
    city->onMoveToBuildAndPlay(id, true);
    closeAllWindows();
}

namespace {
int hourlyOf(const FunBuildInfo& mine) { return mine.paraTexts.contains(1) ? toInt(mine.paraTexts.at(1)) : 0; }

// Of one resource, by the hour.
struct Production {
    explicit Production(int resource) {
        for (auto& row : buildingTypes::producers)
            if (row.resource == resource && resource >= 0) producer = row;
        if (!producer.type) return;
        base = buildings().getHourlyOutPut(resource);
        percent = getEffectValueByNum(producer.effect);
        for (auto& [id, record] : cityState().buildingMap) {
            if (record.type != producer.type) continue;
            mines.push_back(&record);
            boost += boostOf(record);
        }
        std::ranges::stable_sort(mines, std::greater(), &FunBuildInfo::level);
    }
    double bonus() const { return std::trunc(boost + base * percent / 100); }

    buildingTypes::Producer producer{};
    double base = 0, percent = 0, boost = 0;
    std::vector<const FunBuildInfo*> mines;  // the highest first
};

// A row that answers a tap and lets a drag go to its list.
class TappedRow : public CCVQTouchNode, public LayoutView {
protected:
    bool loadRow(const char* layout) {
        setSwallowsTouches(false);
        setTouchClick(true);
        setTouchEnabled(true);
        return load(layout);
    }
    bool onTouchBegan(Touch* touch, Event*) override {
        Node* list = getParent();
        while (list && !dynamic_cast<ScrollView*>(list)) list = list->getParent();
        return isTouchInside(this, touch) && isTouchInside(list, touch);
    }
};

class ResInfoCell : public TappedRow {
public:
    static ResInfoCell* create(int resource, int buildingId) { return make<ResInfoCell>(resource, buildingId); }
    using TappedRow::init;
    bool init(int resource, int buildingId) {
        if (!loadRow("ResInfoCell")) return false;
        m_resource = resource;
        m_buildingId = buildingId;
        icon(m_iconNode, getResourceIconByType(resource), 80);
        m_info1TitleLabel->setString(lang("102134", getResourceNameByType(resource)));
        m_lockNameLabel->setString(getResourceNameByType(resource));
        m_tick.every(1, [this] { updateInfo(); });  // boosts end without a word
        updateInfo();
        return true;
    }

private:
    BIND_ALL(m_iconNode, m_info1Node, m_info2Node, m_info3Node, m_info1Label, m_info3Label, m_info4Label, m_info5Label, m_info6Label,
             m_info7Label, m_lockNode, m_moreBtn, m_info1TitleLabel, m_lockNameLabel, m_lockInfoLabel, onClickMoreBtn);

    void updateInfo() {
        constexpr int kStone = 1, kIron = 2, kFood = 3;
        const int opens = m_resource == kStone ? buildings().getStoneOpenLv() : m_resource == kIron ? buildings().getIronOpenLv() : 0;
        const bool isOpen = buildings().getMainCityLv() >= opens;
        m_lockNode->setVisible(!isOpen);
        m_lockInfoLabel->setString(lang("102299", opens));
        m_info1Node->setVisible(isOpen);
        m_moreBtn->setVisible(isOpen);

        auto show = [](CCLabelVQ* figure, CCLabelVQ* unit, double amount) {
            figure->setString(written::count(saturated(amount)));
            unit->setString(written::perHourUnit());
            putAfter(unit, figure);
        };
        const Production made(m_resource);
        const double income = made.base + made.bonus(), upKeep = armies().getTotalUpKeep();
        show(m_info1Label, m_info3Label, income);
        if (m_resource != kFood) return;
        show(m_info4Label, m_info5Label, upKeep);
        show(m_info6Label, m_info7Label, income - upKeep);
        m_info6Label->setColor(income < upKeep ? kBadColor : kGoodColor);
        m_info1Node->setPositionY(15);
        m_info2Node->setVisible(true);
        m_info3Node->setVisible(true);
    }

    void onTouchEnded(Touch* touch, Event*) override {
        const int diner = buildings().getMaxLvBuildByType(buildingTypes::kDiner);
        if (diner && m_info2Node->isVisible() && isTouchInside(m_info4Label, touch)) goToBuilding(diner);
        else if (!m_lockNode->isVisible()) onClickMoreBtn();
    }
    void onClickMoreBtn() { openPanel(MainCityMoreView::create(m_buildingId, m_resource)); }

    int m_resource = 0, m_buildingId = 0;
    CCSafeObject<Node> m_iconNode, m_info1Node, m_info2Node, m_info3Node, m_lockNode, m_moreBtn;
    Text m_info1TitleLabel, m_info1Label, m_info3Label, m_info4Label, m_info5Label, m_info6Label, m_info7Label, m_lockNameLabel,
        m_lockInfoLabel;
    Timer m_tick{this};
};

class TmpBuildCell : public TappedRow {
public:
    static TmpBuildCell* create(const FunBuildInfo& mine, double percent) { return make<TmpBuildCell>(mine, percent); }
    using TappedRow::init;
    bool init(const FunBuildInfo& mine, double percent) {
        if (!loadRow("TmpBuildCell")) return false;
        m_buildingId = mine.buildKey;
        m_iconNode->addChild(CCLoadSprite::createSprite(mine.pic + "_circle.png"));
        const bool grows = mine.state != buildingState::idle && mine.state != buildingState::demolishing;
        m_upNode->setVisible(grows);
        m_normalNode->setVisible(!grows);
        if (grows) showGrowth(mine);
        else showOutput(mine, percent);
        return true;
    }

private:
    BIND_ALL(m_normalNode, m_upNode, m_iconNode, m_lvLabel, m_valueLabel, m_addHLabel, m_valueAddLabel, m_curLvLabel, m_nextLvLabel,
             m_curValueLabel, m_nextValueLabel);

    void showGrowth(const FunBuildInfo& mine) {
        const std::vector<std::string> next = splitString(mine.nextLevelParas, ",");
        m_curLvLabel->setString(lang("102272", mine.level));
        m_nextLvLabel->setString("> " + lang("102272", mine.level + 1));
        m_curValueLabel->setString(written::count(hourlyOf(mine)));
        m_nextValueLabel->setString(next.empty() ? "" : "> " + written::count(toInt(next[0])));
        Sprite* arrow = setSpriteMaxSize(CCLoadSprite::createSprite("icon_build_up_2.png"), 60);
        arrow->setPositionX(-70);
        m_iconNode->addChild(arrow);
    }

    void showOutput(const FunBuildInfo& mine, double percent) {
        const int boost = boostOf(mine);
        m_lvLabel->setString(lang("102272", mine.level));
        m_valueLabel->setString(written::count((long long)hourlyOf(mine) + boost));
        m_valueAddLabel->setString(written::change(saturated(hourlyOf(mine) * percent / 100)));
        m_addHLabel->setString(written::perHourUnit());
        putBefore(m_valueAddLabel, m_addHLabel);
        putBefore(m_valueLabel, m_valueAddLabel);
        if (boost == 0) return;
        m_valueLabel->setColor(m_lvLabel->getColor());
        Sprite* glow = CCLoadSprite::createSprite("Gain_1.png");
        makeEffectSpr(glow, "Gain_%d.png", 15, 0.1f);
        glow->setAnchorPoint(kAnchorMiddle);
        glow->setScale(1.2f);
        glow->setOpacity(175);
        m_iconNode->addChild(glow);
    }

    void onTouchEnded(Touch*, Event*) override { goToBuilding(m_buildingId); }

    int m_buildingId = 0;
    CCSafeObject<Node> m_normalNode, m_upNode, m_iconNode;
    Text m_lvLabel, m_valueLabel, m_valueAddLabel, m_addHLabel, m_curLvLabel, m_nextLvLabel, m_curValueLabel, m_nextValueLabel;
};

// The sum, and its parts.
class TmpBuildUpCell : public Node, public LayoutView {
public:
    static TmpBuildUpCell* create(const Production& made) { return make<TmpBuildUpCell>(made); }
    using Node::init;
    bool init(const Production& made) {
        if (!load("TmpBuildUpCell")) return false;
        const int resource = made.producer.resource;
        if (Node* holder = m_layout.find("m_iconNode")) icon(holder, "touming_" + getResourceIconByType(resource), 96);
        label("m_nameLabel", lang("102134", getResourceNameByType(resource)));
        label("m_valueLabel", perHour(made.base + made.bonus()));
        putAfter(label("m_LabelNum1", perHour(made.base)), label("m_Label1", lang("102304")), 10);
        putAfter(label("m_LabelNum2", perHour(made.bonus())), label("m_Label2", lang("102190")), 10);

        const double vip = getVipEffectValueByNum(made.producer.effect);
        const double skills = generals().getValueByEffect(made.producer.effect);
        const std::pair<const char*, double> sources[] = {
            {"102189", made.base * vip / 100},
            {"102175", made.base * (made.percent - vip - skills) / 100},
            {"500000014", made.base * skills / 100},
            {"102300", made.boost},
        };
        int row = 0;
        for (auto [name, amount] : sources) {
            const std::string number = std::to_string(++row);
            label("m_msg1Label" + number, lang(name));
            label("m_msg2Label" + number, perHour(amount));
            if (Node* bar = m_layout.find("m_bar" + number)) bar->setScaleX(shareOf(amount, made.bonus()));
        }
        return true;
    }

private:
    void bindLayout(const Layout& layout) override { m_layout = layout; }
    CCLabelVQ* label(const std::string& name, const std::string& text) {
        CCLabelVQ* found = dynamic_cast<CCLabelVQ*>(m_layout.find(name));
        if (!found) found = CCLabelVQ::create();
        found->setString(text);
        return found;
    }
    Layout m_layout;
};
}

void ProductionPanel::bindLayout(const Layout& layout) {
    static constexpr Binding<ProductionPanel> table[] = {SAME_NAMES(ProductionPanel, m_infoList, m_banner)};
    layout.bind(*this, table);
}

double hourlyIncome(int resource) {
    const Production made(resource);
    return made.base + made.bonus();
}

bool ProductionPanel::initPanel(int buildingId) {
    m_buildingId = buildingId;
    buildings().updateAllOutPut();
    return load("MainCityMoreView", {common(18)});
}

void ProductionPanel::onShown() {
    const FunBuildInfo* record = buildings().getFunbuildById(m_buildingId);
    setTitleName(record ? lang(record->name) + " " + levelText(*record) : "");
}

void ProductionPanel::showRows(const std::vector<Node*>& rows) {
    const Size room = m_infoList->getContentSize();
    m_infoList->removeAllChildren();
    ScrollView* list = ScrollView::create(room);
    list->setDirection(ScrollView::vertical);
    float height = 0;
    for (Node* row : rows | std::views::reverse) {
        row->setPosition((room.width - row->getContentSize().width) / 2, height);
        height += row->getContentSize().height;
        list->addChild(row);
    }
    list->setContentSize({room.width, height});
    list->setContentOffset({0, room.height - height});
    list->setTouchEnabled(height > room.height);
    m_infoList->addChild(list);
}

void ProductionPanel::showUnderPicture(const std::vector<Node*>& rows) {
    m_banner->setVisible(true);
    m_infoList->setContentSize({m_infoList->getContentSize().width, m_banner->getPositionY() - m_infoList->getPositionY() - 4});
    showRows(rows);
}

bool MainCityView::init(int buildingId) {
    if (!initPanel(buildingId)) return false;
    std::vector<Node*> rows;
    for (int resource : {0, 3, 2, 1}) rows.push_back(ResInfoCell::create(resource, buildingId));
    showUnderPicture(rows);
    return true;
}

bool MainCityMoreView::init(int buildingId, int resource) {
    if (!initPanel(buildingId)) return false;
    m_resource = resource;
    showMines();
    m_tick.every(1, [this] {
        if (hourlyIncome(m_resource) != m_income) showMines();
    });
    return true;
}

void MainCityMoreView::onNewLogin() {
    buildings().updateAllOutPut();
    showMines();
}

void MainCityMoreView::showMines() {
    const Production made(m_resource);
    m_income = made.base + made.bonus();
    std::vector<Node*> rows{TmpBuildUpCell::create(made)};
    for (const FunBuildInfo* mine : made.mines) rows.push_back(TmpBuildCell::create(*mine, made.percent));
    showRows(rows);
}
