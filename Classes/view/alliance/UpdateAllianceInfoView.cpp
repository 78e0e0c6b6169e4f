// The settings of the player's alliance: a row for each that his rank may change. A tap opens a row's editor in place.
#include "Ext/GUI/touchTests.h"
#include "Ext/LocalController.h"
#include "Ext/utils/written.h"
#include "allianceKit.h"
#include "engine/base/clock.h"
#include "engine/base/convert.h"
#include "records/alliance/notices.h"
#include "records/core/notices.h"

namespace {

// Each is a layout of its own, which hangs below the row's title while that is open.
class SettingEditor : public Node, public LayoutView {
public:
    virtual bool holdsDraft() const { return false; }  // then it outlives the closing of its row

protected:
    // Another officer may have set it, or a tap whose answer was lost.
    void whenSet(std::function<void()> show) { m_observers.on({notice::allianceChanged, notice::initDone}, show); }

private:
    Observers m_observers{this};
};

class IntroEditor : public SettingEditor {
public:
    static SettingEditor* create() { return make<IntroEditor>(); }
    bool init() override {
        if (!load("UpdateAllianceIntro")) return false;
        m_announceEdit->setMaxLength(kLongestIntro);
        show(ownAlliance().intro, false);
        return true;
    }
    bool holdsDraft() const override { return m_announceEdit->isVisible(); }

private:
    void show(const std::string& text, bool isEditing) {
        m_announceTxt->setString(text);
        m_announceEdit->setVisible(isEditing);
        m_announceTxt->setVisible(!isEditing);
        m_btnEdit->setEnabled(!isEditing);
        m_btnSave->setEnabled(isEditing);
    }
    void onEditClick() {
        show("", true);
        m_announceEdit->setText(ownAlliance().intro);
        m_announceEdit->openKeyboard();
    }
    void onSaveClick() {
        (new ChangeAllianceAttributesCommand("intro", m_announceEdit->getText()))
            ->busy(m_btnSave)
            ->then(this, [this] { show(ownAlliance().intro, false); })
            ->sendAndRelease();
    }
    BIND_ALL(m_announceTxt, m_announceEdit, m_btnEdit, m_btnSave, onEditClick, onSaveClick);
    CCSafeObject<CCLabelVQ> m_announceTxt;
    CCSafeObject<EditBox> m_announceEdit;
    CCSafeObject<ControlButton> m_btnEdit, m_btnSave;
};

class NameEditor : public SettingEditor {
public:
    template <bool isTag> static SettingEditor* create() { return make<NameEditor>(isTag); }
    using Node::init;
    bool init(bool isTag) {
        if (!load("UpdateAllianceName")) return false;
        m_isTag = isTag;
        m_nameTip1->setString(lang(isTag ? "115059" : "115065"));
        m_listener.listen(m_nameEdit, isTag ? kTagLength : kLongestAllianceName, [this] { examine(); });
        examine();
        return true;
    }

private:
    void examine() {
        const std::string& text = m_nameEdit->getText();
        if (!text.empty() && text != (m_isTag ? ownAlliance().abbr : ownAlliance().name)) return m_check.examine(text, m_isTag);
        m_check.forget();
        show({false, text.empty() ? nullptr : "105228"});
    }

    void show(NameCheck::Verdict verdict) {
        const bool isFree = m_isTag && ownAlliance().abbrRename == 0;
        showVerdict(m_nameOKNode, verdict);
        m_modifyBtn->setEnabled(verdict.isUsable);
        m_nameTip2->setString(lang(verdict.fault ? verdict.fault : m_isTag ? "115060" : "115010"));
        m_nameTip2->setColor(verdict.fault ? palette::red : palette::dim);
        CCCommonUtils::setButtonTitle(m_modifyBtn, isFree ? lang("115062") : "");
        m_modifyNameTxt->setString(isFree ? "" : lang("115061"));
        m_brifGold->setVisible(!isFree);
        m_nameGoldTxt->setString(isFree ? "" : written::count(priceOf(m_isTag ? AllianceCost::tag : AllianceCost::name)));
    }

    void modifyNameClick() {
        m_modifyBtn->setEnabled(false);
        (new ChangeAllianceAttributesCommand(m_isTag ? "abbr" : "name", m_nameEdit->getText()))
            ->then([key = m_isTag ? "115064" : "115084"](const Dictionary&) { hintOfKind(lang(key), 1); })
            ->then(this, [this] { m_nameEdit->setText(""); })
            ->atEnd(this, [this] { examine(); })
            ->sendAndRelease();
    }

    BIND_ALL(m_nameTip1, m_nameTip2, m_modifyNameTxt, m_nameGoldTxt, m_nameEdit, m_nameOKNode, m_brifGold, m_modifyBtn, modifyNameClick);
    CCSafeObject<CCLabelVQ> m_nameTip1, m_nameTip2, m_modifyNameTxt, m_nameGoldTxt;
    CCSafeObject<EditBox> m_nameEdit;
    CCSafeObject<Node> m_nameOKNode, m_brifGold;
    CCSafeObject<ControlButton> m_modifyBtn;
    bool m_isTag = false;
    BoxListener m_listener;
    NameCheck m_check{this, [this](NameCheck::Verdict verdict) { show(verdict); }};
};

// --- recruitment

// A tap beside the knob, or a drag of it, chooses the other side.
class RecruitSwitch : public Touchable<Node> {
public:
    static RecruitSwitch* over(Node* track, Node* knob, std::function<void(bool isOpen)> chosen) {
        auto* control = createNode<RecruitSwitch>();
        control->m_knob = knob;
        control->m_chosen = std::move(chosen);
        control->setContentSize(track->getContentSize());
        control->setTouchEnabled(true);
        track->addChild(control);
        return control;
    }
    void show(bool isOpen) { m_knob->setPositionX(placeOf(m_isOpen = isOpen)); }

    bool onTouchBegan(Touch* touch, Event*) override { return isTouchInside(this, touch) && gameClock::now() - m_lastChoice >= 0.5; }
    void onTouchMoved(Touch* touch, Event*) override {
        if (isDrag(touch)) m_knob->setPositionX(std::clamp(placeOf(m_isOpen) + way(touch).x, placeOf(false), placeOf(true)));
    }
    void onTouchEnded(Touch* touch, Event*) override {
        const bool isTap = !isDrag(touch) && std::abs(way(touch).y) <= 30 && !isTouchInside(m_knob, touch);
        const bool wanted = isTap ? !m_isOpen : isDrag(touch) ? way(touch).x > 0 : m_isOpen;
        if (wanted == m_isOpen) return show(m_isOpen);
        m_lastChoice = gameClock::now();
        m_chosen(wanted);
    }
    void onTouchCancelled(Touch*, Event*) override { show(m_isOpen); }

private:
    static Vec2 way(Touch* touch) { return touch->getLocation() - touch->getStartLocation(); }
    static bool isDrag(Touch* touch) { return std::abs(way(touch).x) > 30; }
    float placeOf(bool isOpen) const { return getContentSize().width * (isOpen ? 0.75f : 0.25f); }
    CCSafeObject<Node> m_knob;
    std::function<void(bool)> m_chosen;
    bool m_isOpen = false;
    double m_lastChoice = -1;
};

class RecruitmentEditor : public SettingEditor {
public:
    static SettingEditor* create() { return make<RecruitmentEditor>(); }
    bool init() override {
        if (!load("UpdateAllianceRecruit")) return false;
        m_switch = RecruitSwitch::over(m_touchBtnBg, m_touchBtn1, [this](bool isOpen) { setRecruitment(isOpen); });
        TapArea::over(m_touchNode, [this] {
            m_cardTick->setVisible(!m_cardTick->isVisible());
            checkChange();
        });
        m_castle.listenForNumber(m_castleEdit, 2, [this] { capBoxes(); }, [this] { checkChange(); });
        m_power.listenForNumber(m_powerEdit, 8, [this] { capBoxes(); }, [this] { checkChange(); });
        showSet(ownAlliance().recruit == 1);
        whenSet([this] {
            if (m_isOpen != (ownAlliance().recruit == 1)) showSet(!m_isOpen);
        });
        return true;
    }

private:
    JoinConditions saved() const { return joinConditions(ownAlliance(), m_isOpen); }
    JoinConditions typed() const {
        const auto number = [](const EditBox* box, int most) {
            return box->getText().find_first_not_of("0123456789") == std::string::npos ? std::min(toInt(box->getText()), most) : 0;
        };
        return {number(m_castleEdit, data().joinAllianceLimitK1), number(m_powerEdit, data().joinAllianceLimitK2), m_cardTick->isVisible()};
    }
    void showConditions(JoinConditions conditions) {
        m_cardTick->setVisible(conditions.monthCard);
        m_castleEdit->setText(std::to_string(conditions.level));
        m_powerEdit->setText(std::to_string(conditions.power));
        checkChange();
    }
    void capBoxes() { showConditions(typed()); }
    void checkChange() { m_strictBtn->setEnabled(typed() != saved()); }

    void showSet(bool isOpen) {
        m_switch->show(m_isOpen = isOpen);
        m_touchBtnBg->setSpriteFrame(CCLoadSprite::loadResource(isOpen ? "switch_on.png" : "switch_off.png"));
        m_touchBtn1->setSpriteFrame(CCLoadSprite::loadResource(isOpen ? "switch_yuan.png" : "switch_yuan1.png"));
        m_touchTxt->setString(lang(isOpen ? "115052" : "alliance_is_closed"));
        m_touchTxt->setColor(isOpen ? palette::green : palette::red);
        m_tipResuitTxt->setString(lang(isOpen ? "170392" : "170393"));
        m_ResTitle->setString(lang(isOpen ? "170382" : "170391"));
        showConditions(saved());
    }

    void setRecruitment(bool isOpen) {
        showSet(isOpen);
        (new ChangeAllianceAttributesCommand("recruit", int(isOpen)))
            ->orElse(this, [this] { showSet(ownAlliance().recruit == 1); })
            ->sendAndRelease();
    }

    void onStrictBtnclick() {
        capBoxes();
        const JoinConditions conditions = typed();
        (new ChangeAllianceAttributesCommand(m_isOpen ? "monthlyCardRestriction" : "monthlyCardRestrictionN", int(conditions.monthCard)))
            ->with(m_isOpen ? "castleRestriction" : "castleRestrictionN", std::to_string(conditions.level))
            ->with(m_isOpen ? "powerRestriction" : "powerRestrictionN", std::to_string(conditions.power))
            ->withSpinner()
            ->then(this,
                   [this] {
                       checkChange();
                       tell("79020007");
                   })
            ->sendAndRelease();
    }

    BIND_ALL(m_touchBtnBg, m_touchBtn1, m_touchNode, m_cardTick, m_touchTxt, m_tipResuitTxt, m_ResTitle, m_castleEdit, m_powerEdit,
             m_strictBtn, onStrictBtnclick);
    CCSafeObject<Sprite> m_touchBtnBg, m_touchBtn1;
    CCSafeObject<Node> m_touchNode, m_cardTick;
    CCSafeObject<CCLabelVQ> m_touchTxt, m_tipResuitTxt, m_ResTitle;
    CCSafeObject<EditBox> m_castleEdit, m_powerEdit;
    CCSafeObject<ControlButton> m_strictBtn;
    CCSafeObject<RecruitSwitch> m_switch;
    BoxListener m_castle, m_power;
    bool m_isOpen = false;  // as the switch shows it
};

// --- the language

class LangListCell : public LayoutCell<LangListCell> {
public:
    bool init() override { return load("UpdateAllianceLangCell"); }
    void setData(const std::string& id, bool isChosen, std::function<void()> tapped) {
        m_clickNode->setName("language:" + id);
        m_langText->setString(lang(id));
        m_celectNode->setVisible(isChosen);
        TapArea::over(m_clickNode, std::move(tapped));
    }

private:
    BIND_ALL(m_langText, m_celectNode, m_clickNode);
    CCSafeObject<CCLabelVQ> m_langText;
    CCSafeObject<Node> m_celectNode, m_clickNode;
};

class LangList : public SettingEditor {
public:
    static SettingEditor* create() { return make<LangList>(); }
    bool init() override {
        if (!load("UpdateAllianceLanguage")) return false;
        const Dictionary& languages = *LocalController::shared()->getGroupByKey("language");
        for (const std::string& key : languages.allKeys()) {
            const Vec2 cell(float(m_ids.size() % 2), float(m_ids.size() / 2 + 1));
            m_ids.push_back(languages.getDictionary(key)->getString("lang_id"));
            m_langList->addChild(m_cells.emplace_back(LangListCell::create()));
            m_cells.back()->setPosition(cell.x * 288, m_langList->getContentSize().height - cell.y * 70);
        }
        mark(ownAlliance().language);
        whenSet([this] { mark(ownAlliance().language); });
        return true;
    }

private:
    // The last entry stands for all of them.
    void mark(const std::string& chosen) {
        const bool isAll = !std::ranges::count(m_ids, chosen) || chosen == m_ids.back();
        for (size_t i = 0; i < m_ids.size(); ++i)
            m_cells[i]->setData(m_ids[i], isAll || m_ids[i] == chosen, [this, i] { choose(m_ids[i]); });
    }
    void choose(const std::string& id) {
        (new ChangeAllianceAttributesCommand("language", id))
            ->busy(m_langList)
            ->then([id](const Dictionary&) { hintOfKind(lang("115239", lang(id)), 0); })
            ->atEnd(this, [this] { mark(ownAlliance().language); })
            ->sendAndRelease();
    }
    BIND_ALL(m_langList);
    CCSafeObject<Node> m_langList;
    std::vector<std::string> m_ids;
    std::vector<CCSafeObject<LangListCell>> m_cells;
};

// --- five names: of the ranks, or of the territories

class FiveNamesEditor : public SettingEditor {
public:
    template <bool ofRanks> static SettingEditor* create() { return make<FiveNamesEditor>(ofRanks); }
    using Node::init;
    bool init(bool ofRanks) {
        m_ofRanks = ofRanks;
        if (!load("UpdateAllianceRanks")) return false;
        for (Line& line : m_lines) line.listener.listen(line.box, 10, [this] { checkRankTitle(); });
        showNames();
        return true;
    }

private:
    std::string nameOf(int number) const {
        if (m_ofRanks) return rankTitle(number, ownAlliance().rankNames[number - 1]);
        const auto territory = ownAlliance().territories.find(number);
        return territory == ownAlliance().territories.end() || territory->second.second.empty() ? lang("115312", number)
                                                                                                : territory->second.second;
    }

    void showNames() {
        for (int number = 1; Line & line : m_lines) {
            line.name->setString(nameOf(number++));
            line.box->setText("");
        }
        checkRankTitle();
    }

    void checkRankTitle() {
        bool hasName = false, hasFault = false;
        for (Line& line : m_lines) {
            const std::string& text = line.box->getText();
            const bool isFaulty = !text.empty() && !isRankName(text);
            showVerdict(line.marks, {isRankName(text), isFaulty ? "115122" : nullptr});
            hasName |= !text.empty();
            hasFault |= isFaulty;
        }
        m_rankBtn->setEnabled(hasName && !hasFault);
    }

    void modifyRankClick() {
        std::vector<std::string> names;
        for (Line& line : m_lines) names.push_back(line.box->getText());
        m_rankBtn->setEnabled(false);
        (m_ofRanks ? static_cast<CommandBase*>(new AllianceSetRankNameCommand(names)) : new AllianceSetTerritoryNameCommand(names))
            ->then([key = m_ofRanks ? "115123" : "115352"](const Dictionary&) { hintOfKind(lang(key), 1); })
            ->then(this, [this] { showNames(); })
            ->orElse(this, [this] { checkRankTitle(); })
            ->sendAndRelease();
    }

    struct Line {
        CCSafeObject<CCLabelVQ> name;
        CCSafeObject<EditBox> box;
        CCSafeObject<Node> marks;
        BoxListener listener;
    };
    void bindLayout(const Layout& layout) override {
        BIND_MEMBERS(m_rankBtn, modifyRankClick);
        // The fifth row is the topmost: for the highest rank, but for the first territory.
        for (int row = m_ofRanks ? 1 : 5; Line & line : m_lines) {
            line.name = memberOf<CCLabelVQ>(layout, "m_rankTxt{}", row);
            line.box = memberOf<EditBox>(layout, "m_inputRank{}", row);
            line.marks = memberOf<Node>(layout, "m_check{}", row);
            row += m_ofRanks ? 1 : -1;
        }
    }
    CCSafeObject<ControlButton> m_rankBtn;
    std::array<Line, 5> m_lines;
    bool m_ofRanks = true;
};

// --- the rows

struct SettingRow {
    SettingKind kind;
    RankType right;
    const char *title, *icon;
    SettingEditor* (*makeEditor)();
};
constexpr SettingRow settingRows[] = {
    {SettingKind::intro, SLOGAN, "115046", "changeAnnounce.png", IntroEditor::create},
    {SettingKind::recruitment, RECRUITMENT, "115047", "changeRecurit.png", RecruitmentEditor::create},
    {SettingKind::name, NAME, "115048", "changeAllianceName.png", NameEditor::create<false>},
    {SettingKind::tag, BRIEF_NAME, "115058", "modifyAbbr.png", NameEditor::create<true>},
    {SettingKind::language, ALLIANCE_LANGUAGE, "115231", "allianceLanguage.png", LangList::create},
    {SettingKind::rankNames, RANK_NAME, "115119", "allianceFlag.png", FiveNamesEditor::create<true>},
    {SettingKind::territoryNames, RANK_NAME, "115301", "AllianceTerritory.png", FiveNamesEditor::create<false>},
};

// Its place is the lower left corner of its title.
class AllianceChangeFunCell : public Node, public LayoutView {
public:
    static AllianceChangeFunCell* create(const SettingRow& row, std::function<void()> tapped) {
        return make<AllianceChangeFunCell>(row, tapped);
    }
    using Node::init;
    bool init(const SettingRow& row, std::function<void()> tapped) {
        if (!load("UpdateAllianceInfoCell")) return false;
        m_row = &row;
        m_bg2->setName(std::string("setting:") + row.title);
        m_nameTxt->setString(lang(row.title));
        icon(m_itemcon, row.icon, 64);
        TapArea::over(m_bg2, std::move(tapped));
        return true;
    }

    SettingKind kind() const { return m_row->kind; }
    float height() const { return m_bg->getContentSize().height; }

    void setOpen(bool isOpen) {
        if (m_editor) m_editor->removeFromParent();
        if (!m_editor || !m_editor->holdsDraft()) m_editor = isOpen ? m_row->makeEditor() : nullptr;
        const float below = isOpen ? m_editor->getContentSize().height : 0;
        if (isOpen) {
            m_editor->setPositionY(-below);
            addChild(m_editor);
        }
        m_arrow->setRotation(isOpen ? 180 : 0);
        m_bg->setContentSize({getContentSize().width, getContentSize().height + below});
    }

private:
    BIND_ALL(m_bg, m_bg2, m_nameTxt, m_itemcon, m_arrow);
    CCSafeObject<Node> m_bg, m_bg2, m_itemcon, m_arrow;
    CCSafeObject<CCLabelVQ> m_nameTxt;
    CCSafeObject<SettingEditor> m_editor;
    const SettingRow* m_row = nullptr;
};

class UpdateAllianceInfoView : public PopupBaseView {
public:
    static UpdateAllianceInfoView* create(SettingKind openRow) { return make<UpdateAllianceInfoView>(openRow); }
    using PopupBaseView::init;
    bool init(SettingKind openRow) {
        if (!load("UpdateAllianceInfoView")) return false;
        m_funNode->addChild(m_scrollView = ScrollView::create(m_funNode->getContentSize()));
        m_scrollView->setDirection(ScrollView::vertical);
        for (const SettingRow& row : settingRows) {
            if (!AllianceManager::mayI(row.right) || (row.kind == SettingKind::territoryNames && row.kind != openRow)) continue;
            const auto tapped = [this, &row] {
                playConfirmSound();
                open(m_openRow == row.kind ? SettingKind::none : row.kind);
            };
            m_scrollView->addChild(m_cells.emplace_back(AllianceChangeFunCell::create(row, tapped)));
        }
        open(openRow);
        return true;
    }
    void onShown() override { setTitleName(lang("115032")); }

private:
    // The open row comes wholly into sight; the list stays at its top as far as that allows.
    void open(SettingKind kind) {
        constexpr float kGap = 12;
        m_openRow = kind;
        float total = 0, openEnd = 0;
        for (auto& cell : m_cells) {
            cell->setOpen(cell->kind() == kind);
            total += cell->height() + kGap;
            if (cell->kind() == kind) openEnd = total;
        }
        for (float top = total; auto& cell : m_cells) {
            cell->setPositionY(top - cell->getContentSize().height);
            top -= cell->height() + kGap;
        }
        const Size view = m_funNode->getContentSize();
        m_scrollView->setContentSize({view.width, total});
        m_scrollView->setContentOffset({0, view.height - total + std::max(0.f, openEnd - view.height)});
    }

    BIND_ALL(m_funNode);
    CCSafeObject<Node> m_funNode;
    CCSafeObject<ScrollView> m_scrollView;
    std::vector<CCSafeObject<AllianceChangeFunCell>> m_cells;
    SettingKind m_openRow = SettingKind::none;
};
}

PopupBaseView* openAllianceSettings(SettingKind openRow) { return asPanel(UpdateAllianceInfoView::create(openRow)); }
