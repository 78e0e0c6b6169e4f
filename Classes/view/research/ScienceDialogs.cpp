// The small windows of research: a science's levels, a complete field, and what must be researched first.
#include "Ext/utils/written.h"
#include "ScienceListViewEx.h"
#include "engine/base/convert.h"
#include "records/research/ScienceField.h"
#include "research.h"
#include "view/upgrade/BuildMoreInfoView.h"

namespace {
class ScienceInfoDetail : public PopupBaseView {
public:
    static ScienceInfoDetail* create(int scienceId) { return make<ScienceInfoDetail>(scienceId); }
    using PopupBaseView::init;
    bool init(int scienceId) {
        const ScienceItemInfo* science = scienceInfo().find(scienceId);
        if (!science || !load("ScienceInfoDetail")) return false;
        m_titleText->setString(science->getName() + " " + (science->level > 0 ? lang("102272", science->level) : lang("122075")));
        LevelTable table{{{lang("102203")}, {science->getDescription()}, {lang("102163")}}};
        for (const std::string& row : CCCommonUtils::splitString(CCCommonUtils::getPropById(std::to_string(scienceId), "info"), "|")) {
            const auto cells = CCCommonUtils::splitString(row, ";");
            if (cells.size() < 2) continue;
            table.push_back({{lang("102272", cells[0])},
                             {written::count(toInt(cells[1])) + (science->show == 1 ? "%" : "")},
                             {cells.size() > 2 ? written::count(toInt(cells[2])) : ""}});
        }
        addLevelTable(m_infoList, science->getDescription(), table, science->level);
        closeOutside(m_frame);
        return true;
    }

private:
    BIND_ALL(m_frame, m_infoList, m_titleText, onCloseClick);
    void onCloseClick() { closeSelf(); }
    CCSafeObject<Node> m_frame, m_infoList;
    CCSafeObject<CCLabelVQ> m_titleText;
};

class ScienceMaxView : public PopupBaseView {
public:
    static ScienceMaxView* create(int fieldId) { return make<ScienceMaxView>(fieldId); }
    using PopupBaseView::init;
    bool init(int fieldId) {
        const ScienceField field(fieldId);
        if (!field.hasSciences() || !load("ResearchCenterPopUp", {common(31)})) return false;
        icon(m_ItemImage, field.icon(), 104);
        m_ConstructionTips1->setString(field.name());
        std::string lines = field.bonusLines();
        if (const int power = field.number("maxPower"))
            lines += (lines.empty() ? "" : "\n") + lang("102163") + "   " + written::change(power);
        m_ConstructionTips2->setString(lines);

        constexpr std::string_view starsOf[] = {"", "3", "24", "135", "1245"};  // their places, by quality
        Node* const places[] = {m_StarNode1, m_StarNode2, m_StarNode3, m_StarNode4, m_StarNode5};
        if (const int quality = field.number("quality"); quality > 0 && quality <= 4)
            for (char place : starsOf[quality]) places[place - '1']->addChild(CCLoadSprite::createSprite("u_ResearchCenterStar.png"), 2, 2);
        closeOutside(m_touchNode);
        return true;
    }

private:
    BIND_ALL(m_touchNode, m_ItemImage, m_ConstructionTips1, m_ConstructionTips2, m_StarNode1, m_StarNode2, m_StarNode3, m_StarNode4,
             m_StarNode5);
    CCSafeObject<Node> m_touchNode, m_ItemImage, m_StarNode1, m_StarNode2, m_StarNode3, m_StarNode4, m_StarNode5;
    CCSafeObject<CCLabelVQ> m_ConstructionTips1, m_ConstructionTips2;
};

// --- sciences that something else needs

constexpr char kCloseScienceGuide[] = "msg.close_scienceunlockguide.view";

class ScienceUnLockGuideCell : public LayoutCell<ScienceUnLockGuideCell> {
public:
    bool init() override { return load("ScienceUnLockGuideCell"); }
    void setData(int scienceId) {
        const ScienceItemInfo* science = scienceInfo().find(m_scienceId = scienceId);
        nameLabel->setString(science ? science->getName() : "");
        desLabel->setString(science ? lang("102272", 1) : "");
        desLabel->setPositionX(nameLabel->boundingBox().getMaxX() + 10);
        if (science) icon(iconNode, science->getIcon(), 40);
        else iconNode->removeAllChildren();
        yesSp->setVisible(science && science->level > 0);
        noSp->setVisible(!yesSp->isVisible());
    }

private:
    BIND_ALL(iconNode, nameLabel, desLabel, yesSp, noSp, onGoScience);
    void onGoScience() {
        const int science = m_scienceId;
        postNotification(kCloseScienceGuide);
        goToScience(science);
    }
    int m_scienceId = 0;
    CCSafeObject<Node> iconNode, yesSp, noSp;
    CCSafeObject<CCLabelVQ> nameLabel, desLabel;
};

class ScienceUnLockGuide : public PopupBaseView {
public:
    static ScienceUnLockGuide* create(const std::string& ids) { return make<ScienceUnLockGuide>(ids); }
    using PopupBaseView::init;
    bool init(const std::string& ids) {
        if (!load("ScienceUnLockGuide", {scienceIcons()})) return false;
        std::vector<int> sciences;
        for (const std::string& id : CCCommonUtils::splitString(ids, ";")) sciences.push_back(toInt(id));
        m_list.make(infoList, {600, 50}, nullptr, {.plate = touchNode});
        m_list.show(sciences);
        closeOutside(touchNode);
        m_observers.on(kCloseScienceGuide, [this] { closeSelf(); });
        return true;
    }

private:
    BIND_ALL(touchNode, infoList, onClose);
    void onClose() { closeSelf(); }
    CCSafeObject<Node> touchNode, infoList;
    ListOf<ScienceUnLockGuideCell> m_list;
    Observers m_observers{this};
};

// --- what opens a locked field

class ScienceUnLockLimitCell : public CCAniNode, public LayoutView {
public:
    using Go = std::function<void(const ScienceItemInfo&)>;
    static ScienceUnLockLimitCell* create(ScienceField::Condition condition, Go go) { return make<ScienceUnLockLimitCell>(condition, go); }
    using CCAniNode::init;
    bool init(ScienceField::Condition condition, Go go) {
        if (!load("QJScienceUpCell")) return false;
        const ScienceItemInfo* science = scienceInfo().find(m_scienceId = condition.science);
        const bool met = condition.isMet();
        m_go = std::move(go);
        m_nameLabel->setString((science ? science->getName() : lang("102003")) + " " + written::level(condition.level));
        if (!met) m_nameLabel->setColor(palette::red);
        icon(m_picNode, science ? science->getIcon() : "pic403000_2.png", 42);
        m_btn->setVisible(false);
        for (Node* node : {m_yesSprite.get(), m_rectPic.get()}) node->setVisible(met);
        for (Node* node : {m_noSprite.get(), m_upBuildtips.get()}) node->setVisible(!met);
        m_gotoBtn->setVisible(!met && science && CCCommonUtils::checkIsOpenByKey("science_hide_switch"));
        if (science) m_gotoBtn->setEnabled(ScienceField(science->tab).checkScienceStatus() == ScienceField::Access::open);
        if (!m_gotoBtn->isVisible()) m_noSprite->setPosition(m_yesSprite->getPosition());
        return true;
    }

private:
    BIND_ALL(m_picNode, m_nameLabel, m_yesSprite, m_noSprite, m_rectPic, m_upBuildtips, m_btn, m_gotoBtn, onClickBtn);
    void onClickBtn() {
        if (const ScienceItemInfo* science = scienceInfo().find(m_scienceId)) m_go(*science);
    }
    int m_scienceId = 0;
    Go m_go;
    CCSafeObject<Node> m_picNode, m_yesSprite, m_noSprite, m_rectPic, m_upBuildtips, m_btn;
    CCSafeObject<CCLabelVQ> m_nameLabel;
    CCSafeObject<ControlButton> m_gotoBtn;
};

class ScienceUnLockLimit : public PopupBaseView {
public:
    static ScienceUnLockLimit* create(int fieldId, ScienceListViewEx* page) { return make<ScienceUnLockLimit>(fieldId, page); }
    using PopupBaseView::init;
    bool init(int fieldId, ScienceListViewEx* page) {
        constexpr float kRowHeight = 55;
        if (!load("QJScienceUpViewEx", {scienceIcons()})) return false;
        m_page = page;
        const auto conditions = ScienceField(fieldId).conditions();
        const float height = kRowHeight * conditions.size();
        resizeOnPlate(m_bigNode, m_infoList, std::min(height, m_infoList->getContentSize().height));
        ScrollView* list = addScienceList(m_infoList);
        for (float y = height - kRowHeight / 2; const auto& condition : conditions) {
            auto* row = ScienceUnLockLimitCell::create(condition, [this](const ScienceItemInfo& science) { goTo(science); });
            row->setPosition(0, y);
            list->addChild(row);
            y -= kRowHeight;
        }
        scrollToTop(list, height);
        closeOutside(m_bigNode);
        return true;
    }

private:
    BIND_ALL(m_bigNode, m_infoList, onClickCloseBtn);
    void onClickCloseBtn() { closeSelf(); }
    void goTo(const ScienceItemInfo& science) {
        const CCSafeObject<ScienceListViewEx> page = m_page.get();
        closeSelf();
        if (!page) return goToScience(science.scienceId);
        page->setScienceID(science.scienceId);
        page->playClose(science.tab, false, true, science.scienceId);
    }
    WeakObject<ScienceListViewEx> m_page;
    CCSafeObject<Node> m_bigNode, m_infoList;
};
}

PopupBaseView* makeScienceInfoDetail(int scienceId) { return ScienceInfoDetail::create(scienceId); }
PopupBaseView* makeScienceMaxView(int fieldId) { return ScienceMaxView::create(fieldId); }
PopupBaseView* makeScienceUnLockLimit(int fieldId, ScienceListViewEx* page) { return ScienceUnLockLimit::create(fieldId, page); }
PopupBaseView* openScienceGuide(const std::string& scienceIds) { return asDialog(ScienceUnLockGuide::create(scienceIds)); }
