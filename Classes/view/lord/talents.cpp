// The talents' tree, and one of them to improve. What was learned is saved when the tree closes.
#include "Ext/GUI/YesNoDialog.h"
#include "Ext/LocalController.h"
#include "Ext/utils/written.h"
#include "commands/lord/GeneralCommands.h"
#include "controller/items/ToolController.h"
#include "controller/lord/TalentController.h"
#include "engine/ui/scroll_view.h"
#include "lord.h"
#include "lordParts.h"
#include "records/core/notices.h"
#include "records/data.h"
#include "records/items/notices.h"
#include "records/lord/notices.h"

static std::string talentName(int id) { return CCCommonUtils::getNameById(std::to_string(id)); }

static void showTalent(Node* holder, const TalentInfo& talent, float size) {
    Sprite* picture = icon(holder, CCCommonUtils::getIcon(std::to_string(talent.id)), size);
    CCCommonUtils::setSpriteGray(picture, !talents().isOpen(talent));
}

class TalentUpdatePopUpView : public PopupBaseView {
public:
    static TalentUpdatePopUpView* create(int id) { return make<TalentUpdatePopUpView>(id); }
    using PopupBaseView::init;
    bool init(int id) {
        m_id = id;
        if (!load("TalentUpdateCCB")) return false;
        closeOutside(m_plate);
        m_observers.on(notice::talentsChanged, [this] { refreshView(); });
        return true;
    }
    void onShown() override { refreshView(); }
    void onUpdateClick() { talents().updateTalentLevel(m_id); }

private:
    BIND_ALL(m_plate, m_picContainer, m_curNumLabel, m_nextNumLabel, m_updateBtn, m_hintText, m_levelText, m_descriptionText, m_nameLabel,
             m_lockSpr, onUpdateClick);

    void refreshView() {
        const TalentInfo& talent = talents().talents.at(m_id);
        const bool isOpen = talents().isOpen(talent), isComplete = talent.level >= talent.levelMax, hasPoints = talents().freePoints > 0;
        showTalent(m_picContainer, talent, 100);
        m_nameLabel->setString(talentName(m_id));
        m_descriptionText->setString(lang(CCCommonUtils::getPropById(std::to_string(m_id), "description")));
        m_levelText->setString(fmt::format("{}/{}", talent.level, talent.levelMax));
        m_curNumLabel->setString(lang("103453") + "  +" + lang("102205", talent.valueAt(talent.level)));
        m_nextNumLabel->setString(isComplete ? "" : lang("talent_next") + "  +" + lang("102205", talent.valueAt(talent.level + 1)));
        m_lockSpr->setVisible(!isOpen);
        m_updateBtn->setVisible(isOpen && !isComplete);
        m_updateBtn->setEnabled(hasPoints);
        if (!isOpen) m_hintText->setString(needs(talent));
        else if (isComplete) m_hintText->setString(lang("190981"));
        else m_hintText->setString(hasPoints ? "" : lang("192390"));
    }

    static std::string needs(const TalentInfo& talent) {
        std::string text;
        for (auto& need : talent.open)
            if (const auto other = talents().talents.find(need.id); other == talents().talents.end() || other->second.level < need.level)
                text += (text.empty() ? "" : ", ") + lang("talent_need", talentName(need.id), need.level);
        return lang("talent_needs", text);
    }

    int m_id = 0;
    CCSafeObject<Node> m_plate, m_picContainer, m_lockSpr;
    CCSafeObject<CCLabelVQ> m_curNumLabel, m_nextNumLabel, m_hintText, m_levelText, m_descriptionText, m_nameLabel;
    CCSafeObject<ControlButton> m_updateBtn;
    Observers m_observers{this};
};

class TalentPicCell : public CCAniNode, public LayoutView {
public:
    static TalentPicCell* create(const TalentInfo& talent) { return make<TalentPicCell>(talent); }
    using CCAniNode::init;
    bool init(const TalentInfo& talent) {
        if (!load("TalentPicCell")) return false;
        setName("talent " + std::to_string(talent.id));
        const bool isOpen = talents().isOpen(talent);
        showTalent(m_picNode, talent, 104);
        m_nameLabel->setString(talentName(talent.id));
        m_lvLabel->setString(fmt::format("{}/{}", talent.level, talent.levelMax));
        m_lvNode->setVisible(isOpen);
        m_lockSpr->setVisible(!isOpen);
        TapArea::over(m_mainNode, [id = talent.id] { openDialog(TalentUpdatePopUpView::create(id)); });
        return true;
    }

private:
    BIND_ALL(m_picNode, m_lvNode, m_mainNode, m_nameLabel, m_lvLabel, m_lockSpr);
    CCSafeObject<Node> m_picNode, m_lvNode, m_mainNode, m_lockSpr;
    CCSafeObject<CCLabelVQ> m_nameLabel, m_lvLabel;
};

class TalentPopUpView : public PopupBaseView {
public:
    static TalentPopUpView* create() { return make<TalentPopUpView>(); }
    bool init() override {
        if (!load("TalentPopUpView", {common(104)})) return false;
        m_scroll = ScrollView::create(m_infoList->getContentSize());
        m_scroll->setDirection(ScrollView::vertical);
        m_infoList->addChild(m_scroll);
        m_observers.on({notice::talentsChanged, notice::toolsChanged, notice::lordExpChanged}, [this] { refresh(true); });
        m_observers.on(notice::gameInBackground, [] { save(); });
        return true;
    }
    void onShown() override {
        setTitleName(lang("lord_talents"));
        refresh(false);
    }
    void onExit() override {
        PopupBaseView::onExit();
        save();
    }

    void onResetClick() {
        save();
        const bool hasItem = tools().isHaveToolByID(itemIds::kFreshStart);
        YesNoDialog::show(lang("105453"), live([this] { reset(); }), hasItem ? 0 : price(), lang("105447").c_str());
    }

private:
    BIND_ALL(m_resetBtn, m_infoList, m_pointLabel, m_priceNode, m_priceLabel, onResetClick);

    static int price() { return data().generalConfig.abilityCostK3; }
    static void save() {
        if (CommandBase* request = talents().saveTalentData()) request->sendAndRelease();
    }
    void reset() {
        const ToolInfo& item = tools().getToolInfoById(itemIds::kFreshStart);
        const std::string uuid = item.getCNT() > 0 ? item.uuid : "";
        if (uuid.empty() && player().gold < price()) return void(YesNoDialog::gotoPayTips());
        CommandBase* request = talents().reSetTalentData(uuid);
        request->busy(m_resetBtn)->atEnd(this, [this] { refresh(true); });
        request->sendAndRelease();
    }

    void refresh(bool keepPlace) {
        constexpr float kColumn = 148, kRow = 190;
        talents().makeEndowment();
        const auto& all = talents().talents;
        const Vec2 offset = m_scroll->getContentOffset();
        m_scroll->getContainer()->removeAllChildren();
        int rows = 1;
        for (auto& [id, talent] : all) rows = std::max(rows, talent.siteY + 1);
        const float height = std::max(float(rows) * kRow + 10, m_scroll->getViewSize().height);
        m_scroll->setContentSize({608, height});
        const auto middle = [&](int x, int y) { return Vec2(float(x) * kColumn + 82, height - float(y) * kRow - 80); };
        for (auto& [id, talent] : all) {
            for (auto [x, y] : talent.relation) {  // along first, then down
                drawLine(middle(talent.siteX, talent.siteY), middle(x, talent.siteY));
                drawLine(middle(x, talent.siteY), middle(x, y));
            }
            TalentPicCell* cell = TalentPicCell::create(talent);
            cell->setPosition(middle(talent.siteX, talent.siteY) - Vec2(72, 100));
            m_scroll->addChild(cell, 2);
        }
        m_scroll->setContentOffset(m_scroll->clampedOffset(keepPlace ? offset : Vec2(0, m_scroll->getViewSize().height - height)));
        const bool hasItem = tools().isHaveToolByID(itemIds::kFreshStart);
        m_pointLabel->setString(written::titled(lang("105031"), std::to_string(talents().freePoints)));
        m_resetBtn->setEnabled(std::ranges::any_of(all, [](auto& entry) { return entry.second.level > 0; }));
        icon(m_priceNode, hasItem ? CCCommonUtils::getIcon(std::to_string(itemIds::kFreshStart)) : "ui_gold.png", 34);
        m_priceLabel->setString(hasItem ? "1" : written::count(price()));
    }

    void drawLine(Vec2 from, Vec2 to) {
        const float length = std::max(std::fabs(to.x - from.x), std::fabs(to.y - from.y));
        if (length < 1) return;
        Sprite* line = CCLoadSprite::createSprite("science_line.png");
        line->setScaleX(length / std::max(1.f, line->getContentSize().width));
        line->setRotation(std::fabs(to.y - from.y) > 1 ? 90 : 0);
        line->setPosition((from + to) / 2);
        m_scroll->addChild(line, 0);
    }

    CCSafeObject<ScrollView> m_scroll;
    CCSafeObject<Node> m_infoList, m_priceNode;
    CCSafeObject<CCLabelVQ> m_pointLabel, m_priceLabel;
    CCSafeObject<ControlButton> m_resetBtn;
    Observers m_observers{this};
};

PopupBaseView* openTalents() { return asPanel(TalentPopUpView::create()); }
