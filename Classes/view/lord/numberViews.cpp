// The player's record and power in figures, and the list of his bonuses.
#include "Ext/utils/written.h"
#include "commands/lord/ProfileCommands.h"
#include "controller/lord/GeneralManager.h"
#include "engine/base/convert.h"
#include "lordParts.h"
#include "lordWindows.h"
#include "records/data.h"
#include "records/heroes/notices.h"
#include "records/items/notices.h"
#include "view/troops/QJHeroInfoCell.h"

// --- record and power

class ShowPalyerAttackInfoCell : public LayoutCell<ShowPalyerAttackInfoCell> {
public:
    bool init() override { return load("ShowPalyerAttackInfoCell"); }
    void setData(const std::string& name, const std::string& value, bool isOdd) {
        m_nameTxt->setString(name);
        m_valueTxt->setString(value);
        m_RankBg->setVisible(!isOdd);
        m_RankBg1->setVisible(isOdd);
    }

private:
    BIND_ALL(m_nameTxt, m_valueTxt, m_RankBg, m_RankBg1);
    CCSafeObject<CCLabelVQ> m_nameTxt, m_valueTxt;
    CCSafeObject<Node> m_RankBg, m_RankBg1;
};

class ShowPalyerAttackInfoView : public PopupBaseView {
public:
    static ShowPalyerAttackInfoView* create(int mode) { return make<ShowPalyerAttackInfoView>(mode); }
    using PopupBaseView::init;
    bool init(int mode) {
        if (!load("ShowPalyerAttackInfoView")) return false;
        closeOutside(m_buildBG);
        m_title->setString(lang(mode == 0 ? "105010" : "107510"));
        const std::vector<RecordRow> rows = mode == 0 ? battleRecord() : powerRecord();
        m_list.make(m_infoList, {500, 44}, nullptr, {.plate = m_buildBG});
        m_list.show(int(rows.size()), [rows](ShowPalyerAttackInfoCell* cell, int index) {
            cell->setData(lang(rows[index].key), rows[index].value(player()), index % 2 == 0);
        });
        return true;
    }
    void onNewLogin() override { m_list.refresh(); }

private:
    BIND_ALL(m_infoList, m_buildBG, m_title);
    CCSafeObject<Node> m_infoList, m_buildBG;
    CCSafeObject<CCLabelVQ> m_title;
    ListOf<ShowPalyerAttackInfoCell> m_list;
};

PopupBaseView* makeNumbersView(int mode) { return ShowPalyerAttackInfoView::create(mode); }

// --- bonuses

struct Bonus {
    float value = 0;
    const AttributeInfo* attribute = nullptr;
};

class QJRolePropertyCell : public LayoutCell<QJRolePropertyCell> {
public:
    bool init() override { return load("QJRolePropertyCell"); }
    void setData(const Bonus& bonus, bool isOdd) {
        const AttributeInfo& attribute = *bonus.attribute;
        const float size = std::fabs(bonus.value);
        const char* sign = bonus.value == 0 || attribute.buff < 1 || attribute.buff > 2 ? ""
                           : bonus.value < 0 || attribute.buff == 1                     ? "-"
                                                                                        : "+";
        m_nameTxt->setString(lang(attribute.name));
        m_valueTxt->setString(sign + (attribute.show ? written::count((long long)size) : fmt::format("{:.1f}%", size)));
        m_valueTxt->setColor(bonus.value < 0 && attribute.buff == 2 ? palette::red : palette::bone);
        m_bg->setVisible(!isOdd);
        fillBar(m_speed_bar, attribute.buff == 1 ? size : bonus.value, std::max(1, attribute.max));
    }

private:
    BIND_ALL(m_bg, m_nameTxt, m_valueTxt, m_speed_bar);
    CCSafeObject<Node> m_bg, m_speed_bar;
    CCSafeObject<CCLabelVQ> m_nameTxt, m_valueTxt;
};

class QJRolePropertyView : public PopupBaseView {
public:
    static QJRolePropertyView* create() { return make<QJRolePropertyView>(); }
    bool init() override {
        if (!load("QJRolePropertyView")) return false;
        // A tap adds what a hero gives to the march that he leads; another, or the empty card, takes him off.
        m_hasHeroes = m_heroes.make(m_officerNode, QJHeroInfoCell::kOfHeroWindow, [this](const std::string& id) {
            m_hero = m_hero == id ? "" : id;
            m_heroes.show(m_hero);
            showPage();
        });
        if (m_hasHeroes) m_heroes.show("");
        m_tabs.use({m_baseBtn, m_defenseBtn, m_marchBtn, m_collectBtn}, [this](int) { showPage(); });
        m_tabs.mark(0);
        m_species->setString(lang(kPages[0].title));
        m_observers.on({notice::heroesChanged, notice::statesChanged}, [this] { fetch(); });
        return true;
    }
    void onShown() override {
        setTitleName(lang("77100070"));
        fetch();
    }

private:
    void fetch() {
        (new GetPowerInfoCommand)
            ->then(this,
                   [this](const Dictionary& reply) {
                       m_data = const_cast<Dictionary*>(&reply);
                       showPage();
                   })
            ->sendAndRelease();
    }

    BIND_ALL(m_baseBtn, m_defenseBtn, m_marchBtn, m_collectBtn, m_species, m_infoList, m_officerNode);
    static constexpr struct {
        const char *key, *title;
    } kPages[] = {
        {"building", "200609"},
        {"defend", "200610"},
        {"march", "200611"},
        {"collect", "200612"},
    };
    static constexpr int kMarchPage = 2;

    // The values of the same attribute add up.
    static void addTo(std::map<int, float>& sums, const Dictionary* values) {
        if (values)
            for (const std::string& id : values->allKeys()) sums[toInt(id)] += float(values->getDouble(id));
    }

    std::vector<Bonus> bonuses() const {
        std::map<int, float> sums;
        const Dictionary* page = m_data ? m_data->getDictionary(kPages[std::max(0, m_tabs.selected())].key) : nullptr;
        if (!page) return {};
        addTo(sums, page->getDictionary("baseInfo"));
        if (const Dictionary* heroes = page->getDictionary("heroInfo"); heroes && !m_hero.empty())
            for (const std::string& key : heroes->allKeys())  // "march:240030"
                if (const auto parts = CCCommonUtils::splitString(key, ":"); parts.size() >= 2 && parts[1] == m_hero)
                    addTo(sums, heroes->getDictionary(key));
        std::vector<Bonus> list;
        const auto& attributes = generals().attributes;
        for (auto [id, value] : sums)
            if (const auto known = attributes.find(id); known != attributes.end()) list.push_back({value, &known->second});
        std::ranges::sort(list, {}, [](const Bonus& bonus) { return std::pair(bonus.attribute->order, bonus.attribute->id); });
        return list;
    }

    void showPage() {
        const int page = std::max(0, m_tabs.selected());
        m_species->setString(lang(kPages[page].title));
        m_officerNode->setVisible(page == kMarchPage && m_hasHeroes);
        fitList();
        const std::vector<Bonus> list = bonuses();
        m_list.show(int(list.size()), [list](QJRolePropertyCell* cell, int index) { cell->setData(list[index], index % 2); }, false);
    }

    // Down to the floor, or to the heroes.
    void fitList() {
        const float lower = m_officerNode->isVisible() ? 0 : m_officerNode->getContentSize().height;
        if (m_list.table() && m_lower == lower) return;
        const float more = lower - std::exchange(m_lower, lower);
        const Size size = m_infoList->getContentSize();
        m_infoList->setContentSize({size.width, size.height + more});
        m_infoList->setPositionY(m_infoList->getPositionY() - more);
        m_list.make(m_infoList, {608, 46}, nullptr, {.empty = "lord_no_bonus"});
    }

    float m_lower = 0;
    CCSafeObject<ControlButton> m_baseBtn, m_defenseBtn, m_marchBtn, m_collectBtn;
    CCSafeObject<CCLabelVQ> m_species;
    CCSafeObject<Node> m_infoList, m_officerNode;
    CCSafeObject<Dictionary> m_data;
    std::string m_hero;
    bool m_hasHeroes = false;
    HeroPicker m_heroes;
    Tabs m_tabs;
    Observers m_observers{this};
    ListOf<QJRolePropertyCell> m_list;
};

PopupBaseView* makePropertyView() { return QJRolePropertyView::create(); }
