// The overview of all that the player commands. Its list makes only the rows in sight, so a large section opens as fast as a small one.
#include "Ext/GUI/TipBubbles.h"
#include "Ext/utils/written.h"
#include "FormationTabs.h"
#include "InfoCellSprite.h"
#include "QJHeroInfoCell.h"
#include "commands/alliance/AllianceServiceCommands.h"
#include "commands/troops/ArmyCommands.h"
#include "controller/city/FoodShopController.h"
#include "controller/world/WorldController.h"
#include "engine/base/convert.h"
#include "engine/base/log.h"
#include "engine/scene/actions.h"
#include "records/alliance/YuanJunInfo.h"
#include "records/alliancewar/notices.h"
#include "records/data.h"
#include "records/items/notices.h"
#include "records/troops/notices.h"
#include "troops.h"
#include "unitParts.h"
#include "view/lord/lord.h"

namespace {
using UnitCounts = std::vector<std::pair<std::string, int>>;

// --- rows

class TroopTotalTmpInfoCell : public LayoutCell<TroopTotalTmpInfoCell> {
public:
    static constexpr float kHeight = 60;
    bool init() override { return load("TroopsTotalTmpInfoCell"); }
    void setData(const char* titleKey, const char* picture, const std::string& count, bool isOpen, bool turns) {
        const float angle = isOpen ? 90 : 0;
        m_titleText->setString(lang(titleKey));
        m_troopTitleTextNum->setString(count);
        icon(m_titleNode, picture, 34);
        m_arrow->stopAllActions();
        m_arrow->setRotation(turns ? 90 - angle : angle);
        if (turns) m_arrow->runAction(RotateTo::create(0.1f, angle));
    }

private:
    BIND_ALL(m_titleNode, m_titleText, m_troopTitleTextNum, m_arrow);
    CCSafeObject<Node> m_titleNode, m_arrow;
    CCSafeObject<CCLabelVQ> m_titleText, m_troopTitleTextNum;
};

class TroopsTotalTypeCell : public LayoutCell<TroopsTotalTypeCell> {
public:
    static constexpr float kHeight = 46;
    static constexpr int kGrades = 5, kSpecial = 3;  // as "arm_type_new"
    bool init() override { return load("TroopsTotalTypeCell"); }
    void setData(int grade, bool isOwn) {
        constexpr std::pair<const char*, Color3B> looks[kGrades] = {{"103458", palette::bone},
                                                                    {"103457", palette::red},
                                                                    {"103454", palette::red},
                                                                    {"103455", palette::green},
                                                                    {"103456", palette::amber}};
        m_troopType->setString(lang(looks[grade].first));
        m_troopType->setColor(looks[grade].second);
        m_specialSoldierCount->setVisible(isOwn && grade == kSpecial);
        m_specialSoldierCount->setString(written::count(data().superArmyTotal) + "/" + written::count(data().superArmyTotalLimit));
    }

private:
    BIND_ALL(m_troopType, m_specialSoldierCount);
    CCSafeObject<CCLabelVQ> m_troopType, m_specialSoldierCount;
};

class TroopTmpInfoCell : public LayoutCell<TroopTmpInfoCell> {
public:
    static constexpr float kHeight = 290;
    static constexpr size_t kCards = 4;
    bool init() override { return load("TroopsTmpInfoCell"); }
    void setData(const UnitCounts& units) {
        if (m_units == units) return;
        m_units = units;
        const float width = m_cellnode->getContentSize().width / kCards;
        m_cellnode->removeAllChildren();
        for (auto& [id, count] : units)
            if (Node* card = InfoCellSprite::create(toInt(id) % 10 + 1, id, written::count(count), false, true, 0)) {
                card->setPosition(width * (float(m_cellnode->getChildrenCount()) + 0.5f), kHeight / 2);
                m_cellnode->addChild(card);
            }
    }

private:
    BIND_ALL(m_cellnode);
    UnitCounts m_units;
    CCSafeObject<Node> m_cellnode;
};

class TroopsYuanJunDetailCell : public LayoutCell<TroopsYuanJunDetailCell> {
public:
    static constexpr float kHeight = 110;
    bool init() override { return load("QJTroopsYuanJunDetailCell"); }
    void setData(const CCSafeObject<YuanJunInfo>& sender) {
        PlayerHead::in(m_icon,
                       {.uid = sender->uid, .name = sender->name, .pic = sender->pic, .picVer = sender->picVer},
                       84,
                       {.tapped = profileOf(sender->uid)});
        m_playerName->setString(sender->name);
        m_powerTxt->setString(lang("115029", written::count((long long)sender->power)));
        m_numTxt->setString(lang("115156", written::count(sender->num)));
    }

private:
    BIND_ALL(m_icon, m_playerName, m_powerTxt, m_numTxt);
    CCSafeObject<Node> m_icon;
    CCSafeObject<CCLabelVQ> m_playerName, m_powerTxt, m_numTxt;
};

class ReinforcingHeroRow : public TableViewCell {
public:
    static constexpr float kHeight = 110;
    static ReinforcingHeroRow* create() { return createNode<ReinforcingHeroRow>(); }
    void setData(const std::string& heroId, int level) {
        if (!m_card) addChild(m_card = QJHeroInfoCell::create(QJHeroInfoCell::kWithName));
        m_card->setPositionX(20);
        m_card->setHeadSize(80);
        m_card->setData(heroId, level);
    }

private:
    CCSafeObject<QJHeroInfoCell> m_card;
};

// --- the window

class TroopsView : public PopupBaseView {
public:
    static TroopsView* create() { return make<TroopsView>(); }
    bool init() override {
        if (!load("TroopsView", {common(14), common(106)})) return false;
        const int atHome = armies().getTotalFree(), away = armies().getTotalArmy() - atHome;
        m_openSection = atHome + away == 0 ? kNoSection : atHome >= away ? kAtHome : kAway;
        m_list.make(m_infoList, {640, TroopTotalTmpInfoCell::kHeight}, [this](int row) { tapRow(row); });
        m_observers.on({notice::armyChanged, notice::specialTroopsChanged, notice::statesChanged}, [this] { refreshArmyInfo(); });
        m_observers.on(notice::alliedMarchesTold, [this] { askForReinforcements(); });
        m_observers.on("troops.tip.msg", [this](Array* points) { changeGuideTip(*points); });
        return true;
    }

    void onShown() override {
        setTitleName(lang("108724"));
        m_tabs.make(m_formationNode, 0, [](int index) { openFormation(index); });
        m_tabs.mark(0);
        refreshArmyInfo();
        askForReinforcements();
        (new ArmyUserCommand(costTables::kSpecialTotals))->sendAndRelease();
    }

private:
    BIND_ALL(m_troopNumText1, m_troopNumText2, m_troopNumText3, m_troopNumText4, m_formationNode, m_infoList, onBtnEditClick);

    enum Section { kNoSection = -1, kAtHome, kAway, kReinforcements, kWounded, kTraps, kSections };

    void onBtnEditClick() {
        if (marchTroops().isOpenTeam()) openFormation(1);
    }

    void askForReinforcements() {
        (new AllianceRallyListCommand)->withHint()->then(this, [this](const Dictionary& reply) { getServerData(reply); })->sendAndRelease();
    }
    void getServerData(const Dictionary& reply) {
        m_reinforcements.clear();
        m_reinforcementCount = reply.getInt("forces");
        eachDictionary(reply.getArray("list"),
                       [this](const Dictionary& entry) { m_reinforcements.emplace_back(autoreleased(new YuanJunInfo))->parseInfo(entry); });
        refreshArmyInfo();
    }

    void refreshArmyInfo() {
        m_troopNumText1->setString(written::count(armies().getTotalArmy()));
        m_troopNumText2->setString(fmt::format("{}/{}", world().getCurrentMarchCount(), world().getMaxMarchCount()));
        m_troopNumText3->setString(written::perHour(armies().getTotalUpKeep()));
        m_troopNumText3->setColor(foodShops().isInState() ? palette::green : palette::red);
        m_troopNumText4->setString(written::count(marchTroops().getMaxSoilder()));
        showSections(kNoSection);
    }

    // --- the list

    static UnitCounts unitsOf(Section section) {
        UnitCounts units;
        if (section == kWounded)
            for (auto& [id, wounded] : troopState().treatMap) units.emplace_back(id, wounded.dead);
        else
            for (auto& [id, type] : section == kTraps ? troopState().fortMap : troopState().armyMap)
                units.emplace_back(id, section == kAway ? type.march : type.free);
        std::erase_if(units, [](auto& entry) { return entry.second <= 0; });
        return units;
    }

    std::string countOf(Section section) const {
        long long total = m_reinforcementCount;
        if (section != kReinforcements) {
            total = 0;
            for (auto& [id, count] : unitsOf(section)) total += count;
        }
        if (section != kWounded && section != kTraps) return written::count(total);
        return written::count(total) + "/" +
               written::count(armies().getMaxNumByType(section == kTraps ? ArmyController::kTrapRoom : ArmyController::kBeds));
    }

    template <class Cell, class... Data> void addRow(Data... data) {
        m_list.add<Cell>(Cell::kHeight, data...);
        m_sectionOfRow.push_back(kNoSection);
    }

    // By grade, the highest first, and in a grade by tier: the player's own from the highest, an ally's from the lowest.
    void addUnits(const UnitCounts& units, bool hasHeadings, bool isOwn) {
        std::map<int, std::map<int, UnitCounts>, std::greater<>> groups;
        for (auto& [id, count] : units) {
            const int tier = toInt(CCCommonUtils::getPropById(id, "level")), grade = toInt(CCCommonUtils::getPropById(id, "arm_type_new"));
            if (tier > 0 && grade >= 0 && grade < TroopsTotalTypeCell::kGrades) groups[grade][isOwn ? -tier : tier].emplace_back(id, count);
            else logWarn("the overview knows no unit {}", id);
        }
        for (auto& [grade, tiers] : groups) {
            if (hasHeadings) addRow<TroopsTotalTypeCell>(grade, isOwn);
            for (auto& [tier, group] : tiers)
                for (size_t first = 0; first < group.size(); first += TroopTmpInfoCell::kCards)
                    addRow<TroopTmpInfoCell>(
                        UnitCounts(group.begin() + first, group.begin() + std::min(group.size(), first + TroopTmpInfoCell::kCards)));
        }
    }

    void addReinforcement(const CCSafeObject<YuanJunInfo>& sender) {
        addRow<TroopsYuanJunDetailCell>(sender);
        if (!sender->heroId.empty()) addRow<ReinforcingHeroRow>(sender->heroId, sender->heroLevel);
        UnitCounts units;
        eachDictionary(sender->soldiers,
                       [&](const Dictionary& entry) { units.emplace_back(entry.getString("armyId"), entry.getInt("count")); });
        addUnits(units, true, false);
    }

    void showSections(Section tapped) {
        constexpr std::pair<const char*, const char*> titles[kSections] = {{"77770060", "icon-cunhuo.png"},
                                                                           {"77770061", "icon-cunhuo.png"},
                                                                           {"77770062", "icon-cunhuo.png"},
                                                                           {"77770063", "icon-shangbing.png"},
                                                                           {"77770064", "The torch_01.png"}};
        m_sectionOfRow.clear();
        for (Section section : {kAtHome, kAway, kReinforcements, kWounded, kTraps}) {
            addRow<TroopTotalTmpInfoCell>(
                titles[section].first, titles[section].second, countOf(section), section == m_openSection, section == tapped);
            m_sectionOfRow.back() = section;
            if (section != m_openSection) continue;
            if (section != kReinforcements) addUnits(unitsOf(section), section != kTraps, true);
            else
                for (auto& sender : m_reinforcements) addReinforcement(sender);
        }
        m_list.show(tapped == kNoSection);
    }

    void tapRow(int row) {
        const Section section = m_sectionOfRow[row];
        if (section == kNoSection) return;
        m_openSection = section == m_openSection ? kNoSection : section;
        showSections(section);
    }

    // --- the tutorial points at two places, one after the other

    void changeGuideTip(const Array& points) {
        if (m_guideCover || points.count() < 4) return;
        const auto pointAt = [&](size_t first) {
            return Vec2(float(toInt(points.getString(first))), float(toInt(points.getString(first + 1))));
        };
        m_guideCover = CCModelLayer::create();
        m_guideCover->setContentSize(getContentSize());
        addChild(m_guideCover);
        showGuideTip(0, "102110", pointAt(0), [this, second = pointAt(2)] {
            showGuideTip(1, "102150", second, [this] { std::exchange(m_guideCover, nullptr)->removeFromParent(); });
        });
    }

    void showGuideTip(int direction, const char* key, Vec2 point, std::function<void()> next) {
        m_guideCover->removeAllChildren();
        TapArea::over(m_guideCover, live(next));
        if (point == Vec2()) return;
        Node* tip = AllianceIntroTip::createAutoAdjust(direction, lang(key), std::floor(m_infoList->getContentSize().width * 0.7f), -80);
        tip->setPosition(convertToNodeSpace(point));
        m_guideCover->addChild(tip);
    }

    Section m_openSection = kNoSection;
    std::vector<Section> m_sectionOfRow;  // of titles
    std::vector<CCSafeObject<YuanJunInfo>> m_reinforcements;
    int m_reinforcementCount = 0;
    CCSafeObject<CCLabelVQ> m_troopNumText1, m_troopNumText2, m_troopNumText3, m_troopNumText4;
    CCSafeObject<Node> m_formationNode, m_infoList, m_guideCover;
    MixedList m_list;
    FormationTabs m_tabs;
    Observers m_observers{this};
};
}

PopupBaseView* openTroops() { return asPanel(TroopsView::create()); }
