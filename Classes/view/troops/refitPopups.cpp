// The cards and lists that explain the points of a refit.
#include "Ext/utils/written.h"
#include "records/troops/RefitState.h"
#include "troops.h"
#include "troopsWindows.h"
#include "unitParts.h"

namespace {
// Point 4 is the last value and point 5 the first skill. The loop of SoldierShuXingTips and the
// choice in openRaisedPoint both rest on this bound, so a change moves both.
constexpr int kValuePoints = 4;  // the points above them are skills

// A plate that a tap beside it closes.
class RefitPopup : public PopupBaseView {
protected:
    bool open(const char* layout) {
        if (!load(layout, {common(17)})) return false;
        // The virtual closesAtOnce is asked here, during init and not in a constructor, so the
        // answer of a subclass counts. A layout without m_touch_node gets no closing by a tap
        // beside it.
        if (Node* plate = findByName("m_touch_node"); plate && closesAtOnce()) closeOutside(plate);
        return true;
    }
    virtual bool closesAtOnce() const { return true; }

    // A name that is absent, or belongs to something other than a label, is passed over. That lets
    // one showCard serve layouts that hold different pieces.
    void setText(const std::string& name, const std::string& text) {
        if (auto* label = dynamic_cast<Label*>(findByName(name))) label->setString(text);
    }
    void showCard(const std::string& title, const std::string& description, const std::string& picture) {
        setText("m_skillname", title);
        setText("m_skillintro", description);
        // The picture is looked up before the icon is made; when there is no such frame, the
        // holder stays as the layout has it.
        if (Node* holder = findByName("m_skillicon"); holder && CCLoadSprite::getSF(picture)) icon(holder, picture, 88);
    }
    void showCard(const SkillInfo& skill) { showCard(skill.name() + "  " + skillLevelText(skill), skill.description(), skill.icon()); }
};

// Filled in one of two ways: create with a skill does it all, while create with null leaves the
// card blank until setData2 brings the texts.
class SoldierSkillInfoPopUpView : public RefitPopup {
public:
    static SoldierSkillInfoPopUpView* create(const SkillInfo* skill, int soldierClass) {
        return make<SoldierSkillInfoPopUpView>(skill, soldierClass);
    }
    using PopupBaseView::init;
    bool init(const SkillInfo* skill, int soldierClass) {
        if (!open("SoldierSkillInfoPopUp")) return false;
        m_soldierClass = soldierClass;
        if (skill) showCard(*skill);
        return true;
    }
    void setData2(const std::string& name, const std::string& description, const std::string& picture) {
        showCard(name, description, picture);
    }
    // Uses m_gaizao without a check, so the layout must have been loaded and bound. Both callers
    // test the created card for null first.
    void SetTransformNodeVisible(bool visible) { m_gaizao->setVisible(visible); }

private:
    BIND_ALL(m_gaizao, onToSkillBtnClick);
    void onToSkillBtnClick() {
        closeSelf();
        openRefit(m_soldierClass);
    }
    int m_soldierClass = 0;
    CCSafeObject<Node> m_gaizao;
};

class SoldierSkillTips : public RefitPopup {
public:
    static SoldierSkillTips* create(const SkillInfo& skill) { return make<SoldierSkillTips>(skill); }
    using PopupBaseView::init;
    bool init(const SkillInfo& skill) {
        if (!open("SoldierSkillTip")) return false;
        showCard(skill);
        // Level 1 and the levels above it get different texts; at level 0 the label keeps what the
        // layout says.
        if (skill.skillLevel > 0) setText("m_upType", lang(skill.skillLevel == 1 ? "109125" : "109126"));
        return true;
    }
};

class SoldierSkillTips2 : public RefitPopup {
public:
    static SoldierSkillTips2* create(const SkillInfo& skill) { return make<SoldierSkillTips2>(skill); }
    using PopupBaseView::init;
    bool init(const SkillInfo& skill) {
        if (!open("SoldierSkillTip2")) return false;
        // Puts the value of "effect" in the title where the other cards have the level, and blanks
        // the description.
        showCard(skill.name() + " " + skill.valueOf("effect"), "", skill.icon());
        return true;
    }
};

class SoldierShuXingTips : public RefitPopup {
public:
    static SoldierShuXingTips* create(const TransfromEventObj& refit) { return make<SoldierShuXingTips>(refit); }
    using PopupBaseView::init;
    bool init(const TransfromEventObj& refit) {
        if (!open("SoldierShuXingView")) return false;
        setText("m_species_level", lang("109103", written::count(refit.level)));
        setText("m_zhanli", written::count((long long)refit.power));
        // Goes through points 1 to 4 and writes to the labels with the same number. A point
        // without a skill leaves its two labels untouched.
        for (int point = 1; point <= kValuePoints; ++point)
            if (const SkillInfo* skill = refit.getSkillInfoByPointType(point)) {
                setText(fmt::format("m_shuxingName{}", point), skill->name());
                // Below level 1 nothing has been gained yet, so a plain "0" stands in for
                // "effect_all".
                setText(fmt::format("m_shuxingLevel{}", point), skill->skillLevel < 1 ? "0" : skill->valueOf("effect_all"));
            }
        return true;
    }
};

// A group of skills; a tap on one tells what it does.
class SkillGroupPopUp : public RefitPopup {
protected:
    bool open(const char* layout, int soldierClass, int firstPoint) {
        if (!RefitPopup::open(layout)) return false;
        // Slots count from 1 and the layout sets their number: the first missing m_species_icon
        // ends the loop, so the names must have no gap. With firstPoint 5, slot 3 shows point 7. A
        // point without a skill is skipped, but the slots after it are still filled.
        for (int slot = 1; Node* holder = findByName(fmt::format("m_species_icon{}", slot)); ++slot) {
            const SkillInfo* skill = refits().findSkill(soldierClass, firstPoint + slot - 1);
            if (!skill) continue;
            showSkillIcon(holder, *skill, 84);
            setText(fmt::format("m_skillName{}", slot), skill->name());
            setText(fmt::format("m_skillLevel{}", slot), skillLevelText(*skill));
            // The handler holds its own copy of the skill, because the pointer from findSkill is
            // local to this loop.
            TapArea::over(holder, live([this, skill = *skill] { tipsData(skill); }));
        }
        // Touches on the plate are left alone here. One beside it hides the details if they are
        // open, and only the next one closes the window.
        setModelLayerTouchCallback(live([this](Touch* touch) {
            if (isTouchInside(m_touch_node, touch)) return;
            if (m_detailNode->isVisible()) m_detailNode->setVisible(false);
            else closeSelf();
        }));
        return true;
    }

private:
    BIND_ALL(m_touch_node, m_detailNode, m_detailName, m_detailLabel);
    // Keeps RefitPopup::open from adding its own closing, which would shut the window at the first
    // tap outside and skip the step that hides the details.
    bool closesAtOnce() const override { return false; }
    // Overwrites the same two labels each time, so a tap on another skill swaps the details
    // without closing them first.
    void tipsData(const SkillInfo& skill) {
        m_detailNode->setVisible(true);
        m_detailName->setString(skill.name());
        m_detailLabel->setString(skill.description());
    }
    CCSafeObject<Node> m_touch_node, m_detailNode;
    CCSafeObject<CCLabelVQ> m_detailName, m_detailLabel;
};

struct QJSoldierSpeciesPopUp1 : SkillGroupPopUp {
    static QJSoldierSpeciesPopUp1* create(int soldierClass) { return make<QJSoldierSpeciesPopUp1>(soldierClass); }
    using PopupBaseView::init;
    // Begins right after the values: slot 1 is point 5, slot 2 is point 6.
    bool init(int soldierClass) { return open("SoldierSpeciesPopUp1", soldierClass, 5); }
};

struct QJSoldierSpeciesPopUp2 : SkillGroupPopUp {
    static QJSoldierSpeciesPopUp2* create(int soldierClass) { return make<QJSoldierSpeciesPopUp2>(soldierClass); }
    using PopupBaseView::init;
    // Slot 1 is point 11 here, so the two groups do not overlap as long as the other layout has at
    // most six icons.
    bool init(int soldierClass) { return open("SoldierSpeciesPopUp2", soldierClass, 11); }
};
}

// A point that has no skill for this class makes no card.
PopupBaseView* openRefitSkill(int soldierClass, int pointType, bool leadsToRefit) {
    const SkillInfo* skill = refits().findSkill(soldierClass, pointType);
    auto* card = skill ? SoldierSkillInfoPopUpView::create(skill, soldierClass) : nullptr;
    if (card) card->SetTransformNodeVisible(leadsToRefit);
    return asDialog(card);
}

PopupBaseView* openSkillTexts(const std::string& name, const std::string& description, const std::string& icon) {
    // There is no skill and no class behind these texts, hence null and 0. The way to the refit is
    // hidden below for the same reason.
    auto* card = SoldierSkillInfoPopUpView::create(nullptr, 0);
    if (!card) return nullptr;
    card->setData2(name, description, icon);
    card->SetTransformNodeVisible(false);
    return asDialog(card);
}

PopupBaseView* openSkillGroup(int soldierClass, bool highest) {
    return highest ? asDialog(QJSoldierSpeciesPopUp2::create(soldierClass)) : asDialog(QJSoldierSpeciesPopUp1::create(soldierClass));
}

// Null when the class has no refit record, since the list reads its level and power from it.
PopupBaseView* openRefitGains(int soldierClass) {
    const TransfromEventObj* refit = refits().getTransfromEventObj(soldierClass);
    return refit ? asDialog(SoldierShuXingTips::create(*refit)) : nullptr;
}

PopupBaseView* openRaisedPoint(int soldierClass, int pointType) {
    const SkillInfo* skill = refits().findSkill(soldierClass, pointType);
    if (!skill) return nullptr;
    // Point 4 opens the tip with the value, point 6 the one with level and description.
    return pointType <= kValuePoints ? asDialog(SoldierSkillTips2::create(*skill)) : asDialog(SoldierSkillTips::create(*skill));
}
