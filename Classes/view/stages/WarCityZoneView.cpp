// The district that is next: what stands in it, what it will bring, and the ways to free it.
#include "Ext/GUI/screenOwner.h"
#include "Ext/utils/written.h"
#include "controller/city/FunBuildController.h"
#include "controller/stages/TDGameController.h"
#include "scene/cropscene/special/CityLand.h"
#include "scene/stages/LoneBattleScene.h"
#include "stages.h"
#include "view/kit/kit.h"
#include "zones.h"

static const CityZone* nextZone() { return buildings().getCityZone(buildings().currentZoneOrder); }
static std::string nameOfZone(int id) { return lang(fmt::format("910{}", id)); }

static CityLand* land() {
    DozizedoScene* city = DozizedoScene::shown();
    return city ? &city->part<CityLand>() : nullptr;
}

// --- what a block brings

class WarCityZoneViewCell : public LayoutCell<WarCityZoneViewCell> {
public:
    bool init() override { return load("WarCityZoneViewItem"); }
    void setData(int id) {
        const std::string record = std::to_string(id);
        icon(m_node, CCCommonUtils::getPropById(record, "pic") + "_2.png", 130);
        m_name->setString(lang(CCCommonUtils::getPropById(record, "name")));
    }

private:
    BIND_ALL(m_node, m_name);
    CCSafeObject<Node> m_node;
    CCSafeObject<CCLabelVQ> m_name;
};

static void showUnlocks(ListOf<WarCityZoneViewCell>& list, Node* area, const CityZone* zone) {
    list.make(area, {160, 160}, nullptr, {.horizontal = true});
    list.show(zone ? zone->unlockIds : std::vector<int>());
}

// --- the window

class WarCityZoneView : public ArcPopupBaseView, public GuidedStageWindow {
public:
    static WarCityZoneView* create(bool other) { return make<WarCityZoneView>(other); }
    using PopupBaseView::init;
    bool init(bool other) {
        if (!ArcPopupBaseView::init(2, 1) || !load("WarCityZoneView", {common(110)})) return false;
        m_other = other;
        const CityZone* zone = nextZone();
        showUnlocks(m_unlocks, m_infoList, zone);
        m_tipNode->setVisible(!zone);
        if (zone) {
            m_titleText->setString(lang(zone->name));
            m_descText->setString(lang(zone->dialog));
            m_effectiveVal->setString(written::count(buildings().zonePower));
        }
        const CityLand* ground = land();
        m_attackText->setString(lang(other ? "101270" : "115193"));
        m_needSearchText->setString(other && ground && ground->selectedZone > 0
                                        ? lang("92000001", nameOfZone(ground->selectedZone), nameOfZone(buildings().currentZoneOrder))
                                        : "");
        return true;
    }
    Node* getGuideNode(const std::string& name) override {
        static constexpr GuideNode<WarCityZoneView> table[] = {{"attack", &WarCityZoneView::m_attack},
                                                               {"instant", &WarCityZoneView::m_instant}};
        return guideNode(*this, table, name);
    }

protected:
    HudMode hudMode() const override { return HudMode::zones; }
    bool hasBackButton() const override { return false; }  // it has a cross of its own
    int darkness() const override { return 140; }
    void onRemoveAnimationPlayBack(bool keep) override {
        ArcPopupBaseView::onRemoveAnimationPlayBack(keep);
        if (CityLand* ground = land(); ground && !m_searches) ground->leaveZone();
    }

private:
    BIND_ALL(m_infoList, m_titleText, m_descText, m_effectiveVal, m_tipNode, m_attack, m_instant, m_needSearchText, m_attackText, onClose,
             onBattle, onScouts);

    // The battle waits for the server's yes, as a stage's does.
    void onBattle() {
        if (m_other) {
            m_searches = true;
            closeSelf();
            if (CityLand* ground = land()) ground->searchCurrent();
            return;
        }
        const CityZone* zone = nextZone();
        if (!zone) return;
        const StageConfig* stage = stages().stage(zone->mapId);
        if (stage && buildings().getMainCityLv() < stage->baseLevel) return toast("102118", stage->baseLevel);
        if (stage && stages().cardsFor(*stage).empty()) return toast("stage_heroes_away");
        stages().enter(zone->mapId)->busy(m_attack)->then(this, [stage = zone->mapId] { LoneBattleScene::fight(stage); })->sendAndRelease();
    }
    void onScouts() {
        tellGuide("WZ_instant");
        openZoneTroops();
    }
    void onClose() { closeSelf(); }

    bool m_other = false, m_searches = false;
    ListOf<WarCityZoneViewCell> m_unlocks;
    CCSafeObject<Node> m_infoList, m_tipNode, m_attack, m_instant;
    CCSafeObject<CCLabelVQ> m_titleText, m_descText, m_effectiveVal, m_needSearchText, m_attackText;
};

PopupBaseView* openZone(bool other) { return asPanel(WarCityZoneView::create(other)); }

// --- who holds it

class WarCityZoneTroopsViewCell : public LayoutCell<WarCityZoneTroopsViewCell> {
public:
    bool init() override { return load("WarCityZoneWarInfoCell"); }
    void setData(const std::pair<int, int>& troops) {
        const auto found = buildings().zoneIcons.find(troops.first);
        icon(m_sp1, fmt::format("WarCityZone_icon_{}.png", found == buildings().zoneIcons.end() ? 1 : found->second), 100);
        m_num1->setString(written::count(troops.second));
        m_name1->setString(lang(CCCommonUtils::getPropById(std::to_string(troops.first), "name")));
    }

private:
    BIND_ALL(m_sp1, m_num1, m_name1);
    CCSafeObject<Node> m_sp1;
    CCSafeObject<CCLabelVQ> m_num1, m_name1;
};

class WarCityZoneTroopsView : public PopupBaseView, public GuidedStageWindow {
public:
    static WarCityZoneTroopsView* create() { return make<WarCityZoneTroopsView>(); }
    bool init() override {
        if (!load("WarCityZoneWarInfoView", {common(110)})) return false;
        m_troops.make(m_infoList, {153, 200}, nullptr, {.columns = 3});
        std::vector<std::pair<int, int>> all;
        for (auto& [index, troops] : buildings().remainArmy) all.push_back(troops);
        m_troops.show(all);
        if (const CityZone* zone = nextZone()) {
            m_effective->setString(lang(zone->name));
            m_effectiveDesc->setString(lang(zone->describe));
        }
        return true;
    }
    Node* getGuideNode(const std::string& name) override { return name == "close" ? m_btnClose.get() : nullptr; }

private:
    BIND_ALL(m_infoList, m_btnClose, m_effective, m_effectiveDesc, onClose);
    void onClose() {
        tellGuide("WZT_close");
        closeSelf();
    }
    ListOf<WarCityZoneTroopsViewCell> m_troops;
    CCSafeObject<Node> m_infoList;
    CCSafeObject<ControlButton> m_btnClose;
    CCSafeObject<CCLabelVQ> m_effective, m_effectiveDesc;
};

PopupBaseView* openZoneTroops() { return asDialog(WarCityZoneTroopsView::create()); }

// --- what the last block has brought

class WarCityZoneUnlockView : public PopupBaseView, public GuidedStageWindow {
public:
    static WarCityZoneUnlockView* create() { return make<WarCityZoneUnlockView>(); }
    bool init() override {
        if (!load("WarCityZoneUnlockView", {common(110)})) return false;
        const int before = buildings().currentZoneOrder - 1;
        // The last one, when all are free.
        const CityZone* zone = buildings().getCityZone(std::min(before, buildings().zoneMaxCount));
        showUnlocks(m_unlocks, m_infoList, zone);
        if (zone) m_descText->setString(lang(zone->areaDescribe));
        return true;
    }
    Node* getGuideNode(const std::string&) override { return m_btnClose; }

private:
    BIND_ALL(m_descText, m_infoList, m_btnClose, onClose);
    void onClose() { closeSelf(); }
    ListOf<WarCityZoneViewCell> m_unlocks;
    CCSafeObject<Node> m_infoList;
    CCSafeObject<ControlButton> m_btnClose;
    CCSafeObject<CCLabelVQ> m_descText;
};

PopupBaseView* openZoneUnlocked() { return asDialog(WarCityZoneUnlockView::create()); }
