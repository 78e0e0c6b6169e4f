// The older window of a hero, with a strip of all, and its list of EXP items. Nothing leads here; it opens by name.
#include "Ext/notices.h"
#include "Ext/utils/written.h"
#include "commands/heroes/HeroCommands.h"
#include "controller/items/ToolController.h"
#include "controller/lord/GeneralManager.h"
#include "controller/platform/ECServiceNative.h"
#include "heroParts.h"
#include "records/data.h"
#include "records/heroes/notices.h"
#include "records/lord/notices.h"
#include "view/equipment/equipment.h"
#include "view/lord/lord.h"
#include "view/store/store.h"

class UseExpItemCell : public LayoutCell<UseExpItemCell> {
public:
    bool init() override { return load("UseItemCell", {itemIcons()}); }
    void setData(int item, const std::string& heroId) {
        m_item = item;
        m_heroId = heroId;
        setName(fmt::format("item{}", item));
        const ToolInfo& tool = tools().getToolInfoById(item);
        ItemCell::in(m_picNode, Reward::item(item, tool.getCNT()), 94);
        m_nameLabel->setString(tool.getName());
        m_des2Label->setString(lang(tool.description));
    }

private:
    BIND_ALL(m_picNode, m_nameLabel, m_des2Label, onClickUseBtn);
    void onClickUseBtn() { openToolNumSelect(m_item, 0, m_heroId); }
    int m_item = 0;
    std::string m_heroId;
    CCSafeObject<Node> m_picNode;
    CCSafeObject<CCLabelVQ> m_nameLabel, m_des2Label;
};

class UseExpView : public PopupBaseView {
public:
    static UseExpView* create(const std::string& heroId) { return make<UseExpView>(heroId); }
    using PopupBaseView::init;
    bool init(const std::string& heroId) {
        if (!ownHero(heroId) || !load("UseItemView", {general(100)})) return false;
        m_heroId = heroId;
        closeWithout([heroId] { return ownHero(heroId); });
        m_list.make(m_infoList, {m_infoList->getContentSize().width, 112}, nullptr, {.empty = "200616"});
        m_observers.on({notice::heroesChanged, notice::toolsChanged}, [this] { refresh(); });
        return true;
    }
    void onShown() override {
        setTitleName(lang("200623"));
        refresh();
    }

private:
    BIND_ALL(m_heroNode, m_recruitmentLabel, m_lvText, m_progrossBar, m_timeText, m_infoList);
    void refresh() {
        const HeroInfo* hero = ownHero(m_heroId);
        if (!hero) return;
        icon(m_heroNode, heroConfig(m_heroId).pic + ".png", 90);
        m_recruitmentLabel->setString(lang(heroConfig(m_heroId).name));
        m_lvText->setString(written::level(hero->heroLevel));
        m_progrossBar->setScaleX(shareOf(hero->heroCurrentExp, hero->heroLvMaxExp));
        m_timeText->setString(written::count(hero->heroCurrentExp) + "/" + written::count(hero->heroLvMaxExp));
        std::vector<int> items;
        for (auto& slot : QJHeroController::expItems())
            for (auto& item : slot)
                if (item.count > 0) items.push_back(item.id);
        std::ranges::stable_sort(items, {}, [](int id) { return tools().getToolInfoById(id).orderNum; });
        m_list.show(int(items.size()), [items, id = m_heroId](UseExpItemCell* cell, int i) { cell->setData(items[i], id); });
    }
    std::string m_heroId;
    CCSafeObject<Node> m_heroNode, m_progrossBar, m_infoList;
    CCSafeObject<CCLabelVQ> m_recruitmentLabel, m_lvText, m_timeText;
    ListOf<UseExpItemCell> m_list;
    Observers m_observers{this};
};

class HeroPopupView : public PopupBaseView {
public:
    static HeroPopupView* create() { return make<HeroPopupView>(); }
    bool init() override {
        if (!ownHero(kLordHero) || !load("HeroView", {common(13), general(100), itemIcons()})) return false;
        hudRecord().help = true;
        m_observers.on(notice::helpWanted, [] { CCCommonUtils::showSingleFAQ("45206"); });
        m_strip.make(m_tableNode, [this](const std::string& id) { select(id); });
        m_heroId = m_strip.ids().front();
        m_observers.on({notice::heroesChanged, notice::heroGained, notice::toolsChanged}, [this] { select(m_heroId); });
        m_points = Badge::on(m_skillNumNode, [this] { return freePoints(); }, {notice::heroesChanged, notice::skillsSaved});
        return true;
    }
    void onShown() override {
        setTitleName(lang("200000"));
        select(m_heroId);
        (new HeroCommand(HeroCommand::kLook, ""))->silently()->sendAndRelease();
    }

private:
    BIND_ALL(m_bustPic, m_nameTxt, m_lv_lable, m_leaderNode, m_lable2, m_bar, m_expTxt, m_pieceAdd, m_heroSkillNode, m_clickSkill,
             m_skillNumNode, m_equipAllNode, m_tableNode, onPieceAddClick, onSkillClick);

    void select(const std::string& heroId) {
        m_heroId = heroId;
        const HeroInfo* hero = ownHero(heroId);
        const HeroConfig& config = heroConfig(heroId);
        m_strip.show(heroId);
        const Size room = m_bustPic->getContentSize();
        const float height = std::min(room.height, room.width * 1.15f);  // a bust is higher than wide
        icon(m_bustPic, CCCommonUtils::getHeroBustPicById(heroId), height)->setPositionY(height / 2);
        m_nameTxt->setString(lang(config.name));
        m_lv_lable->setString(hero ? written::level(hero->heroLevel) : lang("200519"));
        m_lable2->setString(lang(config.description));
        const int have = hero ? hero->heroCurrentExp : tools().getToolInfoById(config.shards.item).getCNT(),
                  need = hero ? hero->heroLvMaxExp : config.shards.count;
        m_bar->setScaleX(shareOf(have, need));
        m_expTxt->setString(written::count(have) + "/" + written::count(need));
        showSkills(m_heroSkillNode, config.skills, config, hero ? hero->quality : 0, hero ? hero->star : 0);
        m_clickSkill->setVisible(hero);
        m_equipAllNode->setVisible(hero && hero->isAvailable());
        if (hero) showOutfit(m_equipAllNode, hero->getHeroState() == HERO_MARCH);
        m_leaderNode->removeAllChildren();
        if (hero && hero->getHeroState() == HERO_CAPTURED) CaptorPanel::in(m_leaderNode, *hero);
        if (m_points) m_points->refresh();
    }

    int freePoints() const {
        const HeroInfo* hero = ownHero(m_heroId);
        if (!hero) return 0;
        int points = GeneralManager::endowmentOf(hero->heroLevel);
        for (auto& [ability, tree] : hero->abilityTrees)
            for (auto& [id, skill] : tree) points -= skill->level * std::max(1, skill->config->pointCost);
        return std::max(0, points);
    }

    void onPieceAddClick() {
        if (ownHero(m_heroId)) asPanel(UseExpView::create(m_heroId));
        else openCards(m_heroId);
    }

    void onSkillClick() { openHeroTree(m_heroId); }

    std::string m_heroId;
    CCSafeObject<Node> m_bustPic, m_leaderNode, m_bar, m_heroSkillNode, m_skillNumNode, m_equipAllNode, m_tableNode;
    CCSafeObject<CCLabelVQ> m_nameTxt, m_lv_lable, m_lable2, m_expTxt;
    CCSafeObject<ControlButton> m_pieceAdd, m_clickSkill;
    Badge* m_points = nullptr;
    HeroStrip m_strip;
    Observers m_observers{this};
};

PopupBaseView* openHeroPopup() { return asPanel(HeroPopupView::create()); }
PopupBaseView* openUseExp(const std::string& heroId) { return asPanel(UseExpView::create(heroId)); }
